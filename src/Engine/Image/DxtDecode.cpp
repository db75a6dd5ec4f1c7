// Decodes blocks, and converts images from blocks to pixels.

#include <algorithm>

#include "Engine/Image/Dxt.h"

void ImgDxtDecodeAlpha4(DxtPixels& pixels, uint64_t half) {
    for (int i = 0; i < 16; ++i) {
        uint32_t alpha = uint32_t(half >> (4 * i) & 15) * 17;  // 15 becomes 255
        pixels[i] = (pixels[i] & 0xFFFFFF) | alpha << 24;
    }
}

void ImgDxtDecodeAlpha8(DxtPixels& pixels, uint64_t half) {
    std::array<uint8_t, 8> palette = ImgDxtAlphaPalette(half);
    for (int i = 0; i < 16; ++i) pixels[i] = (pixels[i] & 0xFFFFFF) | uint32_t(palette[half >> (16 + 3 * i) & 7]) << 24;
}

namespace {

// Returns the colours of a colour half as in DXT1: if there are three, index 3 is transparent.
std::array<uint32_t, 4> PaletteWithAlpha(uint64_t half) {
    std::array<uint32_t, 4> colors = ImgDxtColorPalette(half);
    for (uint32_t& color : colors) color |= 0xFF000000;
    if (!ImgDxtIsFourColor(half)) colors[3] &= 0xFFFFFF;
    return colors;
}

}  // namespace

void ImgDxtDecodeBlock(DxtPixels& pixels, const uint8_t* block, DxtLayout layout) {
    if (layout.HasColorHalf()) {
        auto half = ImgLoad<uint64_t>(block + layout.ColorOffset());
        std::array<uint32_t, 4> colors = PaletteWithAlpha(half);
        for (int i = 0; i < 16; ++i) pixels[i] = colors[half >> (32 + 2 * i) & 3];
    } else {
        pixels.fill(0xFFFFFFFF);
    }
    if (layout.alpha == DxtAlpha::kSteps) ImgDxtDecodeAlpha4(pixels, ImgLoad<uint64_t>(block));
    if (layout.alpha == DxtAlpha::kRange) ImgDxtDecodeAlpha8(pixels, ImgLoad<uint64_t>(block));

    for (uint32_t& pixel : pixels) {
        if (layout.color == DxtColor::kPremultiplied) pixel = ImgDxtUnmultiply(pixel);
        if (layout.color == DxtColor::kBrightness) pixel = ImgDxtMultiply(pixel, ImgAlphaOf(pixel)) | 0xFF000000;
        if (layout.color == DxtColor::kRedAsAlpha)
            pixel = ImgArgb(255, ImgAlphaOf(pixel), ImgGreenOf(pixel), ImgBlueOf(pixel));
    }
}

