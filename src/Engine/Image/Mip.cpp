// Makes mip levels: each pixel is the mean of two or four pixels in the next larger level, in the format's own
// precision. If alpha means transparency, colours are weighted by it, so that invisible pixels don't tint visible ones.

#include <algorithm>

#include "Engine/Image/Dxt.h"

namespace {

enum class Rule { kPlain, kWeighted, kAlphaBit };

// Makes one pixel from two or four. There are no branches, so that the compiler can vectorise the loop.
template <Rule kRule, size_t kCount>
ImgChannels Reduce(const ImgChannels (&pixels)[kCount]) {
    constexpr auto kTotal = uint32_t(kCount);
    uint32_t alphaSum = 0;
    uint32_t alphaBits = 0;   // with kAlphaBit: the alpha of an opaque pixel, or 0 if there is none
    uint32_t unevenBits = 0;  // 0: all alphas are the same
    for (const ImgChannels& pixel : pixels) {
        alphaSum += pixel.alpha;
        alphaBits |= pixel.alpha;
        unevenBits |= pixel.alpha ^ pixels[0].alpha;
    }
    // With equal weights, the mean is rounded to the nearest integer, otherwise down.
    constexpr bool kIsWeighted = kRule != Rule::kPlain;
    uint32_t extraWeight = alphaSum == 0 ? 1 : 0;  // if all pixels are transparent, each has a weight of 1
    uint32_t weightSum = kIsWeighted ? alphaSum + kTotal * extraWeight : kTotal;
    uint32_t rounding = kIsWeighted && unevenBits ? 0 : weightSum / 2;
    float share = 1 / float(int32_t(weightSum));
    auto mean = [&](uint32_t ImgChannels::*channel) {
        uint32_t sum = rounding;
        for (const ImgChannels& pixel : pixels) sum += pixel.*channel * (kIsWeighted ? pixel.alpha + extraWeight : 1);
        // The sums are small enough for the float to give the exact quotient. Signed numbers are converted faster.
        return uint32_t(int32_t((float(int32_t(sum)) + 0.5f) * share));
    };
    uint32_t alpha = kIsWeighted ? alphaSum / kTotal : mean(&ImgChannels::alpha);
    // The new pixel is opaque if at least half of the old ones are.
    if (kRule == Rule::kAlphaBit) alpha = 2 * alphaSum >= kTotal * alphaBits ? alphaBits : 0;
    return {alpha, mean(&ImgChannels::red), mean(&ImgChannels::green), mean(&ImgChannels::blue)};
}

constexpr Rule RuleOf(ImgFormat format) {
    switch (format) {
        case kImgArgb8888:
        case kImgArgb4444:
        case kImgAl88:
        case kImgAl44:
        case kImgDxt2:
        case kImgDxt3:
        case kImgDxt4:
        case kImgDxt5: return Rule::kWeighted;
        case kImgArgb1555:
        case kImgDxt1: return Rule::kAlphaBit;
        default: return Rule::kPlain;
    }
}

constexpr size_t kChunk = 128;  // pixels of the result that are made at a time

// The fast path, for pixels whose channels are bytes. It adds up every second byte separately, so that there is room
// for the sum of four bytes. Returns false if four pixels that become one differ in their alpha.
template <ImgFormat kFormat>
bool ReduceEvenly(uint8_t* __restrict to, const uint8_t* __restrict top, const uint8_t* __restrict bottom,
                  size_t count) {
    using Word = typename ImgPixelCodec<kFormat>::Word;
    constexpr uint32_t kEvenBytes = 0x00FF00FF;
    constexpr uint32_t kRounding = 0x00020002;  // half of the divisor 4
    Word uneven = 0;
    for (size_t i = 0; i < count; ++i) {
        const uint8_t* left = top + 2 * i * sizeof(Word);
        const uint8_t* lowerLeft = bottom + 2 * i * sizeof(Word);
        const Word pixels[] = {ImgLoad<Word>(left), ImgLoad<Word>(left + sizeof(Word)), ImgLoad<Word>(lowerLeft),
                               ImgLoad<Word>(lowerLeft + sizeof(Word))};
        uint32_t evenBytes = kRounding, oddBytes = kRounding;
        for (Word pixel : pixels) {
            evenBytes += pixel & kEvenBytes;
            oddBytes += pixel >> 8 & kEvenBytes;
            uneven |= pixel ^ pixels[0];
        }
        // Divides by 4, and puts the odd bytes back into their places.
        ImgStore(to + i * sizeof(Word), Word((evenBytes >> 2 & kEvenBytes) | (oddBytes << 6 & ~kEvenBytes)));
    }
    return RuleOf(kFormat) == Rule::kPlain || !ImgAlphaOf(uneven);
}

// Halves the width, the height or both. `area.size` is the size of the result.
template <ImgFormat kFormat, bool kWide, bool kTall>
IMG_FAST void ReducePixels(const ImgBltArea& area) {
    using Codec = ImgPixelCodec<kFormat>;
    using Word = typename Codec::Word;
    // The pixels that become one.
    constexpr size_t kColumns = kWide ? 2 : 1;
    constexpr size_t kRows = kTall ? 2 : 1;
    constexpr size_t kCount = kColumns * kRows;
    constexpr bool kHasFastPath = kFormat == kImgArgb8888 || kFormat == kImgL8;
    auto [width, height] = area.size;
    size_t fromPitch = area.fromPitch;
    for (size_t y = 0; y < height; ++y)
        for (size_t start = 0; start < width; start += kChunk) {
            size_t count = std::min(width - start, kChunk);
            const uint8_t* __restrict from = area.from + kRows * y * fromPitch + kColumns * start * sizeof(Word);
            uint8_t* __restrict to = area.to + y * area.toPitch + start * sizeof(Word);
            if constexpr (kHasFastPath && kWide && kTall)
                if (ReduceEvenly<kFormat>(to, from, from + fromPitch, count)) continue;
            for (size_t x = 0; x < count; ++x) {
                ImgChannels pixels[kCount];
                for (size_t i = 0; i < kCount; ++i) {
                    size_t column = kColumns * x + i % kColumns;
                    size_t row = i / kColumns;
                    pixels[i] = Codec::Split(ImgLoad<Word>(from + row * fromPitch + column * sizeof(Word)));
                }
                ImgStore<Word>(to + x * sizeof(Word), Codec::Join(Reduce<RuleOf(kFormat)>(pixels)));
            }
        }
}

// Like ImgDxtUnmultiply, but rounds down.
uint32_t Unmultiply(uint32_t color) {
    uint32_t alpha = ImgAlphaOf(color);
    if (alpha == 0 || alpha == 255) return color;
    auto scale = [alpha](uint32_t channel) { return std::min(channel * 255 / alpha, 255u); };
    return ImgArgb(alpha, scale(ImgRedOf(color)), scale(ImgGreenOf(color)), scale(ImgBlueOf(color)));
}

// Reduces the pixels of one block to a half or quarter of another block. The rows of `to` are 4 pixels apart.
template <ImgFormat kFormat, bool kWide, bool kTall>
void ReduceBlock(const DxtPixels& source, uint32_t* to) {
    using Codec = ImgPixelCodec<kImgArgb8888>;
    constexpr uint32_t kColumns = kWide ? 2 : 1;
    constexpr uint32_t kRows = kTall ? 2 : 1;
    for (uint32_t y = 0; y < 4 / kRows; ++y)
        for (uint32_t x = 0; x < 4 / kColumns; ++x) {
            const uint32_t* from = &source[kRows * y * 4 + kColumns * x];
            constexpr uint32_t kNeighbor = kWide ? 1 : 4;  // on the right, or below
            ImgChannels reduced;
            if constexpr (kWide && kTall)
                reduced = Reduce<RuleOf(kFormat)>(
                    {Codec::Split(from[0]), Codec::Split(from[1]), Codec::Split(from[4]), Codec::Split(from[5])});
            else
                reduced = Reduce<RuleOf(kFormat)>({Codec::Split(from[0]), Codec::Split(from[kNeighbor])});
            to[y * 4 + x] = Codec::Join(reduced);
        }
}

// A block of the result is made from two or four blocks of the source; each gives a half or a quarter of it. If the
// source has fewer blocks, the last one is used again.
template <ImgFormat kFormat, bool kWide, bool kTall>
void ReduceBlocks(const ImgBltArea& area) {
    static constexpr DxtLayout kLayout = ImgDxtLayout(kFormat);
    // DXTL's colour and brightness are averaged separately, like colour and alpha.
    static constexpr DxtLayout kStored = {kLayout.alpha, kLayout.HasColorHalf() ? DxtColor::kPlain : DxtColor::kNone};
    static constexpr DxtLayout kResult = kFormat == kImgDxtL ? kStored : kLayout;
    constexpr uint32_t kPartWidth = kWide ? 2 : 4;
    constexpr uint32_t kPartHeight = kTall ? 2 : 4;

    auto [width, height] = area.size;
    for (uint32_t y = 0; y < height; y += 4)
        for (uint32_t x = 0; x < width; x += 4) {
            DxtPixels source;
            DxtPixels result;
            for (uint32_t partY = 0; partY < 4; partY += kPartHeight)
                for (uint32_t partX = 0; partX < 4; partX += kPartWidth) {
                    if (x + partX < width && y + partY < height) {
                        size_t column = (x + partX) / kPartWidth;
                        size_t row = (y + partY) / kPartHeight;
                        ImgDxtDecodeBlock(source, area.from + row * area.fromPitch + column * kLayout.BlockBytes(),
                                          kStored);
                        if (kLayout.color == DxtColor::kPremultiplied)
                            for (uint32_t& pixel : source) pixel = Unmultiply(pixel);
                    }
                    ReduceBlock<kFormat, kWide, kTall>(source, &result[partY * 4 + partX]);
                }
            ImgDxtEncodeBlock(area.to + y / 4 * area.toPitch + x / 4 * kLayout.BlockBytes(), result, kResult);
        }
}

struct Reducer {
    ImgBlitter* both = nullptr;
    ImgBlitter* width = nullptr;
    ImgBlitter* height = nullptr;
};
template <ImgFormat kFormat>
constexpr Reducer kPixels = {ReducePixels<kFormat, true, true>, ReducePixels<kFormat, true, false>,
                             ReducePixels<kFormat, false, true>};
template <ImgFormat kFormat>
constexpr Reducer kBlocks = {ReduceBlocks<kFormat, true, true>, ReduceBlocks<kFormat, true, false>,
                             ReduceBlocks<kFormat, false, true>};

const Reducer& ReducerOf(ImgFormat format) {
    static constexpr Reducer kNone;
    switch (format) {
        case kImgArgb8888:
        case kImgXrgb8888: return kPixels<kImgArgb8888>;  // the unused byte counts as an alpha
        case kImgArgb4444: return kPixels<kImgArgb4444>;
        case kImgArgb1555: return kPixels<kImgArgb1555>;
        case kImgRgb888: return kPixels<kImgRgb888>;
        case kImgRgb565: return kPixels<kImgRgb565>;
        case kImgRgb555: return kPixels<kImgRgb555>;
        case kImgAl88: return kPixels<kImgAl88>;
        case kImgAl44: return kPixels<kImgAl44>;
        case kImgAl8:
        case kImgL8:
        case kImgA8: return kPixels<kImgL8>;
        case kImgDxt1: return kBlocks<kImgDxt1>;
        case kImgDxt2: return kBlocks<kImgDxt2>;
        case kImgDxt3: return kBlocks<kImgDxt3>;
        case kImgDxt4: return kBlocks<kImgDxt4>;
        case kImgDxt5: return kBlocks<kImgDxt5>;
        case kImgDxtA: return kBlocks<kImgDxtA>;
        case kImgDxtL: return kBlocks<kImgDxtL>;
        default: return kNone;
    }
}

}  // namespace

bool ImgMipIsPossible(ImgFormat format) { return ReducerOf(format).both; }

void ImgMipGenerate(const ImgView& image, uint32_t start, uint32_t end) {
    EdCheck(start >= 1 && end >= start && end <= image.levelCount);
    const Reducer& reducer = ReducerOf(image.format);
    EdCheck(reducer.both);

    ImgPitches pitches(image);
    for (uint32_t level = start; level < end; ++level) {
        ImgSize from = ImgCalcLevelSize(image.size, level - 1);
        EdCheck(from.width == 1 || from.width % 2 == 0);
        EdCheck(from.height == 1 || from.height % 2 == 0);
        EdCheck(from.width > 1 || from.height > 1);
        ImgBlitter* reduce = from.height == 1 ? reducer.width : from.width == 1 ? reducer.height : reducer.both;
        reduce({image.levels[level], pitches.of[level], image.levels[level - 1], pitches.of[level - 1],
                ImgCalcLevelSize(image.size, level)});
    }
}
