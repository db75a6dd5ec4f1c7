// How models get their lights: each light that shines on a part takes one of the back-end's 32 slots.
#pragma once

#include "Engine/Graphics/GrId.h"

class GrLightZone;
using GrLightZoneRef = GrRef<GrLightZone>;

GrLightZoneRef GrLightZoneFromHandle(HGrLightZone zone);  // null for null
GrLightZoneRef GrLightZoneGetCurrent();
GrLightZoneRef GrLightZoneClone(const GrLightZoneRef& zone);  // with its own copies of all lights

// Sets a bit in `lights` for each slot that shines on the bounds. A model's second zone, or null, adds to the first
// one. `taken` are the slots of the parts that are drawn together with this one; it grows. False: there weren't enough.
bool GrLightSelect(GrDeviceId device, const GrLightZoneRef& zone, const GrLightZoneRef& second, const GrBounds& bounds,
                   uint32_t& lights, uint32_t& taken);
