#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "Host/HostFont.h"

namespace {

class Font : public ::testing::Test {
protected:
    ~Font() override { HostFontClose(m_font); }
    float WidthOf(const char* text) { return HostFontMeasure(m_font, text); }

    HostFont* m_font = HostFontOpen(HostFontFamily::kSans, HostFontWeight::kRegular, 15);
};

TEST_F(Font, WrapsBetweenWords) {
    struct {
        const char* text;
        const char* widestLine;
        std::vector<std::string> lines;
    } cases[] = {
        {"aaa bbb ccc", "aaa b", {"aaa", "bbb", "ccc"}},
        {"aaa bbb ccc", "aaa bbb", {"aaa bbb", "ccc"}},
        {"aaa  bbb\n\nccc", "aaa  bbb", {"aaa  bbb", "", "ccc"}},
        {"aaaaaa b", "aaaa", {"aaaa", "aa b"}},
        {"\u00E9\u00E9", ".", {"\u00E9", "\u00E9"}},  // not even one letter fits
        {"aaa\n", "aaa", {"aaa"}},
    };
    for (const auto& [text, widestLine, lines] : cases) {
        std::vector<std::string> found;
        for (std::string_view rest = text; !rest.empty();) {
            size_t next;
            size_t length = HostFontWrap(m_font, rest, WidthOf(widestLine) + 0.1f, next);
            found.emplace_back(rest.substr(0, length));
            rest.remove_prefix(next);
        }
        EXPECT_EQ(found, lines) << text;
    }
}

TEST_F(Font, DrawsEveryScriptInsideTheRectangle) {
    for (const char* text : {"Mj", "\u0416", "\u4E2D\u6587", "\uD55C"}) {
        std::vector<uint32_t> pixels(40 * 30, 0);
        HostFontDraw(m_font, {pixels.data(), 40, 30, 40}, {2, 0, 10, 30}, -1.5f, 5, 0xFFFFFFFF, text);
        int inside = 0, outside = 0;
        for (int i = 0; i < 40 * 30; ++i)
            if (pixels[i]) ++(i % 40 >= 2 && i % 40 < 12 ? inside : outside);
        EXPECT_GT(inside, 10) << text;
        EXPECT_EQ(outside, 0) << text;
    }
}

// Other systems have other fonts. Without text, players couldn't even read what is missing.
TEST(FontSubstitute, IsAnyFontWithLettersIfTheUsualOnesAreMissing) {
    // Hides the installed fonts from another test, which needs rights that some containers don't give.
    const std::string hidden = "unshare --user --map-root-user --mount ";
    if (system((hidden + "true").c_str()) != 0) GTEST_SKIP() << "can't hide the installed fonts";
    namespace fs = std::filesystem;
    char name[] = "/tmp/fonts-XXXXXX";
    const fs::path folder = mkdtemp(name), program = fs::read_symlink("/proc/self/exe");
    std::ofstream(folder / "Sans-Regular.txt") << "no font";
    fs::copy_file("/usr/share/fonts/truetype/dejavu/DejaVuSerif.ttf", folder / "Other.ttf");
    const std::string script =
        "for fonts in /usr/local/share/fonts /usr/share/fonts; do"
        " [ ! -d $fonts ] || mount --bind $folder $fonts || exit;"
        " done; exec $program --gtest_filter=Font.WrapsBetweenWords";
    const std::string variables = "folder=" + folder.string() + " program=" + program.string() + ' ';
    EXPECT_EQ(system((variables + hidden + "sh -c '" + script + "'").c_str()), 0);
    fs::remove_all(folder);
}

}  // namespace
