#include <gtest/gtest.h>

#include <random>

#include "Engine/Map/Sight/Sight.h"
#include "test/Engine/Map/Sight/Blocks.h"

namespace {

// Returns where a block around the origin stops a line from the west, as a fraction of the line. -1: the line passes.
float Reach(SightLayer& layer, uint32_t options = 0, float radius = 0, float fromX = -100) {
    float fraction = 7;
    return SightQuery(layer, {fromX, 0, 0}, {100, 0, 0}, options, fraction, radius) ? fraction : -1;
}

std::unique_ptr<SightLayer> Build(std::span<const SightPlacement> placements, const SightHulls& hulls) {
    return SightImport(Expand(placements, hulls));
}

TEST(Sight, HullsBlockByKindStateAndRadius) {
    constexpr uint32_t kGate = 9;
    const struct {
        uint32_t flags, state, options;
        float radius, fromX, reach;
    } cases[] = {
        {kSightSolid, 0, 0, 0, -100, 0.45f},
        {kSightSolid, 0, kSightCamera, 0, -100, -1},
        {kSightCamera, 0, kSightCamera, 0, -100, 0.45f},
        {kSightSolid | kSightCamera, 0, 0x10, 0, -100, -1},
        {kSightSolid, 0, 0x18, 0, -100, 0.45f},
        {kSightSolid | kSightOnlyInState1, 0, 0, 0, -100, -1},
        {kSightSolid | kSightOnlyInState1, 1, 0, 0, -100, 0.45f},
        {kSightSolid | kSightOnlyInState2, 1, 0, 0, -100, -1},
        {kSightSolid | kSightOnlyInState2, 2, 0, 0, -100, 0.45f},
        {kSightSolid, 0, 0, 10, -100, 0.4f},
        {kSightSolid, 0, 0, 0, 5, -1},  // from inside
        {kSightSolid, 0, 0, 1, 5, 0},
    };
    for (const auto& c : cases) {
        const auto layer = Build(std::array{At({0, 0, 0}, 1, kGate)}, {Block(c.flags, {10, 10, 10})});
        SightSetBlockerState(*layer, kGate, c.state);
        SightSetBlockerState(*layer, kGate + 1, 2);
        EXPECT_NEAR(Reach(*layer, c.options, c.radius, c.fromX), c.reach, 1e-4f) << &c - cases;
    }
}

TEST(Sight, TheTreeFindsWhatEachBlockerAloneWould) {
    std::mt19937 random(5);
    auto any = [&](float most) { return std::uniform_real_distribution(-most, most)(random); };
    const SightHulls hulls = {Block(kSightSolid, {40, 40, 40})};
    std::vector<SightPlacement> all;
    std::vector<std::unique_ptr<SightLayer>> alone;
    for (int i = 0; i < 200; ++i) {
        all.push_back(At({any(3000), any(3000), 0}, i == 50 ? 50 : 2 + any(1)));
        alone.push_back(Build({&all.back(), 1}, hulls));
    }
    const auto layer = Build(all, hulls);
    EXPECT_EQ(layer->blockers.size(), all.size());
    EXPECT_EQ(layer->models.size(), 1u);
    for (int i = 0; i < 300; ++i) {
        const Vec3 from = {any(3000), any(3000), any(30)}, to = {any(3000), any(3000), any(30)};
        float expected = 1, fraction = 1;
        for (const auto& one : alone)
            if (SightQuery(*one, from, to, 0, fraction)) expected = std::min(expected, fraction);
        EXPECT_EQ(SightQuery(*layer, from, to, 0, fraction), expected < 1);
        EXPECT_EQ(fraction, expected);
    }
}

TEST(Sight, HullsWithoutAreaOrSizeAreHarmless) {
    const std::vector<SightPlacement> walls(6, At({7, 0, 0}));
    const auto layer = Build(walls, {Block(kSightSolid, {0, 10, 10})});
    EXPECT_NEAR(Reach(*layer, 0, 1), 0.53f, 1e-4f);
    EXPECT_TRUE(Build(std::array{At({0, 0, 0}, 0)}, {Block(kSightSolid, {10, 10, 10})})->blockers.empty());
    EXPECT_TRUE(Build(walls, {Block(kSightSolid, {10, 10, 10}), {kSightSolid, {{1, 0, 0, 0}}}})->blockers.empty());
}

TEST(Sight, ExpandsToTheBytesThatOthersRead) {
    const std::vector<uint8_t> nothing = {'T', 'H', 'G', 'S', 2, 0, 0, 0, 0, 16, 0, 0, 0, 0, 0, 0, 0, 0,   0, 0, 0, 0,
                                          0,   0,   0,   0,   0, 0, 0, 1, 0, 0,  0, 0, 2, 0, 0, 0, 0, 255, 0, 0, 0, 0};
    EXPECT_EQ(Expand({}, {}), nothing);
}

TEST(Sight, DamagedLayersAreRefused) {
    const std::vector<uint8_t> whole = Expand(std::array{At({0, 0, 0})}, {Block(kSightSolid, {10, 10, 10})});
    ASSERT_TRUE(SightImport(whole));
    for (size_t size = 0; size < whole.size(); ++size) EXPECT_FALSE(SightImport({whole.data(), size})) << size;
    constexpr size_t kChild = 13, kBlockerNumber = 29, kHullList = 38;
    for (size_t at : {kChild, kBlockerNumber, kHullList}) {
        std::vector<uint8_t> damaged = whole;
        damaged[at] = 200;
        EXPECT_FALSE(SightImport(damaged)) << at;
    }
}

}  // namespace
