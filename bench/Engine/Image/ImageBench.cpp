// Compares our work on pictures with that of well-known libraries, in turns. "speed" says how many times as fast our
// code is, and "error" how many times as large the error in our result is. With OMP_NUM_THREADS=1, their block encoder
// uses only one processor, as ours does.

#include <benchmark/benchmark.h>
#include <libyuv.h>
#include <squish.h>

#include <vector>

#include "Engine/Image/Color.h"
#include "bench/Compare.h"
#include "test/Engine/Image/TestImage.h"

#define STB_IMAGE_RESIZE_IMPLEMENTATION
#define STB_IMAGE_RESIZE_STATIC
#pragma GCC diagnostic ignored "-Wunused-function"
#include <stb/stb_image_resize.h>

namespace {

constexpr int kSide = 512;
constexpr ImgSize kSize = {kSide, kSide};
constexpr int kHalf = kSide / 2;

const TestImage& Picture(bool hasAlpha) {
    static const TestImage s_pictures[] = {{kImgArgb8888, kSize}, {kImgArgb8888, kSize}};
    [[maybe_unused]] static const bool s_isDrawn = [] {
        for (bool alpha : {false, true}) DrawPicture(s_pictures[alpha], alpha);
        return true;
    }();
    return s_pictures[hasAlpha];
}

ImgView Largest(const TestImage& image) {
    ImgView view = image;
    view.levelCount = 1;
    return view;
}

// What each channel adds to the brightness. Both encoders use these weights.
constexpr float kWeights[] = {0.2126f, 0.7152f, 0.0722f};

double SeenError(const TestImage& a, const TestImage& b) {
    double sum = 0;
    for (uint32_t i = 0; i < a.Bytes(0) / 4; ++i)
        for (int c = 0; c < 3; ++c) {
            int shift = 16 - 8 * c;
            double difference = double((&a.At(0, 0))[i] >> shift & 0xFF) - double((&b.At(0, 0))[i] >> shift & 0xFF);
            sum += kWeights[c] * difference * difference;
        }
    return sum;
}

void EncodeBlocks(benchmark::State& state, ImgFormat format) {
    const TestImage& picture = Picture(false);
    TestImage blocks(format, kSize), back(kImgArgb8888, kSize);
    std::vector<uint8_t> pixels(kSide * kSide * 4), theirs(blocks.Bytes(0));
    libyuv::ARGBToABGR(picture.levels[0], kSide * 4, pixels.data(), kSide * 4, kSide, kSide);
    int flags = (format == kImgDxt1 ? squish::kDxt1 : squish::kDxt5) | squish::kColourRangeFit;
    float weights[] = {kWeights[0], kWeights[1], kWeights[2]};
    Compare(
        state, [&] { ImgBltConvert(Largest(blocks), Largest(picture)); },
        [&] { squish::CompressImage(pixels.data(), kSide, kSide, theirs.data(), flags, weights); });

    ImgBltConvert(Largest(back), Largest(blocks));
    double ourError = SeenError(back, picture);
    uint8_t* level = theirs.data();
    ImgBltConvert(Largest(back), {format, kSize, 1, &level});
    state.counters["error"] = ourError / SeenError(back, picture);
}

void DecodeBlocks(benchmark::State& state, ImgFormat format) {
    TestImage blocks(format, kSize), back(kImgArgb8888, kSize);
    ImgBltConvert(Largest(blocks), Largest(Picture(true)));
    std::vector<uint8_t> theirs(kSide * kSide * 4);
    int flags = format == kImgDxt1 ? squish::kDxt1 : squish::kDxt5;
    Compare(
        state, [&] { ImgBltConvert(Largest(back), Largest(blocks)); },
        [&] { squish::DecompressImage(theirs.data(), kSide, kSide, blocks.levels[0], flags); });
}

using YuvConvert = int (*)(const uint8_t*, int, uint8_t*, int, int, int);

void ConvertPixels(benchmark::State& state, ImgFormat to, ImgFormat from, YuvConvert convert) {
    TestImage source(from, kSize), target(to, kSize), theirs(to, kSize);
    ImgBltConvert(Largest(source), Largest(Picture(true)));
    int toPitch = int(target.Bytes(0) / kSide), fromPitch = int(source.Bytes(0) / kSide);
    Compare(
        state, [&] { ImgBltConvert(Largest(target), Largest(source)); },
        [&] { convert(source.levels[0], fromPitch, theirs.levels[0], toPitch, kSide, kSide); });
}

// Transparent pixels mustn't tint visible ones, so the other library gets premultiplied alpha.
void MipLevel(benchmark::State& state, bool hasAlpha) {
    const TestImage& picture = Picture(hasAlpha);
    TestImage multiplied(kImgArgb8888, kSize), theirs(kImgArgb8888, kSize);
    auto halve = [&](const TestImage& from) {
        libyuv::ARGBScale(from.levels[0], kSide * 4, kSide, kSide, theirs.levels[1], kHalf * 4, kHalf, kHalf,
                          libyuv::kFilterBox);
    };
    Compare(
        state, [&] { ImgMipGenerate(picture, 1, 2); },
        [&] {
            if (!hasAlpha) return halve(picture);
            libyuv::ARGBAttenuate(picture.levels[0], kSide * 4, multiplied.levels[0], kSide * 4, kSide, kSide);
            halve(multiplied);
            libyuv::ARGBUnattenuate(theirs.levels[1], kHalf * 4, theirs.levels[1], kHalf * 4, kHalf, kHalf);
        });
}

void Scale(benchmark::State& state, bool hasAlpha) {
    const TestImage& picture = Picture(hasAlpha);
    std::vector<uint8_t> theirs(picture.Bytes(1));
    Compare(
        state,
        [&] {
            ImgScaleResample(picture.levels[1], {kHalf, kHalf}, picture.levels[0], kSize);
        },
        [&] {
            stbir_resize_uint8_generic(picture.levels[0], kSide, kSide, 0, theirs.data(), kHalf, kHalf, 0, 4, 3, 0,
                                       STBIR_EDGE_WRAP, STBIR_FILTER_CATMULLROM, STBIR_COLORSPACE_LINEAR, nullptr);
        });
}

// Expands a compact texture, which has only its largest mip level. This is compared with encoding the blocks of all
// levels.
void Expand(benchmark::State& state, ImgFormat format) {
    const TestImage& picture = Picture(true);
    TestImage blocks(format, kSize);
    ImgBltConvert(Largest(blocks), Largest(picture));
    Array<uint8_t> compact, expanded;
    ImgVtexWrite(Largest(blocks), compact);
    ImgMipGenerate(picture, 1, picture.levelCount);
    Compare(
        state,
        [&] {
            ImgVtexBloat({compact.Data(), compact.Count()}, expanded);
        },
        [&] { ImgBltConvert(blocks, picture); });
}

#define COMPARE(...) BENCHMARK_CAPTURE(__VA_ARGS__)->Unit(benchmark::kMicrosecond)
COMPARE(EncodeBlocks, Dxt1, kImgDxt1);
COMPARE(EncodeBlocks, Dxt5, kImgDxt5);
COMPARE(DecodeBlocks, Dxt1, kImgDxt1);
COMPARE(DecodeBlocks, Dxt5, kImgDxt5);
COMPARE(ConvertPixels, ToRgb565, kImgRgb565, kImgArgb8888, libyuv::ARGBToRGB565);
COMPARE(ConvertPixels, ToArgb1555, kImgArgb1555, kImgArgb8888, libyuv::ARGBToARGB1555);
COMPARE(ConvertPixels, ToArgb4444, kImgArgb4444, kImgArgb8888, libyuv::ARGBToARGB4444);
COMPARE(ConvertPixels, ToRgb888, kImgRgb888, kImgArgb8888, libyuv::ARGBToRGB24);
COMPARE(ConvertPixels, ToL8, kImgL8, kImgArgb8888, libyuv::ARGBToJ400);
COMPARE(ConvertPixels, FromRgb565, kImgArgb8888, kImgRgb565, libyuv::RGB565ToARGB);
COMPARE(ConvertPixels, FromArgb1555, kImgArgb8888, kImgArgb1555, libyuv::ARGB1555ToARGB);
COMPARE(ConvertPixels, FromArgb4444, kImgArgb8888, kImgArgb4444, libyuv::ARGB4444ToARGB);
COMPARE(ConvertPixels, FromRgb888, kImgArgb8888, kImgRgb888, libyuv::RGB24ToARGB);
COMPARE(MipLevel, Opaque, false);
COMPARE(MipLevel, Transparent, true);
COMPARE(Scale, Opaque, false);
COMPARE(Scale, Transparent, true);
COMPARE(Expand, Dxt1, kImgDxt1);
COMPARE(Expand, Dxt5, kImgDxt5);

}  // namespace
