#include <gtest/gtest.h>

#include "Engine/Image/Image.h"

namespace {

// Marks every level with its own number.
void Mark(ImgImage image, ImgFormat format, ImgSize size, uint32_t first, uint32_t mark) {
    for (uint32_t level = first; image[level]; ++level)
        MemFill(image[level], int(mark + level), ImgCalcLevelBytes(format, size, level));
}

TEST(ImgMem, CountsLevels) {
    struct {
        ImgSize size;
        uint32_t count;
    } cases[] = {{{1, 1}, 1}, {{2, 2}, 2},   {{3, 3}, 3},    {{4, 4}, 3},    {{5, 5}, 3},         {{6, 6}, 4},
                 {{8, 1}, 4}, {{12, 12}, 5}, {{384, 1}, 10}, {{256, 64}, 9}, {{65535, 65535}, 17}};
    for (const auto& [size, count] : cases) EXPECT_EQ(ImgCalcLevelCount(size), count) << size.width;
    EXPECT_EXIT(ImgCalcLevelCount({0, 1}), ::testing::ExitedWithCode(1), "");
}

TEST(ImgMem, LaysLevelsOutFromTheSmallestToTheLargest) {
    struct {
        ImgFormat format;
        ImgSize size;
        bool hasPalette;
        size_t smallest, largest, total;
    } cases[] = {
        {kImgArgb8888, {256, 256}, false, 112, 87492, 349636},
        {kImgDxt1, {64, 64}, false, 96, 792, 2840},
        {kImgP8, {16, 16}, true, 1120, 1208, 1464},
        {kImgP8, {16, 16}, false, 96, 184, 440},
    };
    for (const auto& [format, size, hasPalette, smallest, largest, total] : cases) {
        uint32_t* palette = nullptr;
        ImgImage image = ImgMemAlloc(format, size, 0, hasPalette ? &palette : nullptr);
        auto offset = [&](const void* address) {
            return size_t(static_cast<const uint8_t*>(address) - reinterpret_cast<uint8_t*>(image));
        };
        EXPECT_EQ(offset(image[ImgCalcLevelCount(size) - 1]), smallest);
        EXPECT_EQ(offset(image[0]), largest);
        EXPECT_EQ(MemSize(image), total);
        EXPECT_EQ(palette ? offset(palette + 256) : smallest, smallest);
        EXPECT_TRUE(ImgMemValidate(image, format, size, 0, hasPalette));
        MemFree(image);
    }
}

TEST(ImgMem, KeepsTheLevelsThatRemainWhenOneComesOrGoes) {
    constexpr ImgFormat kFormat = kImgRgb565;
    ImgImage image = ImgMemAlloc(kFormat, {4, 4});
    Mark(image, kFormat, {4, 4}, 0, 20);

    // Doubles the size nine times. The last time, the table of the levels has to grow.
    uint32_t side = 4;
    for (int i = 0; i < 9; ++i) {
        side *= 2;
        image = ImgMemResize(image, kFormat, {side, side});
        EXPECT_TRUE(ImgMemValidate(image, kFormat, {side, side}));
    }
    EXPECT_EQ(image[9][0], 20);
    EXPECT_EQ(image[11][1], 22);
    MemFill(image[0], 1, ImgCalcLevelBytes(kFormat, {side, side}, 0));

    while (side > 2) {
        side /= 2;
        image = ImgMemResize(image, kFormat, {side, side});
        ASSERT_TRUE(ImgMemValidate(image, kFormat, {side, side}));
    }
    EXPECT_EQ(image[0][7], 21);
    EXPECT_EQ(image[1][1], 22);
    MemFree(image);
}

TEST(ImgMem, RefusesBlocksThatAreNotTheImage) {
    ImgImage image = ImgMemAlloc(kImgDxt5, {32, 16});
    EXPECT_FALSE(ImgMemValidate(nullptr, kImgDxt5, {32, 16}));
    EXPECT_FALSE(ImgMemValidate(image, kImgDxt1, {32, 16}));
    EXPECT_FALSE(ImgMemValidate(image, kImgDxt5, {32, 16}, 1));
    EXPECT_FALSE(ImgMemValidate(image, kImgDxt5, {64, 16}));
    image[6] = image[0];
    EXPECT_FALSE(ImgMemValidate(image, kImgDxt5, {32, 16}));
    image[6] = nullptr;
    image = static_cast<ImgImage>(MemRealloc(image, MemSize(image) + 5000));
    EXPECT_FALSE(ImgMemValidate(image, kImgDxt5, {32, 16}));
    MemFree(image);
}

}  // namespace
