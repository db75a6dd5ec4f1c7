// Lights, grouped in zones. A model is lit by the lights of its zone, and by those of the default zone unless its own
// zone is exclusive. Colours are three bytes: blue, green, red.
#pragma once

#include "Engine/Graphics/GrTypes.h"

struct GrColorBytes {
    uint8_t blue, green, red;
};
enum class GrLightKind : uint32_t { kDirectional, kPoint };

HGrLight GrLightCreate(GrLightKind kind, GrColorBytes color, float intensity);
HGrLight GrLightCreateInZone(HGrLightZone zone, GrLightKind kind, GrColorBytes color, float intensity);
void GrLightEnable(HGrLight light);
void GrLightDisable(HGrLight light);
void GrLightSetColor(HGrLight light, GrColorBytes color, float intensity);
void GrLightSetSecondaryColor(HGrLight light, GrColorBytes color, float intensity);  // the light's ambient part
// Sets how far a point light reaches: everywhere if `near` is infinite, otherwise to `far`. A finite `near` has no
// effect.
void GrLightSetRange(HGrLight light, float near, float far);
// With `isLocal`, the current world matrix is applied to the direction or position.
void GrLightSetDirection(HGrLight light, const Vec3& direction, bool isLocal = false);
void GrLightSetPosition(HGrLight light, const Vec3& position, bool isLocal = false);

enum GrLightZoneFlags : uint32_t { kGrZoneExclusive = 1 };
HGrLightZone GrLightZoneCreate(uint32_t flags);
// Adds a grid over the ground, so that many lights of short range cost little. `rect` is (x0, y0, x1, y1), and cells
// are `cellUnits` world units wide. If `zone` is null, the default zone gets the grid.
void GrLightZoneSetGrid(HGrLightZone zone, const Vec4& rect, uint32_t cellUnits);
void GrLightZoneSetCurrent(HGrLightZone zone);  // the zone of models that have none of their own
void GrLightZoneResetCurrent();
