// Decals on the ground or on a walkable prop, such as the ring under a selected figure. MapDraw draws them.
//
//     const MapOverlayLayer ring = {texture, kMapOverlayRotates};
//     HMapOverlay overlay = MapOverlayCreate({&ring, 1}, radius);
//     MapOverlayUpdate(overlay, feet, facing);   // whenever the figure moves
//
// Overlays belong to the current map, and must be closed before it is unloaded.
#pragma once

#include <span>

#include "Engine/Graphics/GrTypes.h"
#include "Engine/Services/MapPoint.h"

struct HMapOverlayRec : HandleRec {};
using HMapOverlay = HMapOverlayRec*;

enum MapOverlayLayerFlags : uint32_t {
    kMapOverlayPulsesOpacity = 0x1,  // all layers with this flag must have the same opacity parameters
    kMapOverlayIsColored = 0x2,      // takes the overlay's colour
    kMapOverlayPulsesSize = 0x4,
    kMapOverlayDarkens = 0x8,  // darkens the ground; without this, a layer covers it
    kMapOverlayRotates = 0x10,
};
struct MapOverlayLayer {
    HGrTexture texture;
    uint32_t flags = 0;
};
HMapOverlay MapOverlayCreate(std::span<const MapOverlayLayer> layers, float radius);  // `radius` is at least 1
// `rect` is relative to the overlay's place.
HMapOverlay MapOverlayCreateRect(const Vec4& rect, std::span<const MapOverlayLayer> layers);

void MapOverlayUpdate(HMapOverlay overlay, const MapPoint& place, Vec2 direction);
void MapOverlaySetRadius(HMapOverlay overlay, float radius);
void MapOverlaySetRect(HMapOverlay overlay, const Vec4& rect);
void MapOverlaySetScale(HMapOverlay overlay, float scale);  // shrinks the textures within the shape; at most 1
void MapOverlaySetColor(HMapOverlay overlay, GrArgb color);
void MapOverlaySetAlpha(HMapOverlay overlay, uint8_t alpha);
void MapOverlayHide(HMapOverlay overlay);
void MapOverlayShow(HMapOverlay overlay);

// A pulse's depth is above 0 and at most 1. Phases are in seconds, frequencies in pulses per second, speeds in radians
// per second.
enum class MapOverlayParam : uint32_t {
    kOpacityDepth,
    kOpacityPhase,
    kOpacityFrequency,
    kSizeDepth,
    kSizePhase,
    kSizeFrequency,
    kRotationSpeed,
};
struct MapOverlayLayerParam {
    uint32_t layer;
    MapOverlayParam param;
    float value;
};
void MapOverlaySetLayerParams(HMapOverlay overlay, std::span<const MapOverlayLayerParam> params);

void MapOverlaySetTexture(HMapOverlay overlay, uint32_t layer, HGrTexture texture);
HGrTexture MapOverlayGetTexture(HMapOverlay overlay, uint32_t layer);  // a new handle
