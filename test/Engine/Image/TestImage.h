// Images for tests, and a picture that has what photographs have: soft shades, sharp edges, fine detail and
// transparency.
#pragma once

#include <cmath>
#include <cstring>

#include "Engine/Image/Image.h"

// An image with memory for its pixels, which are 0 at first.
class TestImage : public ImgPicture {
public:
    TestImage(ImgFormat imageFormat, ImgSize imageSize, uint32_t levelLimit = 0)
        : ImgPicture(imageFormat, imageSize, levelLimit) {
        ZeroPixels();
    }

    size_t Bytes(uint32_t level) const { return ImgCalcLevelBytes(format, size, level); }
    uint32_t& At(uint32_t x, uint32_t y, uint32_t level = 0) const {  // for kImgArgb8888 only
        return reinterpret_cast<uint32_t*>(levels[level])[y * ImgCalcLevelSize(size, level).width + x];
    }
    bool HasSameBytes(const TestImage& other) const {
        for (uint32_t level = 0; level < levelCount; ++level)
            if (std::memcmp(levels[level], other.levels[level], Bytes(level))) return false;
        return true;
    }
};

// Draws a sunset over water, with a tower and a window of clear glass, into level 0.
inline void DrawPicture(const TestImage& image, bool hasAlpha) {
    auto [width, height] = image.size;
    auto pack = [](float red, float green, float blue, float alpha) {
        auto channel = [](float value) { return uint32_t(std::fmin(std::fmax(value, 0.f), 1.f) * 255 + 0.5f); };
        return channel(alpha) << 24 | channel(red) << 16 | channel(green) << 8 | channel(blue);
    };
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x) {
            float u = (float(x) + 0.5f) / float(width);
            float v = (float(y) + 0.5f) / float(height);
            float red = 0.95f - 0.5f * v, green = 0.35f + 0.5f * v, blue = 0.3f + 0.25f * (1 - v), alpha = 1;
            float sun = std::hypot(u - 0.3f, v - 0.42f);
            float glow = std::exp(-sun * 7);
            red += glow * 0.5f;
            green += glow * 0.45f;
            if (sun < 0.09f) {
                red = 1;
                green = 0.93f;
                blue = 0.6f;
            }
            if (v > 0.6f) {  // water, with the light on its waves
                float wave = std::sin(u * 90 + std::sin(v * 140) * 3) * std::sin(v * 210);
                float light = std::exp(-std::fabs(u - 0.3f) * 9) * (0.4f + 0.6f * wave);
                red = 0.10f + light * 0.8f;
                green = 0.22f + 0.1f * wave + light * 0.6f;
                blue = 0.38f + 0.12f * wave;
            }
            if (u > 0.62f && u < 0.84f && v > 0.2f && v < 0.75f) {  // the tower's bricks
                bool isJoint =
                    std::fmod(v * 40, 1.f) < 0.18f || std::fmod(u * 28 + std::floor(v * 40) * 0.5f, 1.f) < 0.12f;
                float shade = 0.55f + 0.45f * (u - 0.62f) / 0.22f;
                red = (isJoint ? 0.35f : 0.62f) * shade;
                green = (isJoint ? 0.33f : 0.28f) * shade;
                blue = (isJoint ? 0.32f : 0.2f) * shade;
                float window = std::hypot((u - 0.73f) * 2.2f, v - 0.42f);
                if (window < 0.11f) alpha = window < 0.09f ? 0 : (window - 0.09f) / 0.02f;
            }
            image.At(x, y) = pack(red, green, blue, hasAlpha ? alpha : 1);
        }
}
