// Zones: areas of a map where grass, bushes and trees grow. No plant is stored. They are placed around the viewer by
// rules that give the same every time, and the same as on the server, whose paths lead round the same trees.
//
//     ZnLayer* zones = ZnImport(params, expanded, files);
//     ZnSetTerrain(zones, terrain);
//
//     ZnUpdate(zones, eye, target, visibility);                     // every frame
//     ZnDraw(zones, ZnPass::kMain, seconds, wind, frame, drawn);
//
// Plants come in five levels by their size; the larger, the farther they are seen. Those of level 0 are drawn in
// clusters, each of the others is a model. For the game thread.
#pragma once

#include <vector>

#include "Base/rtl/Array.h"
#include "Base/rtl/ByteCursor.h"
#include "Engine/Graphics/GrTypes.h"
#include "Engine/Services/MapParams.h"
#include "Engine/Services/Partition.h"

struct TrnTerrain;
struct ZnLayer;

// False and null: the data breaks a rule.
bool ZnBloat(const MapParams& params, ByteCursor delivered, Array<uint8_t>& out);
ZnLayer* ZnImport(const MapParams& params, ByteCursor expanded, MapFileList files);  // needs no graphics
ZnLayer* ZnCreate(const MapParams& params);                                          // where nothing grows
void ZnDestroy(ZnLayer* layer);

void ZnSetTerrain(ZnLayer* layer, TrnTerrain* terrain);  // without one, nothing is placed
void ZnSetDetailLevel(uint32_t level);                   // 2: plants are seen farther, in layers made from now on

// What the map's visibility cache sees, at its levels 0 to 3.
struct ZnVisibility {
    PartitionVisibleBits levels[4];
};
void ZnUpdate(ZnLayer* layer, const Vec3& eye, const Vec3& target, const ZnVisibility& visibility);
// Whether an update would fill a new place all at once. That should wait until the terrain there has its light.
bool ZnIsJump(const ZnLayer* layer, const Vec3& eye);

// Appends what the last update found visible.
enum class ZnPass { kMain, kReflection };
void ZnDraw(ZnLayer* layer, ZnPass pass, float seconds, float windStrength, uint32_t frame,
            std::vector<HGrModel>& drawn);
// Normally a large plant fades while it stands between the camera and its target.
enum class ZnUpdateMode { kCinematic, kNormal };
void ZnSetUpdateMode(ZnLayer* layer, ZnUpdateMode mode);

// All plants of the map from a level (1 to 4) upwards, for those who work out paths and sight. The detail level doesn't
// change the answer.
struct ZnPlacement {
    const char16_t* modelName;  // the layer's
    Vec3 position, forward, up;
    float size;  // the radius in which it blocks the way
    float scale;
};
std::vector<ZnPlacement> ZnCollectPlacements(ZnLayer* layer, uint32_t minLevel, bool skipSizeless);
