#include <gtest/gtest.h>

#include <random>

#include "Engine/Image/Color.h"
#include "test/Engine/Image/TestImage.h"

namespace {

uint32_t FirstPixel(const TestImage& image) {
    uint32_t value = 0;
    std::memcpy(&value, image.levels[0], ImgFmtGetBitsPerPixel(image.format) / 8);
    return value;
}

TEST(ImgBlt, ConvertsAndBlendsPixels) {
    struct {
        ImgFormat to, from;
        uint32_t flags, source, target, expected;
    } cases[] = {
        {kImgArgb8888, kImgRgb565, 0, 0xFFFF, 0, 0xFFFFFFFF},
        {kImgArgb8888, kImgRgb565, 0, 0, 0, 0xFF000000},
        {kImgArgb8888, kImgArgb1555, 0, 0x7C00, 0, 0x00FF0000},
        {kImgArgb8888, kImgXrgb8888, 0, 0x12345678, 0, 0xFF345678},
        {kImgArgb8888, kImgR32F, 0, 0x3F800000, 0, 0xFFFFFFFF},  // 1.0
        {kImgArgb8888, kImgR32F, 0, 0x3F000000, 0, 0xFF7F7F7F},  // 0.5
        {kImgArgb8888, kImgAl88, 0, 0x8040, 0, 0x80404040},
        {kImgArgb8888, kImgAl8, 0, 0x40, 0, 0x40404040},
        {kImgArgb8888, kImgA8, 0, 0x40, 0, 0x40FFFFFF},
        {kImgArgb8888, kImgVu88, 0, 0, 0, 0xFF8080FF},
        {kImgVu88, kImgArgb8888, 0, 0xFF8080FF, 0, 0},
        {kImgVu88, kImgArgb8888, 0, 0xFF017FFF, 0, 0xFF81},
        {kImgXrgb8888, kImgArgb8888, 0, 0x12345678, 0, 0x12345678},
        {kImgArgb1555, kImgArgb8888, 0, 0x7FFF0000, 0, 0x7C00},
        {kImgRgb888, kImgArgb8888, 0, 0x12345678, 0, 0x345678},
        {kImgAl44, kImgArgb8888, 0, 0x80FF0000, 0, 0x83},
        {kImgAl8, kImgArgb8888, 0, 0x80FFFFFF, 0, 0xFF},
        {kImgArgb4444, kImgA8, 0, 0x80, 0, 0x8FFF},
        {kImgRgb565, kImgL8, 0, 0xFF, 0, 0xFFFF},
        // An opaque source replaces the colour, a clear one leaves it; the larger alpha stays.
        {kImgArgb8888, kImgArgb8888, kImgBltBlend, 0xFF102030, 0x40FFFFFF, 0xFF102030},
        {kImgArgb8888, kImgArgb8888, kImgBltBlend, 0x00102030, 0x40AABBCC, 0x40AABBCC},
        {kImgArgb8888, kImgArgb8888, kImgBltBlend, 0x08000000, 0x00FFFFFF, 0x08FFFFFF},
        {kImgArgb8888, kImgArgb8888, kImgBltBlend, 0x09000000, 0x00FFFFFF, 0x09EEEEEE},
        {kImgXrgb8888, kImgXrgb8888, kImgBltBlend, 0x00102030, 0xFFAABBCC, 0xFFAABBCC},
        {kImgArgb1555, kImgArgb1555, kImgBltBlend, 0x1234, 0x4321, 0x4321},
        {kImgArgb1555, kImgArgb1555, kImgBltBlend, 0x9234, 0x4321, 0x9234},
        {kImgA8, kImgA8, kImgBltBlend, 0x40, 0x60, 0x60},
        {kImgRgb565, kImgRgb565, kImgBltBlend, 0x1234, 0x4321, 0x1234},
    };
    for (const auto& [to, from, flags, source, target, expected] : cases) {
        TestImage toImage(to, {1, 1}), fromImage(from, {1, 1});
        std::memcpy(fromImage.levels[0], &source, ImgFmtGetBitsPerPixel(from) / 8);
        std::memcpy(toImage.levels[0], &target, ImgFmtGetBitsPerPixel(to) / 8);
        ImgBltConvert(toImage, fromImage, flags);
        EXPECT_EQ(FirstPixel(toImage), expected) << "format " << from << " to " << to << ", source " << source;
    }
}

TEST(ImgBlt, KnowsWhatCanBeConverted) {
    struct {
        ImgFormat to, from;
        uint32_t flags;
        bool isPossible;
    } cases[] = {
        {kImgR32F, kImgArgb8888, 0, false},
        {kImgArgb8888, kImgR32F, 0, true},
        {kImgAl44, kImgRgb565, 0, true},
        {kImgDxt1, kImgArgb8888, kImgBltKeepAlpha, true},
        {kImgDxt5, kImgArgb8888, kImgBltKeepAlpha, false},
        {kImgDxt5, kImgDxt5, kImgBltBlend | kImgBltKeepColor, true},
        {kImgDxt3, kImgDxt3, kImgBltBlend | kImgBltKeepColor, false},
        {kImgVu88, kImgDxtN, kImgBltBlend, false},
    };
    for (const auto& [to, from, flags, isPossible] : cases)
        EXPECT_EQ(ImgBltIsPossible(to, from, flags), isPossible) << "format " << from << " to " << to;

    TestImage grey(kImgL8, {4, 4}), floats(kImgR32F, {4, 4});
    EXPECT_EXIT(ImgBltConvert(floats, grey), ::testing::ExitedWithCode(1), "");
}

// Returns the mean squared difference of the visible colours: those multiplied by their alpha.
double Difference(const TestImage& a, const TestImage& b, bool hasAlpha) {
    double sum = 0;
    for (uint32_t y = 0; y < a.size.height; ++y)
        for (uint32_t x = 0; x < a.size.width; ++x) {
            uint32_t p = a.At(x, y), q = b.At(x, y);
            double alphaP = hasAlpha ? ImgAlphaOf(p) : 255, alphaQ = hasAlpha ? ImgAlphaOf(q) : 255;
            auto add = [&](uint32_t c, uint32_t d) { sum += std::pow((c * alphaP - d * alphaQ) / 255, 2); };
            add(ImgRedOf(p), ImgRedOf(q));
            add(ImgGreenOf(p), ImgGreenOf(q));
            add(ImgBlueOf(p), ImgBlueOf(q));
            sum += std::pow(alphaP - alphaQ, 2);
        }
    return sum / (a.size.width * a.size.height);
}

// A picture survives the way through each format and back, as far as the format's precision allows, even if its edges
// cut through blocks. The limits are just above what the formats achieve now.
TEST(ImgBlt, KeepsPicturesInEveryFormat) {
    struct {
        ImgFormat format;
        bool hasAlpha;
        double limit;
    } cases[] = {
        {kImgArgb8888, true, 0}, {kImgXrgb8888, false, 0}, {kImgArgb4444, true, 100}, {kImgArgb1555, false, 20},
        {kImgRgb888, false, 0},  {kImgRgb565, false, 15},  {kImgRgb555, false, 20},   {kImgDxt1, false, 100},
        {kImgDxt2, true, 100},   {kImgDxt3, true, 100},    {kImgDxt4, true, 100},     {kImgDxt5, true, 100},
        {kImgDxtL, false, 100},
    };
    TestImage picture(kImgArgb8888, {126, 121}, 1), back(kImgArgb8888, {126, 121}, 1);
    for (const auto& [format, hasAlpha, limit] : cases) {
        DrawPicture(picture, hasAlpha);
        TestImage stored(format, picture.size, 1);
        EXPECT_EQ(ImgBltConvert(stored, picture), kImgBltDirect);
        ImgBltConvert(back, stored);
        double difference = Difference(picture, back, hasAlpha);
        EXPECT_LE(difference, limit) << "format " << format;
    }
}

TEST(ImgBlt, TakesTheNearestColorsOfAPalette) {
    TestImage picture(kImgArgb8888, {2, 2}, 1), stored(kImgP8, {2, 2}, 1);
    std::fill_n(stored.palette, 256, 0xFF000000);
    stored.palette[3] = stored.palette[9] = 0xFFF00010;
    stored.palette[4] = 0xFF0000FF;
    stored.palette[200] = 0x40FF0000;
    uint32_t colors[] = {0xFFFF0000, 0xFF0010E0, 0x7FFF0000, 0x80FF0000};
    std::memcpy(picture.levels[0], colors, sizeof colors);
    ImgBltConvert(stored, picture);
    EXPECT_EQ(std::vector<int>(stored.levels[0], stored.levels[0] + 4), (std::vector<int>{3, 4, 200, 3}));
    EXPECT_TRUE(ImgPalHasAlpha(stored.palette));

    // Between equal palettes, the indices are copied. Otherwise each colour is looked up again.
    TestImage other(kImgP8, {2, 2}, 1);
    std::fill_n(other.palette, 256, 0x00FFFFFF);
    other.palette[7] = 0xFF808080;
    EXPECT_EQ(ImgBltConvert(other, stored), kImgBltDetour);
    EXPECT_EQ(std::vector<int>(other.levels[0], other.levels[0] + 4), (std::vector<int>{7, 7, 0, 7}));
    other.palette = stored.palette;
    EXPECT_EQ(ImgBltConvert(other, stored), kImgBltDirect);
    EXPECT_TRUE(other.HasSameBytes(stored));

    // If the palette has no opaque entry, every colour becomes the most transparent one.
    uint32_t clear[256] = {};
    clear[0] = 0x01FFFFFF;
    other.palette = clear;
    ImgBltConvert(other, picture);
    EXPECT_EQ(other.levels[0][0], 1);
}

// Copies a green rectangle to any place of a red picture, in any mix of formats. On each level, the pixels inside the
// rectangle are green, those outside are still red, and only those on its edge may be mixed.
TEST(ImgBlt, ConvertsRectanglesOnAllLevels) {
    constexpr ImgFormat kFormats[] = {kImgArgb8888, kImgRgb565, kImgDxt1, kImgDxt5, kImgRgb888};
    constexpr uint32_t kRed = 0xFFFF0000, kGreen = 0xFF00FF00;
    std::mt19937 random(1);
    auto below = [&](uint32_t limit) { return uint32_t(random() % limit); };
    auto fill = [](const TestImage& image, uint32_t color) {
        TestImage solid(kImgArgb8888, image.size);
        for (uint32_t level = 0; level < solid.levelCount; ++level)
            std::fill_n(&solid.At(0, 0, level), solid.Bytes(level) / 4, color);
        ImgBltConvert(image, solid);
    };
    for (int round = 0; round < 1000; ++round) {
        ImgFormat toFormat = kFormats[below(5)], fromFormat = kFormats[below(5)];
        ImgSize toSize = {4u << below(5), 4u << below(5)}, fromSize = {4u << below(5), 4u << below(5)};
        TestImage to(toFormat, toSize), from(fromFormat, fromSize, below(3));
        fill(to, kRed);
        fill(from, kGreen);

        uint32_t unit = toFormat >= kImgDxt1 || fromFormat >= kImgDxt1 ? 4 : 1;
        ImgPoint place = {below(toSize.width / unit) * unit, below(toSize.height / unit) * unit};
        ImgRect rect = {below(fromSize.width / unit) * unit, below(fromSize.height / unit) * unit};
        rect.right = rect.left + unit + below((fromSize.width - rect.left) / unit) * unit;
        rect.bottom = rect.top + unit + below((fromSize.height - rect.top) / unit) * unit;
        ImgBltConvertRect(to, place, from, rect);

        TestImage result(kImgArgb8888, toSize);
        ImgBltConvert(result, to);
        uint32_t right = std::min(place.x + rect.right - rect.left, toSize.width);
        uint32_t bottom = std::min(place.y + rect.bottom - rect.top, toSize.height);
        for (uint32_t level = 0; level < result.levelCount; ++level) {
            // In formats with blocks, an edge colours the whole blocks that it cuts through.
            uint32_t reach = (toFormat >= kImgDxt1 ? 4 : 1) << level;
            ImgSize size = ImgCalcLevelSize(toSize, level);
            for (uint32_t y = 0; y < size.height; ++y)
                for (uint32_t x = 0; x < size.width; ++x) {
                    uint32_t x0 = (x << level) / reach * reach, x1 = std::min(x0 + reach, toSize.width);
                    uint32_t y0 = (y << level) / reach * reach, y1 = std::min(y0 + reach, toSize.height);
                    bool isInside = x0 >= place.x && x1 <= right && y0 >= place.y && y1 <= bottom;
                    bool isOutside = x0 >= right || x1 <= place.x || y0 >= bottom || y1 <= place.y;
                    uint32_t color = result.At(x, y, level);
                    ASSERT_TRUE(!isInside || color == kGreen) << "round " << round << " level " << level;
                    ASSERT_TRUE(!isOutside || color == kRed) << "round " << round << " level " << level;
                }
        }
    }
}

}  // namespace
