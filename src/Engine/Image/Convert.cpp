// Converts whole images: finds the converter, or two of them with ARGB 8888 in between, and runs it on each level.

#include <algorithm>

#include "Engine/Image/Blitter.h"

namespace {

constexpr uint32_t kFlagSets = (kImgBltKeepColor | kImgBltBlend) + 1;  // no converter has a larger set of flags

struct BlitterIndex {
    ImgBlitter* blitters[kImgNoFormat][kImgNoFormat][kFlagSets] = {};

    BlitterIndex() {
        for (auto family : {kImgCopyBlitters, kImgPixelBlitters, kImgDxtDecoders, kImgDxtEncoders, kImgDxtTranscoders,
                            kImgDxtBlenders})
            for (const ImgBlitterEntry& entry : family) blitters[entry.to][entry.from][entry.flags] = entry.blit;
    }
};

// Returns null if there is no direct converter between the formats.
ImgBlitter* FindBlitter(ImgFormat to, ImgFormat from, uint32_t flags) {
    static const BlitterIndex s_index;
    EdCheck(to < kImgNoFormat && from < kImgNoFormat);
    return flags < kFlagSets ? s_index.blitters[to][from][flags] : nullptr;
}

}  // namespace

bool ImgBltIsPossible(ImgFormat to, ImgFormat from, uint32_t flags) {
    return FindBlitter(to, from, flags) || (FindBlitter(kImgArgb8888, from, 0) && FindBlitter(to, kImgArgb8888, flags));
}

ImgPitches::ImgPitches(const ImgView& image) {
    EdCheck(image.levelCount <= kImgMaxLevels);
    for (uint32_t level = 0; level < image.levelCount; ++level)
        of[level] = image.pitches ? image.pitches[level] : ImgCalcPitch(image.format, image.size.width >> level);
}

uint32_t ImgCalcPitch(ImgFormat format, uint32_t width) {
    ImgSize block = ImgFmtGetBlockSize(format);
    uint32_t blocks = std::max((width + block.width - 1) / block.width, 1u);
    return blocks * block.width * block.height * ImgFmtGetBitsPerPixel(format) / 8;
}

ImgConversion::ImgConversion(const ImgView& to, const ImgView& from, uint32_t flags)
    : m_toBlockHeight(ImgFmtGetBlockSize(to.format).height), m_fromBlockHeight(ImgFmtGetBlockSize(from.format).height) {
    if (ImgFmtGetFlags(to.format) & kImgFmtPalette) {
        EdCheck(to.palette);
        m_toPalette = to.palette;
    }
    if (ImgFmtGetFlags(from.format) & kImgFmtPalette) {
        EdCheck(from.palette);
        m_fromPalette = from.palette;
    }

    bool isCopy = to.format == from.format && !(flags & kImgBltBlend);
    // Indices can't be copied if the palettes differ.
    if (!isCopy || m_toPalette == m_fromPalette) m_last = FindBlitter(to.format, from.format, flags);
    if (!m_last) {
        m_first = FindBlitter(kImgArgb8888, from.format, 0);
        m_last = FindBlitter(to.format, kImgArgb8888, flags);
        EdCheck(m_first && m_last);
    }
    if (m_toPalette && (m_first || !isCopy)) m_toMap = ImgPalMapCreate(m_toPalette);
}

void ImgConversion::Convert(uint8_t* to, size_t toPitch, const uint8_t* from, size_t fromPitch, ImgSize size) {
    ImgBltArea area = {to, toPitch, from, fromPitch, size, m_toPalette, m_toMap.get(), m_fromPalette};
    if (!m_first) return m_last(area);

    // Converts a few rows at a time, so that the intermediate colours stay in the processor's cache.
    constexpr uint32_t kStripRows = 16;
    if (m_strip.size() < size.width * size_t(kStripRows)) m_strip.resize(size.width * size_t(kStripRows));
    auto* strip = reinterpret_cast<uint8_t*>(m_strip.data());
    size_t stripPitch = size.width * sizeof(uint32_t);
    for (uint32_t row = 0; row < size.height; row += kStripRows) {
        ImgSize part = {size.width, std::min(size.height - row, kStripRows)};
        m_first({strip, stripPitch, from + row / m_fromBlockHeight * fromPitch, fromPitch, part, nullptr, nullptr,
                 m_fromPalette});
        m_last({to + row / m_toBlockHeight * toPitch, toPitch, strip, stripPitch, part, m_toPalette, m_toMap.get()});
    }
}

ImgBltPath ImgBltConvert(const ImgView& to, const ImgView& from, uint32_t flags) {
    EdCheck(to.size == from.size);
    ImgConversion conversion(to, from, flags);
    ImgPitches toPitches(to);
    ImgPitches fromPitches(from);
    for (uint32_t level = 0; level < std::min(to.levelCount, from.levelCount); ++level) {
        EdCheck(to.levels[level] && from.levels[level]);
        conversion.Convert(to.levels[level], toPitches.of[level], from.levels[level], fromPitches.of[level],
                           ImgCalcLevelSize(to.size, level));
    }
    return conversion.Path();
}
