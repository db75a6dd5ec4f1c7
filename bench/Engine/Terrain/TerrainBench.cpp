// What the terrain costs the processor. Each ratio compares two measurements that take turns.

#include <benchmark/benchmark.h>

#include <ctime>

#include "Base/rtl/Random.h"
#include "sample/pack/Noise.h"
#include "test/Engine/Terrain/TerrainStage.h"

namespace {

constexpr uint32_t kLargest = 63;

// Makes the same hills on maps of any size.
TrnTerrainPtr MakeHills(uint32_t chunks) {
    return MakeTerrain(chunks, chunks, [](uint32_t column, uint32_t row) {
        return -500 * NoiseWaves({float(column) / 40, float(row) / 40}, 1, 4);
    });
}

template <class Work>
double Seconds(Work work) {
    const std::clock_t start = std::clock();
    work();
    return double(std::clock() - start) / CLOCKS_PER_SEC;
}

// Walks to and fro across the border of two chunks, on the largest map and on a small one that is just as wide as the
// view. "ratio" compares the two, and should be at most 1.25.
void WalkOnLargestOverSmallMap(benchmark::State& state) {
    constexpr int kFrames = 1200;
    const TrnTerrainPtr terrains[] = {MakeHills(kLargest), MakeHills(8)};
    std::vector<HGrModel> models;
    auto walk = [&](TrnTerrain& terrain) {
        terrain.update.radius = 3;
        for (int frame = 0; frame < kFrames; ++frame) {
            const float x = 3.3f * kTrnChunkSize + 7 * float(std::min(frame, kFrames - frame));
            TrnUpdateFrame(terrain, {x, -3.5f * kTrnChunkSize, -600}, {});
            models.clear();
            TrnCollectModels(terrain, {}, models);
        }
    };
    double seconds[2] = {};
    for (const TrnTerrainPtr& terrain : terrains) walk(*terrain);
    for (auto _ : state)
        for (int i = 0; i < 2; ++i) seconds[i] += Seconds([&] { walk(*terrains[i]); });
    state.counters["ratio"] = seconds[0] / seconds[1];
    state.counters["frame_us"] = 1e6 * seconds[0] / double(state.iterations() * kFrames);
}
BENCHMARK(WalkOnLargestOverSmallMap)->Iterations(20)->Unit(benchmark::kMillisecond);

// Looks up the highest ground under discs of the given radius. The ratio compares this with reading the height at the
// cell's corner from a plain array. It should be at most 17 for points (radius 0), and 35 for the others.
void AltitudeOverBareLookUp(benchmark::State& state) {
    static const TrnTerrainPtr terrain = MakeHills(kLargest);
    TrnSize size;
    const std::vector<float> heights = TrnCopyHeights(*terrain, size);
    RandomPm random;
    RandomSeed(random, 1);
    std::vector<Vec2> places(1 << 18);
    constexpr float kSide = kLargest * kTrnChunkSize - 1;
    for (Vec2& place : places) place = {kSide * RandomNextFloat(random), -kSide * RandomNextFloat(random)};

    const auto radius = float(state.range());
    double query = 0, bare = 0;
    for (auto _ : state) {
        query += Seconds([&] {
            for (Vec2 place : places) {
                float z;
                TrnQueryAltitude(*terrain, {place, radius}, z);
                benchmark::DoNotOptimize(z);
            }
        });
        bare += Seconds([&] {
            for (Vec2 place : places) {
                float z = heights[uint32_t(-place.y / kTrnCellSize) * size.columns + uint32_t(place.x / kTrnCellSize)];
                // Forces the compiler to read the height. DoNotOptimize would settle for its address.
                asm volatile("" : : "x"(z));
            }
        });
    }
    state.counters["ratio"] = query / bare;
    state.counters["query_ns"] = 1e9 * query / double(size_t(state.iterations()) * places.size());
}
BENCHMARK(AltitudeOverBareLookUp)->Arg(0)->Arg(15)->Unit(benchmark::kMillisecond);

}  // namespace
