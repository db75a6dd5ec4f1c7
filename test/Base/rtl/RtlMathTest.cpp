#include <gtest/gtest.h>

#include <cmath>

#include "Base/rtl/RtlMath.h"

namespace {

TEST(RtlMath, RoundsHalvesToEven) {
    struct {
        float x;
        int32_t nearest, up, down;
    } cases[] = {
        {2.5f, 2, 3, 2},
        {3.5f, 4, 4, 3},
        {-2.5f, -2, -2, -3},
        {-0.5f, 0, 0, -1},
        {1.0f, 1, 1, 1},
        {0.49f, 0, 1, 0},
        {-1e-10f, 0, 0, -1},
        {2097151, 2097151, 2097151, 2097151},
        {-2097151, -2097151, -2097151, -2097151},
    };
    for (auto [x, nearest, up, down] : cases) {
        EXPECT_EQ(MathRoundInt(x), nearest) << x;
        EXPECT_EQ(MathCeilInt(x), up) << x;
        EXPECT_EQ(MathFloorInt(x), down) << x;
        if (x < 0) continue;
        EXPECT_EQ(MathRoundUInt(x), uint32_t(nearest)) << x;
        EXPECT_EQ(MathCeilUInt(x), uint32_t(up)) << x;
        EXPECT_EQ(MathFloorUInt(x), uint32_t(down)) << x;
    }
    EXPECT_EQ(MathRoundUInt(-0.5f), 0u);
    EXPECT_EQ(MathFloorUInt(4194303), 4194303u);
    EXPECT_EXIT(MathRoundInt(2'097'152), ::testing::ExitedWithCode(1), "");
    EXPECT_EXIT(MathRoundInt(__builtin_nanf("")), ::testing::ExitedWithCode(1), "");
}

TEST(RtlMath, ApproximatesTheSameToTheLastBit) {
    EXPECT_EQ(std::bit_cast<uint32_t>(MathFastRecip(10)), 0x3DCC7B03u);
    EXPECT_EQ(std::bit_cast<uint32_t>(MathFastRsqrt(10)), 0x3EA167AFu);
    EXPECT_EQ(std::bit_cast<uint32_t>(MathFastSqrt(10)), 0x404B0469u);
    for (float x = 1e-6f; x < 1e6f; x *= 1.01f) {
        EXPECT_NEAR(MathFastRecip(x) * x, 1, 0.002) << x;
        EXPECT_NEAR(MathFastRsqrt(x) * std::sqrt(x), 1, 0.004) << x;
        EXPECT_NEAR(MathFastSqrt(x) / std::sqrt(x), 1, 0.004) << x;
    }
}

TEST(RtlMath, FindsWhereLinesMeet) {
    float t1 = 7, t2 = 7;
    EXPECT_TRUE(MathIntersectLines2d({0, 0}, {4, 0}, {1, -1}, {0, 4}, t1, t2));
    EXPECT_EQ(t1, 0.25f);
    EXPECT_EQ(t2, 0.25f);
    EXPECT_FALSE(MathIntersectLines2d({0, 0}, {1, 1}, {1, 0}, {2, 2}, t1, t2));
    EXPECT_EQ(t1, 0.25f);

    struct {
        Vec2 p, dp, q, dq;
        bool doMeet;
    } segments[] = {
        {{0, 0}, {4, 0}, {1, -1}, {0, 4}, true}, {{0, 0}, {4, 0}, {1, 3}, {0, -4}, true},
        {{0, 0}, {4, 0}, {4, 0}, {0, 1}, true},  {{0, 0}, {4, 0}, {5, -1}, {0, 4}, false},
        {{0, 0}, {4, 0}, {1, 1}, {0, 4}, false}, {{0, 0}, {4, 0}, {1, 0}, {4, 0}, false},
    };
    for (const auto& [p, dp, q, dq, doMeet] : segments)
        EXPECT_EQ(MathSegmentsIntersect2d(p, dp, q, dq), doMeet) << q.x << " " << q.y;
}

TEST(RtlMath, FindsWhereALineCutsACircle) {
    constexpr Circle kCircle = {{10, 0}, 5};
    struct {
        Vec2 p, d;
        bool hasRoots, doesTouch;
        float t1, t2;
    } cases[] = {
        {{0, 0}, {10, 0}, true, true, 0.5f, 1.5f}, {{0, 0}, {4, 0}, true, false, 1.25f, 3.75f},
        {{9, 0}, {2, 0}, true, true, -2, 3},       {{20, 0}, {5, 0}, true, false, -3, -1},
        {{0, 6}, {20, 0}, false, false, 7, 7},     {{10, 0}, {0, 0}, false, false, 7, 7},
    };
    for (const auto& [p, d, hasRoots, doesTouch, expected1, expected2] : cases) {
        float t1 = 7, t2 = 7;
        EXPECT_EQ(MathIntersectLineCircle2d(kCircle, p, d, t1, t2), doesTouch) << p.x;
        EXPECT_EQ(MathIntersectLineCircle2dRoots(kCircle, p, d, t1, t2), hasRoots) << p.x;
        EXPECT_EQ(t1, expected1) << p.x;
        EXPECT_EQ(t2, expected2) << p.x;
    }
}

TEST(RtlMath, FindsTheClosestPointOfASegment) {
    float t;
    EXPECT_EQ(MathDistSqPointSegment2dT({1, 3}, {0, 0}, {4, 0}, t), 9);
    EXPECT_EQ(t, 0.25f);
    EXPECT_EQ(MathDistSqPointSegment2d({-3, 4}, {0, 0}, {4, 0}), 25);
    EXPECT_EQ(MathDistSqPointSegment2dT({3, 4}, {0, 0}, {0, 0}, t), 25);
    EXPECT_EQ(t, 1);
    EXPECT_EQ(MathClosestPointOnSegment3d({1, 3, 5}, {0, 0, 0}, {4, 0, 0}), (Vec3{1, 0, 0}));
    EXPECT_EQ(MathClosestPointOnSegment3d({9, 3, 5}, {0, 0, 0}, {4, 0, 0}), (Vec3{4, 0, 0}));
}

TEST(RtlMath, PlaneFacesWhereItsPointsTurnLeft) {
    EXPECT_EQ(MathPlaneFromPoints({0, 0, 2}, {4, 0, 2}, {4, 4, 2}), (Vec4{0, 0, 1, -2}));
    EXPECT_EQ(MathPlaneFromPoints({4, 4, 2}, {4, 0, 2}, {0, 0, 2}), (Vec4{0, 0, -1, 2}));
}

TEST(RtlMath, ZeroVectorHasNoDirection) {
    Vec3 v = {};
    EXPECT_FALSE(MathVec3NormalizeInPlace(v));
    EXPECT_EQ(v, Vec3{});
    EXPECT_EQ(MathVec2Normalize({}), Vec2{});
    EXPECT_EQ(MathVec3Normalize({0, 3, 4}), (Vec3{0, 0.6f, 0.8f}));
}

TEST(RtlMath, SmoothDampArrivesWithoutOvershooting) {
    MathSmoothDamp state = {.smoothTime = 0.5f, .current = 0, .target = 10, .velocity = 0};
    float previous = -1;
    for (int i = 0; i < 100; ++i) {
        MathSmoothDampUpdate(state, 0.03f);
        EXPECT_GE(state.current, previous);
        EXPECT_LE(state.current, 10);
        previous = state.current;
    }
    EXPECT_NEAR(state.current, 10, 0.01f);
}

}  // namespace
