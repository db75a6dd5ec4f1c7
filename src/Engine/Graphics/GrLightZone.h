// How models get their lights: each light that shines on a part takes one of the back-end's 32 slots.
#pragma once

#include "Engine/Graphics/GrId.h"

class GrLightZone;
using GrLightZoneRef = GrRef<GrLightZone>;

GrLightZoneRef GrLightZoneFromHandle(HGrLightZone zone);  // a null handle gives null
GrLightZoneRef GrLightZoneGetCurrent();
GrLightZoneRef GrLightZoneClone(const GrLightZoneRef& zone);  // with its own copies of all lights

// Finds the lights that reach `bounds`, and sets the bits of their slots in `lights`. The lights of `second`, which may
// be null, are added to those of `zone`, and get their slots first. `taken` has the slots of all parts in the same
// batch, and receives the new slots. Returns false if there weren't enough slots.
bool GrLightSelect(GrDeviceId device, const GrLightZoneRef& zone, const GrLightZoneRef& second, const GrBounds& bounds,
                   uint32_t& lights, uint32_t& taken);
