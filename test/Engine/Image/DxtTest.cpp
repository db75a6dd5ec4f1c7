#include <gtest/gtest.h>

#include <random>

#include "Base/rtl/Crc.h"
#include "Engine/Image/Dxt.h"
#include "test/Engine/Image/TestImage.h"

namespace {

using Halves = std::array<uint64_t, 2>;

constexpr uint64_t Color(uint32_t first, uint32_t second, uint32_t indices) {
    return first | second << 16 | uint64_t(indices) << 32;
}
// Returns the half of a block that holds interpolated alphas. All pixels have the same index.
constexpr uint64_t Alpha(uint32_t first, uint32_t second, uint64_t index) {
    return first | second << 8 | index * 0x249249249249 << 16;
}

TestImage& Put(TestImage& image, const Halves& block) {
    std::memcpy(image.levels[0], block.data(), image.Bytes(0));
    return image;
}
Halves Get(const TestImage& image) {
    Halves block = {};
    std::memcpy(block.data(), image.levels[0], image.Bytes(0));
    return block;
}

TEST(ImgDxt, DecodesBlocks) {
    struct {
        ImgFormat format;
        Halves block;
        uint32_t expected;  // the colour of all pixels
    } cases[] = {
        {kImgDxt1, {Color(0xFFFF, 0, 0xAAAAAAAA)}, 0xFFAAAAAA},
        {kImgDxt1, {Color(0xFFFF, 0, 0xFFFFFFFF)}, 0xFF555555},
        {kImgDxt1, {Color(0, 0xFFFF, 0xFFFFFFFF)}, 0x00808080},
        {kImgDxt1, {Color(0xF800, 0xF800, 0xFFFFFFFF)}, 0x00FF0000},
        {kImgDxt3, {0x4444444444444444, Color(0, 0xFFFF, 0xFFFFFFFF)}, 0x44808080},
        {kImgDxt2, {0x8888888888888888, Color(0x4000, 0, 0)}, 0x887C0000},
        {kImgDxt2, {0x8888888888888888, Color(0xF800, 0, 0)}, 0x88FF0000},
        {kImgDxt2, {0, Color(0xF800, 0, 0)}, 0x00FF0000},
        {kImgDxt4, {Alpha(136, 0, 0), Color(0x4000, 0, 0)}, 0x887C0000},
        {kImgDxtA, {Alpha(10, 22, 2)}, 0x0CFFFFFF},
        {kImgDxtL, {Alpha(128, 0, 0), Color(0xFFFF, 0, 0)}, 0xFF808080},
        {kImgDxtN, {Alpha(200, 0, 0), Color(0xFFFF, 0, 0)}, 0xFFC8FFFF},
    };
    TestImage pixels(kImgArgb8888, {4, 4}, 1);
    for (const auto& [format, block, expected] : cases) {
        TestImage image(format, {4, 4}, 1);
        ImgBltConvert(pixels, Put(image, block));
        for (uint32_t i = 0; i < 16; ++i) EXPECT_EQ(pixels.At(i, 0), expected) << ImgFmtGetBitsPerPixel(format);
    }
    EXPECT_EQ(ImgDxtAlphaPalette(0x00FF), (std::array<uint8_t, 8>{255, 0, 219, 182, 146, 109, 73, 36}));
    EXPECT_EQ(ImgDxtAlphaPalette(0xFF00), (std::array<uint8_t, 8>{0, 255, 51, 102, 153, 204, 0, 255}));
}

TEST(ImgDxt, EncodesAlphas) {
    struct {
        std::array<uint32_t, 4> alphas;  // one for each column
        uint64_t ends;
    } cases[] = {
        {{255, 255, 255, 255}, 254 | 255 << 8}, {{0, 0, 0, 0}, 254 | 255 << 8},
        {{200, 200, 200, 200}, 200 | 201 << 8}, {{0, 64, 128, 255}, 64 | 128 << 8},
        {{10, 20, 30, 80}, 80 | 10 << 8},
    };
    for (const auto& [alphas, ends] : cases) {
        DxtPixels pixels;
        for (int i = 0; i < 16; ++i) pixels[i] = alphas[i % 4] << 24;
        uint64_t half = ImgDxtEncodeAlpha8(pixels);
        EXPECT_EQ(half & 0xFFFF, ends);
        DxtPixels decoded = {};
        ImgDxtDecodeAlpha8(decoded, half);
        EXPECT_EQ(decoded, pixels);
    }
}

TEST(ImgDxt, EncodesSolidColors) {
    EXPECT_EQ(ImgDxtEncodeSolidColor(0xFFFFFF, true), Color(0xFFFF, 0xFFFF, 0xAAAAAAAA));
    EXPECT_EQ(ImgDxtEncodeSolidColor(0xFFFFFF, false), Color(0xFFFF, 0xFFFE, 0));
    EXPECT_EQ(ImgDxtEncodeSolidColor(0xFF0000, true), Color(0xF800, 0xF800, 0xAAAAAAAA));
    EXPECT_EQ(ImgDxtEncodeSolidAlpha(77), Alpha(77, 77, 0));

    // Whichever way a colour is encoded, it changes by a few steps at most.
    for (uint32_t color = 0; color < 0x1000000; color += 0x1357) {
        for (bool allowThreeColors : {false, true}) {
            uint64_t half = ImgDxtEncodeSolidColor(color, allowThreeColors);
            uint32_t stored = ImgDxtColorPalette(half)[half >> 32 & 3];
            ASSERT_TRUE(allowThreeColors || ImgDxtIsFourColor(half));
            for (int shift : {0, 8, 16})
                ASSERT_LE(std::abs(int(color >> shift & 0xFF) - int(stored >> shift & 0xFF)), 4) << std::hex << color;
        }
    }
}

// Returns random pixels along a line between two colours. With `hasHoles`, some of them are transparent.
DxtPixels RandomPixels(std::mt19937& random, bool hasHoles) {
    DxtPixels pixels;
    uint32_t a = uint32_t(random()), b = uint32_t(random());
    for (uint32_t& pixel : pixels) {
        uint32_t weight = random() % 16, alpha = hasHoles && random() % 3 == 0 ? 0 : 255;
        pixel = ImgBlend(ImgArgb(weight * 17, ImgRedOf(a), ImgGreenOf(a), ImgBlueOf(a)), b & 0xFFFFFF) & 0xFFFFFF;
        pixel |= alpha << 24;
    }
    return pixels;
}

TEST(ImgDxt, KeepsTransparentPixelsApart) {
    std::mt19937 random(1);
    for (int round = 0; round < 2000; ++round) {
        DxtPixels pixels = RandomPixels(random, round % 2);
        DxtPixels source = pixels, decoded;
        uint8_t block[8];
        ImgDxtEncodeBlock(block, source, ImgDxtLayout(kImgDxt1));
        ImgDxtDecodeBlock(decoded, block, ImgDxtLayout(kImgDxt1));
        for (int i = 0; i < 16; ++i) ASSERT_EQ(ImgAlphaOf(decoded[i]), ImgAlphaOf(pixels[i]));
    }
    DxtPixels clear = {};
    EXPECT_EQ(ImgDxtEncodeColor(clear, 128), Color(0, 1, 0xFFFFFFFF));
}

// The same pixels must give the same blocks, on every processor and after every optimization.
TEST(ImgDxt, EncodesTheSameBlocksForever) {
    TestImage picture(kImgArgb8888, {64, 64});
    std::mt19937 random(1);
    for (uint32_t i = 0; i < 64 * 64; ++i) {
        uint32_t x = i % 64, y = i / 64, noise = random() % 16;
        uint32_t alpha = x < 32 ? 255 : std::min((x - 32) * 16 + noise, 255u);
        picture.At(x, y) = ImgArgb(alpha, x * 3 + noise, (y / 8 * 30 + x) & 0xFF, y * 2 + (x / 16 % 2 ? 100 : noise));
    }
    ImgMipGenerate(picture, 1, picture.levelCount);
    struct {
        ImgFormat format;
        uint32_t crc;
    } cases[] = {
        {kImgDxt1, 0x4AF3B278}, {kImgDxt2, 0x103E8CB5}, {kImgDxt3, 0xFB526520}, {kImgDxt4, 0x0EBCCE94},
        {kImgDxt5, 0x0BAD1F75}, {kImgDxtA, 0x93AF3415}, {kImgDxtL, 0x18787801}, {kImgDxtN, 0xAC95394A},
    };
    for (const auto& [format, expected] : cases) {
        TestImage image(format, picture.size);
        ImgBltConvert(image, picture);
        uint32_t crc = 0;
        for (uint32_t level = 0; level < image.levelCount; ++level)
            crc = CrcCompute(crc, image.levels[level], image.Bytes(level));
        EXPECT_EQ(crc, expected) << "format " << format << std::hex << " " << crc;
    }
}

TEST(ImgDxt, PassesHalvesFromBlockToBlock) {
    constexpr uint64_t kOpaque = ~uint64_t(0);
    constexpr uint64_t kRamp = Color(0xFFFF, 0, 0xE4E4E4E4), kHoles = Color(0, 0xFFFF, 0xE4E4E4E4);
    struct {
        ImgFormat to, from;
        uint32_t flags;
        Halves source, target, expected;
    } cases[] = {
        {kImgDxt3, kImgDxt1, 0, {kRamp}, {}, {kOpaque, kRamp}},
        {kImgDxt3, kImgDxt1, 0, {kHoles}, {}, {0x0FFF0FFF0FFF0FFF, kHoles}},
        {kImgDxt5, kImgDxt1, 0, {kRamp}, {}, {kOpaque, kRamp}},
        {kImgDxt1, kImgDxt3, 0, {kOpaque, kRamp}, {}, {kRamp}},
        {kImgDxt1, kImgDxt3, 0, {0, Color(0xF800, 1, 0)}, {}, {Color(0xF800, 0xF800, 0xFFFFFFFF)}},
        {kImgDxt3, kImgDxt5, 0, {Alpha(255, 0, 1), kRamp}, {}, {0, kRamp}},
        {kImgDxt3, kImgDxt5, 0, {Alpha(255, 0, 0), kRamp}, {}, {kOpaque, kRamp}},
        {kImgDxt1, kImgDxtL, 0, {Alpha(255, 9, 0), kRamp}, {}, {kRamp}},
        {kImgDxt1, kImgDxtL, 0, {Alpha(9, 0, 1), kRamp}, {}, {Color(1, 0, 0x55555555)}},
        {kImgDxt5, kImgDxtA, 0, {Alpha(9, 0, 1)}, {}, {Alpha(9, 0, 1), Color(0xFFFF, 0xFFFE, 0)}},
        {kImgDxt5, kImgDxtA, kImgBltKeepColor, {Alpha(9, 0, 1)}, {5, kRamp}, {Alpha(9, 0, 1), kRamp}},
        {kImgDxt3, kImgDxtA, kImgBltKeepColor, {Alpha(17, 0, 0)}, {5, kRamp}, {0x1111111111111111, kRamp}},
        {kImgDxt5, kImgDxt5, kImgBltKeepColor, {77, kRamp}, {5, kHoles}, {77, kHoles}},
        {kImgDxt1, kImgDxt1, kImgBltKeepColor, {kRamp}, {kHoles}, {Color(0, 0xFFFF, 0)}},
        {kImgDxt1, kImgDxt1, kImgBltKeepColor, {kHoles}, {kRamp}, {Color(0, 0xFFFF, 0xC0C0C0C0)}},
        {kImgDxt1, kImgDxt1, kImgBltKeepColor, {kRamp}, {Color(9, 1, 7)}, {Color(9, 1, 7)}},
        // Blocks that are all opaque are copied, and blocks that are all transparent are skipped.
        {kImgDxt3, kImgDxt3, 1, {kOpaque, kRamp}, {5, kHoles}, {kOpaque, kRamp}},
        {kImgDxt3, kImgDxt3, 3, {kOpaque, kRamp}, {5, kHoles}, {5, kRamp}},
        {kImgDxt5, kImgDxt5, 1, {0, kRamp}, {5, kHoles}, {5, kHoles}},
        {kImgDxt5, kImgDxt5, 5, {kOpaque, kRamp}, {5, kHoles}, {kOpaque, kHoles}},
        {kImgDxt1, kImgDxt3, 1, {kOpaque, kRamp}, {kHoles}, {kRamp}},
        {kImgDxt1, kImgDxt1, 1, {Color(1, 2, 0xFFFFFFFF)}, {kRamp}, {kRamp}},
    };
    for (const auto& [to, from, flags, source, target, expected] : cases) {
        TestImage toImage(to, {4, 4}, 1), fromImage(from, {4, 4}, 1);
        Put(toImage, target);
        ImgBltConvert(toImage, Put(fromImage, source), flags);
        EXPECT_EQ(Get(toImage), expected) << "format " << from << " to " << to << ", flags " << flags;
    }
}

// With three colours, index 3 is a hole in DXT1, but a colour in other formats.
TEST(ImgDxt, MakesNoHolesInOpaqueBlocks) {
    constexpr uint64_t kOpaque = ~uint64_t(0), kGrey = Color(0, 0xFFFF, 0xFFFFFFFF);
    struct {
        ImgFormat from;
        uint32_t flags;
    } cases[] = {{kImgDxt3, 0}, {kImgDxtL, 0}, {kImgDxt2, 1}, {kImgDxt3, 1}, {kImgDxt5, 3}};
    TestImage pixels(kImgArgb8888, {4, 4}, 1);
    for (const auto& [from, flags] : cases) {
        TestImage toImage(kImgDxt1, {4, 4}, 1), fromImage(from, {4, 4}, 1);
        Put(toImage, {Color(1, 0, 0)});
        ImgBltConvert(toImage, Put(fromImage, {kOpaque, kGrey}), flags);
        ImgBltConvert(pixels, toImage);
        for (uint32_t i = 0; i < 16; ++i) EXPECT_NEAR(pixels.At(i, 0) & 0xFF, 128, 8) << "format " << from;
        for (uint32_t i = 0; i < 16; ++i) EXPECT_EQ(ImgAlphaOf(pixels.At(i, 0)), 255u) << "format " << from;
    }
}

TEST(ImgDxt, KeepsTheRestOfABlockThatIsDrawnOver) {
    constexpr uint64_t kHoles = Color(0, 0xFFFF, 0xFF000000);  // the last row is transparent
    TestImage blue(kImgArgb8888, {2, 2}, 1), pixels(kImgArgb8888, {4, 4}, 1), target(kImgDxt1, {2, 2}, 1);
    std::fill_n(&blue.At(0, 0), 4, 0xFF0000FF);

    // Only the covered corner of the block changes.
    Put(target, {kHoles});
    ImgBltConvert(target, blue, kImgBltBlend);
    ImgView whole = pixels, block = target;
    block.size = whole.size;
    ImgBltConvert(whole, block);
    EXPECT_EQ(pixels.At(1, 1), 0xFF0000FF);
    EXPECT_EQ(pixels.At(2, 2), 0xFF000000);
    EXPECT_EQ(ImgAlphaOf(pixels.At(0, 3)), 0u);

    TestImage source(kImgDxt1, {4, 4}, 1), holes(kImgDxt1, {4, 4}, 1);
    Put(source, {Color(0x1F, 0, 0)});
    ImgBltConvert(Put(holes, {kHoles}), source, kImgBltBlend | kImgBltKeepAlpha);
    ImgBltConvert(pixels, holes);
    EXPECT_EQ(pixels.At(0, 0), 0xFF0000FF);
    EXPECT_EQ(ImgAlphaOf(pixels.At(0, 3)), 0u);
}

TEST(ImgDxt, SamplesSingleAlphas) {
    TestImage image(kImgDxt5, {16, 16});
    auto* block = image.levels[0] + 5 * 16;
    ImgStore(block, 255 | uint64_t(3) << (16 + 3 * 9));
    EXPECT_EQ(ImgSampleDxt5Alpha(image.levels[0], kImgDxt5, {16, 16}, 5.1f / 15, 6.1f / 15), 182u);
    EXPECT_EQ(ImgSampleDxt5Alpha(image.levels[0], kImgDxt5, {16, 16}, 1, 1), 0u);
    ImgStore(image.levels[3], Alpha(44, 0, 0));
    EXPECT_EQ(ImgSampleDxt5Alpha(image.levels[3], kImgDxt5, {2, 2}, 1, 1), 44u);
    EXPECT_EXIT(ImgSampleDxt5Alpha(image.levels[0], kImgDxt3, {16, 16}, 0, 0), ::testing::ExitedWithCode(1), "");
}

TEST(ImgUnpack, StretchesHalfOfTheAlphas) {
    TestImage pixels(kImgArgb8888, {8, 1}, 1);
    uint32_t alphas[] = {0, 64, 127, 128, 129, 255};
    for (auto [half, expected] : {std::pair{kImgUnpackLower, std::array{0u, 128u, 254u, 255u, 255u, 255u}},
                                  std::pair{kImgUnpackUpper, std::array{0u, 0u, 0u, 0u, 2u, 254u}}}) {
        for (uint32_t i = 0; i < 6; ++i) pixels.At(i, 0) = alphas[i] << 24 | 0x123456;
        ImgUnpackLevels(pixels, half);
        for (uint32_t i = 0; i < 6; ++i) EXPECT_EQ(pixels.At(i, 0), expected[i] << 24 | 0x123456);
    }

    TestImage block(kImgDxt5, {4, 4}, 1);
    ImgUnpackLevels(Put(block, {Alpha(0, 100, 1), 7}), kImgUnpackLower);
    EXPECT_EQ(Get(block), (Halves{Alpha(200, 201, 0), 7}));
    ImgUnpackLevels(Put(block, {Alpha(0, 0, 7), 7}), kImgUnpackLower);
    EXPECT_EQ(Get(block), (Halves{Alpha(0, 0, 7), 7}));
}

}  // namespace
