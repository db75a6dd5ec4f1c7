#include <gtest/gtest.h>

#include "Engine/Image/File.h"
#include "test/Engine/Image/TestImage.h"

namespace {

using Words = std::vector<uint32_t>;

ImgBytes Bytes(const Words& words) {
    return {reinterpret_cast<const uint8_t*>(words.data()), words.size() * sizeof(uint32_t)};
}

Words Write(const ImgView& image, ImgWriter* write = ImgVtexWrite) {
    Array<uint8_t> file;
    EXPECT_TRUE(write(image, file));
    Words words(file.Count() / 4);
    std::memcpy(words.data(), file.Data(), file.Count());
    return words;
}

constexpr uint32_t kTag = 0x58455456, kDxt1 = 0x31545844, kDxt3 = 0x33545844, kDxt5 = 0x35545844;

TEST(Vtex, CodesUniformHalves) {
    Words white;
    for (int i = 0; i < 20; ++i) white.insert(white.end(), {0x0000FFFF, 0, 0xFFFEFFFF, 0});
    struct {
        ImgFormat format;
        ImgSize size;
        Words blocks, expected;
    } cases[] = {
        // One transparent block: a run of one, followed by the run's class.
        {kImgDxt1, {4, 4}, {0xFFFFFFFE, 0xFFFFFFFF}, {kTag, kDxt1, 0x00040004, 12, 1, 0xC0000000}},
        // Two blocks with alpha 5, which form one run, and with different colours.
        {kImgDxt3,
         {8, 4},
         {0x55555555, 0x55555555, 1, 2, 0x55555555, 0x55555555, 3, 4},
         {kTag, kDxt3, 0x00040008, 28, 2, 0x53F00000, 1, 3, 2, 4}},
        // Twenty white blocks: a run of 18 and a run of two, first for the alpha and then for the colour.
        {kImgDxt5, {80, 4}, white, {kTag, kDxt5, 0x00040050, 16, 12, 0xFF73FFFF, 0xFFF67C00}},
        // A block of several colours is stored as it is.
        {kImgDxt1, {4, 4}, {0x00010002, 0x12345678}, {kTag, kDxt1, 0x00040004, 16, 0, 0x00010002, 0x12345678}},
    };
    for (const auto& [format, size, blocks, expected] : cases) {
        TestImage image(format, size, 1), back(format, size, 1);
        std::memcpy(image.levels[0], blocks.data(), image.Bytes(0));
        Words words = Write(image);
        EXPECT_EQ(words, expected);
        ASSERT_TRUE(ImgVtexRead(Bytes(words), back));
        EXPECT_TRUE(back.HasSameBytes(image)) << "format " << format;
    }
}

// If a picture has large parts of one colour and one alpha, its file is much smaller, and no pixel changes by more than
// a little.
TEST(Vtex, KeepsPicturesWithUniformParts) {
    for (uint32_t format = kImgDxt1; format < kImgNoFormat; ++format) {
        TestImage picture(kImgArgb8888, {128, 128}), before(kImgArgb8888, {128, 128}), after(kImgArgb8888, {128, 128});
        DrawPicture(picture, true);
        std::fill_n(&picture.At(0, 0), 128 * 60, 0xFF3080C0);
        ImgMipGenerate(picture, 1, picture.levelCount);
        TestImage image(ImgFormat(format), {128, 128}), back(ImgFormat(format), {128, 128});
        ImgBltConvert(image, picture);
        Words words = Write(image);
        size_t blockBytes = image.Bytes(0) + image.Bytes(1) + image.Bytes(2);
        EXPECT_LT(words.size() * 4, blockBytes * 9 / 10) << "format " << format;
        ASSERT_TRUE(ImgVtexRead(Bytes(words), back));
        ImgBltConvert(before, image);
        ImgBltConvert(after, back);
        for (uint32_t level = 0; level < before.levelCount; ++level)
            for (size_t i = 0; i < before.Bytes(level); ++i)
                ASSERT_NEAR(before.levels[level][i], after.levels[level][i], 3) << "format " << format;
    }
}

// The borders of terrain tiles mirror the pixels inside. They aren't stored, but rebuilt on reading.
TEST(Vtex, RebuildsTheBordersOfTerrain) {
    constexpr uint32_t kSide = 256, kTile = 128, kBorder = 8;
    auto inside = [](uint32_t at) {
        uint32_t start = at / kTile * kTile, place = at % kTile;
        if (place < kBorder) place = 2 * kBorder - 1 - place;
        if (place >= kTile - kBorder) place = 2 * (kTile - kBorder) - 1 - place;
        return start + place;
    };
    TestImage drawn(kImgArgb8888, {kSide, kSide}, 1), picture(kImgArgb8888, {kSide, kSide}, 1);
    TestImage image(kImgDxt3, {kSide, kSide}), back(kImgDxt3, {kSide, kSide});
    DrawPicture(drawn, true);
    for (uint32_t i = 0; i < kSide * kSide; ++i) drawn.At(i % kSide, i / kSide) &= 0xFFFFFFFF - (i % 7 << 28);
    ImgBltConvert(image, drawn);
    Words words = Write(image, ImgVttxWrite);
    EXPECT_EQ(words[4] & 0x10, 0x10u);
    EXPECT_EQ(Write(image)[4] & 0x10, 0u);

    ASSERT_TRUE(ImgVtexRead(Bytes(words), back));
    ImgBltConvert(picture, back);
    ImgBltConvert(drawn, image);
    for (uint32_t y = 0; y < kSide; ++y)
        for (uint32_t x = 0; x < kSide; ++x)
            ASSERT_EQ(picture.At(x, y), drawn.At(inside(x), inside(y))) << x << ", " << y;
}

TEST(Vtex, RefusesBrokenRecords) {
    struct {
        Words file;
        size_t bytes;
        uint32_t levelCount;  // 0: refused
    } cases[] = {
        {{kTag, kDxt1, 0x00010001, 12, 0, 7}, 24, 1},       {{kTag, kDxt1, 0x01000100, 12, 0, 7}, 24, 1},
        {{kTag, kDxt1, 0x00010001, 12, 0, 7, 1, 2}, 32, 1},  // data after the last level doesn't matter
        {{kTag, kDxt1, 0x01000100, 12, 0, 7, 1, 2}, 32, 0}, {{kTag, kDxt1, 0x00010001, 8, 0, 7}, 24, 0},
        {{kTag, kDxt1, 0x00010001, 13, 0, 7}, 24, 0},       {{kTag, kDxt1, 0x00010001, 12, 0x20, 7}, 24, 0},
        {{kTag, kDxt1, 0x00010001, 12, 0}, 19, 0},          {{kTag, kDxt1 + 1, 0x00010001, 12, 0, 7}, 24, 0},
        {{kTag + 1, kDxt1, 0x00010001, 12, 0, 7}, 24, 0},   {{kTag, kDxt1, 0, 12, 0, 7}, 24, 0},
    };
    for (const auto& [file, bytes, levelCount] : cases) {
        ImgFileInfo info;
        EXPECT_EQ(ImgVtexProbe(Bytes(file).first(bytes), info), levelCount > 0) << &file - &cases[0].file;
        EXPECT_EQ(levelCount ? info.levelCount : 0, levelCount);
    }

    // Beyond the end of the data, runs read as zeros. Blocks that no run sets are zero, too.
    Words file = {kTag, kDxt5, 0x01000100, 9, 0x1F, 0xFF};
    TestImage image(kImgDxt5, {256, 256}, 1), empty(kImgDxt5, {256, 256}, 1);
    MemFill(image.levels[0], 1, image.Bytes(0));
    ASSERT_TRUE(ImgVtexRead(Bytes(file).first(21), image));
    EXPECT_TRUE(image.HasSameBytes(empty));
}

TEST(Vtex, ExpandsToTheWholeChain) {
    for (uint32_t present : {1u, 2u}) {
        TestImage picture(kImgArgb8888, {64, 64}), image(kImgDxt1, {64, 64}), whole(kImgDxt1, {64, 64});
        DrawPicture(picture, false);
        ImgMipGenerate(picture, 1, picture.levelCount);
        ImgBltConvert(image, picture);
        ImgView compact = image;
        compact.levelCount = present;
        Words file = Write(compact);
        Array<uint8_t> expanded;
        ASSERT_TRUE(ImgVtexBloat(Bytes(file), expanded));
        ImgFileInfo info;
        ImgBytes bytes = {expanded.Data(), expanded.Count()};
        ASSERT_TRUE(ImgVtexProbe(bytes, info));
        EXPECT_EQ(info.levelCount, 7u);
        ASSERT_TRUE(ImgVtexRead(bytes, whole));
        for (uint32_t level = 0; level < present; ++level)
            EXPECT_EQ(std::memcmp(whole.levels[level], image.levels[level], image.Bytes(level)), 0);

        TestImage result(kImgArgb8888, {64, 64});
        ImgBltConvert(result, whole);
        for (uint32_t i = 0; i < 32 * 32; ++i)
            ASSERT_NEAR(int(result.At(i % 32, i / 32, 1) >> 8 & 0xFF), int(picture.At(i % 32, i / 32, 1) >> 8 & 0xFF),
                        90);
    }
}

TEST(Vtex, ExpandsInSteps) {
    TestImage image(kImgDxt5, {8, 8}, 1);
    Words file = Write(image);
    Array<uint8_t> atOnce, inSteps;
    ASSERT_TRUE(ImgVtexBloat(Bytes(file), atOnce));
    ImgVtexBloatState* state = nullptr;
    int steps = 0;
    do {
        ASSERT_TRUE(ImgVtexBloat(Bytes(file), inSteps, &state));
        ++steps;
    } while (state);
    EXPECT_EQ(steps, 9);
    EXPECT_EQ(Words(atOnce.begin(), atOnce.end()), Words(inSteps.begin(), inSteps.end()));

    file[0] = 0x58545456;  // a terrain texture is never compact
    EXPECT_FALSE(ImgVtexBloat(Bytes(file), inSteps, &state));
    EXPECT_EQ(state, nullptr);
}

}  // namespace
