#include "Engine/Graphics/GrDdi.h"

#include "Engine/Graphics/GrInt.h"
#include "Engine/Graphics/GrPerf.h"
#include "Engine/Graphics/GrTrans.h"

namespace {

void GetCamera(GrViewId id, GrCamera& camera) {
    auto& snapshot = GrIdGet<GrViewSnapshot>(id);
    Vec3 eye = snapshot.Eye();
    camera.view = GrMatrixToRows4x4(snapshot.view);
    camera.projection = snapshot.projection.flags & kGrMatrixOrtho ? GrMatrixToRows4x4(snapshot.projection)
                                                                   : GrMatrixToProjection4x4(snapshot.projection);
    camera.position = {eye.x, eye.y, eye.z, 1};
}

// Converts a matrix palette's vertices only when their bones would get lost.
void ConvertVertices(void* to, GrFvf toFormat, const void* from, GrFvf fromFormat, uint32_t count,
                     const GrMatrix* palette) {
    ConvertFvf(to, 0, toFormat, from, fromFormat, count, palette, false);
}

CIGrDynGeometry& Geometry(GrDynGeometryId id) { return GrIdGet<CIGrDynGeometry>(id); }

}  // namespace

const GrDdiCallbacks& GrDdiGetCallbacks() {
    static constexpr GrDdiCallbacks kCallbacks = {
        .deviceGetShaderConstants = GrDeviceIndexGetShaderConstants,
        .deviceGetSetting = GrDeviceIndexGetSetting,
        .deviceGetMode = GrDeviceIndexGetMode,
        .deviceGetTitle = GrDeviceIndexGetTitle,
        .deviceSetSetting = GrDeviceIndexSetSetting,
        .deviceSetMode = GrDeviceIndexSetMode,
        .deviceNotifyReset = GrDeviceIndexNotifyReset,
        .geometryGetFormat = [](GrDynGeometryId id) { return Geometry(id).GetFormat(); },
        .geometryGetIndexCount = [](GrDynGeometryId id) { return Geometry(id).GetIndexCount(); },
        .geometryGetVertexCount = [](GrDynGeometryId id) { return Geometry(id).GetVertexCount(); },
        .geometryOutput =
            [](GrDynGeometryId id, GrViewId view, GrDynOutput out) {
                out.view = &GrIdGet<GrViewSnapshot>(view);
                return Geometry(id).OutputVertices(out);
            },
        .fvfPlaneDistances = DdiFvfPlaneDistances,
        .fvfConvert = ConvertVertices,
        .idMark = GrIdMark,
        .perfAddCount = GrPerfAddCount,
        .perfGraphDescribe = GrPerfGraphDescribe,
        .perfGraphSetToggles = GrPerfGraphSetToggles,
        .materialConstRegister = GrMaterialConstRegister,
        .materialConstGetName = GrMaterialConstGetName,
        .textureExists = [](GrTextureId id) { return GrIdExists(GrIdType::kTexture, id.value); },
        .viewGetCamera = GetCamera,
    };
    return kCallbacks;
}
