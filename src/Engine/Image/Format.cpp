// The pixel formats (Image.h).
#include "Base/rtl/EdAssert.h"
#include "Engine/Image/Color.h"
#include "Engine/Image/Image.h"

namespace {

enum Channel { kBlue, kGreen, kRed, kAlpha };

struct Format {
    const char16_t* name;
    uint32_t flags;  // ImgFmtFlags
    uint32_t bitsPerPixel;
    uint32_t alphaBits;  // per pixel, also in blocks; the unused byte of XRGB 8888 counts, too
    uint8_t widths[4];   // the bits of each channel, from the lowest; a luminance is in the place of red
};

constexpr uint32_t kBlocks = kImgFmtBlocks, kFields = kImgFmtBitFields, kColor = kImgFmtColor;
constexpr uint32_t kLuminance = kImgFmtLuminance | kImgFmtOneChannel;
constexpr uint32_t kAlphaBit = kImgFmtAlpha | kImgFmtAlphaBit, kAlphaBits = kImgFmtAlpha | kImgFmtAlphaBits;

constexpr Format kFormats[] = {
    {u"ARGB 8888", kFields | kColor | kAlphaBits, 32, 8, {8, 8, 8, 8}},
    {u"XRGB 8888", kFields | kColor, 32, 8, {8, 8, 8, 0}},
    {u"ARGB 4444", kFields | kColor | kAlphaBits, 16, 4, {4, 4, 4, 4}},
    {u"ARGB 1555", kFields | kColor | kAlphaBit, 16, 1, {5, 5, 5, 1}},
    {u"RGB 888", kFields | kColor, 24, 0, {8, 8, 8, 0}},
    {u"RGB 565", kFields | kColor, 16, 0, {5, 6, 5, 0}},
    {u"RGB 555", kFields | kColor, 16, 0, {5, 5, 5, 0}},
    {u"R 32F", kImgFmtOneChannel, 32, 0, {}},
    {u"AL 88", kLuminance | kAlphaBits, 16, 8, {0, 0, 8, 8}},
    {u"AL 44", kLuminance | kAlphaBits, 8, 4, {0, 0, 4, 4}},
    {u"AL 8", kLuminance | kAlphaBits, 8, 8, {0, 0, 8, 0}},
    {u"L 8", kLuminance, 8, 0, {0, 0, 8, 0}},
    {u"A 8", kFields | kAlphaBits, 8, 8, {0, 0, 0, 8}},
    {u"P 8", kImgFmtPalette | kColor | kAlphaBit, 8, 1, {}},
    {u"VU 88", kImgFmtSigned, 16, 0, {}},
    {u"DXT1", kBlocks | kColor | kAlphaBit, 4, 1, {}},
    {u"DXT2", kBlocks | kColor | kAlphaBits, 8, 4, {}},
    {u"DXT3", kBlocks | kColor | kAlphaBits, 8, 4, {}},
    {u"DXT4", kBlocks | kColor | kAlphaBits, 8, 4, {}},
    {u"DXT5", kBlocks | kColor | kAlphaBits, 8, 4, {}},
    {u"DXTA", kBlocks | kAlphaBits, 4, 4, {}},
    {u"DXTL", kBlocks | kColor, 8, 0, {}},
    {u"DXTN", kBlocks | kImgFmtRedAsAlpha, 8, 0, {}},
};
static_assert(std::size(kFormats) == kImgNoFormat);

const Format& Row(ImgFormat format) {
    EdCheck(format < kImgNoFormat);
    return kFormats[format];
}

}  // namespace

uint32_t ImgFmtGetFlags(ImgFormat format) { return Row(format).flags; }
uint32_t ImgFmtGetBitsPerPixel(ImgFormat format) { return Row(format).bitsPerPixel; }
uint32_t ImgFmtGetAlphaBits(ImgFormat format) { return Row(format).alphaBits; }
const char16_t* ImgFmtGetName(ImgFormat format) { return Row(format).name; }

ImgSize ImgFmtGetBlockSize(ImgFormat format) {
    uint32_t side = Row(format).flags & kImgFmtBlocks ? 4 : 1;
    return {side, side};
}

ImgChannelMasks ImgFmtGetChannelMasks(ImgFormat format) {
    if (format == kImgAl8) return {0, 0, 0xFF, 0xFF};
    if (format == kImgVu88) return {0, 0xFF00, 0xFF, 0};
    uint32_t masks[4];
    uint32_t shift = 0;
    for (int i = 0; i < 4; ++i) {
        uint32_t width = Row(format).widths[i];
        masks[i] = ((1u << width) - 1) << shift;
        shift += width;
    }
    return {masks[kBlue], masks[kGreen], masks[kRed], masks[kAlpha]};
}

ImgFormat ImgFmtFindByMasks(const ImgChannelMasks& masks, bool isLuminance) {
    uint32_t kind = isLuminance ? kImgFmtLuminance : kImgFmtBitFields;
    for (uint32_t i = 0; i < kImgNoFormat; ++i)
        if (kFormats[i].flags & kind && ImgFmtGetChannelMasks(ImgFormat(i)) == masks) return ImgFormat(i);
    return kImgNoFormat;
}

uint32_t ImgFmtConvertPixel(ImgFormat to, ImgFormat from, uint32_t pixel) {
    const Format& source = Row(from);
    const Format& target = Row(to);
    constexpr uint32_t kHasChannels = kImgFmtBitFields | kImgFmtLuminance;
    EdCheck(source.flags & kHasChannels && target.flags & kHasChannels);

    uint32_t channels[4];
    uint32_t rest = pixel;
    for (int i = 0; i < 4; ++i) {
        channels[i] = ImgWiden(rest & ((1u << source.widths[i]) - 1), source.widths[i]);
        rest >>= source.widths[i];
    }
    if (from == kImgAl8) channels[kAlpha] = channels[kRed];

    bool fromGrey = source.flags & kImgFmtLuminance;
    bool toGrey = target.flags & kImgFmtLuminance;
    if (fromGrey && !toGrey) channels[kBlue] = channels[kGreen] = channels[kRed];
    // This is the plain mean, and not ImgLuminance.
    if (toGrey && !fromGrey) channels[kRed] = (channels[kRed] + channels[kGreen] + channels[kBlue]) / 3;

    uint32_t result = 0;
    uint32_t shift = 0;
    for (int i = 0; i < 4; ++i) {
        result |= ImgNarrow(channels[i], target.widths[i]) << shift;
        shift += target.widths[i];
    }
    return result;
}
