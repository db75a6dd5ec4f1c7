// How each format without blocks keeps a colour. Load gives the ARGB 8888 colour of a pixel and Store makes a pixel
// from one; Fields are the stored channels as they are.
#pragma once

#include "Engine/Image/Blitter.h"
#include "Engine/Image/Color.h"

template <ImgFormat kFormat>
struct ImgPixel;

struct ImgFields {
    uint32_t alpha, red, green, blue;
};

// Two neighbouring channels of a packed pixel, and the two bytes that they have in ARGB 8888. Colours are changed in
// such halves because the processor does twice as many numbers of 16 bits at once.
class ImgChannelPair {
public:
    constexpr ImgChannelPair(int lowWidth, int highWidth, int shift)
        : m_low{lowWidth, shift, 0}, m_high{highWidth, shift + lowWidth, 8} {}

    constexpr uint16_t Widen(uint32_t pixel) const { return uint16_t(m_low.Widen(pixel) | m_high.Widen(pixel)); }
    constexpr uint16_t Narrow(uint16_t bytes) const {
        auto rounded = uint16_t(bytes + (m_low.Half() | m_high.Half()) - (m_low.Excess(bytes) | m_high.Excess(bytes)));
        return uint16_t(m_low.Take(rounded) | m_high.Take(rounded));
    }

private:
    struct Channel {
        int width, shift;  // in the pixel
        int lane;          // the lowest bit of its byte

        // The top bits are repeated below the channel's own.
        constexpr uint32_t Widen(uint32_t pixel) const {
            if (width == 0) return 0xFFu << lane;
            if (width == 1) return (pixel >> shift & 1) * (0xFFu << lane);
            return (Move(pixel, lane + 8 - width - shift) & Ones(width) << (8 - width)) |
                   (Move(pixel, lane + 8 - 2 * width - shift) & Ones(8 - width));
        }
        // What ImgNarrow adds and takes away before it cuts the byte.
        constexpr uint32_t Half() const { return width > 1 ? 128u >> width << lane : 0; }
        constexpr uint32_t Excess(uint32_t bytes) const { return width > 1 ? bytes >> width & Ones(8 - width) : 0; }
        constexpr uint32_t Take(uint32_t rounded) const {
            return Move(rounded, shift - (lane + 8 - width)) & ((1u << width) - 1) << shift;
        }

        static constexpr uint32_t Move(uint32_t value, int left) { return left >= 0 ? value << left : value >> -left; }
        constexpr uint32_t Ones(int count) const { return ((1u << count) - 1) << lane; }
    };

    Channel m_low, m_high;
};

// Channels packed from bit 0 upwards: blue, green, red, alpha.
template <class WordType, int kBlue, int kGreen, int kRed, int kAlpha>
struct ImgPackedPixel {
    using Word = WordType;
    static constexpr ImgChannelPair kLowPair = {kBlue, kGreen, 0};
    static constexpr ImgChannelPair kHighPair = {kRed, kAlpha, kBlue + kGreen};

    static constexpr ImgFields Split(Word pixel) {
        auto field = [pixel](int shift, int width) { return uint32_t(pixel) >> shift & ((1u << width) - 1); };
        return {kAlpha ? field(kBlue + kGreen + kRed, kAlpha) : 0, field(kBlue + kGreen, kRed), field(kBlue, kGreen),
                field(0, kBlue)};
    }
    static constexpr Word Join(const ImgFields& f) {
        uint32_t alpha = kAlpha ? f.alpha << (kBlue + kGreen + kRed) : 0;
        return Word(alpha | f.red << (kBlue + kGreen) | f.green << kBlue | f.blue);
    }
    static constexpr uint32_t Load(Word pixel) {
        return kLowPair.Widen(pixel) | uint32_t(kHighPair.Widen(pixel)) << 16;
    }
    static constexpr Word Store(uint32_t color) {
        return Word(kLowPair.Narrow(uint16_t(color)) | kHighPair.Narrow(uint16_t(color >> 16)));
    }
};

// A luminance, and above it perhaps an alpha.
template <class WordType, int kGrey, int kAlpha>
struct ImgGreyPixel : ImgPackedPixel<WordType, 0, 0, kGrey, kAlpha> {
    using Word = WordType;
    using Packed = ImgPackedPixel<WordType, 0, 0, kGrey, kAlpha>;

