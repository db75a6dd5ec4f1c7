// The geometry of shadows, footprints, the trail and ribbons, without a device.
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <set>

#include "View/Marks/AvFootprintShape.h"
#include "View/Marks/AvRibbon.h"
#include "View/Marks/AvShadowShape.h"
#include "View/Marks/AvTrail.h"

namespace {

TEST(ShadowShape, TheSunCastsTheShadowAlongX) {
    AvShadowExtent extent;
    extent.Fit(40, 70);
    const AvShadowSun sun(std::numbers::pi_v<float> / 4);
    const Vec4 rect = sun.GroundRect(extent);
    EXPECT_EQ((Vec3{rect.x, rect.y, rect.w}), (Vec3{-50, -50, 50}));
    EXPECT_NEAR(rect.z, 130, 0.01);
    const AvShadowCamera camera = sun.CameraFor(extent, {100, 200, -30});
    EXPECT_NEAR(camera.window.right, 63.64, 0.01);
    EXPECT_NEAR(camera.eye.x, -8738.83, 0.01);
    EXPECT_NEAR(camera.eye.z, -8908.83, 0.01);
    EXPECT_NEAR(AvShadowSun(0.01f).GroundRect(extent).z, 50 + 80 / std::tan(0.69813), 0.01);  // finite even at dusk
}

TEST(ShadowShape, KeepsTheAmbientLightAndFadesWithDistance) {
    const MapEnvLight light = {{255, 200, 200}, 0.7f, {128, 255, 255}, 0.8f, 1};
    EXPECT_EQ(AvShadowDarkening(light, AvShadowStrengthAt(1200)), 0xFF000000 | 63 << 16 | 63 << 8 | 38);
    EXPECT_EQ(AvShadowDarkening(light, AvShadowStrengthAt(1600)), 0xFF000000);
    EXPECT_EQ(AvShadowDarkening({{9, 9, 9}, 0, {255, 255, 255}, 2, 1}, 1), 0xFFFFFFFF);
}

TEST(ShadowShape, GrowsAtOnceAndShrinksLate) {
    AvShadowExtent extent;
    extent.Fit(40, 70);
    EXPECT_TRUE(extent.Fit(120, 70));
    for (int frame = 1; frame < 500; ++frame) ASSERT_FALSE(extent.Fit(frame == 7 ? 60 : 55, 70));
    EXPECT_EQ(extent.radius, 130);
    EXPECT_TRUE(extent.Fit(55, 70));
    EXPECT_EQ(extent.radius, 60);
}

AvPrintShape CutAt(Vec2 at, AvGroundQuery ground) {
    const AvPrintVertex corners[] = {{{at.x + 7, at.y + 3.5f, 0}, {0, 0}},
                                     {{at.x + 7, at.y - 3.5f, 0}, {1, 0}},
                                     {{at.x - 7, at.y - 3.5f, 0}, {1, 1}},
                                     {{at.x - 7, at.y + 3.5f, 0}, {0, 1}}};
    AvPrintShape shape;
    AvPrintCut(corners, ground, shape);
    return shape;
}

TEST(FootprintShape, IsCutAlongTheTerrainsTriangles) {
    const AvPrintShape shape = CutAt({100, 100}, [](Vec2) { return -100.0f; });
    EXPECT_EQ(shape.vertices.size(), 8u);
    EXPECT_EQ(shape.indices.size(), 18u);

    // Ground that bends at every edge of its triangles.
    const AvGroundQuery creased = [](Vec2 p) {
        auto zigzag = [](float v) { return std::abs(std::remainder(v, 192.0f)); };
        return zigzag(p.x) + zigzag(p.y) + zigzag(p.y - p.x);
    };
    for (Vec2 at : {Vec2{40, 10}, {40, 41}, {97, 95}, {-190, 1}, {-50, -146}, {290, -93}}) {
        const AvPrintShape print = CutAt(at, creased);
        float area = 0;
        for (size_t i = 0; i < print.indices.size(); i += 3) {
            auto corner = [&](size_t n) { return print.vertices[print.indices[i + n]].position; };
            const Vec3 middle = Vec3DivScalar(corner(0) + corner(1) + corner(2), 3);
            EXPECT_NEAR(middle.z, creased({middle.x, middle.y}) - 1, 0.01) << at.x;
            area += Vec3Cross(corner(2) - corner(0), corner(1) - corner(0)).z / 2;
        }
        EXPECT_NEAR(area, 14 * 7, 0.05);
        for (const AvPrintVertex& vertex : print.vertices)
            EXPECT_NEAR(vertex.uv.y, (at.x + 7 - vertex.position.x) / 14, 1e-4);
    }
}

TEST(FootprintShape, ANewPrintNeverWritesOverOneThatIsDrawn) {
    AvPrintRing ring;
    const uint16_t indices[] = {0, 1, 2, 3, 4, 5};
    for (int print = 0; print < 127; ++print) ring.Add(4, {indices, 4});
    for (int print = 0; print < 400; ++print) {
        const uint32_t count = print % 2 ? 4 : 6;
        const uint32_t first = ring.Add(count, {indices, count});
        const std::span<const uint16_t> drawn = ring.Indices();
        ASSERT_EQ(std::set(drawn.begin(), drawn.end()).size(), drawn.size());
        ASSERT_EQ(drawn[drawn.size() - count], first);
        ASSERT_GT(drawn.size(), 500u);
    }
    EXPECT_EQ(ring.VertexCount(), 508u);
}

TEST(Trail, KeepsItsPointsApart) {
    AvTrailReset({-3072, -3072, 3072, 3072});
    for (Vec2 point : {Vec2{100, 200}, {1000, 200}, {1240, 200}, {1300, 200}, {3072, 0}, {NAN, 0}, {-3072, -3072}})
        AvTrailAddPoint(point);
    std::vector<uint16_t> expected(6 * 6);
    expected[0] = 0x8000;
    expected[2 * 6 + 2] = 0x8D2F;
    expected[2 * 6 + 3] = 0x8D32;
    EXPECT_EQ(AvGetTrailGrid().cells, expected);
    AvTrailFree();
}

constexpr ConstStreak kBlade = {.segmentCap = 128, .fadeSeconds = 0.1f, .alpha = 32};
AvRibbon::Edge EdgeAt(float x, float y) { return {Vec3{x, y, 0}, Vec3{x, y, -20}}; }

TEST(Ribbon, GrowsAndFadesAtItsRates) {
    AvRibbon ribbon(kBlade, 0.5f, EdgeAt(0, 0));
    for (int frame = 1; frame <= 4; ++frame) ribbon.Advance(0.01f, EdgeAt(float(frame), 0));
    EXPECT_EQ(ribbon.Segments().size(), 10u);
    ribbon.Advance(0.01f, EdgeAt(5, 0));
    EXPECT_EQ(ribbon.Segments()[0][2].color >> 24, 20u);
    EXPECT_FALSE(ribbon.Advance(0.01f, std::nullopt));
}

TEST(Ribbon, BendsThroughALongFrame) {
    AvRibbon ribbon({.segmentCap = 8, .fadeSeconds = 100, .alpha = 255}, 8, EdgeAt(0, 0));
    ribbon.Advance(1, EdgeAt(10, 0));
    ribbon.Advance(2, EdgeAt(20, 10));
    EXPECT_EQ(ribbon.Segments()[1][2].position, (Vec3{15, 4.0625f, 0}));
    EXPECT_EQ(ribbon.Segments()[2][1].position, ribbon.Segments()[1][2].position);
    EXPECT_EQ(ribbon.BoundsMax(), (Vec3{20, 10, 0}));
}

TEST(Ribbon, EndsInTimeAtAnyFrameRate) {
    for (float rate : {30.0f, 144.0f, 1000.0f, 20000.0f}) {
        AvRibbon ribbon(kBlade, 0.5f, EdgeAt(0, 0));
        float age = 0;
        while (age < 1 && ribbon.Advance(1 / rate, EdgeAt(age, 0))) age += 1 / rate;
        EXPECT_NEAR(age, 0.6, 0.05) << rate;
        EXPECT_LT(ribbon.Segments().size(), 50u);
    }
}

}  // namespace
