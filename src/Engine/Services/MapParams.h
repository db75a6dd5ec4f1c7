// The parameters of every layer of a map: where the map lies, how old its format is, and which files the layer needs.
#pragma once

#include <array>
#include <span>
#include <string>

#include "Base/rtl/RtlMath.h"

// Terrain.h and PathSources.h define more of these flags.
enum MapParamsFlags : uint32_t {
    kMapBrightMaterials = 0x20,  // set from format version 3 on
};
constexpr uint32_t kMapVersionShift = 24;
constexpr uint32_t kMapVersionNewest = 3;

constexpr float kTrnCellSize = 96;              // the width of a terrain cell, which comments call a world unit
constexpr float kMapChunkSize = 3072;           // a map's corners are at multiples of this
constexpr float kMapMaxCoordinate = 1'000'000;  // nothing in a map lies farther out

// Whether a map can reach that far from the origin. False for a NaN.
constexpr bool MapIsInRange(float x) { return x >= -kMapMaxCoordinate && x <= kMapMaxCoordinate; }
constexpr bool MapIsInRange(Vec2 place) { return MapIsInRange(place.x) && MapIsInRange(place.y); }
constexpr bool MapIsInRange(const Vec3& place) { return MapIsInRange(Vec2{place.x, place.y}) && MapIsInRange(place.z); }

using MapId = std::array<uint32_t, 4>;

struct MapParams {
    Vec4 rect{};  // x0, y0, x1, y1
    uint32_t flags = 0;
    MapId mapId{};

    uint32_t FormatVersion() const { return flags >> kMapVersionShift; }
};

// The names of files. A layer's records refer to them by their index in the list.
using MapFileList = std::span<const std::u16string>;
