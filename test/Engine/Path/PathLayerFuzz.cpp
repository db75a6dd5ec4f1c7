// Loads damaged layers, and layers that are made from any tangle of walls. Those that can be loaded have to answer
// random queries.
#include <fuzzer/FuzzedDataProvider.h>

#include "Engine/Path/PeApi.h"
#include "Engine/Path/PeMesh.h"
#include "test/Engine/Path/TestLand.h"

namespace {

float Coordinate(FuzzedDataProvider& input) {
    if (input.ConsumeIntegral<uint8_t>() > 240) return std::bit_cast<float>(input.ConsumeIntegral<uint32_t>());
    return float(input.ConsumeIntegral<uint8_t>()) * 5 - 100;
}
Vec2 Place(FuzzedDataProvider& input) { return {Coordinate(input), Coordinate(input)}; }

Array<uint8_t> Damaged(Array<uint8_t> bytes, FuzzedDataProvider& input) {
    for (int count = input.ConsumeIntegralInRange(0, 6); count > 0; --count)
        bytes[input.ConsumeIntegralInRange(0u, bytes.Count() - 1)] = input.ConsumeIntegral<uint8_t>();
    return bytes;
}

Array<uint8_t> ExpandTangle(FuzzedDataProvider& input) {
    TestLand land = TestLand().Flat(12);
    Array<uint8_t> delivered, expanded;
    PathWriteUnexpandedLayer(std::vector<Vec2>{{100, 100}}, 0, delivered);
    if (input.ConsumeBool()) land.Bridge({400, 300, 600, 700});
    for (int count = input.ConsumeIntegralInRange(0, 24); count > 0; --count) {
        auto bits = input.ConsumeIntegral<uint16_t>();
        land.records.push_back({Place(input), int16_t(bits >> 5 & 1), uint8_t(count == 1 ? kPathingLast : bits & 31),
                                int16_t(bits >> 6 & 3), int16_t(bits >> 8 & 3)});
        land.heights[input.ConsumeIntegralInRange<size_t>(0, land.heights.size() - 1)] = Coordinate(input);
    }
    land.obstacles = {{Place(input), std::abs(Coordinate(input))}};
    MsProgress progress;
    if (!PathExpand(land.Sources(), BytesOf(Damaged(delivered, input)), progress, expanded)) expanded.Clear();
    return expanded;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const Array<uint8_t> goodLayer = BridgedRoom().Wall({{100, 800}, {300, 900}, {200, 600}}).Expand();
    FuzzedDataProvider input(data, size);
    Paths paths = Import(BytesOf(input.ConsumeBool() ? ExpandTangle(input) : Damaged(goodLayer, input)));

    Array<uint8_t> goodMesh;
    PeMesh::Write(0, std::vector<PeLoop>{{{0, 0}, {999, 0}, {0, 999}}, {{99, 99}, {99, 300}, {300, 99}}}, goodMesh);
    PeAdapter* mesh = PeImport(BytesOf(Damaged(goodMesh, input)));

    const Vec4 rect = {0, 0, 1152, 1152};
    for (int query = 0; query < 4; ++query) {
        Vec2 a = Place(input), b = Place(input);
        PathPoint from = {{a.x, a.y, input.ConsumeIntegralInRange(0u, 2u)}}, to = {{b.x, b.y, input.ConsumeBool()}},
                  points[6];
        Circle hit;
        if (paths) {
            PathFindPath(paths.get(), from, to, Coordinate(input) * 10, points);
            PathTrace(paths.get(), from, MathVec2Normalize(b - a), Coordinate(input), PathTraceMode::kSliding, points);
            PathIsPointOnPath(paths.get(), rect, to);
            PathIntersectObstacles(paths.get(), rect, a, b, Coordinate(input), {a.x, a.y, b.x, b.y}, hit);
        }
        if (mesh) {
            PeFindPath(mesh, from, to, points);
            PeTrace(mesh, from, b, PathTraceMode::kSliding, points);
        }
    }
    if (paths) PathGetCoverageGrid(paths.get(), rect);
    PeDestroy(mesh);
    return 0;
}
