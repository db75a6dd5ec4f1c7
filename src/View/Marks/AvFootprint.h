// Footprints on the terrain. Each square of the map keeps its latest footprints; new ones replace the oldest.
#pragma once

#include <vector>

#include "Engine/Graphics/GrTypes.h"
#include "Engine/Services/MapPoint.h"

// Call these after a map has been loaded, and before it is unloaded. They also create and free the trail (AvTrail.h).
void AvFootprintStartup();
void AvFootprintShutdown();

struct AvFoot {
    Vec2 facing;
    float size;     // the scale of the character's model
    uint32_t kind;  // 0 and 1 for one body type, 2 and 3 for the other; odd kinds are mirrored
};
// `ground` is the place of the character, and `position` that of its foot. Hard ground and props take no prints.
void AvFootprintAdd(const MapPoint& ground, const Vec3& position, const AvFoot& foot);
void AvFootprintCollect(std::vector<HGrModel>& models);  // appends the footprints around the camera
