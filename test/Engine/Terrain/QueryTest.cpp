// Compares the queries with a plain search through all triangles.

#include <gtest/gtest.h>

#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Terrain/TrnTriangles.h"
#include "sample/pack/Noise.h"
#include "test/Engine/Terrain/TerrainStage.h"

namespace {

using Corners = std::array<Vec3, 3>;

// Returns where a line meets a triangle, from either side, as a multiple of `way`.
std::optional<double> Meet(const Corners& corners, const Vec3& start, const Vec3& way) {
    auto volume = [](const Vec3& a, const Vec3& b, const Vec3& c) {
        return double(a.x) * (double(b.y) * c.z - double(b.z) * c.y) +
               double(a.y) * (double(b.z) * c.x - double(b.x) * c.z) +
               double(a.z) * (double(b.x) * c.y - double(b.y) * c.x);
    };
    const Vec3 first = corners[1] - corners[0], second = corners[2] - corners[0], from = start - corners[0];
    const double whole = volume(first, second, way), u = volume(from, second, way) / whole,
                 v = volume(first, from, way) / whole;
    if (!(u >= -1e-6 && v >= -1e-6 && u + v <= 1 + 1e-6)) return {};
    return -volume(first, second, from) / whole;
}

float AltitudeOn(const std::vector<Corners>& triangles, Vec2 place) {
    for (const Corners& corners : triangles)
        if (const auto z = Meet(corners, {place.x, place.y, 0}, {0, 0, 1})) return float(*z);
    return INFINITY;
}

void ExpectNear(const Vec3& is, const Vec3& wanted) {
    EXPECT_LT(Vec3LengthSquared(is - wanted), 1e-5f) << is.x << " " << is.y << " " << is.z;
}

class Queries : public testing::Test {
protected:
    static float Hills(uint32_t column, uint32_t row) {
        return -300 * NoiseWaves({float(column) / 14, float(row) / 14}, 2, 4);
    }
    Queries() { RandomSeed(m_random, 3); }

    float Random(float from, float to) { return from + (to - from) * RandomNextFloat(m_random); }
    // A third of the places are on grid lines or on the rim, where rounding matters.
    Vec2 RandomPlace(float beyond = 0) {
        auto along = [&](float length) {
            const float at = Random(-beyond, length + beyond), kind = Random(0, 1);
            return kind < 0.05f ? 0 : kind < 0.1f ? length : kind < 0.33f ? 96 * std::round(at / 96) : at;
        };
        return {along(6144), -along(6144)};
    }

    std::vector<Corners> Grid(const Circle& near = {{}, 1e5f}) const {
        std::vector<Corners> triangles;
        auto at = [](uint32_t x, uint32_t y) { return Vec3{96 * float(x), -96 * float(y), Hills(x, y)}; };
        GridRect{0, 0, 64, 64}.ForEach([&](uint32_t x, uint32_t y) {
            if (std::hypot(96 * float(x) - near.center.x, 96 * float(y) + near.center.y) > near.radius + 140) return;
            triangles.push_back({at(x, y), at(x + 1, y), at(x, y + 1)});
            triangles.push_back({at(x + 1, y), at(x + 1, y + 1), at(x, y + 1)});
        });
        return triangles;
    }

    // Returns the triangles that the device gets, from far enough away for several levels of detail.
    std::vector<Corners> Drawn() {
        TrnUpdateFrame(*terrain, {-4000, -1000, -500}, {});
        std::vector<Corners> triangles;
        terrain->map.AllChunks().ForEach([&](uint32_t column, uint32_t row) {
            const std::vector<uint16_t> indices = TrnChunkEmitIndices(*terrain->chunks.Find({column, row}));
            for (size_t i = 0; i < indices.size(); ++i) {
                if (i % 3 == 0) triangles.emplace_back();
                const TrnVertex vertex = g_trnTables.vertices[indices[i]];
                triangles.back()[i % 3] = terrain->map.Point(32 * column + vertex.x, 32 * row + vertex.y);
            }
        });
        EXPECT_LT(triangles.size(), 6000u);
        return triangles;
    }

