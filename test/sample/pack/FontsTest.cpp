#include <gtest/gtest.h>

#include <fstream>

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

}  // namespace
