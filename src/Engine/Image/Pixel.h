// How formats without blocks store a colour. Load converts a pixel to ARGB 8888, and Store converts it back. Split and
// Join use ImgChannels instead: the channels with their stored precision.
#pragma once

#include "Engine/Image/Blitter.h"
#include "Engine/Image/Color.h"

template <ImgFormat kFormat>
struct ImgPixelCodec;

struct ImgChannels {
    uint32_t alpha, red, green, blue;
};

// The halves of an ARGB 8888 colour. Pixels of 16 bits are converted in halves, because the processor handles twice as
// many 16-bit numbers at once.
struct ImgHalves {
    uint16_t low, high;
};

// Channels packed from bit 0 upwards: blue, green, red, alpha. The numbers are their widths in bits.
template <class WordType, int kBlue, int kGreen, int kRed, int kAlpha>
struct ImgPackedCodec {
    using Word = WordType;

    static constexpr ImgChannels Split(Word pixel) {
        return {GetStoredBits(pixel, kAlphaAt, kAlpha), GetStoredBits(pixel, kRedAt, kRed),
                GetStoredBits(pixel, kGreenAt, kGreen), GetStoredBits(pixel, 0, kBlue)};
    }
    static constexpr Word Join(const ImgChannels& channels) {
        uint32_t alpha = kAlpha ? channels.alpha << kAlphaAt : 0;  // the compiler leaves out an alpha that isn't stored
        return Word(alpha | channels.red << kRedAt | channels.green << kGreenAt | channels.blue);
    }

    static constexpr ImgHalves LoadHalves(Word pixel) {
        auto widen = [pixel](int at, int width) { return ImgWiden(uint16_t(GetStoredBits(pixel, at, width)), width); };
        return {uint16_t(widen(0, kBlue) | widen(kGreenAt, kGreen) << 8),
                uint16_t(widen(kRedAt, kRed) | widen(kAlphaAt, kAlpha) << 8)};
    }
    static constexpr Word StoreHalves(ImgHalves color) {
        auto narrow = [](uint32_t channel, int width) { return ImgNarrow(uint16_t(channel), width); };
        return Word(narrow(color.low & 0xFF, kBlue) | narrow(color.low >> 8, kGreen) << kGreenAt |
                    narrow(color.high & 0xFF, kRed) << kRedAt | narrow(color.high >> 8, kAlpha) << kAlphaAt);
    }
    static constexpr uint32_t Load(Word pixel) {
        ImgHalves color = LoadHalves(pixel);
        return color.low | uint32_t(color.high) << 16;
    }
    static constexpr Word Store(uint32_t color) { return StoreHalves({uint16_t(color), uint16_t(color >> 16)}); }

private:
    static constexpr int kGreenAt = kBlue, kRedAt = kGreenAt + kGreen, kAlphaAt = kRedAt + kRed;
    static constexpr uint32_t GetStoredBits(Word pixel, int at, int width) {
        return width ? uint32_t(pixel) >> at & ((1u << width) - 1) : 0;
    }
};

// A luminance in the place of red, in some formats with an alpha above it.
template <class WordType, int kGrey, int kAlpha>
struct ImgGreyCodec : ImgPackedCodec<WordType, 0, 0, kGrey, kAlpha> {
    using Word = WordType;
    using Packed = ImgPackedCodec<WordType, 0, 0, kGrey, kAlpha>;

    static constexpr uint32_t Load(Word pixel) {
        ImgChannels channels = Packed::Split(pixel);
        return ImgWiden(channels.alpha, kAlpha) << 24 | ImgWiden(channels.red, kGrey) * 0x010101;
    }
    static constexpr Word Store(uint32_t color) {
        return Packed::Join({ImgNarrow(ImgAlphaOf(color), kAlpha), ImgNarrow(ImgLuminance(color), kGrey), 0, 0});
    }
};

