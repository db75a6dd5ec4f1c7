#include "sample/pack/Fonts.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <sstream>
#include <stdexcept>
#include <vector>

#include "Base/rtl/StrUnicode.h"
#include "Const/ConstFont.h"
#include "Host/HostFont.h"
#include "sample/pack/Content.h"

namespace {

// A glyph's picture has 16 levels of coverage. Nearly clear pixels become clear, and nearly full ones kSolid, which
// makes letters crisper.
constexpr uint8_t kLevels[] = {0, 102, 121, 141, 151, 165, 175, 189, 198, 206, 214, 222, 231, 239, 247, 255};
constexpr uint8_t kClear = 0, kBrightest = 15;  // only these are stored as runs of pixels
// A font's most common level. The game draws a highlight on all brighter pixels, so these fonts have none.
constexpr uint8_t kSolid = 14;

uint8_t LevelOf(uint8_t coverage) {
    constexpr uint8_t kHighestClear = 60, kLowestSolid = 232;
    if (coverage <= kHighestClear) return kClear;
    if (coverage >= kLowestSolid) return kSolid;
    auto distance = [&](uint8_t level) { return std::abs(int(level) - coverage); };
    return uint8_t(std::ranges::min_element(kLevels, {}, distance) - kLevels);
}

class NibbleWriter {
public:
    void Add(uint32_t nibble) {
        if (m_isHalf)
            m_bytes.back() = char(m_bytes.back() | nibble << 4);
        else
            m_bytes += char(nibble);
        m_isHalf = !m_isHalf;
    }
    void AddSmall(uint32_t value) {  // 8 in the first nibble says that there is a second one
        if (value < 8) return Add(value);
        Add(8 | (value & 7));
        Add(value >> 3);
    }
    void AddLength(size_t length) {  // writes length - 1 as a sum of nibbles; one below 15 is the last
        size_t rest = length - 1;
        for (; rest >= 15; rest -= 15) Add(15);
        Add(uint32_t(rest));
    }
    const std::string& Bytes() const { return m_bytes; }

private:
    std::string m_bytes;
    bool m_isHalf = false;
};

struct Picture {
    uint32_t top, width, height;
    std::vector<uint8_t> levels;
};

std::string Encode(const Picture& picture) {
    constexpr uint32_t kLevelInEachRun = 1;  // each run begins with its level
    NibbleWriter writer;
    writer.AddSmall(picture.top);
    writer.AddSmall(picture.width - 1);
    writer.AddSmall(picture.height - 1);
    writer.Add(kLevelInEachRun);
    for (auto run = picture.levels.begin(); run != picture.levels.end();) {
        const uint8_t level = *run;
        const bool hasLength = level == kClear || level == kBrightest;
        auto end = hasLength ? std::find_if(run, picture.levels.end(), [=](uint8_t l) { return l != level; }) : run + 1;
        writer.Add(level);
        if (hasLength) writer.AddLength(size_t(end - run));
        run = end;
    }
    return writer.Bytes();
}

// Raises bright pixels to kSolid until that is the most common level. Thin strokes have few such pixels; without this,
// the game would begin the highlight at a darker level.
void MakeSolidCommonest(std::vector<Picture>& pictures) {
    for (uint8_t level = kSolid - 1; level != kClear; --level) {
        size_t counts[std::size(kLevels)] = {};
        for (const Picture& picture : pictures)
            for (uint8_t pixel : picture.levels) ++counts[pixel];
        if (counts[kSolid] > *std::max_element(counts + 1, counts + kSolid)) return;
        for (Picture& picture : pictures) std::ranges::replace(picture.levels, level, kSolid);
    }
}

// Fractions of the line height: from the top of the line to its baseline, and the size of the font.
constexpr float kBaseline = 0.8f, kFontSize = 0.86f;

class Painter {
public:
    Painter(HostFontWeight weight, uint32_t lineHeight)
        : m_lineHeight(lineHeight),
          m_baseline(uint32_t(std::lround(float(lineHeight) * kBaseline))),
          m_font(HostFontOpen(HostFontFamily::kSans, weight, float(lineHeight) * kFontSize, HostFontStems::kSharp),
                 HostFontClose),
          m_pixels(size_t(4) * lineHeight * lineHeight) {
        const std::string missing = HostFontFindMissingFile(m_font.get());
        if (missing.empty()) return;
        throw std::runtime_error("The font file " + missing +
                                 " isn't installed. Debian has the fonts in the packages fonts-inter, "
                                 "fonts-dejavu-core, fonts-droid-fallback and fonts-nanum.");
    }

