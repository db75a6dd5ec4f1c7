// How fast the picture work is beside the libraries that others use for it. Each benchmark runs both in turn; "faster"
// says how many times faster ours is than the fastest of them.

#include <benchmark/benchmark.h>

#include <chrono>
#include <functional>

#include "test/Engine/Image/TestImage.h"

#ifdef HAS_squish
#include <squish.h>
#endif
#ifdef HAS_yuv
#include <libyuv.h>
#endif
#ifdef HAS_pixman_1
#include <pixman.h>
#endif
#ifdef HAS_swscale
extern "C" {
#include <libswscale/swscale.h>
}
#endif
#define STB_IMAGE_RESIZE_IMPLEMENTATION
#define STB_IMAGE_RESIZE_STATIC
#if __has_include(<stb/stb_image_resize.h>)
#pragma GCC diagnostic ignored "-Wunused-function"
#include <stb/stb_image_resize.h>
#define HAS_stb
#endif

namespace {

constexpr ImgSize kSize = {512, 512};
constexpr int kSide = 512;

using Work = std::function<void()>;

void Compare(benchmark::State& state, const Work& ours, const std::vector<Work>& others) {
    using Clock = std::chrono::steady_clock;
    auto time = [](const Work& work) {
        auto start = Clock::now();
        work();
        return std::chrono::duration<double>(Clock::now() - start).count();
    };
    double ourTime = 0;
    std::vector<double> otherTimes(others.size());
    for (auto _ : state) {
        double once = time(ours);
        state.SetIterationTime(once);
        ourTime += once;
        for (size_t i = 0; i < others.size(); ++i) otherTimes[i] += time(others[i]);
    }
    if (!others.empty()) state.counters["faster"] = *std::min_element(otherTimes.begin(), otherTimes.end()) / ourTime;
    state.SetItemsProcessed(state.iterations() * kSide * kSide);
}

const TestImage& Picture(bool hasAlpha) {
    static const TestImage s_opaque(kImgArgb8888, kSize), s_clear(kImgArgb8888, kSize);
    static const bool s_isDrawn = [] {
        DrawPicture(s_opaque, false);
        DrawPicture(s_clear, true);
        return true;
    }();
    benchmark::DoNotOptimize(s_isDrawn);
    return hasAlpha ? s_clear : s_opaque;
}

ImgView Largest(const TestImage& image) {
    ImgView view = image;
    view.levelCount = 1;
    return view;
}

double SquaredError(const TestImage& a, const TestImage& b) {
    double sum = 0;
    for (size_t i = 0; i < a.Bytes(0); ++i) {
        double difference = double(a.levels[0][i]) - b.levels[0][i];
        sum += difference * difference;
    }
    return sum;
}

void EncodeBlocks(benchmark::State& state, ImgFormat format) {
    const TestImage& picture = Picture(false);
    TestImage blocks(format, kSize), back(kImgArgb8888, kSize);
    std::vector<Work> others;
#ifdef HAS_squish
    // Its pixels begin with red.
    int flags = (format == kImgDxt1 ? squish::kDxt1 : squish::kDxt5) | squish::kColourRangeFit;
    std::vector<uint8_t> pixels(kSide * kSide * 4), theirs(blocks.Bytes(0));
    for (size_t i = 0; i < pixels.size(); i += 4)
        for (int c = 0; c < 4; ++c) pixels[i + c] = picture.levels[0][i + (c < 3 ? 2 - c : 3)];
    others.push_back([&] { squish::CompressImage(pixels.data(), kSide, kSide, theirs.data(), flags); });
#endif
    Compare(
        state, [&] { ImgBltConvert(Largest(blocks), Largest(picture)); }, others);
#ifdef HAS_squish
    ImgBltConvert(Largest(back), Largest(blocks));
    double ourError = SquaredError(back, picture);
    uint8_t* level = theirs.data();
    ImgBltConvert(Largest(back), {format, kSize, 1, &level});
    state.counters["error"] = ourError / SquaredError(back, picture);
#endif
}

void DecodeBlocks(benchmark::State& state, ImgFormat format) {
    TestImage blocks(format, kSize), back(kImgArgb8888, kSize);
    ImgBltConvert(Largest(blocks), Largest(Picture(true)));
    std::vector<Work> others;
#ifdef HAS_squish
    std::vector<uint8_t> pixels(kSide * kSide * 4);
    int flags = format == kImgDxt1 ? squish::kDxt1 : squish::kDxt5;
    others.push_back([&] { squish::DecompressImage(pixels.data(), kSide, kSide, blocks.levels[0], flags); });
#endif
    Compare(
        state, [&] { ImgBltConvert(Largest(back), Largest(blocks)); }, others);
}

void ConvertPixels(benchmark::State& state, ImgFormat to, ImgFormat from) {
    TestImage source(from, kSize), target(to, kSize);
    ImgBltConvert(Largest(source), Largest(Picture(true)));
    std::vector<Work> others;
    int toPitch = int(target.Bytes(0) / kSide), fromPitch = int(source.Bytes(0) / kSide);
    std::vector<uint8_t> theirs(target.Bytes(0));
    uint8_t* out = theirs.data();
    const uint8_t* in = source.levels[0];
#ifdef HAS_yuv
    using Convert = int (*)(const uint8_t*, int, uint8_t*, int, int, int);
    struct {
        ImgFormat to, from;
        Convert convert;
    } const kConverters[] = {
        {kImgRgb565, kImgArgb8888, libyuv::ARGBToRGB565},     {kImgArgb1555, kImgArgb8888, libyuv::ARGBToARGB1555},
        {kImgArgb4444, kImgArgb8888, libyuv::ARGBToARGB4444}, {kImgRgb888, kImgArgb8888, libyuv::ARGBToRGB24},
        {kImgArgb8888, kImgRgb565, libyuv::RGB565ToARGB},     {kImgArgb8888, kImgArgb1555, libyuv::ARGB1555ToARGB},
        {kImgArgb8888, kImgArgb4444, libyuv::ARGB4444ToARGB}, {kImgArgb8888, kImgRgb888, libyuv::RGB24ToARGB},
        {kImgL8, kImgArgb8888, libyuv::ARGBToJ400},
    };
    for (const auto& row : kConverters)
        if (row.to == to && row.from == from)
            others.push_back([=] { row.convert(in, fromPitch, out, toPitch, kSide, kSide); });
#endif
#ifdef HAS_pixman_1
    auto pixmanName = [](ImgFormat format) {
        switch (format) {
            case kImgArgb8888: return PIXMAN_a8r8g8b8;
            case kImgRgb565: return PIXMAN_r5g6b5;
            case kImgArgb1555: return PIXMAN_a1r5g5b5;
            case kImgArgb4444: return PIXMAN_a4r4g4b4;
            case kImgRgb888: return PIXMAN_r8g8b8;
            default: return PIXMAN_a8;
        }
    };
    auto bits = [](const uint8_t* data) { return reinterpret_cast<uint32_t*>(const_cast<uint8_t*>(data)); };
    pixman_image_t* toImage = pixman_image_create_bits(pixmanName(to), kSide, kSide, bits(out), toPitch);
    pixman_image_t* fromImage = pixman_image_create_bits(pixmanName(from), kSide, kSide, bits(in), fromPitch);
    if (to != kImgL8)
        others.push_back([=] {
            pixman_image_composite32(PIXMAN_OP_SRC, fromImage, nullptr, toImage, 0, 0, 0, 0, 0, 0, kSide, kSide);
        });
#endif
    Compare(
        state, [&] { ImgBltConvert(Largest(target), Largest(source)); }, others);
#ifdef HAS_pixman_1
    pixman_image_unref(toImage);
    pixman_image_unref(fromImage);
#endif
}

void Blend(benchmark::State& state) {
    const TestImage& picture = Picture(true);
    TestImage target(kImgArgb8888, kSize);
    std::vector<Work> others;
    std::vector<uint8_t> theirs(target.Bytes(0));
#ifdef HAS_yuv
    others.push_back([&] {
        libyuv::ARGBBlend(picture.levels[0], kSide * 4, theirs.data(), kSide * 4, theirs.data(), kSide * 4, kSide,
                          kSide);
    });
#endif
    Compare(
        state, [&] { ImgBltConvert(Largest(target), Largest(picture), kImgBltBlend); }, others);
}

// One level, half as large.
void HalvePixels(benchmark::State& state, bool hasAlpha) {
    const TestImage& picture = Picture(hasAlpha);
    std::vector<Work> others;
    std::vector<uint8_t> theirs(picture.Bytes(1));
    constexpr int kHalf = kSide / 2;
#ifdef HAS_yuv
    others.push_back([&] {
        libyuv::ARGBScale(picture.levels[0], kSide * 4, kSide, kSide, theirs.data(), kHalf * 4, kHalf, kHalf,
                          libyuv::kFilterBox);
    });
#endif
#ifdef HAS_stb
    others.push_back([&] {
        stbir_resize_uint8_generic(picture.levels[0], kSide, kSide, 0, theirs.data(), kHalf, kHalf, 0, 4, 3, 0,
                                   STBIR_EDGE_WRAP, STBIR_FILTER_BOX, STBIR_COLORSPACE_LINEAR, nullptr);
    });
#endif
    Compare(
        state, [&] { ImgMipGenerate(picture, 1, 2); }, others);
}

void ScaleHalf(benchmark::State& state, bool hasAlpha) {
    const TestImage& picture = Picture(hasAlpha);
    std::vector<Work> others;
    std::vector<uint8_t> theirs(picture.Bytes(1));
    constexpr int kHalf = kSide / 2;
#ifdef HAS_stb
    others.push_back([&] {
        stbir_resize_uint8_generic(picture.levels[0], kSide, kSide, 0, theirs.data(), kHalf, kHalf, 0, 4, 3, 0,
                                   STBIR_EDGE_WRAP, STBIR_FILTER_CATMULLROM, STBIR_COLORSPACE_LINEAR, nullptr);
    });
#endif
#ifdef HAS_swscale
    SwsContext* context = sws_getContext(kSide, kSide, AV_PIX_FMT_BGRA, kHalf, kHalf, AV_PIX_FMT_BGRA, SWS_BICUBIC,
                                         nullptr, nullptr, nullptr);
    others.push_back([&] {
        const uint8_t* from[] = {picture.levels[0]};
        uint8_t* to[] = {theirs.data()};
        int fromPitch = kSide * 4, toPitch = kHalf * 4;
        sws_scale(context, from, &fromPitch, 0, kSide, to, &toPitch);
    });
#endif
    Compare(
        state,
        [&] {
            ImgScaleResample(picture.levels[1], {kHalf, kHalf}, picture.levels[0], kSize);
        },
        others);
#ifdef HAS_swscale
    sws_freeContext(context);
#endif
}

// A compact texture against encoding all blocks of its chain.
void Expand(benchmark::State& state, ImgFormat format) {
    const TestImage& picture = Picture(true);
    TestImage blocks(format, kSize);
    ImgBltConvert(Largest(blocks), Largest(picture));
    Array<uint8_t> compact, expanded;
    ImgVtexWrite(Largest(blocks), compact);
    ImgMipGenerate(picture, 1, picture.levelCount);
    Compare(state,
            [&] {
                ImgVtexBloat({compact.Data(), compact.Count()}, expanded);
            },
            {[&] { ImgBltConvert(blocks, picture); }});
}

#define COMPARE(...) BENCHMARK_CAPTURE(__VA_ARGS__)->UseManualTime()->Unit(benchmark::kMicrosecond)
COMPARE(EncodeBlocks, Dxt1, kImgDxt1);
COMPARE(EncodeBlocks, Dxt5, kImgDxt5);
COMPARE(DecodeBlocks, Dxt1, kImgDxt1);
COMPARE(DecodeBlocks, Dxt5, kImgDxt5);
COMPARE(ConvertPixels, ToRgb565, kImgRgb565, kImgArgb8888);
COMPARE(ConvertPixels, ToArgb1555, kImgArgb1555, kImgArgb8888);
COMPARE(ConvertPixels, ToArgb4444, kImgArgb4444, kImgArgb8888);
COMPARE(ConvertPixels, ToRgb888, kImgRgb888, kImgArgb8888);
COMPARE(ConvertPixels, ToL8, kImgL8, kImgArgb8888);
COMPARE(ConvertPixels, FromRgb565, kImgArgb8888, kImgRgb565);
COMPARE(ConvertPixels, FromArgb1555, kImgArgb8888, kImgArgb1555);
COMPARE(ConvertPixels, FromArgb4444, kImgArgb8888, kImgArgb4444);
COMPARE(ConvertPixels, FromRgb888, kImgArgb8888, kImgRgb888);
COMPARE(HalvePixels, Opaque, false);
COMPARE(HalvePixels, Clear, true);
COMPARE(ScaleHalf, Opaque, false);
COMPARE(ScaleHalf, Clear, true);
COMPARE(Expand, Dxt1, kImgDxt1);
COMPARE(Expand, Dxt5, kImgDxt5);
BENCHMARK(Blend)->UseManualTime()->Unit(benchmark::kMicrosecond);

}  // namespace