template <>
struct ImgPixelCodec<kImgArgb4444> : ImgPackedCodec<uint16_t, 4, 4, 4, 4> {};
template <>
struct ImgPixelCodec<kImgArgb1555> : ImgPackedCodec<uint16_t, 5, 5, 5, 1> {};
template <>
struct ImgPixelCodec<kImgRgb565> : ImgPackedCodec<uint16_t, 5, 6, 5, 0> {};
template <>
struct ImgPixelCodec<kImgRgb555> : ImgPackedCodec<uint16_t, 5, 5, 5, 0> {};
template <>
struct ImgPixelCodec<kImgAl88> : ImgGreyCodec<uint16_t, 8, 8> {};
template <>
struct ImgPixelCodec<kImgAl44> : ImgGreyCodec<uint8_t, 4, 4> {};
template <>
struct ImgPixelCodec<kImgL8> : ImgGreyCodec<uint8_t, 8, 0> {};

template <>
struct ImgPixelCodec<kImgArgb8888> : ImgPackedCodec<uint32_t, 8, 8, 8, 8> {
    static constexpr uint32_t Load(Word pixel) { return pixel; }
    static constexpr Word Store(uint32_t color) { return color; }
};

// Load ignores the unused byte. Store writes the alpha into it.
template <>
struct ImgPixelCodec<kImgXrgb8888> : ImgPixelCodec<kImgArgb8888> {
    static constexpr uint32_t Load(Word pixel) { return pixel | 0xFF000000; }
};

template <>
struct ImgPixelCodec<kImgRgb888> {
    struct Word {
        uint8_t blue, green, red;
    };
    static constexpr ImgChannels Split(Word pixel) { return {0, pixel.red, pixel.green, pixel.blue}; }
    static constexpr Word Join(const ImgChannels& channels) {
        return {uint8_t(channels.blue), uint8_t(channels.green), uint8_t(channels.red)};
    }
    static constexpr uint32_t Load(Word pixel) { return ImgArgb(255, pixel.red, pixel.green, pixel.blue); }
    static constexpr Word Store(uint32_t color) {
        return {uint8_t(ImgBlueOf(color)), uint8_t(ImgGreenOf(color)), uint8_t(ImgRedOf(color))};
    }
};

// Has no Store: nothing is converted to this format.
template <>
struct ImgPixelCodec<kImgR32F> {
    using Word = float;
    static constexpr uint32_t Load(Word pixel) {
        uint32_t grey = uint32_t(int32_t(pixel * 255)) & 0xFF;  // values beyond 1 begin at 0 again
        return 0xFF000000 | grey * 0x010101;
    }
};

// One byte is both the luminance and the alpha.
template <>
struct ImgPixelCodec<kImgAl8> : ImgPixelCodec<kImgL8> {
    static constexpr uint32_t Load(Word pixel) { return pixel * 0x01010101u; }
};

template <>
struct ImgPixelCodec<kImgA8> {
    using Word = uint8_t;
    static constexpr uint32_t Load(Word pixel) { return uint32_t(pixel) << 24 | 0xFFFFFF; }
    static constexpr Word Store(uint32_t color) { return Word(ImgAlphaOf(color)); }
};

template <>
struct ImgPixelCodec<kImgVu88> {
    using Word = uint16_t;
    static constexpr uint32_t kSignBits = 0x8080;  // flipping them turns -128 to 127 into 0 to 255, and back
    static constexpr uint32_t Load(Word pixel) {
        uint32_t unsignedPair = pixel ^ kSignBits;
        return ImgArgb(255, unsignedPair & 0xFF, unsignedPair >> 8, 255);  // blue isn't stored, and counts as full
    }
    static constexpr Word Store(uint32_t color) { return Word((ImgGreenOf(color) << 8 | ImgRedOf(color)) ^ kSignBits); }
};

template <>
struct ImgPixelCodec<kImgP8> {
    using Word = uint8_t;
    const uint32_t* palette;
    const ImgPalMap* map;

    uint32_t Load(Word pixel) const { return palette[pixel]; }
    Word Store(uint32_t color) const {
        uint32_t index = ImgAlphaBitOf(color) ? ImgPixelCodec<kImgRgb565>::Store(color) : ImgPalMap::kTransparent;
        return map->entries[index];
    }
};

// Returns the codec for one side of a conversion. Only P 8 needs the palettes.
template <ImgFormat kFormat>
ImgPixelCodec<kFormat> ImgMakeCodec(const uint32_t* palette, const ImgPalMap* map) {
    if constexpr (kFormat == kImgP8)
        return {palette, map};
    else
        return {};
}
