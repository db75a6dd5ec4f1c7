#include "Engine/Image/Glyph.h"

#include <numeric>

namespace {

// The coverage for each value of a nibble. Files rely on these levels, which aren't evenly spaced.
constexpr uint8_t kLevels[] = {0, 102, 121, 141, 151, 165, 175, 189, 198, 206, 214, 222, 231, 239, 247, 255};
// Only clear and full pixels are stored in runs, all others one by one.
constexpr uint32_t kClear = 0, kFull = 15;
constexpr uint32_t kLevelInEachRun = 1;  // a mode (see m_mode)

// Reads a glyph's picture: its first row, its width and height, the way in which the runs are written, and the runs.
class Reader {
public:
    Reader(ImgBytes file, uint32_t offset) : m_file(file), m_nibble(offset * uint64_t(2)) {
        top = SmallNumber();
        size.width = SmallNumber() + 1;
        size.height = SmallNumber() + 1;
        m_mode = Nibble();
        if (m_mode != kLevelInEachRun && m_mode != kClear && m_mode != kFull) m_isBroken = true;
        m_pixelsLeft = size.width * size.height;
        NextRun();
    }

    bool IsBroken() const { return m_isBroken; }
    uint32_t End() const { return uint32_t((m_nibble + 1) / 2); }

    // Reads the rest of the current run, but at most `limit` pixels. Returns their number; 0: the picture has ended.
    uint32_t Read(uint32_t limit, uint8_t& value) {
        value = kLevels[m_level];
        uint32_t count = std::min(limit, m_runLeft);
        m_runLeft -= count;
        m_pixelsLeft -= count;
        if (!m_runLeft && m_pixelsLeft) NextRun();
        return count;
    }
    void Skip(uint32_t count) {
        uint8_t value;
        while (count && m_pixelsLeft) count -= Read(count, value);
    }

    uint32_t top;
    ImgSize size;

private:
    uint32_t Nibble() {
        uint64_t byte = m_nibble / 2;
        if (byte >= m_file.size()) {
            m_isBroken = true;
            return 0;
        }
        bool isUpper = m_nibble % 2;
        ++m_nibble;
        return m_file[byte] >> (isUpper ? 4 : 0) & 15;
    }
    // A number below 8 takes one nibble. Otherwise the first nibble has its lower 3 bits, and a second one the rest.
    uint32_t SmallNumber() {
        uint32_t number = Nibble();
        return number < 8 ? number : (number & 7) + 8 * Nibble();
    }
    // After a nibble of 15, another one follows. Stops early if the run is already too long for the picture.
    uint32_t RunLength() {
        uint32_t length = 1, more;
        do {
            more = Nibble();
            length += more;
        } while (more == 15 && length <= m_pixelsLeft);
        return length;
    }
    void NextRun() {
        if (m_mode == kLevelInEachRun)
            m_level = Nibble();
        else
            m_level = m_isFirst ? m_mode : kFull - m_level;
        m_isFirst = false;
        m_runLeft = m_level == kClear || m_level == kFull ? RunLength() : 1;
        if (m_runLeft > m_pixelsLeft) m_isBroken = true;
        if (m_isBroken) m_runLeft = m_pixelsLeft = 0;
    }

    ImgBytes m_file;
    uint64_t m_nibble;  // the next one to read, counted from the start of the file
    bool m_isBroken = false;
    uint32_t m_mode;  // kLevelInEachRun; or the level of the first run, if clear and full runs alternate
    bool m_isFirst = true;
    uint32_t m_pixelsLeft;
    uint32_t m_runLeft = 0;
    uint32_t m_level = 0;
};

constexpr uint8_t kBuiltinFile[] = {
#include "Engine/Image/BuiltinGlyphs.inc"
};

}  // namespace

bool FntGlyphInit(FntGlyph& glyph, ImgBytes file, uint32_t& offset) {
    Reader reader(file, offset);
    glyph = {offset, reader.top, reader.size, {}};
    reader.Skip(reader.size.width * reader.size.height);
    offset = reader.End();
    return !reader.IsBroken();
}

void FntGlyphCalcProfile(FntGlyph& glyph, ImgBytes file, uint32_t lineHeight, uint32_t threshold, bool isKerned) {
    FntGlyphProfile& profile = glyph.profile;
    profile.isKerned = isKerned && lineHeight;
    std::fill_n(profile.start, kFntKerningStripes, 0);
    std::fill_n(profile.width, kFntKerningStripes, profile.isKerned ? 0 : glyph.size.width);
    if (!profile.isKerned) return;

    Reader reader(file, glyph.offset);
    for (uint32_t row = glyph.top; row < glyph.top + glyph.size.height; ++row) {
        uint32_t stripe = std::min(row * kFntKerningStripes / lineHeight, kFntKerningStripes - 1);
        uint32_t& start = profile.start[stripe];
        uint32_t& width = profile.width[stripe];
        uint8_t value;
        for (uint32_t x = 0, count; x < glyph.size.width; x += count) {
            count = reader.Read(glyph.size.width - x, value);
            if (value < threshold) continue;
            uint32_t end = std::max(start + width, x + count);
            start = width ? std::min(start, x) : x;
            width = end - start;
        }
    }
}

void FntGlyphBlit(const FntGlyph& glyph, ImgBytes file, uint8_t* to, size_t pitch, const ImgRect& part) {
    uint32_t top = std::max(glyph.top, part.top);
    uint32_t bottom = std::min(glyph.top + glyph.size.height, part.bottom);
    uint32_t right = std::min(glyph.size.width, part.right);
    if (top >= bottom || part.left >= right) return;

    Reader reader(file, glyph.offset);
    uint32_t width = right - part.left;
    reader.Skip((top - glyph.top) * glyph.size.width + part.left);
    to += (top - part.top) * pitch;
    for (uint32_t row = top; row < bottom; ++row, to += pitch) {
        uint8_t value;
        for (uint32_t x = 0, count; x < width; x += count) {
            count = reader.Read(width - x, value);
            for (uint32_t i = 0; i < count; ++i) to[x + i] = std::max(to[x + i], value);
        }
        reader.Skip(glyph.size.width - width);
    }
}

void FntHistBuild(FntHistogram& histogram, ImgBytes file) {
    histogram = {};
    for (uint32_t offset = 0; offset < file.size();) {
        Reader reader(file, offset);
        EdCheck(!reader.IsBroken());
        uint8_t value;
        while (uint32_t count = reader.Read(UINT32_MAX, value)) histogram.counts[value] += count;
        offset = reader.End();
    }
}

uint32_t FntHistPeak(const FntHistogram& histogram, uint32_t first, uint32_t last) {
    EdCheck(first <= last && last < 256);
    return uint32_t(std::max_element(histogram.counts + first, histogram.counts + last + 1) - histogram.counts);
}

uint32_t FntHistPercentile(const FntHistogram& histogram, uint32_t first, uint32_t last, uint32_t percent) {
    EdCheck(first <= last && last < 256);
    uint64_t total = std::accumulate(histogram.counts + first, histogram.counts + last + 1, uint64_t(0));
    if (!total) return first;
    uint64_t rest = total * percent / 100;
    uint32_t value = first;
    for (; value < last && histogram.counts[value] <= rest; ++value) rest -= histogram.counts[value];
    return value;
}

FntBuiltinGlyphs FntBuiltinGet() {
    return {.file = kBuiltinFile, .firstCode = '!', .endCode = '~' + 1, .maxWidth = 18, .lineHeight = 21};
}
