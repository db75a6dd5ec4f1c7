// Props out of sight should cost next to nothing. "speed" compares a frame with 300 props in sight on a map of 10,000
// with the same frame on a map of only those 300. It should stay above 0.67.
#include "Base/rtl/Prop.h"
#include "bench/Compare.h"
#include "test/Engine/Map/MapFrames.h"
#include "test/Engine/Map/TestMaps.h"

namespace {

constexpr char kVillage[] = R"(
    area -30720 -30720 30720 30720
    ground grass 32 4
    level 100
    model hut 21
    scatter hut 300 0 5000 2000
)";
constexpr char kAllAround[] = "scatter hut 4850 0 -14000 12000\nscatter hut 4850 21000 21000 6000";

void FrameAmongManyProps(benchmark::State& state) {
    Owned device = CreateIdleDevice();
    ModelArchive files;
    PutTestModels(files);
    auto load = [&](uint32_t file, const std::string& text) {
        MapLoadByName(files.Put(file, CompileTestMap(text)));
        MapSetTerrainBudgetMode(MapTerrainBudget::kAll);
        const UserWord map = PropGet(kPropMap);
        PropSet(kPropMap, 0);
        return map;
    };
    const UserWord many = load(1, std::string(kVillage) + kAllAround), few = load(2, kVillage);
    auto frame = [&](UserWord map) {
        PropSet(kPropMap, map);
        MapFrameRender({{0, 0, -1200}, {0, 2000, -600}}, 0.016f);
        GrDeviceEndFrame(device);
    };
    for (int i = 0; i < 20; ++i) frame(i % 2 ? many : few);
    Compare(
        state, [&] { frame(many); }, [&] { frame(few); });
    for (UserWord map : {many, few}) {
        PropSet(kPropMap, map);
        MapUnload();
    }
    PostProcShutdown();
}
BENCHMARK(FrameAmongManyProps)->Unit(benchmark::kMicrosecond);

}  // namespace
