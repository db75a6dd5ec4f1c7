// Converts the colours of items and dyes between RGB and HSL. All components are from 0 to 1.
#pragma once

#include <span>

#include "Base/rtl/RtlMath.h"

Vec3 ColorHslToRgb(const Vec3& hsl);
Vec3 ColorRgbToHsl(const Vec3& rgb);

struct ColorBytes {
    uint8_t channels[3];
    bool operator==(const ColorBytes&) const = default;
};
ColorBytes ColorAverageRgb(std::span<const ColorBytes> colors);  // rounds up; needs at least one colour
