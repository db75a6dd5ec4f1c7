// Mip levels, scaling, colour changes and flips.

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "Engine/Image/Color.h"
#include "test/Engine/Image/TestImage.h"

namespace {

TEST(ImgMip, WeighsColorsByAlpha) {
    struct {
        ImgFormat format;
        std::array<uint32_t, 4> source;
        uint32_t expected;
    } cases[] = {
        {kImgArgb8888, {0xFF0A141E, 0xFF0B141E, 0xFF0A151F, 0xFF0A141E}, 0xFF0A141E},
        {kImgArgb8888, {0x00FF0000, 0xFF0000FF, 0xFF0000FF, 0xFF0000FF}, 0xBF0000FF},
        {kImgXrgb8888, {0x00FF0000, 0xFF0000FF, 0xFF0000FF, 0xFF0000FF}, 0xBF0000FF},
        {kImgArgb1555, {0x801F, 0x7C00, 0x7C00, 0x7C00}, 0x001F},
        {kImgArgb1555, {0x801F, 0xFC00, 0x03E0, 0x03E0}, 0xBC0F},
        {kImgAl44, {0xF2, 0x0F, 0xF4, 0x0F}, 0x73},
        {kImgRgb565, {0xF800, 0xF800, 0, 0x001F}, 0x8008},
        {kImgRgb555, {0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF}, 0x7FFF},
        {kImgL8, {1, 2, 2, 1}, 2},
    };
    for (const auto& [format, source, expected] : cases) {
        TestImage image(format, {2, 2});
        size_t bytes = ImgFmtGetBitsPerPixel(format) / 8;
        for (int i = 0; i < 4; ++i) std::memcpy(image.levels[0] + i * bytes, &source[i], bytes);
        ImgMipGenerate(image, 1, 2);
        uint32_t result = 0;
        std::memcpy(&result, image.levels[1], bytes);
        EXPECT_EQ(result, expected) << "format " << format;
    }

    TestImage wide(kImgArgb1555, {4, 1});
    uint16_t pixels[] = {0x801F, 0x7C00, 0x0001, 0x0003};
    std::memcpy(wide.levels[0], pixels, sizeof pixels);
    ImgMipGenerate(wide, 1, 2);
    EXPECT_EQ(wide.levels[1][0] | wide.levels[1][1] << 8, 0x801F);  // the opaque one of the two pixels
    EXPECT_EQ(wide.levels[1][2] | wide.levels[1][3] << 8, 0x0002);
    EXPECT_EXIT(ImgMipGenerate(TestImage(kImgP8, {4, 4}), 1, 2), ::testing::ExitedWithCode(1), "");
    EXPECT_EXIT(ImgMipGenerate(TestImage(kImgRgb565, {6, 6}), 1, 3), ::testing::ExitedWithCode(1), "");
}

bool IsNear(uint32_t a, uint32_t b) {
    for (int shift : {0, 8, 16, 24})
        if (std::abs(int(a >> shift & 0xFF) - int(b >> shift & 0xFF)) > 8) return false;
    return true;
}

// In every format with mip levels, and in every shape, the upper half of a picture stays red and the lower one blue
// until a level has a single row.
TEST(ImgMip, KeepsPlacesInEveryFormat) {
    for (uint32_t i = 0; i < kImgNoFormat; ++i) {
        auto format = ImgFormat(i);
        if (!ImgMipIsPossible(format) || !ImgBltIsPossible(format, kImgArgb8888)) continue;
        for (ImgSize size : {ImgSize{32, 32}, ImgSize{4, 32}, ImgSize{64, 8}}) {
            TestImage picture(kImgArgb8888, size), image(format, size), back(kImgArgb8888, size);
            size_t half = size.width * size.height / 2;
            std::fill_n(&picture.At(0, 0), half, 0xFFFF0000);
            std::fill_n(&picture.At(0, 0) + half, half, 0xCC0000FF);
            ImgView first = image;
            first.levelCount = 1;
            ImgBltConvert(first, picture);
            ImgMipGenerate(image, 1, image.levelCount);
            ImgBltConvert(back, image);
            uint32_t above = back.At(0, 0), below = back.At(0, size.height - 1);
            EXPECT_FALSE(IsNear(above, below));
            for (uint32_t level = 1; size.height >> level > 1; ++level) {
                ImgSize levelSize = ImgCalcLevelSize(size, level);
                for (uint32_t x = 0; x < levelSize.width; ++x) {
                    EXPECT_TRUE(IsNear(back.At(x, 0, level), above)) << "format " << i << " level " << level;
                    EXPECT_TRUE(IsNear(back.At(x, levelSize.height - 1, level), below))
                        << "format " << i << " level " << level;
                }
            }
        }
    }
}

// Scaling to half the size has faster code of its own. It must weight the pixels by the same curve as the code for all
// other sizes. The test computes this curve as plainly as possible.
TEST(ImgScale, HalvesLikeTheGeneralCurve) {
    TestImage from(kImgArgb8888, {32, 16}, 1), to(kImgArgb8888, {16, 8}, 1);
    std::mt19937 random(1);
    for (uint32_t i = 0; i < 32 * 16; ++i) from.At(i % 32, i / 32) = uint32_t(random());
    for (uint32_t i = 0; i < 100; ++i) from.At(i % 10, i / 10) |= 0xFF000000;
    for (uint32_t i = 0; i < 100; ++i) from.At(20 + i % 10, i / 10) &= 0x00FFFFFF;
    ImgScaleResample(to.levels[0], to.size, from.levels[0], from.size);

    constexpr double kWeights[] = {-0.125, 0.625, 0.625, -0.125};
    auto clamp = [](double value) { return std::clamp(value, 0.0, 255.0); };
    for (uint32_t y = 0; y < 8; ++y)
        for (uint32_t x = 0; x < 16; ++x) {
            double plain[4] = {}, weighted[3] = {};
            for (uint32_t i = 0; i < 16; ++i) {
                uint32_t color = from.At((2 * x + i % 4 - 1) % 32, (2 * y + i / 4 - 1) % 16);
                double weight = kWeights[i % 4] * kWeights[i / 4];
                for (int c = 0; c < 4; ++c) plain[c] += weight * (color >> (8 * c) & 0xFF);
                for (int c = 0; c < 3; ++c) weighted[c] += weight * (color >> (8 * c) & 0xFF) * ImgAlphaOf(color);
            }
            double alpha = clamp(plain[3]);
            auto expected = uint32_t(std::nearbyint(alpha)) << 24;
            bool isPlain = expected == 0 || expected == 0xFF000000;
            for (int c = 0; c < 3; ++c)
                expected |= uint32_t(std::nearbyint(clamp(isPlain ? plain[c] : weighted[c] / alpha))) << (8 * c);
            ASSERT_EQ(to.At(x, y), expected) << x << ", " << y;
        }
}

TEST(ImgScale, WrapsAroundTheEdges) {
    TestImage from(kImgArgb8888, {3, 3}, 1), to(kImgArgb8888, {9, 9}, 1);
    for (uint32_t i = 0; i < 9; ++i) from.At(i % 3, i / 3) = i / 3 == 2 ? 0xFFFFFFFF : 0xFF000000;
    ImgScaleResample(to.levels[0], to.size, from.levels[0], from.size);
    EXPECT_EQ(to.At(4, 4), 0xFF000000);
    EXPECT_EQ(to.At(4, 7), 0xFFFFFFFF);
    EXPECT_GT(to.At(4, 0) & 0xFF, 20u);  // the picture repeats: above its first row comes the last one
    EXPECT_EQ(to.At(4, 0), to.At(4, 5));

    TestImage one(kImgArgb8888, {1, 1}, 1);
    ImgScaleResample(one.levels[0], one.size, to.levels[0], {2, 2});
    EXPECT_EQ(one.At(0, 0), 0xFF000000 | (to.At(0, 0) & 0xFFFFFF));
}

TEST(ImgAdjust, ChangesColorsAndLeavesAlphas) {
    ImgColorMatrix brighter, softer, none, grey;
    for (ImgColorMatrix* matrix : {&brighter, &softer, &none, &grey}) ImgColorMatrixIdentity(*matrix);
    ImgColorMatrixBrightnessContrast(brighter, 0.5f, 1);
    ImgColorMatrixBrightnessContrast(softer, 0, 0.5f);
    ImgColorMatrixHsv(grey, 1, 0, 1);
    struct {
        ImgFormat format;
        const ImgColorMatrix& matrix;
        uint64_t pixel, expected;
    } cases[] = {
        {kImgArgb8888, brighter, 0x406400C8, 0x40E480FF},
        {kImgArgb8888, softer, 0x40FF0000, 0x40BF4040},
        {kImgArgb8888, none, 0x40FF0102, 0x40FF0102},
        {kImgArgb4444, brighter, 0x4000, 0x4888},
        {kImgArgb1555, softer, 0xFFFF, 0xDEF7},
        {kImgRgb555, none, 0xFFFF, 0x7FFF},
        {kImgAl88, brighter, 0x4000, 0x4080},
        {kImgAl44, brighter, 0x40, 0x48},
        {kImgArgb8888, grey, 0xFF0000FF, 0xFF545454},
    };
    for (const auto& [format, matrix, pixel, expected] : cases) {
        TestImage image(format, {1, 1});
        size_t bytes = image.Bytes(0);
        std::memcpy(image.levels[0], &pixel, bytes);
        ImgAdjustColor(image, matrix);
        uint64_t result = 0;
        std::memcpy(&result, image.levels[0], bytes);
        EXPECT_EQ(result, expected) << "format " << format << std::hex << " " << result;
    }
    EXPECT_EXIT(ImgAdjustColor(TestImage(kImgA8, {1, 1}), none), ::testing::ExitedWithCode(1), "");
}

// Recolouring blocks gives about the same result as recolouring their pixels, even if the order of a block's colours
// changes.
TEST(ImgAdjust, RecolorsBlocksLikeTheirPixels) {
    ImgColorMatrix inverted, black;
    ImgColorMatrixIdentity(inverted);
    ImgColorMatrixIdentity(black);
    ImgColorMatrixBrightnessContrast(inverted, 0, -1);
    ImgColorMatrixScale(black, 0, 0, 0);
    TestImage picture(kImgArgb8888, {64, 64}, 1), recolored(kImgArgb8888, {64, 64}, 1);
    DrawPicture(picture, true);
    for (ImgFormat format : {kImgDxt1, kImgDxt3, kImgDxt5, kImgDxtL})
        for (const ImgColorMatrix& matrix : {inverted, black}) {
            TestImage image(format, {64, 64}, 1);
            ImgBltConvert(image, picture);
            ImgBltConvert(recolored, image);
            ImgAdjustColor(recolored, matrix);
            ImgAdjustColor(image, matrix);
            TestImage result(kImgArgb8888, {64, 64}, 1);
            ImgBltConvert(result, image);
            double sum = 0;
            for (uint32_t i = 0; i < 64 * 64; ++i) {
                uint32_t a = result.At(i % 64, i / 64), b = recolored.At(i % 64, i / 64);
                ASSERT_EQ(ImgAlphaOf(a), ImgAlphaOf(b));
                if (ImgAlphaOf(a)) sum += std::abs(int(ImgGreenOf(a)) - int(ImgGreenOf(b)));
            }
            EXPECT_LT(sum / (64 * 64), 3) << "format " << format;
        }
}

// Flipping moves every pixel to its mirrored place: by whole blocks, inside blocks, and in levels thinner than a block.
TEST(ImgFlip, MirrorsEveryLevel) {
    for (ImgFormat format : {kImgRgb888, kImgL8, kImgDxt1, kImgDxt3, kImgDxt5, kImgDxtA, kImgDxtN})
        for (ImgSize size : {ImgSize{32, 16}, ImgSize{3, 3}, ImgSize{4, 2}, ImgSize{2, 16}})
            for (int axes = 0; axes < 4; ++axes) {
                // If a block has only two colours, its pixels stay the same however often the block is encoded.
                TestImage picture(kImgArgb8888, size), before(kImgArgb8888, size), after(kImgArgb8888, size);
                std::mt19937 random(1);
                for (uint32_t level = 0; level < picture.levelCount; ++level)
                    for (uint32_t i = 0; i < picture.Bytes(level) / 4; ++i)
                        (&picture.At(0, 0, level))[i] = random() & 1 ? 0xFFFFFFFF : 0xFF000000;
                TestImage image(format, size);
                ImgBltConvert(image, picture);
                ImgBltConvert(before, image);
                ImgFlipImage(image, axes & 1, axes & 2);
                ImgBltConvert(after, image);
                for (uint32_t level = 0; level < image.levelCount; ++level) {
                    auto [width, height] = ImgCalcLevelSize(size, level);
                    for (uint32_t y = 0; y < height; ++y)
                        for (uint32_t x = 0; x < width; ++x)
                            ASSERT_EQ(after.At(axes & 1 ? width - 1 - x : x, axes & 2 ? height - 1 - y : y, level),
                                      before.At(x, y, level))
                                << "format " << format << " " << size.width << " x " << size.height << " axes " << axes;
                }
            }
}

}  // namespace
