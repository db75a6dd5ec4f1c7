// Converters between formats without blocks, and copies for all formats.

#include "Engine/Image/Pixel.h"

namespace {

// Calls convert(to, from, count) for each row of pixels. Rows without gaps between them are converted as one.
template <size_t kToBytes, size_t kFromBytes, class ConvertRow>
void EachRow(const ImgBltArea& area, ConvertRow convert) {
    auto [width, height] = area.size;
    bool isOneRow = area.toPitch == width * kToBytes && area.fromPitch == width * kFromBytes;
    size_t rowCount = isOneRow ? 1 : height;
    size_t count = isOneRow ? width * size_t(height) : width;
    for (size_t y = 0; y < rowCount; ++y) convert(area.to + y * area.toPitch, area.from + y * area.fromPitch, count);
}

// Sets each target pixel to make(source, target).
template <ImgFormat kTo, ImgFormat kFrom, class Make>
void EachPixel(const ImgBltArea& area, Make make) {
    using ToWord = typename ImgPixelCodec<kTo>::Word;
    using FromWord = typename ImgPixelCodec<kFrom>::Word;
    EachRow<sizeof(ToWord), sizeof(FromWord)>(
        area, [&](uint8_t* __restrict to, const uint8_t* __restrict from, size_t count) {
            for (size_t i = 0; i < count; ++i) {
                uint8_t* at = to + i * sizeof(ToWord);
                ImgStore<ToWord>(at, make(ImgLoad<FromWord>(from + i * sizeof(FromWord)), at));
            }
        });
}

template <ImgFormat kTo, ImgFormat kFrom>
IMG_FAST void Convert(const ImgBltArea& area) {
    auto to = ImgMakeCodec<kTo>(area.toPalette, area.toMap);
    auto from = ImgMakeCodec<kFrom>(area.fromPalette, nullptr);
    EachPixel<kTo, kFrom>(area, [&](auto source, uint8_t*) { return to.Store(from.Load(source)); });
}

// Widen and Narrow convert between ARGB 8888 and 16-bit formats. They handle the two halves of a colour separately.
template <ImgFormat kFrom>
IMG_FAST void Widen(const ImgBltArea& area) {
    EachRow<4, 2>(area, [](uint8_t* __restrict to, const uint8_t* __restrict from, size_t count) {
        for (size_t i = 0; i < count; ++i) {
            ImgHalves color = ImgPixelCodec<kFrom>::LoadHalves(ImgLoad<uint16_t>(from + i * 2));
            ImgStore(to + i * 4, color.low);
            ImgStore(to + i * 4 + 2, color.high);
        }
    });
}

template <ImgFormat kTo>
IMG_FAST void Narrow(const ImgBltArea& area) {
    EachRow<2, 4>(area, [](uint8_t* __restrict to, const uint8_t* __restrict from, size_t count) {
        for (size_t i = 0; i < count; ++i) {
            ImgHalves color = {ImgLoad<uint16_t>(from + i * 4), ImgLoad<uint16_t>(from + i * 4 + 2)};
            ImgStore(to + i * 2, ImgPixelCodec<kTo>::StoreHalves(color));
        }
    });
}

template <ImgFormat kTo, ImgFormat kFrom>
IMG_FAST void Blend(const ImgBltArea& area) {
    auto to = ImgMakeCodec<kTo>(area.toPalette, area.toMap);
    auto from = ImgMakeCodec<kFrom>(area.fromPalette, nullptr);
    EachPixel<kTo, kFrom>(area, [&](auto source, uint8_t* target) {
        return to.Store(ImgBlend(from.Load(source), to.Load(ImgLoad<typename ImgPixelCodec<kTo>::Word>(target))));
    });
}

// For formats whose alpha is a single bit: a pixel is either drawn or not.
template <ImgFormat kFormat>
IMG_FAST void DrawVisible(const ImgBltArea& area) {
    auto to = ImgMakeCodec<kFormat>(area.toPalette, area.toMap);
    auto from = ImgMakeCodec<kFormat>(area.fromPalette, nullptr);
    EachPixel<kFormat, kFormat>(area, [&](auto source, uint8_t* target) {
        uint32_t color = from.Load(source);
        return to.Store(ImgAlphaBitOf(color) ? color : to.Load(ImgLoad<typename ImgPixelCodec<kFormat>::Word>(target)));
    });
}

// Converts four pixels at a time, because they fill exactly three words, and the rest of a row one by one.
IMG_FAST void Rgb888ToArgb(const ImgBltArea& area) {
    EachRow<4, 3>(area, [](uint8_t* __restrict to, const uint8_t* __restrict from, size_t count) {
        for (size_t i = 0; i < count / 4; ++i) {
            auto word = [=](size_t index) { return ImgLoad<uint32_t>(from + i * 12 + index * 4); };
            auto store = [=](size_t index, uint32_t color) { ImgStore(to + i * 16 + index * 4, color | 0xFF000000); };
            store(0, word(0));
            store(1, word(0) >> 24 | word(1) << 8);
            store(2, word(1) >> 16 | word(2) << 16);
            store(3, word(2) >> 8);
        }
        using Codec = ImgPixelCodec<kImgRgb888>;
        for (size_t i = count & ~size_t(3); i < count; ++i)
            ImgStore(to + i * 4, Codec::Load(ImgLoad<Codec::Word>(from + i * 3)));
    });
}

IMG_FAST void ArgbToRgb888(const ImgBltArea& area) {
    EachRow<3, 4>(area, [](uint8_t* __restrict to, const uint8_t* __restrict from, size_t count) {
        for (size_t i = 0; i < count / 4; ++i) {
            auto color = [=](size_t index) { return ImgLoad<uint32_t>(from + i * 16 + index * 4) & 0xFFFFFF; };
            auto store = [=](size_t index, uint32_t word) { ImgStore(to + i * 12 + index * 4, word); };
            store(0, color(0) | color(1) << 24);
            store(1, color(1) >> 8 | color(2) << 16);
            store(2, color(2) >> 16 | color(3) << 8);
        }
        for (size_t i = count & ~size_t(3); i < count; ++i) std::memcpy(to + i * 3, from + i * 4, 3);
    });
}

// Copies rows of pixels, or of blocks of 4 x 4 pixels.
template <size_t kBytes, uint32_t kSide = 1>
void Copy(const ImgBltArea& area) {
    ImgBltArea blocks = area;
    blocks.size = {(area.size.width + kSide - 1) / kSide, (area.size.height + kSide - 1) / kSide};
    EachRow<kBytes, kBytes>(blocks,
                            [](uint8_t* to, const uint8_t* from, size_t count) { MemMove(to, from, count * kBytes); });
}

constexpr ImgBlitter* kCopyBlock8 = Copy<8, 4>;
constexpr ImgBlitter* kCopyBlock16 = Copy<16, 4>;

// If neither picture has an alpha, blending one onto the other is the same as copying it. DXTA is copied, too, although
// it has an alpha.
constexpr ImgBlitterEntry kCopies[] = {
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
constexpr ImgBlitterEntry kConverts = {kTo, kFrom, 0, Convert<kTo, kFrom>};
template <ImgFormat kTo, ImgFormat kFrom>
constexpr ImgBlitterEntry kBlends = {kTo, kFrom, kImgBltBlend, Blend<kTo, kFrom>};

// Blending treats the fourth byte of XRGB 8888 as an alpha.
constexpr ImgBlitterEntry kConversions[] = {
    kConverts<kImgArgb8888, kImgXrgb8888>,
    {kImgArgb8888, kImgArgb4444, 0, Widen<kImgArgb4444>},
    {kImgArgb8888, kImgArgb1555, 0, Widen<kImgArgb1555>},
    {kImgArgb8888, kImgRgb888, 0, Rgb888ToArgb},
    {kImgArgb8888, kImgRgb565, 0, Widen<kImgRgb565>},
    {kImgArgb8888, kImgRgb555, 0, Widen<kImgRgb555>},
    kConverts<kImgArgb8888, kImgR32F>,
    kConverts<kImgArgb8888, kImgAl88>,
    kConverts<kImgArgb8888, kImgAl44>,
    kConverts<kImgArgb8888, kImgAl8>,
    kConverts<kImgArgb8888, kImgL8>,
    kConverts<kImgArgb8888, kImgA8>,
    kConverts<kImgArgb8888, kImgP8>,
    kConverts<kImgArgb8888, kImgVu88>,

    {kImgXrgb8888, kImgArgb8888, 0, Copy<4>},
    {kImgArgb4444, kImgArgb8888, 0, Narrow<kImgArgb4444>},
    {kImgArgb1555, kImgArgb8888, 0, Narrow<kImgArgb1555>},
    {kImgRgb888, kImgArgb8888, 0, ArgbToRgb888},
    {kImgRgb565, kImgArgb8888, 0, Narrow<kImgRgb565>},
    {kImgRgb555, kImgArgb8888, 0, Narrow<kImgRgb555>},
    kConverts<kImgAl88, kImgArgb8888>,
    kConverts<kImgAl44, kImgArgb8888>,
    {kImgAl8, kImgArgb8888, 0, Convert<kImgL8, kImgArgb8888>},  // AL 8 is stored like L 8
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
    {kImgArgb1555, kImgArgb1555, kImgBltBlend, DrawVisible<kImgArgb1555>},
    kBlends<kImgAl88, kImgAl88>,
    kBlends<kImgAl44, kImgAl44>,
    kBlends<kImgAl8, kImgAl8>,
    kBlends<kImgA8, kImgA8>,
    {kImgP8, kImgP8, kImgBltBlend, DrawVisible<kImgP8>},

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

const std::span<const ImgBlitterEntry> kImgCopyBlitters = kCopies;
const std::span<const ImgBlitterEntry> kImgPixelBlitters = kConversions;
