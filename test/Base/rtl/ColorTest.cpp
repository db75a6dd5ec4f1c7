#include <gtest/gtest.h>

#include "Base/rtl/Color.h"

namespace {

TEST(Color, ConvertsToHslAndBack) {
    struct {
        Vec3 rgb, hsl;
    } cases[] = {
        {{1, 0, 0}, {0, 1, 0.5f}},
        {{0, 1, 0}, {1 / 3.f, 1, 0.5f}},
        {{0, 0, 1}, {2 / 3.f, 1, 0.5f}},
        {{1, 0.5f, 0.75f}, {11 / 12.f, 1, 0.75f}},
        {{0.2f, 0.3f, 0.1f}, {0.25f, 0.5f, 0.2f}},
        {{0.4f, 0.4f, 0.4f}, {0, 0, 0.4f}},
    };
    auto expectNear = [](const Vec3& a, const Vec3& b) {
        Vec3 difference = a - b;
        EXPECT_LT(Vec3LengthSquared(difference), 1e-10f) << a.x << " " << a.y << " " << a.z;
    };
    for (const auto& [rgb, hsl] : cases) {
        expectNear(ColorRgbToHsl(rgb), hsl);
        expectNear(ColorHslToRgb(hsl), rgb);
    }
}

TEST(Color, AverageIsRoundedUp) {
    const ColorBytes colors[] = {{{0, 10, 255}}, {{1, 20, 255}}};
    EXPECT_EQ(ColorAverageRgb(colors), (ColorBytes{{1, 15, 255}}));
}

}  // namespace
