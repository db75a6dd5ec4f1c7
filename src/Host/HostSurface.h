// Pixels in memory, as windows show them.
#pragma once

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
