// What the game draws. A model consists of parts, each a geometry with a material and a colour. Transform slots place
// them.
//
//     GrTransTranslate(kGrStackWorld, place);
//     GrModelSetTransform(model, 0);       // slot 0, from the current world matrix
//     GrModelBindView(model);              // the camera that it is drawn with
//     GrDeviceRenderModels(device, {&model, 1});
//
// While a model waits to be drawn, its geometry, materials, lights and view must not be changed.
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

// Merges geosets, each with a single group, into one part. `rows` places a geoset, and `textureRows` transforms its
// first texture coordinates.
//
// With `textureSetCodes`, a shader can bend each geoset from its root, such as a plant in the wind. The codes have
// four bits for each set of texture coordinates, and say what to write there if a geoset lacks the set. 1: x and y of
// the geoset's position; 2: how far each vertex is above that position (z points down), or 0 for a stiff geoset.
struct GrModelMergedPart {
    HGrGeoset geoset;
    float rows[3][4];
    Vec3 textureRows[2];
    bool isStiff = false;
};
HGrModel GrModelCreateMerged(std::span<const GrModelMergedPart> parts, HGrMaterial material, uint32_t textureSetCodes);

// Placement. A model copies what is current on the transform stacks (GrTrans.h).
uint32_t GrModelGetTransformSlotCount(HGrModel model);
void GrModelSetTransform(HGrModel model, uint32_t slot);
void GrModelLoadTransform(HGrModel model, uint32_t slot);      // replaces the current world matrix with the slot's
void GrModelCaptureTransform(HGrModel model, uint32_t slot);   // a texture transform, from the texture stack
void GrModelCaptureBumpMatrix(HGrModel model, uint32_t slot);  // from the bump stack
void GrModelBindView(HGrModel model);
void GrModelBindViewList(std::span<const HGrModel> models);

// Appearance.
void GrModelSetPartColor(HGrModel model, uint32_t part, GrArgb color);
void GrModelSetColor(HGrModel model, GrArgb color);
void GrModelSetAlpha(HGrModel model, uint8_t alpha);
void GrModelSetPartVisible(HGrModel model, uint32_t part, bool isVisible);
void GrModelSetVisible(HGrModel model, bool isVisible);
// Sets a constant of the part's shaders. `constant` is a number from GrMaterialConstGet.
void GrModelSetPartConstant(HGrModel model, uint32_t part, uint32_t constant, const Vec4& value);
void GrModelSetPartGeoset(HGrModel model, uint32_t part, HGrGeometry geometry);
void GrModelSetGeosets(HGrModel model, std::span<const HGrGeometry> geometries);  // a geometry for each part, in order
void GrModelSetPartMaterial(HGrModel model, uint32_t part, HGrMaterial material);
void GrModelSetMaterial(HGrModel model, HGrMaterial material);
void GrModelSetLightZone(std::span<const HGrModel> models, HGrLightZone zone);
void GrModelResetLightZone(std::span<const HGrModel> models);  // to the zone that is current now

void GrModelSetTag(HGrModel model, uint32_t tag);      // identifies the model in log messages
void GrModelSetLayer(HGrModel model, uint32_t layer);  // only for statistics, which count triangles by layer
void GrModelSortByFarEdge(HGrModel model);             // draws it before translucent models in the same place

// Protects models that a list keeps for later: closing one is fatal until GrModelListUncache.
void GrModelListCache(std::span<const HGrModel> models);
uint32_t GrModelListUncache(std::span<const HGrModel> models);  // returns how many lists kept the last model before

// Hit test with a ray that widens by `spread` for each unit. If it hits the model nearer than `depth`, lowers `depth`
// to that distance and returns true.
enum GrModelRayFlags : uint32_t { kGrRayOpaqueOnly = 1 };
bool GrModelIntersectRay(HGrModel model, const Vec3& origin, const Vec3& unitDirection, float spread, float& depth,
                         uint32_t flags = 0);
struct GrModelsExtent {
    float radius;     // the greatest horizontal distance from the given point
    float low, high;  // the lowest and the highest z
};
GrModelsExtent GrModelsGetExtentAround(std::span<const HGrModel> models, Vec2 point);
