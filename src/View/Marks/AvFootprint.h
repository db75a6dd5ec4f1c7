// Footprints on the terrain. Each square of the map keeps its latest footprints; new ones replace the oldest.
#pragma once

#include <vector>

#include "Engine/Graphics/GrTypes.h"
#include "Engine/Services/MapPoint.h"

void AvFootprintStartup();   // call this after a map has been loaded; also begins the trail (AvTrail.h)
void AvFootprintShutdown();  // also ends the trail

struct AvFoot {
    Vec2 facing;
    float size;  // the scale of the character's model
    bool isRight = false;
    bool isFemale = false;  // women's prints have another shape
};
// `ground` is where the character stands, `position` where its foot is. Hard ground and props take no prints.
void AvFootprintAdd(const MapPoint& ground, const Vec3& position, const AvFoot& foot);
void AvFootprintCollect(std::vector<HGrModel>& models);  // appends the footprints around the camera
