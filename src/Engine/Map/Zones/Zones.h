// Zones: areas of a map where grass, bushes and trees grow. Plants aren't stored. They are placed around the viewer by
// rules that always give the same result. The server uses the same rules, so its paths lead round the same trees.
//
//     ZnLayer* zones = ZnImport(params, expanded, files);
//     ZnSetTerrain(zones, terrain);
//
//     ZnUpdate(zones, eye, target, visibility);                     // every frame
//     ZnDraw(zones, ZnPass::kMain, seconds, wind, frame, drawn);
//
// Plants come in five levels by size. Larger plants are visible from farther away. Those of level 0 are drawn in
// clusters; each of the others has its own model. Only for the game thread.
#pragma once

#include <vector>

#include "Base/rtl/Array.h"
#include "Base/rtl/ByteCursor.h"
#include "Engine/Graphics/GrTypes.h"
#include "Engine/Services/MapParams.h"
#include "Engine/Services/Partition.h"

struct TrnTerrain;
struct ZnLayer;

// ZnBloat returns false and ZnImport null if the data is invalid.
bool ZnBloat(const MapParams& params, ByteCursor delivered, Array<uint8_t>& out);
ZnLayer* ZnImport(const MapParams& params, ByteCursor expanded, MapFileList files);  // needs no graphics device
ZnLayer* ZnCreate(const MapParams& params);                                          // a layer where nothing grows
void ZnDestroy(ZnLayer* layer);

void ZnSetTerrain(ZnLayer* layer, TrnTerrain* terrain);  // without a terrain, no plants are placed
void ZnSetDetailLevel(uint32_t level);  // 2: plants are visible from farther away, in layers made from now on

// The visible cells, from levels 0 to 3 of the map's visibility cache.
struct ZnVisibility {
    PartitionVisibleBits levels[4];
};
void ZnUpdate(ZnLayer* layer, const Vec3& eye, const Vec3& target, const ZnVisibility& visibility);
// Returns true if an update would have to place all plants at once, because the eye has moved so far. Then the update
// should wait until the terrain there has its light.
bool ZnIsJump(const ZnLayer* layer, const Vec3& eye);

// Appends the models that the last update found visible.
enum class ZnPass { kMain, kReflection };
void ZnDraw(ZnLayer* layer, ZnPass pass, float seconds, float windStrength, uint32_t frame,
            std::vector<HGrModel>& drawn);
// In kNormal, a large plant fades while it hides the camera's target.
enum class ZnCameraMode { kCinematic, kNormal };
void ZnSetUpdateMode(ZnLayer* layer, ZnCameraMode mode);

struct ZnPlacement {
    const char16_t* modelName;  // owned by the layer
    Vec3 position, forward, up;
    float collisionRadius;  // the plant blocks the way in this radius; 0: it doesn't
    float scale;
};
// Returns all plants of the map from `minLevel` (1 to 4) upwards, to work out paths and sight. With `skipPassable`,
// leaves out those that don't block the way. The detail level doesn't change the result.
std::vector<ZnPlacement> ZnCollectPlacements(ZnLayer* layer, uint32_t minLevel, bool skipPassable = true);
