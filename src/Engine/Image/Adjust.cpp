// Recolouring: affine changes of colours. They are composed as floats, and applied in 16.16 fixed point.

#include <algorithm>
#include <cmath>
#include <utility>

#include "Engine/Image/Dxt.h"

void ImgColorMatrixIdentity(ImgColorMatrix& matrix) { matrix = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}}; }

void ImgColorMatrixConcat(const ImgColorMatrix& change, ImgColorMatrix& matrix) {
    ImgColorMatrix result;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 4; ++j) {
            float sum = j == 3 ? change.rows[i][3] : 0;
            for (int k = 0; k < 3; ++k) sum += change.rows[i][k] * matrix.rows[k][j];
            result.rows[i][j] = sum;
        }
    matrix = result;
}

void ImgColorMatrixBrightnessContrast(ImgColorMatrix& matrix, float brightness, float contrast) {
    ImgColorMatrixBrightnessContrastRgb(matrix, brightness, brightness, brightness, contrast);
}

void ImgColorMatrixBrightnessContrastRgb(ImgColorMatrix& matrix, float blue, float green, float red, float contrast) {
    // At a brightness of 0, the contrast doesn't change a medium grey.
    auto offset = [contrast](float brightness) { return (2 * brightness + 1 - contrast) * 128; };
    ImgColorMatrixConcat(
        {{{contrast, 0, 0, offset(blue)}, {0, contrast, 0, offset(green)}, {0, 0, contrast, offset(red)}}}, matrix);
}

void ImgColorMatrixScale(ImgColorMatrix& matrix, float blue, float green, float red) {
    ImgColorMatrixConcat({{{blue, 0, 0, 0}, {0, green, 0, 0}, {0, 0, red, 0}}}, matrix);
}

void ImgColorMatrixHsv(ImgColorMatrix& matrix, float hue, float saturation, float value) {
    // kToHue rotates the axes so that greys are on the third one, and kFromHue rotates them back.
    static constexpr ImgColorMatrix kToHue = {
        {{0.707107f, 0, -0.707107f, 0}, {-0.408248f, 0.816497f, -0.408248f, 0}, {0.57735f, 0.57735f, 0.57735f, 0}}};
    static constexpr ImgColorMatrix kFromHue = {
        {{0.707107f, -0.408248f, 0.57735f, 0}, {0, 0.816497f, 0.57735f, 0}, {-0.707107f, -0.408248f, 0.57735f, 0}}};
    float cosine = std::cos(hue) * saturation;
    float sine = std::sin(hue) * saturation;
    ImgColorMatrixConcat(kToHue, matrix);
    ImgColorMatrixConcat({{{cosine, sine, 0, 0}, {-sine, cosine, 0, 0}, {0, 0, value, 0}}}, matrix);
    ImgColorMatrixConcat(kFromHue, matrix);
}

namespace {

struct FixedMatrix {
    int64_t rows[3][4];

    explicit FixedMatrix(const ImgColorMatrix& matrix) {
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 4; ++j)
                // The limits keep the sums in Apply from overflowing.
                rows[i][j] =
                    int64_t(std::clamp(double(matrix.rows[i][j]) * 65536, double(INT32_MIN), double(INT32_MAX)));
    }
    uint32_t Apply(uint32_t color) const {
        int64_t blue = ImgBlueOf(color);
        int64_t green = ImgGreenOf(color);
        int64_t red = ImgRedOf(color);
        uint32_t result = color & 0xFF000000;
        for (int i = 0; i < 3; ++i) {
            int64_t sum = rows[i][0] * blue + rows[i][1] * green + rows[i][2] * red + rows[i][3];
            result |= uint32_t(std::clamp<int64_t>(sum, 0, 0xFFFFFF) >> 16) << (8 * i);
        }
        return result;
    }
};

// Changes `size` bytes of packed pixels or blocks.
using Adjuster = void(uint8_t* pixels, size_t size, const FixedMatrix& matrix);

