// Footprints on the terrain. Each square of the map keeps its latest ones, and the oldest make room.
#pragma once

#include <vector>

#include "Engine/Graphics/GrTypes.h"
#include "Engine/Services/MapPoint.h"

void AvFootprintStartup();  // with a map; both serve the trail (AvTrail.h), too
void AvFootprintShutdown();

struct AvFoot {
    Vec2 facing;
    float size;     // the scale of its model
    uint32_t kind;  // 0 and 1, or 2 and 3 for the other picture; the odd ones are mirrored
};
// `ground` is where the character stands, `position` where its foot is. Hard ground and props take no prints.
void AvFootprintAdd(const MapPoint& ground, const Vec3& position, const AvFoot& foot);
void AvFootprintCollect(std::vector<HGrModel>& models);  // appends those around the camera
