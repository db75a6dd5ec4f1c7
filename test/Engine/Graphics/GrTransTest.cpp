#include <limits>
#include <numbers>

#include "Engine/Graphics/GrTrans.h"
#include "test/Engine/Graphics/Recorder.h"

namespace {

constexpr float kPi = std::numbers::pi_v<float>;

void ExpectNear(const Vec3& actual, const Vec3& expected, float tolerance) {
    EXPECT_NEAR(actual.x, expected.x, tolerance);
    EXPECT_NEAR(actual.y, expected.y, tolerance);
    EXPECT_NEAR(actual.z, expected.z, tolerance);
}

class GrTrans : public RecorderTest {
protected:
    // Looks along y from (0, -100, -50). z points down, and the field of view is 90° across the screen's diagonal.
    GrTrans() {
        GrTransLoadIdentity(kGrStackProjection);
        GrTransPerspectiveFov(kGrStackProjection, kPi / 2, 1000);
        GrTransLoadIdentity(kGrStackView);
        GrTransLookAt(kGrStackView, {0, -100, -50}, {0, 0, -50}, {0, 0, -1});
    }
};

TEST_F(GrTrans, ProjectsWithTheFarPlaneAtOne) {
    GrTransLoadIdentity(kGrStackProjection);
    GrTransFrustum(kGrStackProjection, {-64, -32, 64, 32}, 128);
    const GrMatrix& matrix = GrTransGetCurrent(kGrStackProjection);
    EXPECT_EQ(matrix.m[0][0], 1.0f / 64);
    EXPECT_EQ(matrix.m[1][1], 1.0f / 32);
    EXPECT_EQ(matrix.m[2][2], 1.0f / 128);
    EXPECT_EQ(matrix.flags, uint32_t(kGrMatrixScale | kGrMatrixNonUniform));
    GrMatrix4x4 d = GrMatrixToProjection4x4(matrix);
    EXPECT_EQ(d.m[0][0], 2);
    EXPECT_EQ(d.m[1][1], 4);
    EXPECT_FLOAT_EQ(d.m[2][2], 1.0009775f);
    EXPECT_FLOAT_EQ(d.m[3][2], -0.12512219f);
}

TEST_F(GrTrans, FindsPlacesBehindTheScreen) {
    Vec2 slopes = GrTransGetProjectionSlopes();
    EXPECT_NEAR(slopes.x, 0.8f, 1e-5f);
    EXPECT_NEAR(slopes.y, 0.6f, 1e-5f);
    ExpectNear(GrTransUnprojectPoint(GrDepth::kFar, 0.5f, 0.5f), {400, 900, -350}, 0.01f);
    ExpectNear(GrTransUnprojectDirection(0, 0), {0, 1, 0}, 0.01f);
}

TEST_F(GrTrans, FreezesWhatTheCameraSees) {
    GrRef<GrViewSnapshot> view = GrTransGetViewSnapshot();
    ExpectNear(view->points[0], {0, -100, -50}, 0.01f);
    ExpectNear(view->points[1], {-800, 900, 550}, 0.05f);
    ExpectNear(view->points[3], {800, 900, -650}, 0.05f);
    EXPECT_NEAR(view->depth, 999.02344f, 0.01f);

    struct {
        float y;
        bool isSeen;
        float depth;
    } cases[] = {{400, true, 0.4866f}, {904, true, 0.9901f}, {920, false, 0}, {-150, false, 0}};
    for (const auto& [y, isSeen, expected] : cases) {
        GrBounds bounds = GrBoundsFromBox({-8, y - 8, -58}, {8, y + 8, -42});
        float depth = 0;
        EXPECT_EQ(GrBoundsCullFrustum(bounds, view->Frustum(), depth), isSeen) << y;
        if (isSeen) {
            EXPECT_NEAR(depth, expected, 1e-3f) << y;
        }
    }

    GrTransPush(kGrStackWorld);
    EXPECT_EQ(GrTransGetViewSnapshot(), view);
    GrTransPop(kGrStackWorld);
    GrTransPush(kGrStackView);
    EXPECT_NE(GrTransGetViewSnapshot(), view);
    GrTransPop(kGrStackView);
}

TEST_F(GrTrans, HidesWhatLiesBehindAnOccluder) {
    const GrQuad wall = {{{-50, 0, -100}, {50, 0, -100}, {50, 0, 0}, {-50, 0, 0}}};
    GrTransSetOccluders({&wall, 1});
    GrFrustum frustum = GrTransGetViewSnapshot()->Frustum();
    float depth;
    EXPECT_FALSE(GrBoundsCullFrustum(GrBoundsFromBox({-5, 100, -55}, {5, 110, -45}), frustum, depth));
    EXPECT_TRUE(GrBoundsCullFrustum(GrBoundsFromBox({-5, -60, -55}, {5, -50, -45}), frustum, depth));
    EXPECT_TRUE(GrBoundsCullFrustum(GrBoundsFromBox({120, 100, -55}, {130, 110, -45}), frustum, depth));
}

TEST_F(GrTrans, RestoresTheTransformThatALevelBeganWith) {
    GrTransLoadIdentity(kGrStackWorld);
    GrTransTranslate(kGrStackWorld, {1, 2, 3});
    GrTransPush(kGrStackWorld);
    GrTransTranslate(kGrStackWorld, {10, 0, 0});
    GrTransRestore(kGrStackWorld, 1);
    EXPECT_EQ(GrTransGetCurrent(kGrStackWorld).m[0][3], 1);
    GrTransScaleUniform(kGrStackWorld, 2);
    GrTransPopInverse(kGrStackWorld);  // applies the inverse: half the size, around the origin at the time of the Push
    EXPECT_EQ(GrTransGetCurrent(kGrStackWorld).m[0][0], 0.5f);

    for (int i = 0; i < 29; ++i) GrTransPush(kGrStackBump);
    EXPECT_EXIT(GrTransPush(kGrStackBump), testing::ExitedWithCode(1), "");
    EXPECT_EXIT(GrTransRestore(kGrStackBump, 0), testing::ExitedWithCode(1), "");
    GrTransRestore(kGrStackBump, 1);
    GrTransPop(kGrStackBump, 29);
}

TEST_F(GrTrans, KeepsTheInverseOfTheProjection) {
    GrTransPush(kGrStackProjection);
    GrTransTranslate(kGrStackProjection, {3, 4, 5});
    GrTransScaleOffset(kGrStackProjection, {2, 3, 4}, {1, 1, 1});
    GrTransRotate(kGrStackProjection, {0, 0, 1}, 0.5f);
    GrTransTranslate(kGrStackProjection, {-1, 0, 2});
    GrTransStrip(kGrStackProjection, kGrPartTranslation);
    GrTransPop(kGrStackProjection);
    Vec3 point = {10, 20, 30};
    constexpr bool kByInverse = true;
    GrTransTransformPoints(kGrStackProjection, {&point, 1});
    GrTransTransformPoints(kGrStackProjection, {&point, 1}, kByInverse);
    ExpectNear(point, {10, 20, 30}, 0.01f);
}

TEST(GrBounds, ContainWhatTheyAreMadeOf) {
    const Vec3 points[] = {{0, 0, 0}, {4, 0, 0}, {0, 2, 0}, {0, 0, -6}};
    GrBounds bounds = GrBoundsFromPoints(4, points, sizeof(Vec3));
    EXPECT_EQ(bounds.sphere.center, (Vec3{2, 1, -3}));
    EXPECT_EQ(bounds.half, (Vec3{2, 1, 3}));
    EXPECT_NEAR(bounds.sphere.radius, 3.75f, 0.02f);
    EXPECT_FALSE(GrBoundsOverlapsBox(bounds, {4, 0, -6}, {5, 2, 0}));  // they only touch
    EXPECT_TRUE(GrBoundsOverlapsBox(bounds, {3, 1, -4}, {5, 2, 0}));
    const GrBounds floor = {{{0, 0, 0}, 9}, {5, 5, 0}};
    EXPECT_TRUE(GrBoundsOverlapsBox(floor, {-1, -1, -1}, {1, 1, 1}));
    const Vec3 farApart[] = {{0, 0, 0}, {1e20f, 1e20f, 1e20f}};
    EXPECT_EQ(GrBoundsFromPoints(2, farApart, sizeof(Vec3)).half, (Vec3{})) << "their distance can't be calculated";
}

TEST_F(GrTrans, SurvivesBoundsThatAreNotNumbers) {
    constexpr float kNan = std::numeric_limits<float>::quiet_NaN();
    for (const Vec3& broken : {Vec3{kNan, 0, 0}, {0, kNan, 0}, {0, 0, kNan}}) {
        const Vec3 points[] = {broken, {60, 60, 60}};
        float depth;
        GrBoundsCullFrustum(GrBoundsFromPoints(2, points, sizeof(Vec3)), GrTransGetViewSnapshot()->Frustum(), depth);
    }
}

}  // namespace
