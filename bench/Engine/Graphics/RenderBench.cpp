// What it costs to turn a scene into draw batches: 6,000 parts, a third of them visible, are culled, sorted and
// written. "ratio" compares this with a bare loop that tests the same bounds in one array and sorts the same keys. It
// should stay below 4. "allocations" counts the allocations of a frame in which nothing changes, and should be 0.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <bit>
#include <chrono>
#include <tuple>
#include <vector>

#include "Base/rtl/Random.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModelData.h"
#include "bench/Allocations.h"
#include "test/Engine/Graphics/IdleDevice.h"

namespace {

constexpr uint32_t kModels = 2000, kPartsOfModel = 3, kMaterials = 60;

struct Scene {
    Scene() {
        std::vector<HGrMaterial> materials;
        for (uint32_t i = 0; i < kMaterials; ++i)
            materials.push_back(GrMaterialCreateFromColor((i % 8 ? 0xFF000000 : 0x80000000) | i));
        HGrGeoset box = GrGeosetCreateBox({-10, -10, -10}, {10, 10, 10});
        GrTransLoadIdentity(kGrStackProjection);
        GrTransPerspectiveFov(kGrStackProjection, 1.75f, 4000);
        GrTransLoadIdentity(kGrStackView);
        for (uint32_t i = 0; i < kModels; ++i) {
            GrModelPartDesc parts[kPartsOfModel];
            for (GrModelPartDesc& part : parts) part = {box, materials[RandomGetU32() % kMaterials]};
            HGrModel model = models.emplace_back(GrModelCreate(parts));
            GrTransLoadIdentity(kGrStackWorld);
            GrTransTranslate(kGrStackWorld,
                             {RandomRange(-3600, 3600), RandomRange(-600, 600), RandomRange(-1000, 4500)});
            GrModelSetTransform(model, 0);
            GrModelBindView(model);
        }
    }

    const Owned<HGrDevice> device = CreateIdleDevice();
    std::vector<HGrModel> models;
};

struct Key {
    float depth;
    uint32_t material, textures, view, part;
    auto operator<=>(const Key&) const = default;
};

// The bare loop to compare with. It only culls and sorts.
struct Bare {
    explicit Bare(const Scene& scene) : frustum(GrModelGet(scene.models[0]).view->Frustum()) {
        for (HGrModel handle : scene.models) {
            CIGrModel& model = GrModelGet(handle);
            model.combiner.Update();
            for (uint32_t i = 0; i < kPartsOfModel; ++i) {
                const GrMaterialInfo& info = model.parts[i].info;
                bounds.push_back(model.combiner.PartBounds(i));
                keys.push_back({0, info.desc.value, info.textureSet.value, model.view->Id(), uint32_t(keys.size())});
            }
        }
    }
    size_t Run() {
        visible.clear();
        for (size_t i = 0; i < bounds.size(); ++i) {
            float depth;
            if (!GrBoundsCullFrustum(bounds[i], frustum, depth)) continue;
            visible.push_back(keys[i]);
            visible.back().depth = depth;
        }
        std::ranges::sort(visible);
        return visible.size();
    }

    GrFrustum frustum;
    std::vector<GrBounds> bounds;
    std::vector<Key> keys, visible;
};

void RenderModels(benchmark::State& state) {
    using Clock = std::chrono::steady_clock;
    static Scene s_scene;
    static Bare s_bare(s_scene);
    auto renderFrame = [&] {
        GrDeviceRenderModels(s_scene.device, s_scene.models);
        GrDeviceEndFrame(s_scene.device);
    };
    // Renders for more than a second before measuring, because the performance counters allocate memory until they hold
    // the samples of a full second.
    for (auto start = Clock::now(); Clock::now() - start < std::chrono::milliseconds(1200);) renderFrame();

    Clock::duration layer{}, bare{};
    uint64_t allocations = 0;
    size_t visible = 0;
    for (auto _ : state) {
        const uint64_t before = s_allocations;
        const auto start = Clock::now();
        renderFrame();
        const auto middle = Clock::now();
        allocations += s_allocations - before;
        visible = s_bare.Run();
        layer += middle - start;
        bare += Clock::now() - middle;
    }
    state.counters["visible"] = double(visible);
    state.counters["us"] = std::chrono::duration<double, std::micro>(layer).count() / double(state.iterations());
    state.counters["ratio"] = double(layer.count()) / double(bare.count());
    state.counters["allocations"] = double(allocations) / double(state.iterations());
}
BENCHMARK(RenderModels)->Unit(benchmark::kMicrosecond)->Iterations(500);

}  // namespace
