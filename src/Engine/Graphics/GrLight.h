// Lights, grouped in zones. A model is lit by the lights of its zone, and by those of the default one unless its own
// excludes them. Colours are three bytes: blue, green, red.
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
void GrLightSetSecondaryColor(HGrLight light, GrColorBytes color, float intensity);
// Of a point light: it reaches `far`. An infinite `near` reaches everything.
void GrLightSetRange(HGrLight light, float near, float far);
// With `isLocal`, through the current world matrix.
void GrLightSetDirection(HGrLight light, const Vec3& direction, bool isLocal = false);
void GrLightSetPosition(HGrLight light, const Vec3& position, bool isLocal = false);

enum GrLightZoneFlags : uint32_t { kGrZoneExclusive = 1 };
HGrLightZone GrLightZoneCreate(uint32_t flags);
// A grid over the ground makes many short lights cheap. `rect` is left, top, right, bottom; null: the default zone.
void GrLightZoneSetGrid(HGrLightZone zone, const Vec4& rect, uint32_t cellUnits);
void GrLightZoneSetCurrent(HGrLightZone zone);  // for the models that take the current one
void GrLightZoneResetCurrent();