    static constexpr uint32_t Load(Word pixel) {
        ImgFields f = Packed::Split(pixel);
        return ImgWiden(f.alpha, kAlpha) << 24 | ImgWiden(f.red, kGrey) * 0x010101;
    }
    static constexpr Word Store(uint32_t color) {
        return Packed::Join({ImgNarrow(ImgAlphaOf(color), kAlpha), ImgNarrow(ImgLuminance(color), kGrey), 0, 0});
    }
};

template <>
struct ImgPixel<kImgArgb4444> : ImgPackedPixel<uint16_t, 4, 4, 4, 4> {};
template <>
struct ImgPixel<kImgArgb1555> : ImgPackedPixel<uint16_t, 5, 5, 5, 1> {};
template <>
struct ImgPixel<kImgRgb565> : ImgPackedPixel<uint16_t, 5, 6, 5, 0> {};
template <>
struct ImgPixel<kImgRgb555> : ImgPackedPixel<uint16_t, 5, 5, 5, 0> {};
template <>
struct ImgPixel<kImgAl88> : ImgGreyPixel<uint16_t, 8, 8> {};
template <>
struct ImgPixel<kImgAl44> : ImgGreyPixel<uint8_t, 4, 4> {};
template <>
struct ImgPixel<kImgL8> : ImgGreyPixel<uint8_t, 8, 0> {};

template <>
struct ImgPixel<kImgArgb8888> : ImgPackedPixel<uint32_t, 8, 8, 8, 8> {
    static constexpr uint32_t Load(Word pixel) { return pixel; }
    static constexpr Word Store(uint32_t color) { return color; }
};

// The unused byte is ignored when read, and takes the alpha along when written.
template <>
struct ImgPixel<kImgXrgb8888> : ImgPixel<kImgArgb8888> {
    static constexpr uint32_t Load(Word pixel) { return pixel | 0xFF000000; }
};

template <>
struct ImgPixel<kImgRgb888> {
    struct Word {
        uint8_t blue, green, red;
    };
    static constexpr ImgFields Split(Word pixel) { return {0, pixel.red, pixel.green, pixel.blue}; }
    static constexpr Word Join(const ImgFields& f) { return {uint8_t(f.blue), uint8_t(f.green), uint8_t(f.red)}; }
    static constexpr uint32_t Load(Word pixel) { return ImgArgb(255, pixel.red, pixel.green, pixel.blue); }
    static constexpr Word Store(uint32_t color) {
        return {uint8_t(ImgBlueOf(color)), uint8_t(ImgGreenOf(color)), uint8_t(ImgRedOf(color))};
    }
};

template <>
struct ImgPixel<kImgR32F> {
    using Word = float;
    static constexpr uint32_t Load(Word pixel) {
        return 0xFF000000 | (uint32_t(int32_t(pixel * 255)) & 0xFF) * 0x010101;
    }
};

// One byte is the luminance and the alpha.
template <>
struct ImgPixel<kImgAl8> : ImgPixel<kImgL8> {
    static constexpr uint32_t Load(Word pixel) { return pixel * 0x01010101u; }
};

template <>
struct ImgPixel<kImgA8> {
    using Word = uint8_t;
    static constexpr uint32_t Load(Word pixel) { return uint32_t(pixel) << 24 | 0xFFFFFF; }
    static constexpr Word Store(uint32_t color) { return Word(ImgAlphaOf(color)); }
};

template <>
struct ImgPixel<kImgVu88> {
    using Word = uint16_t;
    static constexpr uint32_t Load(Word pixel) {
        uint32_t unsignedPair = pixel ^ 0x8080u;
        return ImgArgb(255, unsignedPair & 0xFF, unsignedPair >> 8, 255);
    }
    static constexpr Word Store(uint32_t color) { return Word((ImgGreenOf(color) << 8 | ImgRedOf(color)) ^ 0x8080); }
};

template <>
struct ImgPixel<kImgP8> {
    using Word = uint8_t;
    const uint32_t* palette;
    const ImgPalMap* map;

    uint32_t Load(Word pixel) const { return palette[pixel]; }
    Word Store(uint32_t color) const {
        return map->entries[color >> 31 ? ImgPixel<kImgRgb565>::Store(color) : ImgPalMap::kTransparent];
    }
};

// The codec for one side of a conversion.
template <ImgFormat kFormat>
ImgPixel<kFormat> ImgMakePixel(const uint32_t* palette, const ImgPalMap* map) {
    if constexpr (kFormat == kImgP8)
        return {palette, map};
    else
        return {};
}
