#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "Engine/Graphics/GrFontData.h"
#include "Engine/Graphics/GrInt.h"
#include "Engine/Graphics/GrModelData.h"
#include "test/Base/rtl/TestClock.h"
#include "test/Engine/Graphics/Recorder.h"

namespace {

constexpr GrRect kEverywhere = {-1e6f, 1e6f, 1e6f, -1e6f};

class GrFonts : public RecorderTest {
protected:
    GrFonts() : font(GrFontCreateBuiltin()) {}
    ~GrFonts() override { HandleClose(font); }

    // Returns the text's pixels, put together from its pages.
    std::vector<std::vector<uint32_t>> Draw(std::u16string_view text, uint32_t flags = 0) {
        GrTextPicture picture = GrTextDraw(GrFontGet(font), text, 21, {0, 0}, kEverywhere, 0xFFFFFFFF, flags);
        std::vector<std::vector<uint32_t>> rows(21);
        for (const FntBandQuad& quad : picture.quads) {
            const ImgPicture& page = picture.pages[quad.page];
            auto top = uint32_t(quad.texture.top * float(page.size.height));
            auto width = uint32_t(quad.place.right - quad.place.left);
            for (uint32_t y = 0; y < 21; ++y)
                for (uint32_t x = 0; x < width; ++x) {
                    auto* pixels = reinterpret_cast<const uint16_t*>(page.levels[0]);
                    rows[y].push_back(pixels[(top + y) * page.size.width + x] >> 12);
                }
        }
        return rows;
    }
    HGrFont font;
};

TEST_F(GrFonts, MeasureWhatFitsIntoAWidth) {
    GrTextExtent all = GrFontMeasureText(font, u"Hello there", 1e9f, 21);
    EXPECT_EQ(all.count, 11u);
    GrTextExtent part = GrFontMeasureText(font, u"Hello there", all.width / 2, 21);
    EXPECT_LE(part.width, all.width / 2);
    EXPECT_EQ(GrFontMeasureText(font, std::u16string_view(u"Hello there").substr(0, part.count), 1e9f, 21).width,
              part.width);
    EXPECT_GT(GrFontMeasureText(font, std::u16string_view(u"Hello there").substr(0, part.count + 1), 1e9f, 21).width,
              all.width / 2);
    EXPECT_FLOAT_EQ(GrFontMeasureText(font, u"Hello there", 1e9f, 42).width, all.width * 2);
    const std::u16string narrow(5000, u'i');
    const float width = GrFontMeasureText(font, narrow.substr(0, 900), 1e9f, 21).width;
    EXPECT_EQ(GrFontMeasureText(font, narrow, width, 21).count, 900u);
    EXPECT_EQ(GrFontMeasureText(font, u"Hello", 0, 21).count, 0u);
    // An underscore that marks a letter counts as a character, but takes no room.
    EXPECT_EQ(GrFontMeasureText(font, u"_File_", 1e9f, 21, kGrTextMarks).count, 6u);
    EXPECT_EQ(GrFontMeasureText(font, u"_File_", 1e9f, 21, kGrTextMarks).width,
              GrFontMeasureText(font, u"File", 1e9f, 21).width);
}

TEST_F(GrFonts, DrawLongLinesWithoutSeams) {
    // In the long line, the words look exactly as they do in a line of their own.
    std::u16string words = u"Twelve quick wizards jump over AVATAR ", text;
    for (int i = 0; i < 8; ++i) text += words;
    auto whole = Draw(text), once = Draw(words);
    auto step = uint32_t(GrFontMeasureText(font, words, 1e9f, 21).width);
    EXPECT_GT(whole[0].size(), 2000u);
    for (uint32_t y = 0; y < 21; ++y)
        for (uint32_t x = 0; x < step * 8; ++x) ASSERT_EQ(whole[y][x], once[y][x % step]) << x << " " << y;
}

TEST_F(GrFonts, UnderlineAndStrikeAsTheFlagsSay) {
    auto covered = [](const std::vector<uint32_t>& row) { return std::count(row.begin(), row.end(), 15u); };
    auto width = int64_t(GrFontMeasureText(font, u"abc", 1e9f, 21).width);
    EXPECT_EQ(covered(Draw(u"abc")[20]), 0);
    EXPECT_EQ(covered(Draw(u"abc", kGrTextUnderline)[20]), width);
    EXPECT_EQ(covered(Draw(u"abc", kGrTextStrike)[10]), width);
    auto marked = covered(Draw(u"a_bc", kGrTextMarks)[20]);
    EXPECT_GT(marked, 5);
    EXPECT_LT(marked, width / 2);
    EXPECT_EQ(Draw(u"a__c", kGrTextMarks), Draw(u"a_c"));
}

TEST_F(GrFonts, ReadGlyphFilesWhenALetterIsNeeded) {
    FntBuiltinGlyphs builtin = FntBuiltinGet();
    std::filesystem::path good = std::filesystem::temp_directory_path() / ("font" + std::to_string(getpid()));
    std::filesystem::path cut = good;
    cut += "-cut";
    auto* bytes = reinterpret_cast<const char*>(builtin.file.data());
    std::ofstream(good, std::ios::binary).write(bytes, std::streamsize(builtin.file.size()));
    std::ofstream(cut, std::ios::binary).write(bytes, std::streamsize(builtin.file.size() - 1));

    HGrFont read = GrFontCreate(true, {builtin.maxWidth, builtin.lineHeight});
    GrFontAddRange(read, 0x4000, 0x5000, u"/no/such/file");
    GrFontAddRange(read, 0x1000, 0x1000 + 94, cut.u16string().c_str());
    GrFontAddRange(read, 33, 33 + 94, good.u16string().c_str());
    float hello = GrFontMeasureText(read, u"Hello", 1e9f, 21).width;
    EXPECT_EQ(hello, GrFontMeasureText(font, u"Hello", 1e9f, 21).width);
    HGrFont alone = GrFontCreate(true, {builtin.maxWidth, builtin.lineHeight});
    GrFontAddRange(alone, 33, 33 + 94, good.u16string().c_str());
    GrFontMeasureText(alone, u"Hello", 1e9f, 21);
    FntThresholds thresholds = GrFontGet(alone).CoverageThresholds();
    HandleClose(alone);
    EXPECT_EQ(GrFontGet(read).CoverageThresholds(), thresholds);
    // Letters that can't be read are as wide as a space, and don't affect the others.
    EXPECT_EQ(GrFontMeasureText(read, u"\u1001\u4001", 1e9f, 21).width, GrFontMeasureText(read, u"  ", 1e9f, 21).width);
    EXPECT_EQ(GrFontGet(read).CoverageThresholds(), thresholds);
    for (int i = 0; i < 5; ++i) GrFontAddRange(read, 0x6000, 0x6001, u"");
    EXPECT_EQ(GrFontMeasureText(read, u"Hello", 1e9f, 21).width, hello);
    HandleClose(read);
    std::filesystem::remove(good);
    std::filesystem::remove(cut);
}

TEST_F(GrFonts, ForgetLettersThatNoTextHasUsedForFiveMinutes) {
    TestClock clock(kPropInteractive);
    IGrFontEndFrame();

    const FntBuiltinGlyphs builtin = FntBuiltinGet();
    const auto file = std::filesystem::temp_directory_path() / ("letters" + std::to_string(getpid()));
    std::ofstream(file, std::ios::binary)
        .write(reinterpret_cast<const char*>(builtin.file.data()), std::streamsize(builtin.file.size()));
    const HGrFont read = GrFontCreate(true, {builtin.maxWidth, builtin.lineHeight});
    GrFontAddRange(read, 33, 33 + 94, file.u16string().c_str());
    const auto isKnown = [&] { return GrFontGet(read).Find(u'H').glyph != nullptr; };
    const float width = GrFontMeasureText(read, u"Hello", 1e9f, 21).width;

    TimeOverrideAdvance(300'000);
    IGrFontEndFrame();
    EXPECT_TRUE(isKnown());
    TimeOverrideAdvance(1);
    IGrFontEndFrame();
    EXPECT_FALSE(isKnown());
    EXPECT_EQ(GrFontMeasureText(read, u"Hello", 1e9f, 21).width, width);

    HandleClose(read);
    std::filesystem::remove(file);
}

TEST_F(GrFonts, BuildModelsOnSharedPages) {
    HGrModel first = GrFontBuildModel(font, u"Hello", 21, {100, 50, 0}, kEverywhere, 0xFFFFFFFF);
    HGrModel second = GrFontBuildModel(font, u"", 21, {100, 50, 0}, {0, 60, 200, 0}, 0xFFFFFFFF, kGrTextGlow);
    const CIGrModel& model = GrModelGet(first);
    ASSERT_EQ(model.parts.Count(), 1u);
    EXPECT_EQ(model.layer, 6u);
    const GrVertexBuffer& vertices = *model.parts[0].geoset->vertices;
    ASSERT_EQ(vertices.count, 4u);
    float corner[5];  // the lower left vertex: position and texture coordinates
    std::memcpy(corner, &vertices.bytes[2 * sizeof corner], sizeof corner);
    EXPECT_EQ(corner[0], 100);
    EXPECT_EQ(corner[1], 50);
    EXPECT_FLOAT_EQ(corner[4], 21.5f / 256);
    HandleClose(first);
    HandleClose(second);
}

}  // namespace