namespace {

// Calls decode(words, block) for each block of the source. `words` has to receive the block's sixteen pixels in the
// target's format.
template <class Word, size_t kBlockBytes, class DecodeBlock>
void EachDecodedBlock(const ImgBltArea& area, DecodeBlock decode) {
    auto [width, height] = area.size;
    for (uint32_t y = 0; y < height; y += 4) {
        const uint8_t* block = area.from + y / 4 * area.fromPitch;
        for (uint32_t x = 0; x < width; x += 4, block += kBlockBytes) {
            std::array<Word, 16> words;
            decode(words, block);
            uint8_t* to = area.to + y * area.toPitch + x * sizeof(Word);
            if (width - x >= 4 && height - y >= 4) {  // a whole block, whose size the compiler knows
                for (uint32_t row = 0; row < 4; ++row)
                    std::memcpy(to + row * area.toPitch, &words[row * 4], 4 * sizeof(Word));
            } else {
                for (uint32_t row = 0; row < std::min(height - y, 4u); ++row)
                    std::memcpy(to + row * area.toPitch, &words[row * 4], std::min(width - x, 4u) * sizeof(Word));
            }
        }
    }
}

template <ImgFormat kTo, ImgFormat kFrom>
IMG_FAST void DecodeTo(const ImgBltArea& area) {
    using Word = typename ImgPixelCodec<kTo>::Word;
    static constexpr DxtLayout kLayout = ImgDxtLayout(kFrom);
    EachDecodedBlock<Word, kLayout.BlockBytes()>(area, [](std::array<Word, 16>& words, const uint8_t* block) {
        if constexpr (kLayout.alpha == DxtAlpha::kBit) {
            auto half = ImgLoad<uint64_t>(block);
            std::array<uint32_t, 4> colors = PaletteWithAlpha(half);
            Word palette[4];
            for (int i = 0; i < 4; ++i) palette[i] = ImgPixelCodec<kTo>::Store(colors[i]);
            for (int i = 0; i < 16; ++i) words[i] = palette[half >> (32 + 2 * i) & 3];
        } else {
            DxtPixels pixels;
            ImgDxtDecodeBlock(pixels, block, kLayout);
            for (int i = 0; i < 16; ++i) words[i] = ImgPixelCodec<kTo>::Store(pixels[i]);
        }
    });
}

void DxtAToDxt5(const ImgBltArea& area) {
    ImgDxtEachBlock<16, 8>(area, [](uint8_t* to, const uint8_t* from) {
        // All pixels have the first colour, white. The second one is smaller, as in all halves with four colours.
        constexpr uint64_t kWhite = 0xFFFEFFFF;
        MemCopy(to, from, 8);
        ImgStore(to + 8, kWhite);
    });
}

void ReplaceAlphaOfDxt5(const ImgBltArea& area) {
    ImgDxtEachBlock<16, 8>(area, [](uint8_t* to, const uint8_t* from) { MemCopy(to, from, 8); });
}

void ReplaceAlphaOfDxt3(const ImgBltArea& area) {
    ImgDxtEachBlock<16, 8>(area, [](uint8_t* to, const uint8_t* from) {
        DxtPixels pixels = {};
        ImgDxtDecodeAlpha8(pixels, ImgLoad<uint64_t>(from));
        ImgStore(to, ImgDxtEncodeAlpha4(pixels));
    });
}

template <ImgFormat kTo, ImgFormat kFrom>
constexpr ImgBlitterEntry kDecodes = {kTo, kFrom, 0, DecodeTo<kTo, kFrom>};

constexpr ImgBlitterEntry kDecoders[] = {
    kDecodes<kImgArgb8888, kImgDxt1>,
    kDecodes<kImgArgb8888, kImgDxt2>,
    kDecodes<kImgArgb8888, kImgDxt3>,
    kDecodes<kImgArgb8888, kImgDxt4>,
    kDecodes<kImgArgb8888, kImgDxt5>,
    kDecodes<kImgArgb8888, kImgDxtA>,
    kDecodes<kImgArgb8888, kImgDxtL>,
    kDecodes<kImgArgb8888, kImgDxtN>,

    kDecodes<kImgRgb565, kImgDxt1>,
    kDecodes<kImgL8, kImgDxt1>,
    kDecodes<kImgA8, kImgDxt1>,
    kDecodes<kImgArgb1555, kImgDxt1>,
    kDecodes<kImgArgb4444, kImgDxt2>,
    kDecodes<kImgArgb4444, kImgDxt3>,
    kDecodes<kImgArgb4444, kImgDxt4>,
    kDecodes<kImgArgb4444, kImgDxt5>,
    kDecodes<kImgArgb4444, kImgDxtA>,
    kDecodes<kImgRgb565, kImgDxtL>,

    {kImgDxt5, kImgDxtA, 0, DxtAToDxt5},
    {kImgDxt5, kImgDxtA, kImgBltKeepColor, ReplaceAlphaOfDxt5},
    {kImgDxt3, kImgDxtA, kImgBltKeepColor, ReplaceAlphaOfDxt3},
};

}  // namespace

const std::span<const ImgBlitterEntry> kImgDxtDecoders = kDecoders;