    Picture Draw(char32_t letter) {
        char bytes[4];
        const std::string_view text(bytes, StrWriteCharacter(letter, bytes));
        const int32_t side = int32_t(2 * m_lineHeight);
        // Extra columns before the letter and extra rows above the line, for letters that stick out.
        const int32_t left = int32_t(m_lineHeight / 2), above = int32_t(m_lineHeight / 4);
        const HostSurface surface = {m_pixels.data(), side, side, side};
        std::ranges::fill(m_pixels, 0);  // white on black, so each byte of a pixel holds its coverage
        HostFontDraw(m_font.get(), surface, {0, 0, side, side}, float(left),
                     above + int32_t(m_baseline) - HostFontAscent(m_font.get()), 0xFFFFFFFF, text);
        LowerAccent(surface, above);

        // Letters are as wide as their visible pixels, and other characters as wide as their advance.
        const int32_t advance = std::max(int32_t(std::lround(HostFontMeasure(m_font.get(), text))), 1);
        const bool isLetter =
            (letter >= 'A' && letter <= 'Z') || (letter >= 'a' && letter <= 'z') || letter >= 0xC0;  // from 'À' on
        int32_t x0 = side, x1 = 0, y0 = side, y1 = 0;  // the box around the visible pixels
        if (!isLetter) {
            x0 = left;
            x1 = left + advance;
        }
        auto level = [&](int32_t x, int32_t y) { return LevelOf(uint8_t(surface.Row(above + y)[x])); };
        for (int32_t y = 0; y < int32_t(m_lineHeight); ++y)
            for (int32_t x = 0; x < side; ++x) {
                if (!level(x, y)) continue;
                y0 = std::min(y0, y);
                y1 = y + 1;
                if (isLetter) {
                    x0 = std::min(x0, x);
                    x1 = std::max(x1, x + 1);
                }
            }
        // Spaces, and characters that the font lacks, are a row of clear pixels.
        if (y0 >= y1 || x0 >= x1 || !HostFontHas(m_font.get(), letter))
            return {0, uint32_t(advance), 1, std::vector<uint8_t>(advance)};
        Picture picture = {uint32_t(y0), uint32_t(x1 - x0), uint32_t(y1 - y0), {}};
        for (int32_t y = y0; y < y1; ++y)
            for (int32_t x = x0; x < x1; ++x) picture.levels.push_back(level(x, y));
        return picture;
    }

private:
    // An accent above a capital can stick out of the line. Moves the accent down into the empty rows above the letter.
    static void LowerAccent(const HostSurface& surface, int32_t above) {
        auto isEmpty = [&](int32_t y) {
            return std::all_of(surface.Row(y), surface.Row(y + 1),
                               [](uint32_t pixel) { return !LevelOf(uint8_t(pixel)); });
        };
        for (int32_t y = above; y < 2 * above; ++y) {  // the upper quarter of the line
            const bool sticksOut = !isEmpty(above - 1);
            if (!sticksOut) return;
            // Fills an empty row by moving all rows above it down.
            if (isEmpty(y)) std::copy_backward(surface.Row(0), surface.Row(y), surface.Row(y + 1));
        }
    }

    uint32_t m_lineHeight;
    uint32_t m_baseline;
    std::unique_ptr<HostFont, decltype(&HostFontClose)> m_font;
    std::vector<uint32_t> m_pixels;  // a square, twice as high as a line
};

}  // namespace

std::string FontsCompile(const std::filesystem::path& path, uint32_t fileIndex) {
    // In the order of HostFontWeight.
    constexpr std::array<std::string_view, 3> kWeights = {"regular", "medium", "bold"};
    // In pixels. Glyphs can be twice as wide as the line is high, and the format allows 128 columns.
    constexpr uint32_t kLowest = 8, kHighest = 60;
    std::istringstream source(ContentRead(path));
    std::string weight;
    uint32_t lineHeight;
    auto found = source >> weight >> lineHeight ? std::ranges::find(kWeights, weight) : kWeights.end();
    if (found == kWeights.end() || lineHeight < kLowest || lineHeight > kHighest)
        throw std::runtime_error(path.string() + ": needs a weight and a height, such as: medium 16");

    Painter painter(HostFontWeight(found - kWeights.begin()), lineHeight);
    std::vector<Picture> pictures;
    const ConstFontRange range = ConstFontGetRanges()[fileIndex];
    for (char32_t letter = range.first; letter < range.end; ++letter) pictures.push_back(painter.Draw(letter));
    MakeSolidCommonest(pictures);
    std::string file;
    for (const Picture& picture : pictures) file += Encode(picture);
    return file;
}
