// A terrain layer in the compact form: one chunk of level ground at z = -100.
#pragma once

#include <vector>

#include "Engine/Services/MapParams.h"

constexpr MapParams kSmallestMap = {{0, 0, 3072, 3072}};

inline std::vector<uint8_t> SmallestLayer() {
    std::vector<uint8_t> layer;
    auto add = [&](std::initializer_list<uint8_t> bytes, size_t zeros = 0) {
        layer.insert(layer.end(), bytes);
        layer.resize(layer.size() + zeros);
    };
    add({0x34, 0x11, 0x82, 0x87, 17, 0, 0, 0});
    add({0, 0x88, 0x60, 0, 0, 0x7F, 0, 0, 0x46, 0x59});
    add({1, 0xFF, 0x9C, 0, 0, 0, 0, 0x80, 0, 0x20}, 129);
    add({2}, 1024);
    add({4, 1, 0x20, 5, 1, 0x20, 3}, 256);
    add({7, 0x20, 2, 0, 0});
    for (int row = 0; row < 272; ++row) add({0xFF, 0x12});
    add({}, 128);
    add({0xFF});
    return layer;
}
