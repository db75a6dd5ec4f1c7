#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "Engine/Model/Expand/MeshReduce.h"

namespace {

struct Mesh {
    // Adds squares between the points that `at` returns, except where `isHole` says so.
    void AddGrid(int side, auto at, auto isHole) {
        const size_t first = positions.size();
        for (int i = 0; i < (side + 1) * (side + 1); ++i) positions.push_back(at(i % (side + 1), i / (side + 1)));
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x)
                for (int corner : {0, 1, side + 2, 0, side + 2, side + 1})
                    if (!isHole(x, y)) indices.push_back(uint16_t(first + size_t(y * (side + 1) + x + corner)));
    }
    std::vector<uint16_t> Reduce(float threshold, std::vector<uint16_t> locked = {}) const {
        const MeshTriangles mesh = {positions, {}, indices};
        return MeshReduceToError(mesh, MeshBuildAdjacency(mesh), locked, threshold);
    }
    Vec3 Normal(const uint16_t* t) const {
        return Vec3Cross(positions[t[1]] - positions[t[0]], positions[t[2]] - positions[t[0]]);
    }

    std::vector<Vec3> positions;
    std::vector<uint16_t> indices;
};

// Each side of the cube has 4 x 4 squares, and vertices of its own.
Mesh MakeCube() {
    Mesh cube;
    for (int axis = 0; axis < 3; ++axis)
        for (float side : {-1.0f, 1.0f})
            cube.AddGrid(
                4,
                [&](int x, int y) {
                    const float p[] = {side * float(18 * x - 36), float(18 * y - 36), side * 36};
                    return Vec3{p[axis], p[(axis + 1) % 3], p[(axis + 2) % 3]};
                },
                [](int, int) { return false; });
    return cube;
}

TEST(MeshReduce, LeavesTheCornersOfACube) {
    const Mesh cube = MakeCube();
    EXPECT_EQ(cube.Reduce(0), cube.indices);
    const std::vector<uint16_t> reduced = cube.Reduce(0.01f);
    EXPECT_GE(reduced.size(), 3 * 12u);
    EXPECT_LE(reduced.size(), 3 * 14u);
    float volume = 0;
    for (size_t i = 0; i < reduced.size(); i += 3) {
        const float part = Vec3Dot(cube.Normal(&reduced[i]), cube.positions[reduced[i]]) / 6;
        EXPECT_GT(part, 0);
        volume += part;
    }
    EXPECT_FLOAT_EQ(volume, 72 * 72 * 72);
}

TEST(MeshReduce, KeepsALockedVertexWhoseTwinIsNot) {
    constexpr uint16_t kOnAnEdge = 2;
    const Mesh cube = MakeCube();
    auto isThere = [&](uint16_t index) { return cube.positions[index] == cube.positions[kOnAnEdge]; };
    EXPECT_FALSE(std::ranges::any_of(cube.Reduce(0.01f), isThere));
    EXPECT_TRUE(std::ranges::count(cube.Reduce(0.01f, {kOnAnEdge}), kOnAnEdge));
}

TEST(MeshReduce, TurnsNoTriangleOfAFlatWallOver) {
    for (int seed = 1; seed <= 20; ++seed) {
        Mesh wall;
        auto at = [&](int x, int y) {
            auto uneven = [&](int a, int b) {
                return float(30 * a) + 7 * std::sin(float(seed * (a * 7 + b * 13 + 1)));
            };
            return Vec3{uneven(x, y), uneven(y, x + 5), 0};
        };
        wall.AddGrid(10, at, [](int x, int y) { return x >= 3 && x < 6 && y >= 4 && y < 7; });
        const std::vector<uint16_t> reduced = wall.Reduce(5);
        EXPECT_LT(reduced.size(), wall.indices.size() * 2 / 3);
        for (size_t i = 0; i < reduced.size(); i += 3) ASSERT_GT(wall.Normal(&reduced[i]).z, 0) << seed;
    }
}

TEST(MeshReduce, WeldsWhatIsNearAndInNoLowerBin) {
    const struct {
        float first, second;
        bool isWelded;
    } cases[] = {{5.5f, 5.55f, true}, {5.5f, 5.7f, false}, {6.02f, 5.98f, true}, {5.98f, 6.02f, false}};
    for (const auto& c : cases) {
        const Vec3 positions[] = {{c.first, 0, 0}, {c.second, 0, 0}};
        EXPECT_EQ(MeshBuildAdjacency({positions, {}, {}}).seams.size(), size_t(c.isWelded))
            << c.first << " " << c.second;
    }
}

}  // namespace
