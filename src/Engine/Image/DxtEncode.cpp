// Encodes alpha halves and whole blocks, and converts images from pixels to blocks.

#include <algorithm>

#include "Engine/Image/Dxt.h"

uint64_t ImgDxtEncodeAlpha4(const DxtPixels& pixels) {
    uint64_t half = 0;
    for (int i = 0; i < 16; ++i) half |= uint64_t(ImgFifteenths(ImgAlphaOf(pixels[i]))) << (4 * i);
    return half;
}

uint64_t ImgDxtEncodeAlpha8(const DxtPixels& pixels) {
    // `low` and `high` are the range of all alphas, `lowInside` and `highInside` that of the alphas except 0 and 255. A
    // half stores either eight steps, or six steps and the exact values 0 and 255.
    uint32_t low = 255, high = 0, lowInside = 255, highInside = 0;
    for (uint32_t pixel : pixels) {
        uint32_t alpha = ImgAlphaOf(pixel);
        low = std::min(low, alpha);
        high = std::max(high, alpha);
        lowInside = std::min(lowInside, alpha ? alpha : 255);
        highInside = std::max(highInside, alpha < 255 ? alpha : 0);
    }

    uint64_t half = 0;
    // Eight steps divide their range by 7, and six steps divide theirs by 5. The smaller steps are better.
    bool hasEightSteps = highInside > lowInside && 5 * (high - low) <= 7 * (highInside - lowInside);
    if (hasEightSteps) {
        // The indices of the steps, from the lowest alpha to the highest.
        constexpr uint64_t kIndices[] = {1, 7, 6, 5, 4, 3, 2, 0};
        uint32_t range = high - low;
        uint32_t halfStep = range / 14;  // for rounding
        for (int i = 0; i < 16; ++i) {
            uint32_t step = (ImgAlphaOf(pixels[i]) - low + halfStep) * 7 / range;
            half |= kIndices[step] << (16 + 3 * i);
        }
        return half | high | low << 8;
    }

    constexpr uint64_t kIndices[] = {0, 2, 3, 4, 5, 1};
    constexpr uint64_t kClear = 6, kOpaque = 7;
    uint32_t first = std::min(lowInside, 254u);         // leaves room for a larger one
    uint32_t second = std::max(highInside, first + 1);  // the smaller one is first, which means six steps
    uint32_t range = second - first;
    uint32_t halfStep = range / 10;
    for (int i = 0; i < 16; ++i) {
        uint32_t alpha = ImgAlphaOf(pixels[i]);
        uint64_t index = alpha == 0     ? kClear
                         : alpha == 255 ? kOpaque
                                        : kIndices[(alpha - first + halfStep) * 5 / range];
        half |= index << (16 + 3 * i);
    }
    return half | first | second << 8;
}

uint64_t ImgDxtEncodeSolidAlpha(uint32_t alpha) {
    EdCheck(alpha < 256);
    return alpha | alpha << 8;
}

void ImgDxtEncodeBlock(uint8_t* block, DxtPixels& pixels, DxtLayout layout) {
    if (layout.color == DxtColor::kRedAsAlpha)  // the colour half gets a constant red
        for (uint32_t& pixel : pixels) pixel = ImgArgb(ImgRedOf(pixel), 128, ImgGreenOf(pixel), ImgBlueOf(pixel));
    if (layout.color == DxtColor::kBrightness)
        for (uint32_t& pixel : pixels) {
            uint32_t brightest = std::max({ImgRedOf(pixel), ImgGreenOf(pixel), ImgBlueOf(pixel)});
            pixel = (pixel & 0xFFFFFF) | brightest << 24;
        }

    // Such colours are fitted to the decoded alphas, because these are what a reader gets.
    bool colorDependsOnAlpha = layout.color == DxtColor::kBrightness || layout.color == DxtColor::kPremultiplied;
    if (layout.alpha == DxtAlpha::kSteps) {
        uint64_t half = ImgDxtEncodeAlpha4(pixels);
        ImgStore(block, half);
        if (colorDependsOnAlpha) ImgDxtDecodeAlpha4(pixels, half);
    } else if (layout.alpha == DxtAlpha::kRange) {
        uint64_t half = ImgDxtEncodeAlpha8(pixels);
        ImgStore(block, half);
        if (colorDependsOnAlpha) ImgDxtDecodeAlpha8(pixels, half);
    }
    if (!layout.HasColorHalf()) return;

    for (uint32_t& pixel : pixels) {
        if (layout.color == DxtColor::kPremultiplied) pixel = ImgDxtMultiply(pixel, ImgAlphaOf(pixel));
        if (layout.color == DxtColor::kBrightness) pixel = ImgAlphaOf(pixel) ? ImgDxtUnmultiply(pixel) : 0;
    }
    uint32_t threshold = layout.alpha == DxtAlpha::kBit ? 128 : 0;
    ImgStore(block + layout.ColorOffset(), ImgDxtEncodeColor(pixels, threshold));
}

