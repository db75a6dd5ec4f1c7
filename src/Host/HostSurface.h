// Pixels in memory, as windows show them.
#pragma once

#include <algorithm>
#include <cstdint>

struct HostRect {
    int32_t x, y, width, height;

    bool operator==(const HostRect&) const = default;
};

struct HostSurface {
    uint32_t* Row(int32_t y) const { return pixels + size_t(y) * stride; }

    uint32_t* pixels;  // 0xAARRGGBB, rows from top to bottom
    int32_t width, height;
    int32_t stride;  // from one row to the next, in pixels
};

// Draws `color` over `pixel`, with an opacity of 0 to 255. The alpha of `color` doesn't count.
constexpr uint32_t HostBlend(uint32_t pixel, uint32_t color, uint32_t opacity) {
    uint32_t blended = 0;
    for (int shift = 0; shift < 24; shift += 8) {
        uint32_t below = pixel >> shift & 0xFF, above = color >> shift & 0xFF;
        const uint32_t mixed = (below * (255 - opacity) + above * opacity + 128) / 255;  // 128: to round
        blended |= mixed << shift;
    }
    return blended | (pixel & 0xFF000000);
}

// Draws a rectangle over the surface. The alpha of `color` is its opacity.
inline void HostBlendRect(const HostSurface& surface, const HostRect& place, uint32_t color) {
    for (int32_t y = std::max(place.y, 0); y < std::min(place.y + place.height, surface.height); ++y)
        for (int32_t x = std::max(place.x, 0); x < std::min(place.x + place.width, surface.width); ++x)
            surface.Row(y)[x] = HostBlend(surface.Row(y)[x], color, color >> 24);
}
