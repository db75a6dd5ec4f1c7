// The functions through which a back-end reads from the graphics layer while it draws. It gets this table when a device
// is created. Tests can replace either side.
#pragma once

#include <string>

#include "Engine/Graphics/GrCommand.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrDyn.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTexData.h"

// What changed since the back-end last applied the settings.
enum GrDeviceDirtyFlags : uint32_t {
    kGrDirtyColorDepth = 0x1,
    kGrDirtyClipPlanes = 0x2,
    kGrDirtyLockable = 0x8,
    kGrDirtyFrameRate = 0x10,
    kGrDirtyGamma = 0x20,
    kGrDirtyHaze = 0x40,
    kGrDirtyAntiAliasing = 0x100,
    kGrDirtyPosition = 0x400,
    kGrDirtyPresentation = 0x800,
    kGrDirtyShaderLevel = 0x1000,
    kGrDirtySize = 0x2000,
    kGrDirtyAnisotropy = 0x4000,
    kGrDirtyMipLevels = 0x8000,
    kGrDirtyTitle = 0x10000,
    kGrDirtyShaderEffects = 0x20000,
    kGrDirtyViewport = 0x40000,
    kGrDirtyAll = 0xFFFFFFFF,
};

struct GrPerfGraphInfo {
    std::u16string_view title;
    std::span<const std::u16string> seriesNames;  // empty: no such graph
    std::span<const GrArgb> seriesColors;
    float min, max;
    std::span<const std::u16string> toggleNames;
    uint32_t toggles;  // a bit for each toggle that is on
};
struct GrVertices {
    const void* data;
    uint32_t count;
    GrFvf format;
};
struct GrProgramCode {
    std::span<const uint8_t> tokens;
    std::span<const char* const> constants;
};
struct GrPassInfo {
    uint32_t descFlags;
    bool isLast;
    bool isValid;  // false: a default pass replaces one that can't be built
};
struct GrMaterialChunk {
    std::span<const uint8_t> data;  // empty: no such chunk
    uint32_t descFlags;
    std::span<const uint32_t> transforms;
};
struct GrCamera {
    GrMatrix4x4 view;
    GrMatrix4x4 projection;
    Vec4 position;
};
struct GrPartConstant {
    uint32_t constant;  // a number from GrMaterialConstRegister
    Vec4 value;
};

// For deviceSetSetting and deviceSetMode: whether the back-end still has to apply the change, or knows it already.
constexpr bool kGrTellBackEnd = true, kGrAlreadyKnown = false;

// A span that one of these functions returns is valid until the next call of the same function.
struct GrDdiCallbacks {
    std::span<const GrTextureId> (*textureSetGet)(GrTextureSetId set);

    std::span<const Vec4> (*deviceGetShaderConstants)(GrDeviceId device);
    bool (*deviceGetSetting)(GrDeviceId device, GrDevSetting setting, uint32_t& value);
    bool (*deviceGetMode)(GrDeviceId device, GrDevMode& mode);
    const char16_t* (*deviceGetTitle)(GrDeviceId device);
    void (*deviceSetSetting)(GrDeviceId device, GrDevMode mode, GrDevSetting setting, uint32_t value, bool tellBackEnd);
    void (*deviceSetMode)(GrDeviceId device, GrDevMode mode, bool tellBackEnd);
    void (*deviceNotifyReset)(GrDeviceId device);

    GrFvf (*geometryGetFormat)(GrDynGeometryId geometry);
    uint32_t (*geometryGetIndexCount)(GrDynGeometryId geometry);
    uint32_t (*geometryGetVertexCount)(GrDynGeometryId geometry);
    bool (*geometryOutput)(GrDynGeometryId geometry, GrViewId view, GrDynOutput out);
    void (*fvfPlaneDistances)(float* out, const void* vertices, GrFvf format, uint32_t count, const GrPlane* planes);
    void (*fvfConvert)(void* to, GrFvf toFormat, const void* from, GrFvf fromFormat, uint32_t count,
                       const GrMatrix* palette);
    std::span<const uint16_t> (*geosetGetIndices)(GrGeosetId geoset, uint32_t& vertexCount);
    GrVertices (*geosetGetVertices)(GrVerticesId vertices);

    // The back-end calls this for each object that it copies. When the object changes or is destroyed, the back-end
    // gets a GrCmdReleaseObject.
    void (*idMarkCopied)(GrDeviceId device, GrIdType type, uint32_t id);
    uint32_t (*modelGetTag)(GrModelId model);  // for log messages

    void (*perfAddCount)(uint32_t counter, uint32_t amount);
    GrPerfGraphInfo (*perfGraphDescribe)(GrPerfGraphId graph);
    void (*perfGraphSetToggles)(GrPerfGraphId graph, uint32_t toggles);

    // `counts` and `records` work as in GrStagePlan.
    GrPassInfo (*materialGetPass)(GrMaterialDescId material, uint32_t pass, uint32_t* counts, GrStageRecord* records);
    uint32_t (*materialConstRegister)(const char* name, uint32_t registers);
    const char* (*materialConstGetName)(uint32_t constant);
    // `tag` is the four-letter tag of a chunk in the material's file.
    GrMaterialChunk (*materialGetChunk)(GrMaterialDescId material, uint32_t tag);
    GrProgramCode (*pixelProgramGet)(GrPixelProgramId program);
    GrProgramCode (*vertexProgramGet)(GrVertexProgramId program);
    bool (*materialIsFileBased)(GrMaterialDescId material);

    void (*textureDiscardImages)(GrTextureId texture);  // call this when the back-end has its own copy
    void (*textureRead)(GrTextureId texture, uint32_t level, const GrPixels& to);
    void (*textureReadRect)(GrTextureId texture, std::span<const GrPixels> levels, const int32_t (&rect)[4]);
    void (*textureReadCube)(GrTextureId texture, uint32_t face, uint32_t level, const GrPixels& to);
    GrTextureLayout (*textureDescribe)(GrTextureId texture);
    // Attempt 0 gives the texture's own format, further ones substitutes. Returns false if there are no more.
    bool (*textureGetFormat)(GrTextureId texture, uint32_t attempt, ImgFormat& format, uint32_t& bitsPerPixel);
    GrTextureKind (*textureGetKind)(GrTextureId texture);
    bool (*textureExists)(GrTextureId texture);

    void (*viewGetCamera)(GrViewId view, GrCamera& camera);
    std::span<const GrPlane> (*modelGetDepthRows)(GrViewId view, GrModelId model, uint32_t part);
    std::span<const GrMatrix> (*modelGetTransforms)(GrModelId model, uint32_t part);
    std::span<const GrMatrix4x4> (*modelGetTransforms4x4)(GrModelId model, uint32_t part);
    // modelGetBumpMatrices and modelGetTextureTransforms return a matrix for each stage. The low byte of the stage's
    // entry in `transforms` is the transform's index on the model; -1: the stage has none. `takesThree` isn't 0 if the
    // stage's coordinates have three components.
    std::span<const Vec4> (*modelGetBumpMatrices)(GrModelId model, std::span<const int32_t> transforms);
    std::span<const GrMatrix4x4> (*modelGetTextureTransforms)(GrModelId model, std::span<const int32_t> transforms,
                                                              std::span<const uint32_t> takesThree);
    std::span<const GrPartConstant> (*modelGetPartConstants)(GrModelId model, uint32_t part);
};

// Returns the table with the graphics layer's own functions.
const GrDdiCallbacks& GrDdiGetCallbacks();