template <ImgFormat kFormat>
void AdjustPixels(uint8_t* pixels, size_t size, const FixedMatrix& matrix) {
    using Codec = ImgPixelCodec<kFormat>;
    using Word = typename Codec::Word;
    for (uint8_t* at = pixels; at < pixels + size; at += sizeof(Word))
        ImgStore<Word>(at, Codec::Store(matrix.Apply(Codec::Load(ImgLoad<Word>(at)))));
}

uint64_t AdjustEndpoint(uint64_t color, const FixedMatrix& matrix) {
    using Rgb565 = ImgPixelCodec<kImgRgb565>;
    return Rgb565::Store(matrix.Apply(Rgb565::Load(uint16_t(color))));
}

// Changes only the two colours of each block. Their order determines how the indices are read, so it has to stay. If
// the colours have to be swapped for this, the indices are changed, too.
template <size_t kBlockBytes>
void AdjustEndpoints(uint8_t* pixels, size_t size, const FixedMatrix& matrix) {
    constexpr bool kIsDxt1 = kBlockBytes == 8;
    constexpr size_t kColorOffset = kBlockBytes - 8;  // the colour half is last
    for (uint8_t* at = pixels + kColorOffset; at < pixels + size; at += kBlockBytes) {
        auto half = ImgLoad<uint64_t>(at);
        bool isFourColor = !kIsDxt1 || ImgDxtIsFourColor(half);
        uint64_t first = AdjustEndpoint(half, matrix);
        uint64_t second = AdjustEndpoint(half >> 16, matrix);
        uint64_t indices = half >> 32;

        // With three colours, equal ones are swapped, too, which changes nothing in the picture.
        bool isSwapped = isFourColor ? first < second : first >= second;
        if (isSwapped) std::swap(first, second);
        if (isFourColor && first == second)
            indices = 0;  // DXT1 now has three colours, and index 3 would be transparent
        else if (isSwapped && isFourColor)
            indices ^= kDxtColorOnes;  // exchanges 0 and 1, and also 2 and 3
        else if (isSwapped)
            indices ^= ~(indices >> 1) & kDxtColorOnes;  // exchanges only 0 and 1
        ImgStore(at, first | second << 16 | indices << 32);
    }
}

void AdjustDxtL(uint8_t* pixels, size_t size, const FixedMatrix& matrix) {
    constexpr DxtLayout kLayout = ImgDxtLayout(kImgDxtL);
    for (uint8_t* at = pixels; at < pixels + size; at += 16) {
        DxtPixels block;
        ImgDxtDecodeBlock(block, at, kLayout);
        for (uint32_t& pixel : block) pixel = matrix.Apply(pixel);
        ImgDxtEncodeBlock(at, block, kLayout);
    }
}

Adjuster* AdjusterOf(ImgFormat format) {
    switch (format) {
        case kImgArgb8888:
        case kImgXrgb8888: return AdjustPixels<kImgArgb8888>;
        case kImgArgb4444: return AdjustPixels<kImgArgb4444>;
        case kImgArgb1555: return AdjustPixels<kImgArgb1555>;
        case kImgRgb888: return AdjustPixels<kImgRgb888>;
        case kImgRgb565: return AdjustPixels<kImgRgb565>;
        case kImgRgb555: return AdjustPixels<kImgRgb555>;
        case kImgAl88: return AdjustPixels<kImgAl88>;
        case kImgAl44: return AdjustPixels<kImgAl44>;
        case kImgAl8:
        case kImgL8: return AdjustPixels<kImgL8>;
        case kImgDxt1: return AdjustEndpoints<8>;
        case kImgDxt2:
        case kImgDxt3:
        case kImgDxt4:
        case kImgDxt5: return AdjustEndpoints<16>;
        case kImgDxtL: return AdjustDxtL;
        default: return nullptr;
    }
}

}  // namespace

bool ImgAdjustIsPossible(ImgFormat format) { return AdjusterOf(format); }

void ImgAdjustColor(const ImgView& image, const ImgColorMatrix& matrix) {
    Adjuster* adjust = AdjusterOf(image.format);
    EdCheck(adjust && image.levelCount);
    FixedMatrix fixed(matrix);
    for (uint32_t level = 0; level < image.levelCount; ++level)
        adjust(image.levels[level], ImgCalcLevelBytes(image.format, image.size, level), fixed);
}
