#include "Engine/Graphics/GrDdi.h"

#include <vector>

#include "Engine/Graphics/GrInt.h"
#include "Engine/Graphics/GrModelData.h"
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

// Converts vertices to another format. They are transformed by the palette only if `toFormat` has no bones and
// `fromFormat` does.
void ConvertVertices(void* to, GrFvf toFormat, const void* from, GrFvf fromFormat, uint32_t count,
                     const GrMatrix* palette) {
    ConvertFvf(to, 0, toFormat, from, fromFormat, count, palette);
}

CIGrModel& UpToDate(GrModelId id) {
    auto& model = GrIdGet<CIGrModel>(id);
    model.combiner.Update();
    return model;
}

// These functions return spans of static arrays, which the next call of the same function overwrites.

std::span<const GrPlane> GetDepthRows(GrViewId view, GrModelId id, uint32_t part) {
    static std::vector<GrPlane> s_rows;
    s_rows.clear();
    auto& snapshot = GrIdGet<GrViewSnapshot>(view);
    GrMatrix toScreen, whole;
    GrMatrixMultiply(toScreen, snapshot.projection, snapshot.view);
    for (const GrMatrix& group : UpToDate(id).combiner.GroupMatrices(part)) {
        GrMatrixMultiply(whole, toScreen, group);
        s_rows.push_back({whole.m[2][0], whole.m[2][1], whole.m[2][2], whole.m[2][3]});
    }
    return s_rows;
}

std::span<const GrMatrix4x4> GetTransforms4x4(GrModelId id, uint32_t part) {
    static std::vector<GrMatrix4x4> s_matrices;
    s_matrices.clear();
    for (const GrMatrix& group : UpToDate(id).combiner.GroupMatrices(part))
        s_matrices.push_back(GrMatrixToRows4x4(group));
    return s_matrices;
}

// Converts one of a model's matrices for each stage. The low byte of the stage's entry in `transforms` is the matrix's
// index; -1: the stage has none.
template <class T, class Convert>
std::span<const T> GetOfStages(std::vector<T>& out, const Array<GrMatrix>& matrices,
                               std::span<const int32_t> transforms, Convert convert) {
    out.assign(transforms.size(), {});
    for (size_t i = 0; i < transforms.size(); ++i)
        if (transforms[i] != -1) out[i] = convert(matrices[uint8_t(transforms[i])], i);
    return out;
}

std::span<const Vec4> GetBumpMatrices(GrModelId id, std::span<const int32_t> transforms) {
    static std::vector<Vec4> s_matrices;
    return GetOfStages(s_matrices, GrIdGet<CIGrModel>(id).bumpMatrices, transforms,
                       [](const GrMatrix& matrix, size_t) { return GrMatrixToBump2x2(matrix); });
}

std::span<const GrMatrix4x4> GetTextureTransforms(GrModelId id, std::span<const int32_t> transforms,
                                                  std::span<const uint32_t> takesThree) {
    static std::vector<GrMatrix4x4> s_matrices;
    return GetOfStages(s_matrices, GrIdGet<CIGrModel>(id).textureTransforms, transforms,
                       [&](const GrMatrix& matrix, size_t stage) {
                           return takesThree[stage] ? GrMatrixToRows4x4(matrix) : GrMatrixToTexture4x4(matrix);
                       });
}

bool GetTextureFormat(GrTextureId id, uint32_t attempt, ImgFormat& format, uint32_t& bitsPerPixel) {
    format = GrTextureFallback(GrIdGet<CIGrTextureData>(id).GetFormat(), attempt);
    bitsPerPixel = format == kImgNoFormat ? 0 : ImgFmtGetBitsPerPixel(format);
    return format != kImgNoFormat;
}

CIGrDynGeometry& Geometry(GrDynGeometryId id) { return GrIdGet<CIGrDynGeometry>(id); }
CIGrTextureData& Texture(GrTextureId id) { return GrIdGet<CIGrTextureData>(id); }

}  // namespace

const GrDdiCallbacks& GrDdiGetCallbacks() {
    static constexpr GrDdiCallbacks kCallbacks = {
        .textureSetGet = DdiTextureSetGet,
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
        .geosetGetIndices =
            [](GrGeosetId id, uint32_t& vertexCount) {
                auto& geoset = GrIdGet<CIGrGeoset>(id);
                vertexCount = geoset.vertexCount;
                return std::span<const uint16_t>(geoset.indices);
            },
        .geosetGetVertices =
            [](GrVerticesId id) {
                auto& buffer = GrIdGet<GrVertexBuffer>(id);
                return GrVertices{buffer.bytes.Data(), buffer.count, buffer.format};
            },
        .idMarkCopied = GrIdMark,
        .modelGetTag = [](GrModelId id) { return GrIdGet<CIGrModel>(id).tag; },
        .perfAddCount = GrPerfAddCount,
        .perfGraphDescribe = GrPerfGraphDescribe,
        .perfGraphSetToggles = GrPerfGraphSetToggles,
        .materialGetPass = DdiMaterialGetPass,
        .materialConstRegister = GrMaterialConstRegister,
        .materialConstGetName = GrMaterialConstGetName,
        .materialGetChunk = DdiMaterialGetChunk,
        .pixelProgramGet = DdiPixelProgramGet,
        .vertexProgramGet = DdiVertexProgramGet,
        .materialIsFileBased = DdiMaterialIsFileBased,
        .textureDiscardImages = [](GrTextureId id) { Texture(id).DiscardImages(); },
        .textureRead = [](GrTextureId id, uint32_t level,
                          const GrPixels& to) { Texture(id).CopyLevelTo(0, level, to); },
        .textureReadRect = [](GrTextureId id, std::span<const GrPixels> levels,
                              const int32_t(&rect)[4]) { Texture(id).CopyRectTo(levels, rect); },
        .textureReadCube = [](GrTextureId id, uint32_t face, uint32_t level,
                              const GrPixels& to) { Texture(id).CopyLevelTo(face, level, to); },
        .textureDescribe = [](GrTextureId id) { return Texture(id).Describe(); },
        .textureGetFormat = GetTextureFormat,
        .textureGetKind = [](GrTextureId id) { return Texture(id).GetKind(); },
        .textureExists = [](GrTextureId id) { return GrIdExists(GrIdType::kTexture, id.value); },
        .viewGetCamera = GetCamera,
        .modelGetDepthRows = GetDepthRows,
        .modelGetTransforms = [](GrModelId id, uint32_t part) { return UpToDate(id).combiner.GroupMatrices(part); },
        .modelGetTransforms4x4 = GetTransforms4x4,
        .modelGetBumpMatrices = GetBumpMatrices,
        .modelGetTextureTransforms = GetTextureTransforms,
        .modelGetPartConstants =
            [](GrModelId id, uint32_t part) {
                return std::span<const GrPartConstant>(GrIdGet<CIGrModel>(id).parts[part].constants);
            },
    };
    return kCallbacks;
}
