#include <gtest/gtest.h>

#include <fstream>
#include <map>

#include "Const/ConstFont.h"
#include "Engine/Image/Glyph.h"
#include "sample/pack/Fonts.h"

namespace {

namespace fs = std::filesystem;

TEST(Fonts, AGlyphFileHoldsEveryLetterOfItsRange) {
    const fs::path source = fs::temp_directory_path() / ("fonts-test-" + std::to_string(getpid()) + ".font");
    std::ofstream(source) << "medium 20\n";
    for (uint32_t part = 0; part < ConstFontGetRanges().size(); ++part) {
        const std::string file = FontsCompile(source, part);
        const ImgBytes bytes = {reinterpret_cast<const uint8_t*>(file.data()), file.size()};
        uint32_t count = 0;
        for (uint32_t offset = 0; offset < bytes.size(); ++count) {
            FntGlyph glyph;
            ASSERT_TRUE(FntGlyphInit(glyph, bytes, offset));
            EXPECT_LE(glyph.top + glyph.size.height, 20u) << count;
            constexpr uint32_t kInNoTypeface = 0x2065;
            if (ConstFontGetRanges()[part].first + count == kInNoTypeface) {
                EXPECT_EQ(glyph.size.height, 1u);
            }
        }
        EXPECT_EQ(count, ConstFontGetRanges()[part].end - ConstFontGetRanges()[part].first);
    }
    std::ofstream(source) << "heavy 20\n";
    EXPECT_THROW(FontsCompile(source, 0), std::runtime_error);
    fs::remove(source);
}

TEST(Fonts, NoCapitalLosesItsDots) {
    constexpr char32_t kPlain = U'\u00C6', kDotted[] = {U'\u00C4', U'\u00D6', U'\u00DC'};
    const fs::path source = fs::temp_directory_path() / ("dots-test-" + std::to_string(getpid()) + ".font");
    for (uint32_t height : {14, 16, 18, 20}) {
        std::ofstream(source) << "medium " << height;
        const std::string file = FontsCompile(source, 1);
        const ImgBytes bytes = {reinterpret_cast<const uint8_t*>(file.data()), file.size()};
        std::map<char32_t, uint32_t> tops;
        char32_t letter = ConstFontGetRanges()[1].first;
        for (uint32_t offset = 0; offset < bytes.size(); ++letter) {
            FntGlyph glyph;
            ASSERT_TRUE(FntGlyphInit(glyph, bytes, offset));
            tops[letter] = glyph.top;
        }
        for (char32_t dotted : kDotted) EXPECT_LT(tops[dotted], tops[kPlain]) << height;
    }
    fs::remove(source);
}

}  // namespace
