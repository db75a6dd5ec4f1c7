// What the game draws: parts, each a geometry with a material, a colour and a flag, placed by transform slots.
//
//     GrTransTranslate(kGrStackWorld, place);
//     GrModelSetTransform(model, 0);       // slot 0, from the current world matrix
//     GrModelBindView(model);              // the camera that it is drawn with
//     GrDeviceRenderModels(device, {&model, 1});
//
// While a model waits to be drawn, its geometry, materials, lights and view can't change.
#pragma once

#include <span>

#include "Engine/Graphics/GrTypes.h"

struct GrModelPartDesc {
    HGrGeometry geometry;
    HGrMaterial material;
    GrArgb color = 0xFFFFFFFF;
    bool isVisible = true;
};
HGrModel GrModelCreate(std::span<const GrModelPartDesc> parts);
HGrModel GrModelClone(HGrModel model);

// Joins geosets of one group into one part: each is placed by three rows, and its first texture coordinates by two. The
// codes tell, four bits a set, what a geoset that lacks these texture coordinates gets there: 1 its place, 2 each
// vertex's height above it. With both, a shader can bend each geoset from its root.
struct GrModelMergedPart {
    HGrGeoset geoset;
    float rows[3][4];
    Vec3 textureRows[2];
};
HGrModel GrModelCreateMerged(std::span<const GrModelMergedPart> parts, HGrMaterial material, uint32_t textureSetCodes);

// Placing it. The slots take what is current on the transform stacks.
uint32_t GrModelGetSlotCount(HGrModel model);
void GrModelSetTransform(HGrModel model, uint32_t slot);
void GrModelLoadTransform(HGrModel model, uint32_t slot);     // the other way round, onto the world stack
void GrModelCaptureTransform(HGrModel model, uint32_t slot);  // for texture coordinates
void GrModelCaptureBumpMatrix(HGrModel model, uint32_t slot);
void GrModelBindView(HGrModel model);
void GrModelBindViewList(std::span<const HGrModel> models);

// Looks.
void GrModelSetPartColor(HGrModel model, uint32_t part, GrArgb color);
void GrModelSetColor(HGrModel model, GrArgb color);
void GrModelSetAlpha(HGrModel model, uint8_t alpha);
void GrModelSetPartVisible(HGrModel model, uint32_t part, bool isVisible);
void GrModelSetVisible(HGrModel model, bool isVisible);
void GrModelSetPartConstant(HGrModel model, uint32_t part, uint32_t constant, const Vec4& value);
void GrModelSetPartGeoset(HGrModel model, uint32_t part, HGrGeometry geometry);
void GrModelSetGeosets(HGrModel model, std::span<const HGrGeometry> geometries);  // of the first parts
void GrModelSetPartMaterial(HGrModel model, uint32_t part, HGrMaterial material);
void GrModelSetMaterial(HGrModel model, HGrMaterial material);
void GrModelSetLightZone(std::span<const HGrModel> models, HGrLightZone zone);
void GrModelResetLightZone(std::span<const HGrModel> models);  // to the current one

void GrModelSetTag(HGrModel model, uint32_t tag);  // its owner's, for messages
void GrModelSetLayer(HGrModel model, uint32_t layer);
void GrModelSortByFarEdge(HGrModel model);  // what is translucent and stands in the same place is drawn over it

// Lists that keep models for later drawings hold them here: closing one of these is fatal.
void GrModelListCache(std::span<const HGrModel> models);
uint32_t GrModelListUncache(std::span<const HGrModel> models);

// Questions. The ray widens by `spread` for each unit; true: it met the model before `depth`, which it lowered.
enum GrModelRayFlags : uint32_t { kGrRayOpaqueOnly = 1 };
bool GrModelIntersectRay(HGrModel model, const Vec3& origin, const Vec3& unitDirection, float spread, float& depth,
                         uint32_t flags = 0);
struct GrModelsExtent {
    float radius;  // around the point, on the ground
    float low, high;
};
GrModelsExtent GrModelsGetExtentAround(std::span<const HGrModel> models, Vec2 point);
