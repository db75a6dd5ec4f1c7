#include <gtest/gtest.h>

#include <numeric>
#include <vector>

#include "Engine/Image/TextBand.h"
#include "Engine/Image/TextEffect.h"

namespace {

using Bytes = std::vector<uint8_t>;

TEST(FntGlyph, DecodesEveryKindOfRun) {
    struct {
        Bytes file;
        uint32_t top;
        ImgSize size;
        Bytes pixels;
    } cases[] = {
        {{0x10, 0xF2, 0x05}, 0, {2, 3}, {255, 255, 255, 255, 255, 255}},
        {{0x10, 0x11, 0x0F, 0x07, 0x01}, 0, {2, 2}, {255, 189, 0, 0}},
        {{0x19, 0x00, 0x00}, 9, {1, 1}, {0}},
        {{0x70, 0x01, 0x0F}, 0, {8, 2}, Bytes(16, 0)},  // a run of 16 continues in the next nibble
    };
    for (const auto& c : cases) {
        FntGlyph glyph;
        uint32_t offset = 0;
        ASSERT_TRUE(FntGlyphInit(glyph, c.file, offset));
        EXPECT_EQ(offset, c.file.size());
        EXPECT_EQ(glyph.top, c.top);
        ASSERT_EQ(glyph.size, c.size);
        Bytes drawn(c.pixels.size());
        FntGlyphBlit(glyph, c.file, drawn.data(), c.size.width, {0, c.top, c.size.width, c.top + c.size.height});
        EXPECT_EQ(drawn, c.pixels);
    }
}

TEST(FntGlyph, BrokenFilesAreRefused) {
    const Bytes kFiles[] = {
        {},                        // an empty file
        {0x10, 0x52, 0x05},        // an unknown coding of runs
        {0x10, 0xF2, 0x0F, 0x00},  // a run beyond the end of the picture
        {0x10, 0xF2},              // cut off before the run
        {0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF},
    };
    for (const Bytes& file : kFiles) {
        FntGlyph glyph;
        uint32_t offset = 0;
        EXPECT_FALSE(FntGlyphInit(glyph, file, offset)) << file.size();
    }
}

TEST(FntGlyph, TheBuiltinLettersFitIntoTheirLine) {
    FntBuiltinGlyphs set = FntBuiltinGet();
    EXPECT_EQ(set.file.size(), 4293u);
    uint32_t offset = 0;
    for (uint32_t code = set.firstCode; code < set.endCode; ++code) {
        FntGlyph glyph;
        ASSERT_TRUE(FntGlyphInit(glyph, set.file, offset)) << code;
        EXPECT_LE(glyph.size.width, set.maxWidth) << code;
        EXPECT_LE(glyph.top + glyph.size.height, set.lineHeight) << code;
        if (code == 'A') {
            EXPECT_EQ(glyph.top, 2u);
            EXPECT_EQ(glyph.size, (ImgSize{12, 15}));
        }
    }
    EXPECT_EQ(offset, set.file.size());
}

TEST(FntGlyph, IsCutToThePartThatIsAskedFor) {
    FntBuiltinGlyphs set = FntBuiltinGet();
    FntGlyph glyph;
    uint32_t offset = 0;
    for (uint32_t code = set.firstCode; code <= 'W'; ++code) ASSERT_TRUE(FntGlyphInit(glyph, set.file, offset));
    constexpr uint32_t kSide = 32;
    Bytes whole(kSide * kSide), parts(kSide * kSide);
    FntGlyphBlit(glyph, set.file, whole.data(), kSide, {0, 0, kSide, kSide});
    for (uint32_t x = 0; x < kSide; x += 5)
        for (uint32_t y = 0; y < kSide - 2; y += 3)
            FntGlyphBlit(glyph, set.file, &parts[y * kSide + x], kSide, {x, y, std::min(x + 5, kSide), y + 3});
    EXPECT_EQ(parts, whole);
}

TEST(FntHist, FindsPeaksAndPercentiles) {
    FntHistogram histogram = {};
    EXPECT_EQ(FntHistPercentile(histogram, 3, 9, 50), 3u);
    histogram.counts[5] = histogram.counts[7] = 10;
    EXPECT_EQ(FntHistPeak(histogram, 0, 255), 5u);
    EXPECT_EQ(FntHistPercentile(histogram, 0, 255, 49), 5u);
    EXPECT_EQ(FntHistPercentile(histogram, 0, 255, 50), 7u);
    EXPECT_EQ(FntHistPercentile(histogram, 0, 255, 100), 255u);
}

FntTextPlace Place(uint32_t width, uint32_t height, FntRect clip = {0, 10000, 10000, 0}) {
    return {{width, height}, {0, 0}, float(height), clip};
}

TEST(FntBand, CutsLinesIntoBandsAndStacksThemOnPages) {
    struct {
        ImgSize text, buffer;
        uint32_t bands, pages;
        ImgSize lastPage;
    } cases[] = {
        {{300, 21}, {256, 32}, 2, 1, {256, 64}},   {{100, 21}, {128, 32}, 1, 1, {128, 32}},
        {{2000, 16}, {256, 32}, 8, 1, {256, 256}}, {{2200, 21}, {256, 32}, 9, 2, {256, 32}},
        {{0, 21}, {4, 4}, 1, 1, {4, 4}},           {{250, 6}, {256, 8}, 1, 1, {256, 32}},
    };
    for (const auto& c : cases) {
        FntBandLayout layout = FntBandLayoutInit(Place(c.text.width, c.text.height));
        FntPages pages = FntBandLayoutGetPages(layout);
        EXPECT_EQ(layout.buffer, c.buffer) << c.text.width;
        EXPECT_EQ(FntBandLayoutGetCount(layout), c.bands) << c.text.width;
        EXPECT_EQ(pages.count, c.pages) << c.text.width;
        EXPECT_EQ(pages.lastSize, c.lastPage) << c.text.width;
    }
    FntBand second = FntBandLayoutGetBand(FntBandLayoutInit(Place(300, 21)), 1);
    EXPECT_EQ(second.left, 254);
    EXPECT_EQ(second.right, 301);
    EXPECT_EQ(second.buffer.width, 64u);
}

TEST(FntBand, LeavesOutWhatIsClipped) {
    FntTextPlace place = Place(100, 20);
    place.height = 40;  // two units per pixel
    place.clip = {10, 30, 100, 4};
    ImgRect seen = FntBandLayoutInit(place).seen;
    EXPECT_EQ(seen.left, 5u);
    EXPECT_EQ(seen.right, 50u);
    EXPECT_EQ(seen.top, 5u);
    EXPECT_EQ(seen.bottom, 18u);
    place.clip = {10, 900, 100, 500};  // all of the text is below the clip rectangle
    EXPECT_EQ(FntBandLayoutInit(place).seen.bottom, 0u);
}

TEST(FntPen, MovesLettersUnderTheOnesBefore) {
    FntPen pen;
    const FntGlyphProfile kT = {{4, 4, 4, 4}, {12, 2, 2, 2}, true};
    const FntGlyphProfile kSmall = {{0, 0, 0, 0}, {0, 0, 8, 8}, true};
    EXPECT_EQ(pen.Place(kT, 0, true), 0u);
    EXPECT_EQ(pen.AdvanceAndGetWidth(kT, 1), 17u);
    // The letter may reach back by a third of its width, under the bar of the "T" before it.
    EXPECT_EQ(pen.Place(kSmall, 0, true), 15u);
    EXPECT_EQ(pen.PlaceSpace(5), 17u);
    EXPECT_EQ(pen.Place(kSmall, 0, true), 22u);
}

TEST(FntColor, GoesFromDarkOverPlainToHighlight) {
    const FntThresholds thresholds = {0, 128, 128, 255};
    const FntColorTable& red = FntColorRampGet(kImgArgb8888, 0xFFFF0000, thresholds);
    EXPECT_EQ(red[0], 0x00FF0000u);
    EXPECT_EQ(red[64], 0x7FFF0000u);
    EXPECT_EQ(red[192], 0xFFFF2A2Au);
    EXPECT_EQ(red[255], 0xFFFF5555u);
    EXPECT_EQ(red[16 * 256 + 64], 0xFF7F0000u);  // half covered, over black
    EXPECT_EQ(&FntColorRampGet(kImgArgb8888, 0xFFFF0000, {0, 128, 128, 255}), &red);
}

TEST(FontConvert, ShowsTheEffectAroundTheLetter) {
    // A letter that covers only the pixel in the middle. Each entry of the colour table is its own index, which
    // consists of the shadow's row and the coverage.
    static FntColorTable names;
    std::iota(std::begin(names), std::end(names), 0u);
    Bytes coverage(25);
    coverage[12] = 255;
    auto draw = [&](uint32_t effects, int x, int y) {
        uint16_t pixels[25];
        FontConvert(pixels, 5, 2, coverage.data(), {5, 5}, effects, names);
        return uint32_t(pixels[y * 5 + x]);
    };
    struct {
        uint32_t effects;
        int x, y;
        uint32_t expected;
    } cases[] = {
        {0, 2, 2, 255},
        {0, 3, 2, 0},
        {kFntBold, 3, 2, 255},
        {kFntBold, 1, 2, 0},
        {kFntInverse, 0, 0, 255},
        {kFntShadow, 3, 3, 16 * 256},
        {kFntShadow, 1, 1, 0},
        {kFntShadowUp, 1, 1, 16 * 256},
        {kFntOutline, 1, 3, 8 * 256},  // half strength
        {kFntOutline, 2, 2, 8 * 256 + 255},
        {kFntOutline, 0, 2, 0},
        {kFntGlow, 0, 4, 2 * 256},
        {kFntInverse | kFntShadow, 3, 3, 0},  // effects don't combine
        {0x82, 2, 2, 255},
    };
    for (const auto& c : cases) EXPECT_EQ(draw(c.effects, c.x, c.y), c.expected) << c.effects << " " << c.x;
}

}  // namespace
