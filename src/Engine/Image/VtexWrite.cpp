// Writes texture files (Vtex.h).
#include <algorithm>

#include "Engine/Image/Vtex.h"

namespace {

constexpr uint32_t kHalfBits = 64;

class BitsWriter {
public:
    explicit BitsWriter(Array<uint8_t>& file) : m_file(file) {}

    void Write(uint32_t value, uint32_t count) {
        m_pending = m_pending << count | value;
        m_count += count;
        if (m_count < 32) return;
        m_count -= 32;
        ImgAppend(m_file, uint32_t(m_pending >> m_count));
    }
    void Pad() {
        if (m_count) Write(0, 32 - m_count);
    }

private:
    Array<uint8_t>& m_file;
    uint64_t m_pending = 0;
    uint32_t m_count = 0;
};

struct Code {
    uint32_t value, bits;
};

// A run of 1 block is the bit 1, the longest run 01, and any other run 00 and four bits, which hold 17 minus the
// length.
Code RunCode(uint32_t length) {
    if (length == 1) return {1, 1};
    return length == kVtexLongestRun ? Code{1, 2} : Code{kVtexLongestRun - 1 - length, 6};
}

// A pass (see Vtex.h), tried on one level. Each block that isn't settled yet gets a class, which says what the pass
// stores for it.
class Pass {
public:
    Pass(VtexLevel& level, uint8_t halves, uint32_t classCount)
        : m_level(level), m_halves(halves), m_classCount(classCount), m_classes(level.settled.size()) {}

    // Gives each block that isn't settled yet the class that classOf(block) returns.
    template <class ClassOf>
    void Classify(ClassOf classOf) {
        for (size_t i = 0; i < m_classes.size(); ++i)
            if (!(m_level.settled[i] & m_halves)) m_classes[i] = uint8_t(classOf(i));
    }

    // Writes the pass, if this takes fewer bits than the halves that it settles.
    bool WriteIfShorter(BitsWriter& bits, Code header) {
        uint64_t cost = header.bits;
        EachRun([&](uint32_t length, uint32_t c) { cost += RunCode(length).bits + ClassCode(c).bits; });
        size_t settledNow = m_classes.size() - size_t(std::count(m_classes.begin(), m_classes.end(), kVtexUnchanged));
        if (cost >= kHalfBits * settledNow) return false;

        bits.Write(header.value, header.bits);
        EachRun([&](uint32_t length, uint32_t c) {
            for (Code code : {RunCode(length), ClassCode(c)}) bits.Write(code.value, code.bits);
        });
        for (size_t i = 0; i < m_classes.size(); ++i)
            if (m_classes[i] != kVtexUnchanged) m_level.settled[i] |= m_halves;
        return true;
    }

private:
    Code ClassCode(uint32_t c) const {
        if (c == kVtexUnchanged || m_classCount == kVtexBlockClasses) return {c, 1};
        return {c + 1, 2};  // 10 or 11
    }
    template <class Visit>
    void EachRun(Visit visit) const {
        uint32_t length = 0;
        uint32_t current = 0;
        for (size_t i = 0; i < m_classes.size(); ++i) {
            if (m_level.settled[i] & m_halves) continue;
            if (length && (m_classes[i] != current || length == kVtexLongestRun)) {
                visit(length, current);
                length = 0;
            }
            current = m_classes[i];
            ++length;
        }
        if (length) visit(length, current);
    }

