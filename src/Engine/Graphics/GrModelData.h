// The model behind the handle, for the renderer and for objects that belong to models.
#pragma once

#include "Engine/Graphics/GrCombiner.h"
#include "Engine/Graphics/GrKept.h"
#include "Engine/Graphics/GrLightZone.h"
#include "Engine/Graphics/GrMaterialData.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"

class CIGrModel;

struct GrModelPart {
    uint32_t TriangleCount() const {
        if (geoset) return geoset->indices.Count() / 3;
        const uint32_t indices = dynamic->GetIndexCount();
        return (indices ? indices : dynamic->GetVertexCount()) / 3;  // without indices, the vertices are the corners
    }
    uint32_t VertexCount() const { return geoset ? geoset->vertexCount : dynamic->GetVertexCount(); }

    GrRef<CIGrGeoset> geoset;  // null if the part has `dynamic` instead
    GrRef<CIGrDynGeometry> dynamic;
    GrRef<CIGrMaterial> material;
    GrMaterialInfo info;
    GrArgb color;
    bool isVisible;
    Array<GrPartConstant> constants;  // sorted by number
};

class CIGrModel : public GrIdObject {
public:
    CIGrModel() : GrIdObject(GrIdType::kModel) {}
    ~CIGrModel() override;

    void AddPart(GrRef<CIGrGeoset> geoset, GrRef<CIGrDynGeometry> dynamic, GrRef<CIGrMaterial> material);
    void SetMaterial(uint32_t part, GrRef<CIGrMaterial> material);
    void RebuildAndZeroMatrices();  // call this when parts or their geometry have changed

    // Changes whenever the model needs other draw commands. No two models ever have the same version.
    uint64_t version = MakeUniqueVersion();
    GrKeptDrawing* drawing = nullptr;  // shows the model as it is now; null: none
    uint32_t timesQueued = 0;          // how often it is in devices' queues, not counting `drawing`
    uint32_t timesCached = 0;          // how many lists keep the model for later (GrModelListCache)
    bool IsQueued() const { return timesQueued || (drawing && drawing->isQueued); }
    static uint64_t MakeUniqueVersion() {
        static uint64_t s_last = 0;
        return ++s_last;
    }

    Array<GrModelPart> parts;
    GrCombiner combiner;
    Array<GrMatrix> textureTransforms;
    Array<GrMatrix> bumpMatrices;
    GrRef<GrViewSnapshot> view;
    GrLightZoneRef lightZone;
    GrLightZoneRef secondLightZone;  // adds its lights to those of `lightZone`
    uint32_t tag = 0;
    uint32_t layer = 0;
    bool sortsByFarEdge = false;
};

CIGrModel& GrModelGet(HGrModel model);
// Creates a model with one part, and without a handle.
GrRef<CIGrModel> IGrModelCreate(GrRef<CIGrGeoset> geoset, GrRef<CIGrMaterial> material);
// Keep a model, or the models of a kept drawing, from being changed or closed until the device has drawn them.
void IGrModelFreezeUntilDrawn(GrDeviceId device, CIGrModel& model);
void IGrModelFreezeKeptUntilDrawn(GrKeptDrawing& drawing);
