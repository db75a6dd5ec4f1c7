// "Walking" updates the models of 200 characters. Its "ratio" compares this with a bare loop that blends the same keys
// and multiplies the same matrices. It should stay below 3.
//
// "Expanding" turns a compact model into the form that loads fast. Its "ratio" compares a mesh with one that has an
// eighth of its triangles. It should stay below 12.
#include <cmath>

#include "Base/rtl/Owned.h"
#include "Engine/Model/Expand/MdlBloat.h"
#include "Engine/Model/MdlKeys.h"
#include "Engine/Model/MdlMaterial.h"
#include "Host/HostProcess.h"
#include "bench/Compare.h"
#include "sample/pack/Content.h"
#include "sample/pack/Model.h"
#include "test/Engine/Model/ModelArchive.h"

namespace {

void CompareAsRatio(benchmark::State& state, auto ours, auto yardstick) {
    Compare(state, ours, yardstick);
    state.counters["ratio"] = 1 / state.counters["speed"];
    state.counters.erase("speed");
}

void PoseBarely(const ModelFileAnim& anim, int32_t time, GrMatrix* matrices) {
    GrMatrixIdentity(matrices[0]);
    for (size_t i = 0; i < anim.bones.size(); ++i) {
        const MdlBone& bone = anim.bones[i];
        GrMatrixRows rows;
        QuatToMatrix(rows, bone.rotation.IsEmpty() ? Vec4{0, 0, 0, 1} : MdlEvaluateRotation(bone.rotation, time),
                     bone.translation.IsEmpty() ? bone.pivot : bone.pivot + MdlEvaluate(bone.translation, time));
        GrMatrix atPivot;
        GrMatrixMultiplyRows(atPivot, matrices[bone.parent], rows, kGrMatrixRotate);
        GrMatrixTranslateLocal(matrices[i + 1], atPivot, -bone.pivot);
    }
}

void Walking(benchmark::State& state) {
    constexpr uint32_t kFigures = 200, kWalk = 2;
    constexpr float kStep = 1.0f / 60;
    ModelArchive files;
    MdlSuspendReadiness(true);
    const FileName name =
        files.Put(5000, ContentCompile({.path = SampleFolder() / "content/models/1300004-figure.model"}));
    std::vector<Owned<HModel>> figures;
    std::vector<HGrModel> drawn;
    for (uint32_t i = 0; i < kFigures; ++i) {
        ModelPlaySequence(figures.emplace_back(ModelCreate(name, {}, kModelIsSilent)), kWalk);
        ModelUpdate(figures.back(), &drawn, 0.013f * float(i));
    }
    const ModelFileAnim& anim = *ModelGet(figures[0]).anim;
    std::vector<GrMatrix> matrices(kFigures * (anim.bones.size() + 1));
    CompareAsRatio(
        state,
        [&] {
            drawn.clear();
            for (HModel figure : figures) ModelUpdate(figure, &drawn, kStep);
        },
        [&] {
            for (uint32_t i = 0; i < kFigures; ++i)
                PoseBarely(anim, ModelGet(figures[i]).player.time, &matrices[i * (anim.bones.size() + 1)]);
            benchmark::ClobberMemory();
        });
}
BENCHMARK(Walking);

std::vector<uint8_t> MakeVase(int sides, int rings) {
    std::string text = "reduce 1 4\nmaterial clay 1\nuse clay\nlathe 0 0 0 " + std::to_string(sides);
    for (int ring = 0; ring <= rings; ++ring) {
        const float height = 400 * float(ring) / float(rings);
        text += " " + std::to_string(100 + 30 * std::sin(height / 40)) + " " + std::to_string(height);
    }
    const std::string file = ModelCompile(text);
    return {file.begin(), file.end()};
}

void Expanding(benchmark::State& state) {
    HostKeepFreedMemoryForReuse();  // as the game does
    ModelArchive files;
    FileArchiveSetAutoCommit(nullptr, false);
    const std::vector<uint8_t> small = MakeVase(24, 40), large = MakeVase(64, 120);
    CompareAsRatio(
        state, [&] { MdlBloat(5000, large); }, [&] { MdlBloat(5001, small); });
}
BENCHMARK(Expanding)->Unit(benchmark::kMillisecond);

}  // namespace
