#include "Base/rtl/Color.h"

#include <algorithm>

namespace {

// Not exact thirds: the results are compared with stored colours, which were made with these numbers.
constexpr float kThird = 0.333333f;
constexpr float kTwoThirds = 0.666666f;

float Channel(float p, float q, float t) {
    if (t < 0)
        t += 1;
    else if (t > 1)
        t -= 1;
    float value = 6 * t < 1 ? p + (q - p) * 6 * t : 2 * t < 1 ? q : 3 * t < 2 ? p + (q - p) * (kTwoThirds - t) * 6 : p;
    return std::clamp(value, 0.0f, 1.0f);
}

}  // namespace

Vec3 ColorHslToRgb(const Vec3& hsl) {
    auto [hue, saturation, lightness] = hsl;
    if (saturation == 0) return Vec3Splat(lightness);
    float q = lightness >= 0.5f ? lightness + saturation - lightness * saturation : lightness * (1 + saturation);
    float p = 2 * lightness - q;
    return {Channel(p, q, hue + kThird), Channel(p, q, hue), Channel(p, q, hue - kThird)};
}

Vec3 ColorRgbToHsl(const Vec3& rgb) {
    auto [red, green, blue] = rgb;
    float max = std::max({red, green, blue});
    float min = std::min({red, green, blue});
    float lightness = (max + min) / 2;
    float range = max - min;
    if (range == 0) return {0, 0, lightness};

    float saturation = range / (lightness >= 0.5f ? 2 - max - min : max + min);
    auto delta = [&](float channel) { return (range / 2 + (max - channel) * (1.0f / 6)) / range; };
    float hue = red == max     ? delta(blue) - delta(green)
                : green == max ? kThird + delta(red) - delta(blue)
                               : kTwoThirds + delta(green) - delta(red);
    if (hue < 0)
        hue += 1;
    else if (hue > 1)
        hue -= 1;
    return {hue, saturation, lightness};
}

ColorBytes ColorAverageRgb(std::span<const ColorBytes> colors) {
    EdCheck(!colors.empty());
    ColorBytes average;
    for (int i = 0; i < 3; ++i) {
        size_t missing = 0;
        for (const ColorBytes& color : colors) missing += 255 - color.channels[i];
        average.channels[i] = uint8_t(255 - missing / colors.size());
    }
    return average;
}
