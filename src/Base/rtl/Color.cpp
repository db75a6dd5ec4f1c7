#include "Base/rtl/Color.h"

#include <algorithm>

namespace {

// Not exact thirds: the results are compared with stored colours, which were made with these numbers.
constexpr float kThird = 0.333333f;
constexpr float kTwoThirds = 0.666666f;

// Returns the green part of a colour with this hue, whose channels reach from `lowest` to `highest`. For red and blue,
// the caller turns the hue by a third.
float Channel(float lowest, float highest, float hue) {
    if (hue < 0)
        hue += 1;
    else if (hue > 1)
        hue -= 1;
    float value = lowest;
    if (6 * hue < 1)
        value = lowest + (highest - lowest) * 6 * hue;
    else if (2 * hue < 1)
        value = highest;
    else if (3 * hue < 2)
        value = lowest + (highest - lowest) * (kTwoThirds - hue) * 6;
    return std::clamp(value, 0.0f, 1.0f);
}

}  // namespace

Vec3 ColorHslToRgb(const Vec3& hsl) {
    auto [hue, saturation, lightness] = hsl;
    if (saturation == 0) return Vec3Splat(lightness);
    float highest = lightness >= 0.5f ? lightness + saturation - lightness * saturation : lightness * (1 + saturation);
    float lowest = 2 * lightness - highest;
    return {Channel(lowest, highest, hue + kThird), Channel(lowest, highest, hue),
            Channel(lowest, highest, hue - kThird)};
}

Vec3 ColorRgbToHsl(const Vec3& rgb) {
    auto [red, green, blue] = rgb;
    float max = std::max({red, green, blue});
    float min = std::min({red, green, blue});
    float lightness = (max + min) / 2;
    float range = max - min;
    if (range == 0) return {0, 0, lightness};

    float saturation = range / (lightness >= 0.5f ? 2 - max - min : max + min);
    // The halves of the range cancel out below. They only affect the rounding, which has to stay the same.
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
        size_t missing = 0;  // how far all colours together are below 255
        for (const ColorBytes& color : colors) missing += 255 - color.channels[i];
        average.channels[i] = uint8_t(255 - missing / colors.size());
    }
    return average;
}
