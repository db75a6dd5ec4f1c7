// Maps for the tests of paths: drawn by hand as polygons, or generated from a seed.
#pragma once

#include <memory>
#include <random>

#include "Engine/Path/PathData.h"
#include "Engine/Path/PathExpand.h"

using Paths = std::unique_ptr<PathLayer>;
using Corners = std::vector<Vec2>;

inline ByteCursor BytesOf(const Array<uint8_t>& bytes) { return {bytes.Data(), bytes.Count()}; }
inline Paths Import(ByteCursor expanded) {
    MsProgress progress;
    return Paths(PathImport({}, expanded, progress));
}

struct TestLand {
    static Corners Box(const Vec4& r) { return {{r.x, r.y}, {r.z, r.y}, {r.z, r.w}, {r.x, r.w}}; }

    TestLand& Wall(const Corners& corners, int16_t plane = 0) {
        for (Vec2 corner : corners) records.push_back({corner, plane});
        records.push_back({corners[0], plane, kPathingLast});
        return *this;
    }
    TestLand& Seed(Vec2 place, int16_t plane = 0) {
        records.push_back({place, plane, kPathingSeed});
        return *this;
    }
    // Adds a plane that players enter from the ground, at the west and east sides.
    TestLand& Bridge(const Vec4& rect, uint16_t prop = 0) {
        auto deck = int16_t(planeProps.size());
        planeProps.push_back(prop);
        for (int16_t plane : {int16_t(0), deck}) {
            Wall(Box(rect), plane);
            for (int side : {0, 1}) {
                PathingRecord& portal = records.end()[side ? -2 : -4];
                portal = {portal.place, plane, kPathingPortal | kPathingOpenOnFirstSide | kPathingOpenOnSecondSide,
                          int16_t(2 * deck + side), plane ? int16_t(0) : deck};
            }
        }
        portalEnds.insert(portalEnds.end(), {{rect.x, rect.y}, {rect.x, rect.w}, {rect.z, rect.y}, {rect.z, rect.w}});
        return Seed({(rect.x + rect.z) / 2, (rect.y + rect.w) / 2 - 20}, deck);
    }
    TestLand& Flat(uint32_t samplesASide) {
        samples = samplesASide;
        heights.assign(samples * samples, 0);
        params.rect = {0, 0, float(samples) * 96, float(samples) * 96};
        return *this;
    }

    PathSources Sources() {
        std::ranges::stable_sort(records, {}, &PathingRecord::plane);
        return {params, heights, samples, samples, records, portalEnds, planeProps, obstacles};
    }
    // Without a terrain, there are only the walls.
    bool Gather(IPath::PathBuildInput& input) {
        PathSources sources = Sources();
        return samples ? IPath::PathDataGather(sources, seeds, input) : IPath::PathDataAddRecords(records, input);
    }
    Array<uint8_t> Expand() {  // returns an empty array if this fails
        IPath::PathBuildInput input;
        MsProgress progress;
        Array<uint8_t> bytes;
        if (!Gather(input) || !IPath::PathWriteLayer(Sources(), {}, input, progress, bytes)) bytes.Clear();
        return bytes;
    }
    Paths Load() { return Import(BytesOf(Expand())); }

    MapParams params = {{0, 0, 3072, 3072}, 1 << kMapVersionShift};
    uint32_t samples = 0;
    std::vector<float> heights;
    std::vector<Vec2> seeds;  // the points on the terrain from which the walkable ground is found
    std::vector<PathingRecord> records;
    std::vector<Vec2> portalEnds;
    std::vector<uint16_t> planeProps = {0};
    std::vector<Circle> obstacles;
};

// A room with a bridge in the middle. Players can also walk round the bridge.
inline TestLand BridgedRoom() {
    return TestLand().Wall(TestLand::Box({0, 0, 1000, 1000})).Seed({100, 100}).Bridge({400, 300, 600, 700});
}

struct Dice {
    float operator()(float low, float high) { return low + (high - low) * float(engine() % 65536) / 65536; }
    std::mt19937 engine;
};

// Steep hills in a plain.
inline TestLand HillyLand(uint32_t number, uint32_t samples) {
    Dice dice{std::mt19937(number)};
    TestLand land = TestLand().Flat(samples);
    for (uint32_t hill = 0; hill < samples * samples / 200; ++hill) {
        float x = dice(0, float(samples)), y = dice(0, float(samples)), width = dice(1, 2.5f), height = dice(150, 500);
        for (uint32_t i = 0; i < land.heights.size(); ++i) {
            float away = std::hypot(float(i % samples) - x, float(i / samples) - y) / width;
            land.heights[i] -= height * std::exp(-away * away);
        }
    }
    land.seeds = {{float(samples) * 48 + 20, float(samples) * 48 + 30}};
    return land;
}

// Hills, a river from north to south with a bridge, and houses at any angle, which may overlap.
struct RiverLand : TestLand {
    explicit RiverLand(uint32_t number) : TestLand(HillyLand(number, 32)) {
        Dice dice{std::mt19937(~number)};
        for (uint32_t row = 0; row < samples; ++row) std::fill_n(&heights[row * samples + 15], 3, 300.0f);
        float south = 12 * std::floor(dice(30, 200));
        bridge = {1248, south, 1824, south + 240};
        Bridge(bridge);
        seeds = {{1150, south + 130}, {1922, south + 130}};
        for (uint32_t i = 0; i < heights.size(); ++i)  // no hill stands on a seed
            if (std::abs(3072 - float(i / samples) * 96 - seeds[0].y) < 200 && i % samples - 10 < 13)
                heights[i] = std::max(heights[i], 0.0f);
        for (int house = 0; house < 8; ++house) {
            Vec2 middle = {dice(0, 3072), dice(0, 3072)};
            float angle = house % 2 ? dice(0, 3) : 0, length = dice(80, 300), width = dice(80, 200);
            Corners corners = Box({-length, -width, length, width});
            for (Vec2& c : corners)
                c = {std::round(middle.x + c.x * std::cos(angle) - c.y * std::sin(angle)),
                     std::round(middle.y + c.x * std::sin(angle) + c.y * std::cos(angle))};
            Wall(corners);
        }
    }
    Vec4 bridge;
};