    VtexLevel& m_level;
    uint8_t m_halves;
    uint32_t m_classCount;
    std::vector<uint8_t> m_classes;
};

constexpr int kMixed = -1;

// Returns the alpha of all pixels of a half, or kMixed if they differ.
int AlphaOf(uint64_t half, bool hasSteps) {
    if (hasSteps) return half == (half & 15) * kDxtStepsOnes ? int(half & 15) : kMixed;
    uint64_t index = half >> 16 & 7;
    return half >> 16 == index * kDxtRangeOnes ? ImgDxtAlphaPalette(half)[index] : kMixed;
}

bool WriteAlphaPass(VtexLevel& level, BitsWriter& bits) {
    bool hasSteps = level.layout.alpha == DxtAlpha::kSteps;
    std::vector<int16_t> alphas(level.settled.size(), kMixed);
    uint32_t counts[256] = {};
    uint32_t common = 0;  // the most common alpha except 0; on a tie, the one that reached the count first
    uint32_t highestCount = 0;
    for (size_t i = 0; i < alphas.size(); ++i) {
        if (level.settled[i] & kVtexAlphaSettled) continue;
        alphas[i] = int16_t(AlphaOf(ImgLoad<uint64_t>(level.AlphaHalf(i)), hasSteps));
        if (alphas[i] == kMixed || alphas[i] == 0) continue;
        uint32_t count = ++counts[alphas[i]];
        if (count <= highestCount) continue;
        highestCount = count;
        common = uint32_t(alphas[i]);
    }

    Pass pass(level, kVtexAlphaSettled, kVtexAlphaClasses);
    pass.Classify([&](size_t i) {
        return alphas[i] == 0 ? kVtexTransparent : alphas[i] == int(common) ? kVtexCommonAlpha : kVtexUnchanged;
    });
    return pass.WriteIfShorter(bits, {common, hasSteps ? 4u : 8u});
}

bool IsUniform(uint64_t colorHalf) {
    uint64_t indices = colorHalf >> 32;
    return indices == (indices & 3) * kDxtColorOnes;
}

// Returns the colour of a uniform half. The alpha is 0 if DXT1 shows the half as transparent.
uint32_t ColorOf(uint64_t half) {
    uint64_t index = half >> 32 & 3;
    bool isHole = index == 3 && !ImgDxtIsFourColor(half);
    return ImgDxtColorPalette(half)[index] | (isHole ? 0 : 0xFF000000);
}

// Returns the most common colour, the smallest one on a tie. 0: there are no colours.
uint32_t FindCommonColor(std::vector<uint32_t> colors) {
    std::sort(colors.begin(), colors.end());
    uint32_t common = 0;
    ptrdiff_t longest = 0;
    for (auto start = colors.begin(); start != colors.end();) {
        auto end = std::upper_bound(start, colors.end(), *start);
        if (end - start > longest) {
            longest = end - start;
            common = *start;
        }
        start = end;
    }
    return common;
}

bool WriteColorPass(VtexLevel& level, BitsWriter& bits) {
    std::vector<uint32_t> colors;
    for (size_t i = 0; i < level.settled.size(); ++i) {
        if (level.settled[i] & kVtexColorSettled) continue;
        auto half = ImgLoad<uint64_t>(level.ColorHalf(i));
        if (IsUniform(half) && ImgAlphaOf(ColorOf(half))) colors.push_back(ColorOf(half));
    }
    uint32_t common = FindCommonColor(std::move(colors));

    Pass pass(level, kVtexColorSettled, kVtexBlockClasses);
    pass.Classify([&](size_t i) {
        auto half = ImgLoad<uint64_t>(level.ColorHalf(i));
        return IsUniform(half) && ColorOf(half) == common ? kVtexStored : kVtexUnchanged;
    });

    // The reader makes the blocks by encoding the stored colour. So this finds a colour that survives the encoding
    // unchanged.
    uint32_t stored = common;
    for (;;) {
        uint32_t decoded = ColorOf(ImgDxtEncodeSolidColor(stored, level.format == kImgDxt1));
        if (decoded == stored) break;
        stored = decoded;
    }
    return pass.WriteIfShorter(bits, {stored & 0xFFFFFF, 24});
}

bool WriteClearPass(VtexLevel& level, BitsWriter& bits) {
    Pass pass(level, kVtexAllSettled, kVtexBlockClasses);
    pass.Classify([&](size_t i) {
        return ImgDxtIsFullyClearAsDxt1(ImgLoad<uint64_t>(level.ColorHalf(i))) ? kVtexStored : kVtexUnchanged;
    });
    return pass.WriteIfShorter(bits, {});
}

void WriteRest(const VtexLevel& level, Array<uint8_t>& file) {
    if (level.layout.HasAlphaHalf())
        for (size_t i = 0; i < level.settled.size(); ++i)
            if (!(level.settled[i] & kVtexAlphaSettled)) file.Append(level.AlphaHalf(i), 8);
    if (level.layout.HasColorHalf())
        for (int part = 0; part < 2; ++part)  // first the colours of all blocks, then the indices
            for (size_t i = 0; i < level.settled.size(); ++i)
                if (!(level.settled[i] & kVtexColorSettled)) file.Append(level.ColorHalf(i) + 4 * part, 4);
}

void WriteLevel(VtexLevel& level, bool hasBorder, Array<uint8_t>& file) {
    uint32_t start = file.Count();
    file.SetCount(start + kVtexRecordBytes);
    BitsWriter bits(file);
    uint32_t flags = 0;
    auto hasPass = [&](VtexPasses pass) { return VtexHasCodingPass(level.format, pass); };
    if (hasBorder) {
        flags |= kVtexBorder;
        level.MarkTileBordersSettled();
    }
    if (hasPass(kVtexClear) && WriteClearPass(level, bits)) flags |= kVtexClear;
    if (hasPass(kVtexAlpha4) && WriteAlphaPass(level, bits)) flags |= kVtexAlpha4;
    if (hasPass(kVtexAlpha8) && WriteAlphaPass(level, bits)) flags |= kVtexAlpha8;
    if (hasPass(kVtexColor) && WriteColorPass(level, bits)) flags |= kVtexColor;
    bits.Pad();
    WriteRest(level, file);
    ImgStore(file.Data() + start, file.Count() - start);
    ImgStore(file.Data() + start + 4, flags);
}

bool Write(const ImgView& image, uint32_t tag, Array<uint8_t>& file) {
    if (!(ImgFmtGetFlags(image.format) & kImgFmtBlocks)) return false;
    if (image.size.width > kImgMaxSide || image.size.height > kImgMaxSide || image.levelCount == 0) return false;

    uint64_t bytes = kVtexHeaderBytes;
    for (uint32_t level = 0; level < image.levelCount; ++level)
        bytes += ImgCalcLevelBytes(image.format, image.size, level) + kVtexRecordBytes;
    file.Clear();
    file.Reserve(uint32_t(bytes));
    ImgAppend(file, tag);
    ImgAppend(file, ImgFileDxtName(image.format));
    ImgAppend(file, uint16_t(image.size.width));
    ImgAppend(file, uint16_t(image.size.height));
    for (uint32_t i = 0; i < image.levelCount; ++i) {
        VtexLevel level(image, i);
        bool isTiled = tag == kVttxTag && i == 0 && image.size == kVtexTiledSize;
        WriteLevel(level, isTiled && VtexHasCodingPass(image.format, kVtexBorder), file);
    }
    return true;
}

}  // namespace

bool ImgVtexWrite(const ImgView& image, Array<uint8_t>& file) { return Write(image, kVtexTag, file); }
bool ImgVttxWrite(const ImgView& image, Array<uint8_t>& file) { return Write(image, kVttxTag, file); }