namespace {

// Calls encode(block, pixels) for each block of the target. Pixels beyond the area repeat the last one inside.
template <size_t kBlockBytes, ImgFormat kFrom, class Encode>
void EachGatheredBlock(const ImgBltArea& area, Encode encode) {
    using Word = typename ImgPixelCodec<kFrom>::Word;
    auto [width, height] = area.size;
    for (uint32_t y = 0; y < height; y += 4) {
        uint8_t* block = area.to + y / 4 * area.toPitch;
        for (uint32_t x = 0; x < width; x += 4, block += kBlockBytes) {
            DxtPixels pixels;
            uint32_t last = 0;
            for (uint32_t i = 0; i < 16; ++i) {
                uint32_t column = x + i % 4;
                uint32_t row = y + i / 4;
                if (column < width && row < height)
                    last = ImgPixelCodec<kFrom>::Load(
                        ImgLoad<Word>(area.from + row * area.fromPitch + column * sizeof(Word)));
                pixels[i] = last;
            }
            encode(block, pixels);
        }
    }
}

template <ImgFormat kTo, ImgFormat kFrom>
void EncodeFrom(const ImgBltArea& area) {
    static constexpr DxtLayout kLayout = ImgDxtLayout(kTo);
    EachGatheredBlock<kLayout.BlockBytes(), kFrom>(
        area, [](uint8_t* block, DxtPixels& pixels) { ImgDxtEncodeBlock(block, pixels, kLayout); });
}

template <uint64_t (*kEncodeAlpha)(const DxtPixels&)>
void EncodeAlphaHalf(const ImgBltArea& area) {
    EachGatheredBlock<16, kImgArgb8888>(
        area, [](uint8_t* block, DxtPixels& pixels) { ImgStore(block, kEncodeAlpha(pixels)); });
}

// Encodes the pixels, but the block keeps those bits of its current pixels that are set in `kKept`.
template <uint32_t kKept>
void EncodeDxt1Keeping(const ImgBltArea& area) {
    EachGatheredBlock<8, kImgArgb8888>(area, [](uint8_t* block, DxtPixels& pixels) {
        DxtPixels present;
        ImgDxtDecodeBlock(present, block, ImgDxtLayout(kImgDxt1));
        for (int i = 0; i < 16; ++i) pixels[i] = (present[i] & kKept) | (pixels[i] & ~kKept);
        ImgDxtEncodeBlock(block, pixels, ImgDxtLayout(kImgDxt1));
    });
}

template <ImgFormat kTo, ImgFormat kFrom>
constexpr ImgBlitterEntry kEncodes = {kTo, kFrom, 0, EncodeFrom<kTo, kFrom>};

constexpr ImgBlitterEntry kEncoders[] = {
    kEncodes<kImgDxt1, kImgArgb8888>,
    kEncodes<kImgDxt2, kImgArgb8888>,
    kEncodes<kImgDxt3, kImgArgb8888>,
    kEncodes<kImgDxt4, kImgArgb8888>,
    kEncodes<kImgDxt5, kImgArgb8888>,
    kEncodes<kImgDxtA, kImgArgb8888>,
    kEncodes<kImgDxtL, kImgArgb8888>,
    kEncodes<kImgDxtN, kImgArgb8888>,
    kEncodes<kImgDxt5, kImgArgb4444>,

    {kImgDxt1, kImgArgb8888, kImgBltKeepAlpha, EncodeDxt1Keeping<0xFF000000>},
    {kImgDxt1, kImgArgb8888, kImgBltKeepColor, EncodeDxt1Keeping<0x00FFFFFF>},
    {kImgDxt3, kImgArgb8888, kImgBltKeepColor, EncodeAlphaHalf<ImgDxtEncodeAlpha4>},
    {kImgDxt5, kImgArgb8888, kImgBltKeepColor, EncodeAlphaHalf<ImgDxtEncodeAlpha8>},
};

}  // namespace

const std::span<const ImgBlitterEntry> kImgDxtEncoders = kEncoders;
