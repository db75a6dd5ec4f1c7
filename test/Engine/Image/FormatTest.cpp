#include <gtest/gtest.h>

#include "Engine/Image/Color.h"
#include "Engine/Image/Image.h"

namespace {

TEST(ImgFmt, ConvertsSinglePixels) {
    struct {
        ImgFormat to, from;
        uint32_t pixel, expected;
    } cases[] = {
        {kImgRgb565, kImgArgb8888, 0x80FF8040, 0xFC08},
        {kImgArgb4444, kImgArgb8888, 0x80FF8040, 0x8F84},
        {kImgL8, kImgArgb8888, 0xFF102030, 32},
        {kImgArgb8888, kImgL8, 127, 0xFF7F7F7F},
        {kImgArgb8888, kImgA8, 128, 0x80FFFFFF},
        {kImgArgb1555, kImgArgb8888, 0x7FFFFFFF, 0x7FFF},
        {kImgArgb1555, kImgArgb8888, 0x80000000, 0x8000},
        {kImgArgb8888, kImgAl8, 0x40, 0x40404040},
        {kImgAl44, kImgAl88, 0xFF80, 0xF8},
        {kImgRgb888, kImgRgb565, 0xF800, 0xFF0000},
    };
    for (const auto& [to, from, pixel, expected] : cases)
        EXPECT_EQ(ImgFmtConvertPixel(to, from, pixel), expected) << "format " << from << " to " << to;
    EXPECT_EXIT(ImgFmtConvertPixel(kImgArgb8888, kImgDxt1, 0), ::testing::ExitedWithCode(1), "");
}

TEST(ImgFmt, FindsFormatsByTheirMasks) {
    EXPECT_EQ(ImgFmtFindByMasks({0xFF, 0xFF00, 0xFF0000, 0}), kImgXrgb8888);
    EXPECT_EQ(ImgFmtFindByMasks({0xFF, 0xFF00, 0xFF0000, 0xFF000000}, true), kImgNoFormat);
    EXPECT_EQ(ImgFmtFindByMasks({0, 0, 0xFF, 0xFF}, true), kImgAl8);
    EXPECT_EQ(ImgFmtFindByMasks({0x1F, 0x7E0, 0xF800, 0}), kImgRgb565);
    EXPECT_EXIT(ImgFmtGetFlags(kImgNoFormat), ::testing::ExitedWithCode(1), "");
}

TEST(ImgColor, RoundsChannelsAndSharesAsStoredPicturesExpect) {
    for (uint32_t width : {4, 5, 6})
        for (uint32_t value = 0; value < 1u << width; ++value)
            EXPECT_EQ(ImgNarrow(ImgWiden(value, width), width), value);
    EXPECT_EQ(ImgNarrow(3, 5), 0u);
    EXPECT_EQ(ImgNarrow(4, 5), 1u);
    EXPECT_EQ(ImgNarrow(250, 5), 30u);
    EXPECT_EQ(ImgNarrow(251, 5), 31u);
    EXPECT_EQ(ImgNarrow(1, 6), 0u);
    EXPECT_EQ(ImgNarrow(2, 6), 1u);
    EXPECT_EQ(ImgNarrow(7, 4), 0u);
    EXPECT_EQ(ImgNarrow(8, 4), 1u);

    EXPECT_EQ(ImgLuminance(0xFF0000), 56u);
    EXPECT_EQ(ImgLuminance(0x00FF00), 181u);
    EXPECT_EQ(ImgLuminance(0x0000FF), 18u);
    EXPECT_EQ(ImgFifteenths(8), 0u);
    EXPECT_EQ(ImgFifteenths(9), 1u);
    EXPECT_EQ(ImgFifteenths(255), 15u);

    EXPECT_EQ(ImgShare(8, 255), 136u);
    for (uint32_t weight = 0; weight < 8; ++weight)
        for (uint32_t channel = 0; channel < 256; ++channel) {
            EXPECT_EQ(ImgShare(weight, channel), (weight * channel + 8) / 15);
            EXPECT_EQ(ImgShare(weight, channel) + ImgShare(15 - weight, channel), channel);
        }
    for (uint32_t value = 0; value <= 65153; ++value) EXPECT_EQ(ImgFloorDivide255(value), value / 255);
}

}  // namespace