    // Returns the highest ground under a disc, which is on the disc's rim or at a corner.
    static float Summit(std::vector<Corners> triangles, const Circle& disc) {
        auto distance = [&](const Vec3& at) { return std::hypot(at.x - disc.center.x, at.y - disc.center.y); };
        std::erase_if(triangles, [&](const Corners& corners) {
            return distance(corners[0]) >
                   disc.radius + 1.5f * std::hypot(corners[1].x - corners[2].x, corners[1].y - corners[2].y);
        });
        float summit = INFINITY;
        for (int step = 0; step < 360; ++step) {
            const Vec2 way = {std::cos(float(step) * kMathDegree), std::sin(float(step) * kMathDegree)};
            summit = std::min(summit, AltitudeOn(triangles, disc.center + way * disc.radius));
        }
        return summit;
    }

    const TrnTerrainPtr terrain = MakeTerrain(2, 2, Hills);

private:
    RandomPm m_random;
};

TEST_F(Queries, AltitudesAreThoseOfTheTriangles) {
    const std::vector<Corners> drawn = Drawn();
    for (int i = 0; i < 300; ++i) {
        const Circle disc = {RandomPlace(), i % 2 ? 1 : Random(1, 47)};  // too small to hold a whole edge
        float z, drawnZ;
        ASSERT_TRUE(TrnQueryAltitude(*terrain, disc, z) && TrnQueryAltitudeLod(*terrain, disc, drawnZ));
        ASSERT_NEAR(z, Summit(Grid(disc), disc), 0.3f) << i;
        ASSERT_NEAR(drawnZ, Summit(drawn, disc), 0.3f) << i;
    }
}

TEST_F(Queries, LinesHitWhatASearchFinds) {
    const std::vector<Corners> triangles = Grid();
    int hits = 0;
    for (int i = 0; i < 400; ++i) {
        const Vec2 from = RandomPlace(800), to = i % 10 ? RandomPlace(800) : from + Vec2{1, -1};
        const Vec3 start = {from.x, from.y, Random(-700, 100)}, end = {to.x, to.y, Random(-200, 400)},
                   way = end - start;
        if (!terrain->map.Contains(from) && !terrain->map.Contains(to) && (from.x == to.x || from.y == to.y)) continue;
        double wanted = 2;
        for (const Corners& corners : triangles) {
            const Vec3 up = Vec3Cross(corners[1] - corners[0], corners[2] - corners[0]);
            if (Vec3Dot(up, way) >= 0) continue;
            if (const double at = Meet(corners, start, way).value_or(2); at >= 0 && at <= 1)
                wanted = std::min(wanted, at);
        }
        float fraction;
        ASSERT_EQ(TrnIntersectSegmentFraction(*terrain, start, end, fraction), wanted <= 1) << i;
        if (wanted > 1) continue;
        ASSERT_NEAR(fraction, wanted, 1e-3) << i;
        ++hits;
    }
    EXPECT_GT(hits, 150);
}

TEST_F(Queries, ALaidLineFollowsTheDrawnGroundToItsEnd) {
    const std::vector<Corners> drawn = Drawn();
    for (int i = 0; i < 60; ++i) {
        const Vec2 from = i % 2 ? RandomPlace() : Vec2{3072, -96 * float(i)};
        // Every other line follows the edges of triangles.
        const Vec2 to = i % 2 ? RandomPlace() : from + (i % 3 ? Vec2{0, -288} : Vec2{-288, -288});
        if (!terrain->map.Contains(from) && !terrain->map.Contains(to)) continue;
        std::vector<Vec3> line;
        ASSERT_TRUE(TrnQueryLine(*terrain, from, to, line));
        ASSERT_LT(std::hypot(line.back().x - to.x, line.back().y - to.y), 0.2f) << i;
        for (size_t k = 1; k < line.size(); ++k) {
            const Vec3 middle = (line[k - 1] + line[k]) * 0.5f;
            ASSERT_NEAR(middle.z, AltitudeOn(drawn, TrnFlat(middle)), k == 1 ? 1 : 0.2f) << i << " " << k;
            ASSERT_GT(Vec2Dot(TrnFlat(line[k] - line[k - 1]), to - from), 0) << i << " " << k;
        }
    }
    std::vector<Vec3> line;
    EXPECT_FALSE(TrnQueryLine(*terrain, {-5, 1}, {-9, 2}, line));
    EXPECT_EQ(line, (std::vector<Vec3>{{-5, 1, 0}, {-9, 2, 0}}));
}

TEST_F(Queries, DecalsGetTheTrianglesUnderThem) {
    const std::vector<Corners> drawn = Drawn();
    auto altitudeIn = [](const GrKeptTriangles& kept, Vec2 place) {
        float depth = 5000;
        return GrGeosetIntersectCone(kept.geoset, {place.x, place.y, -1000}, {0, 0, 1}, 0, depth) ? depth - 1000
                                                                                                  : INFINITY;
    };
    constexpr Circle kDisc = {{3000, -3100}, 400};
    GrKeptTriangles disc, area;
    EXPECT_TRUE(TrnBuildDiscGeoset(*terrain, kDisc, disc));
    EXPECT_TRUE(TrnBuildAreaGeoset(*terrain, {{{3000, -2500}, {3600, -3100}, {3000, -3700}, {2400, -3100}}}, area));
    for (int i = 0; i < 100; ++i) {
        const Vec2 place = kDisc.center + Vec2{Random(-280, 280), Random(-280, 280)};
        for (const GrKeptTriangles* kept : {&disc, &area})
            ASSERT_NEAR(altitudeIn(*kept, place), AltitudeOn(drawn, place), 0.1f);
    }
    for (const GrKeptTriangles* kept : {&disc, &area}) EXPECT_EQ(altitudeIn(*kept, {2250, -2350}), INFINITY);

    const HGrGeoset before = disc.geoset;
    EXPECT_FALSE(TrnBuildDiscGeoset(*terrain, kDisc, disc));
    EXPECT_EQ(disc.geoset.Get(), before);
    for (const Circle& nowhere : {Circle{{INFINITY, INFINITY}, 50}, {{NAN, -100}, 50}, {kDisc.center, 0}}) {
        EXPECT_TRUE(TrnBuildDiscGeoset(*terrain, nowhere, disc));
        EXPECT_FALSE(disc.geoset);
        EXPECT_TRUE(TrnBuildDiscGeoset(*terrain, kDisc, disc));
    }
}

TEST(TerrainQueries, APeakReadsLowerUnderAWiderDisc) {
    const TrnTerrainPtr terrain =
        MakeTerrain(1, 1, [](uint32_t x, uint32_t y) { return x == 5 && y == 5 ? -100.0f : 0; });
    for (const auto& [radius, wanted] : {std::pair(0.0f, -99.26f), {20, -85.27f}, {50, -63.17f}, {300, -100}}) {
        float z;
        EXPECT_TRUE(TrnQueryAltitude(*terrain, {{480, -480}, radius}, z));
        EXPECT_NEAR(z, wanted, 0.01f);
    }
}

TEST(TerrainQueries, NormalsLeanDownhill) {
    const TrnTerrainPtr cell = MakeTerrain(1, 1, [](uint32_t x, uint32_t y) { return x == 1 && y == 0 ? -48.0f : 0; });
    ExpectNear(TrnQueryNormal(*cell, {10, -10}), {-0.447f, 0, -0.894f});
    ExpectNear(TrnQueryNormal(*cell, {90, -90}), {0, -0.447f, -0.894f});

    const TrnTerrainPtr slope = MakeTerrain(1, 1, [](uint32_t x, uint32_t y) { return 96 * float(x) - 48 * float(y); });
    constexpr Vec3 kNormal = {2 / 3.0f, 1 / 3.0f, -2 / 3.0f};
    for (Vec2 place :
         {Vec2{1000, -1000}, {0, 0}, {3072, 0}, {0, -3072}, {3072, -3072}, {3572, -3572}, {INFINITY, NAN}}) {
        ExpectNear(TrnQueryNormal(*slope, place), kNormal);
        ExpectNear(TrnQueryMeanNormal(*slope, {place, 400}), kNormal);
        Vec3 normal;
        if (float z; TrnQueryAltitude(*slope, {place, 20}, z, &normal)) ExpectNear(normal, kNormal);
        EXPECT_FALSE(TrnIsPointLit(*slope, place));
    }
}

TEST(TerrainQueries, ACreatedTerrainIsLevelUpToItsRim) {
    const TrnTerrainPtr terrain = TrnCreate({{0, 0, 6000, 3000}});
    EXPECT_EQ(TrnGetRect(*terrain), (Vec4{0, -72, 6144, 3000}));
    float z, length = 100000;
    EXPECT_TRUE(TrnQueryAltitude(*terrain, {{6144, -72}, 0}, z));
    EXPECT_EQ(z, -100);
    EXPECT_TRUE(TrnIntersectSegmentFraction(*terrain, {6100, -50, -200}, {6100, -50, -50}, z));
    EXPECT_FALSE(TrnIntersectSegment(*terrain, {50, 50, -40200}, {0, 0, 1}, length));
    EXPECT_TRUE(TrnIntersectSegment(*terrain, {50, 50, -30100}, {0, 0, 1}, length));
    EXPECT_NEAR(length, 30000, 0.1f);
}

TEST(TerrainQueries, LinesAlongTheEdgeOfAChunkHitTheGround) {
    const TrnTerrainPtr terrain = TrnCreate({{-6144, -6144, 6144, 6144}});
    for (float y : {-3072, 0, 3072})
        for (float beside : {-1, 0, 1})
            for (float way : {0, 800}) {
                float fraction = 0;
                const Vec3 start = {100, y + beside, -200};
                EXPECT_TRUE(TrnIntersectSegmentFraction(*terrain, start, start + Vec3{way, 0, 200}, fraction));
                EXPECT_NEAR(fraction, 0.5f, 1e-4f) << start.y << ' ' << way;
            }
}

TEST(TerrainQueries, TheBasePlaneCoversWhatIsLower) {
    const TrnTerrainPtr terrain = MakeTerrain(
        1, 1, [](uint32_t x, uint32_t) { return 50 + float(x); }, kTrnHasBasePlane);
    float z, fraction;
    Vec3 normal;
    EXPECT_TRUE(TrnQueryAltitude(*terrain, {{500, -500}, 5}, z, &normal));
    EXPECT_EQ(std::pair(z, normal), std::pair(0.0f, Vec3{0, 0, -1}));
    EXPECT_TRUE(TrnIntersectSegmentFraction(*terrain, {100, -100, -100}, {200, -100, 100}, fraction));
    EXPECT_EQ(fraction, 0.5f);
    // This line passes beside the terrain.
    EXPECT_FALSE(TrnIntersectSegmentFraction(*terrain, {100, -100, -10}, {-200, -100, 10}, fraction));
}

TEST(TerrainQueries, PlacesBecomeSamples) {
    const TrnTerrainPtr terrain = TrnCreate({{0, -6144, 6144, 0}});
    TrnSamplePlace sample;
    EXPECT_FALSE(TrnNearestSample(*terrain, {-49, 0}, sample));
    EXPECT_TRUE(TrnNearestSample(*terrain, {-47, -6190}, sample));
    EXPECT_EQ(sample, (TrnSamplePlace{0, 64}));

    GridRect samples;
    TrnSize span;
    EXPECT_TRUE(TrnWorldRectToSamples(*terrain, {770, -580, 1170, -380}, 1, samples, &sample, &span));
    EXPECT_EQ(std::tuple(samples, sample, span),
              std::tuple(GridRect{8, 4, 13, 7}, TrnSamplePlace{10, 5}, TrnSize{5, 3}));
    EXPECT_TRUE(TrnWorldRectToSamples(*terrain, {5800, -580, 6500, -380}, 8, samples));
    EXPECT_EQ(samples, (GridRect{56, 0, 64, 8}));
    EXPECT_FALSE(TrnWorldRectToSamples(*terrain, {-900, -580, -500, -380}, 1, samples));
}

}  // namespace
