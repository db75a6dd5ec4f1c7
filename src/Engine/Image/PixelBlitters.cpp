// Converters between formats without blocks, and the copies within every format.

#include "Engine/Image/Pixel.h"

namespace {

// Sets each target pixel to make(source, target).
template <ImgFormat kTo, ImgFormat kFrom, class Make>
[[gnu::always_inline]] inline void EachPixel(const ImgBltArea& area, Make make) {
    using ToWord = typename ImgPixel<kTo>::Word;
    using FromWord = typename ImgPixel<kFrom>::Word;
    auto [width, height] = area.size;
    for (size_t y = 0; y < height; ++y) {
        uint8_t* __restrict to = area.to + y * area.toPitch;
        const uint8_t* __restrict from = area.from + y * area.fromPitch;
        for (size_t x = 0; x < width; ++x) {
            uint8_t* at = to + x * sizeof(ToWord);
            ImgStore<ToWord>(at, make(ImgLoad<FromWord>(from + x * sizeof(FromWord)), at));
        }
    }
}

template <ImgFormat kTo, ImgFormat kFrom>
IMG_FAST void Convert(const ImgBltArea& area) {
    auto to = ImgMakePixel<kTo>(area.toPalette, area.toMap);
    auto from = ImgMakePixel<kFrom>(area.fromPalette, nullptr);
    EachPixel<kTo, kFrom>(area, [&](auto source, uint8_t*) { return to.Store(from.Load(source)); });
}

template <ImgFormat kTo, ImgFormat kFrom>
IMG_FAST void Blend(const ImgBltArea& area) {
    auto to = ImgMakePixel<kTo>(area.toPalette, area.toMap);
    auto from = ImgMakePixel<kFrom>(area.fromPalette, nullptr);
    EachPixel<kTo, kFrom>(area, [&](auto source, uint8_t* target) {
        return to.Store(ImgBlend(from.Load(source), to.Load(ImgLoad<typename ImgPixel<kTo>::Word>(target))));
    });
}

// Where alpha is a single bit, a pixel is drawn or it isn't.
template <ImgFormat kFormat>
IMG_FAST void DrawOpaque(const ImgBltArea& area) {
    auto to = ImgMakePixel<kFormat>(area.toPalette, area.toMap);
    auto from = ImgMakePixel<kFormat>(area.fromPalette, nullptr);
    EachPixel<kFormat, kFormat>(area, [&](auto source, uint8_t* target) {
        uint32_t color = from.Load(source);
        return to.Store(color >> 31 ? color : to.Load(ImgLoad<typename ImgPixel<kFormat>::Word>(target)));
    });
}

// Pixels of three bytes, four at a time. A vector reaches beyond its four, so the last ones of a row go one by one.
using Bytes = uint8_t __attribute__((vector_size(16)));
constexpr size_t kReach = 6;

IMG_FAST void ArgbToRgb888(const ImgBltArea& area) {
    auto [width, height] = area.size;
    for (size_t y = 0; y < height; ++y) {
        uint8_t* __restrict to = area.to + y * area.toPitch;
        const uint8_t* __restrict from = area.from + y * area.fromPitch;
        size_t x = 0;
        for (; x + kReach <= width; x += 4) {
            auto colors = ImgLoad<Bytes>(from + x * 4);
            ImgStore<Bytes>(to + x * 3, __builtin_shufflevector(colors, colors, 0, 1, 2, 4, 5, 6, 8, 9, 10, 12, 13, 14,
                                                                15, 15, 15, 15));
        }
        for (; x < width; ++x) std::memcpy(to + x * 3, from + x * 4, 3);
    }
}

IMG_FAST void Rgb888ToArgb(const ImgBltArea& area) {
    constexpr Bytes kOpaque = {0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0, 255};
    using Pixel = ImgPixel<kImgRgb888>;
    auto [width, height] = area.size;
    for (size_t y = 0; y < height; ++y) {
        uint8_t* __restrict to = area.to + y * area.toPitch;
        const uint8_t* __restrict from = area.from + y * area.fromPitch;
        size_t x = 0;
        for (; x + kReach <= width; x += 4) {
            auto colors = ImgLoad<Bytes>(from + x * 3);
            ImgStore<Bytes>(to + x * 4, kOpaque | __builtin_shufflevector(colors, colors, 0, 1, 2, 0, 3, 4, 5, 0, 6, 7,
                                                                          8, 0, 9, 10, 11, 0));
        }
        for (; x < width; ++x) ImgStore(to + x * 4, Pixel::Load(ImgLoad<Pixel::Word>(from + x * 3)));
    }
}

// Rows of pixels, or of blocks of 4 x 4.
template <size_t kBytes, uint32_t kSide = 1>
void Copy(const ImgBltArea& area) {
    size_t rowBytes = (area.size.width + kSide - 1) / kSide * kBytes;
    uint32_t rows = (area.size.height + kSide - 1) / kSide;
    if (area.toPitch == rowBytes && area.fromPitch == rowBytes) {
        MemMove(area.to, area.from, rows * rowBytes);
        return;
    }
    for (size_t y = 0; y < rows; ++y) MemMove(area.to + y * area.toPitch, area.from + y * area.fromPitch, rowBytes);
}

constexpr ImgBlitter* kCopyBlock8 = Copy<8, 4>;
constexpr ImgBlitter* kCopyBlock16 = Copy<16, 4>;

// Drawing a picture without alpha over another of its format is copying it.
constexpr ImgBlitterRow kCopies[] = {
    {kImgArgb8888, kImgArgb8888, 0, Copy<4>},
    {kImgXrgb8888, kImgXrgb8888, 0, Copy<4>},
    {kImgArgb4444, kImgArgb4444, 0, Copy<2>},
    {kImgArgb1555, kImgArgb1555, 0, Copy<2>},
    {kImgRgb888, kImgRgb888, 0, Copy<3>},
    {kImgRgb888, kImgRgb888, kImgBltBlend, Copy<3>},
    {kImgRgb565, kImgRgb565, 0, Copy<2>},
    {kImgRgb565, kImgRgb565, kImgBltBlend, Copy<2>},
    {kImgRgb555, kImgRgb555, 0, Copy<2>},
    {kImgRgb555, kImgRgb555, kImgBltBlend, Copy<2>},
    {kImgR32F, kImgR32F, 0, Copy<4>},
    {kImgAl88, kImgAl88, 0, Copy<2>},
    {kImgAl44, kImgAl44, 0, Copy<1>},
    {kImgAl8, kImgAl8, 0, Copy<1>},
    {kImgL8, kImgL8, 0, Copy<1>},
    {kImgL8, kImgL8, kImgBltBlend, Copy<1>},
    {kImgA8, kImgA8, 0, Copy<1>},
    {kImgP8, kImgP8, 0, Copy<1>},
    {kImgVu88, kImgVu88, 0, Copy<2>},
    {kImgVu88, kImgVu88, kImgBltBlend, Copy<2>},
    {kImgDxt1, kImgDxt1, 0, kCopyBlock8},
    {kImgDxt2, kImgDxt2, 0, kCopyBlock16},
    {kImgDxt3, kImgDxt3, 0, kCopyBlock16},
    {kImgDxt4, kImgDxt4, 0, kCopyBlock16},
    {kImgDxt5, kImgDxt5, 0, kCopyBlock16},
    {kImgDxtA, kImgDxtA, 0, kCopyBlock8},
    {kImgDxtA, kImgDxtA, kImgBltBlend, kCopyBlock8},
    {kImgDxtL, kImgDxtL, 0, kCopyBlock16},
    {kImgDxtL, kImgDxtL, kImgBltBlend, kCopyBlock16},
    {kImgDxtN, kImgDxtN, 0, kCopyBlock16},
};

template <ImgFormat kTo, ImgFormat kFrom>
constexpr ImgBlitterRow kConverts = {kTo, kFrom, 0, Convert<kTo, kFrom>};
template <ImgFormat kTo, ImgFormat kFrom>
constexpr ImgBlitterRow kBlends = {kTo, kFrom, kImgBltBlend, Blend<kTo, kFrom>};

// Blending looks at the fourth byte of XRGB 8888 as if it were an alpha.
constexpr ImgBlitterRow kConversions[] = {
    kConverts<kImgArgb8888, kImgXrgb8888>,
    kConverts<kImgArgb8888, kImgArgb4444>,
    kConverts<kImgArgb8888, kImgArgb1555>,
    {kImgArgb8888, kImgRgb888, 0, Rgb888ToArgb},
    kConverts<kImgArgb8888, kImgRgb565>,
    kConverts<kImgArgb8888, kImgRgb555>,
    kConverts<kImgArgb8888, kImgR32F>,
    kConverts<kImgArgb8888, kImgAl88>,
    kConverts<kImgArgb8888, kImgAl44>,
    kConverts<kImgArgb8888, kImgAl8>,
    kConverts<kImgArgb8888, kImgL8>,
    kConverts<kImgArgb8888, kImgA8>,
    kConverts<kImgArgb8888, kImgP8>,
    kConverts<kImgArgb8888, kImgVu88>,

    {kImgXrgb8888, kImgArgb8888, 0, Copy<4>},
    kConverts<kImgArgb4444, kImgArgb8888>,
    kConverts<kImgArgb1555, kImgArgb8888>,
    {kImgRgb888, kImgArgb8888, 0, ArgbToRgb888},
    kConverts<kImgRgb565, kImgArgb8888>,
    kConverts<kImgRgb555, kImgArgb8888>,
    kConverts<kImgAl88, kImgArgb8888>,
    kConverts<kImgAl44, kImgArgb8888>,
    {kImgAl8, kImgArgb8888, 0, Convert<kImgL8, kImgArgb8888>},
    kConverts<kImgL8, kImgArgb8888>,
    kConverts<kImgA8, kImgArgb8888>,
    kConverts<kImgP8, kImgArgb8888>,
    kConverts<kImgVu88, kImgArgb8888>,

    kConverts<kImgRgb888, kImgP8>,
    kConverts<kImgArgb4444, kImgA8>,
    kConverts<kImgRgb565, kImgL8>,

    kBlends<kImgArgb8888, kImgArgb8888>,
    {kImgXrgb8888, kImgXrgb8888, kImgBltBlend, Blend<kImgArgb8888, kImgArgb8888>},
    kBlends<kImgArgb4444, kImgArgb4444>,
    {kImgArgb1555, kImgArgb1555, kImgBltBlend, DrawOpaque<kImgArgb1555>},
    kBlends<kImgAl88, kImgAl88>,
    kBlends<kImgAl44, kImgAl44>,
    kBlends<kImgAl8, kImgAl8>,
    kBlends<kImgA8, kImgA8>,
    {kImgP8, kImgP8, kImgBltBlend, DrawOpaque<kImgP8>},

    {kImgXrgb8888, kImgArgb8888, kImgBltBlend, Blend<kImgArgb8888, kImgArgb8888>},
    kBlends<kImgArgb4444, kImgArgb8888>,
    kBlends<kImgArgb1555, kImgArgb8888>,
    kBlends<kImgRgb888, kImgArgb8888>,
    kBlends<kImgRgb565, kImgArgb8888>,
    kBlends<kImgRgb555, kImgArgb8888>,
    kBlends<kImgAl88, kImgArgb8888>,
    kBlends<kImgAl44, kImgArgb8888>,
    kBlends<kImgAl8, kImgArgb8888>,
    kBlends<kImgL8, kImgArgb8888>,
    kBlends<kImgA8, kImgArgb8888>,
    kBlends<kImgP8, kImgArgb8888>,
};

}  // namespace

const std::span<const ImgBlitterRow> kImgCopyBlitters = kCopies;
const std::span<const ImgBlitterRow> kImgPixelBlitters = kConversions;
