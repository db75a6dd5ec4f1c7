// The types that the whole graphics layer shares: handles, ids, matrices and bounds.
//
// The game describes a picture with handles (devices, textures, materials, geosets, models, lights). The layer culls
// and sorts the models, and writes a stream of commands (GrCommand.h). A back-end draws the stream, and reads the
// objects in it by their ids (GrDdi.h).
#pragma once

#include <compare>

#include "Base/rtl/Handle.h"
#include "Base/rtl/RtlMath.h"

// Handles. A derived handle can be used wherever its base is expected: a model's part takes any geometry.
struct HGrDeviceRec : HandleRec {};
struct HGrGeometryRec : HandleRec {};
struct HGrGeosetRec : HGrGeometryRec {};
struct HGrDynasetRec : HGrGeometryRec {};
struct HGrClothRec : HGrGeometryRec {};
struct HGrCloudRec : HGrGeometryRec {};
struct HGrLightningRec : HGrGeometryRec {};
struct HGrStreakRec : HGrGeometryRec {};
struct HGrModelRec : HandleRec {};
struct HGrMaterialRec : HandleRec {};
struct HGrMaterialProgramRec : HandleRec {};
struct HGrTextureRec : HandleRec {};
struct HGrTextureCubeRec : HGrTextureRec {};
struct HGrTextureSheetRec : HandleRec {};
struct HGrFontRec : HandleRec {};
struct HGrLightRec : HandleRec {};
struct HGrLightZoneRec : HandleRec {};
struct HGrPerfGraphRec : HandleRec {};
using HGrDevice = HGrDeviceRec*;
using HGrGeometry = HGrGeometryRec*;
using HGrGeoset = HGrGeosetRec*;
using HGrDynaset = HGrDynasetRec*;
using HGrCloth = HGrClothRec*;
using HGrCloud = HGrCloudRec*;
using HGrLightning = HGrLightningRec*;
using HGrStreak = HGrStreakRec*;
using HGrModel = HGrModelRec*;
using HGrMaterial = HGrMaterialRec*;
using HGrMaterialProgram = HGrMaterialProgramRec*;
using HGrTexture = HGrTextureRec*;
using HGrTextureCube = HGrTextureCubeRec*;
using HGrTextureSheet = HGrTextureSheetRec*;
using HGrFont = HGrFontRec*;
using HGrLight = HGrLightRec*;
using HGrLightZone = HGrLightZoneRec*;
using HGrPerfGraph = HGrPerfGraphRec*;

// Ids, by which back-ends refer to objects. Each type has its own numbers, from 1 on. Where there is no object, the
// id is kGrNoId, not 0.
enum class GrIdType : uint32_t {
    kTextureSet,
    kDevice,
    kDynGeometry,
    kView,
    kGeoset,    // the indices; several geosets can share their vertices
    kVertices,  // the vertices of one or more geosets
    kModel,
    kPerfGraph,
    kMaterialDesc,
    kPixelProgram,
    kVertexProgram,
    kTexture,
    kNone,
};
constexpr uint32_t kGrNoId = 0xFFFFFFFF;

template <GrIdType Type>
struct GrId {
    uint32_t value = kGrNoId;
    explicit operator bool() const { return value != kGrNoId; }
    bool operator==(const GrId&) const = default;
    auto operator<=>(const GrId&) const = default;
};
using GrTextureSetId = GrId<GrIdType::kTextureSet>;
using GrDeviceId = GrId<GrIdType::kDevice>;
using GrDynGeometryId = GrId<GrIdType::kDynGeometry>;
using GrViewId = GrId<GrIdType::kView>;
using GrGeosetId = GrId<GrIdType::kGeoset>;
using GrVerticesId = GrId<GrIdType::kVertices>;
using GrModelId = GrId<GrIdType::kModel>;
using GrPerfGraphId = GrId<GrIdType::kPerfGraph>;
using GrMaterialDescId = GrId<GrIdType::kMaterialDesc>;
using GrPixelProgramId = GrId<GrIdType::kPixelProgram>;
using GrVertexProgramId = GrId<GrIdType::kVertexProgram>;
using GrTextureId = GrId<GrIdType::kTexture>;

// A colour as 0xAARRGGBB.
using GrArgb = uint32_t;

struct GrRect {
    float left, top, right, bottom;
    bool operator==(const GrRect&) const = default;
};

// A matrix has three rows of four numbers: the linear part, then the translation. Points are columns: A x B applies B
// first. The flags say what the linear part may contain, so that operations such as the inverse can take shortcuts.
enum GrMatrixFlags : uint32_t {
    kGrMatrixRotate = 1,
    kGrMatrixScale = 2,
    kGrMatrixNonUniform = 4,  // scales unevenly; kGrMatrixScale is set, too
    kGrMatrixShear = 8,
    kGrMatrixOrtho = 16,  // an orthographic projection
};
struct alignas(16) GrMatrix {
    float m[3][4];
    uint32_t flags;
};
struct GrMatrix4x4 {  // for row vectors, which back-ends use
    float m[4][4];
};

// Points with a x + b y + c z + d > 0 are outside.
struct GrPlane {
    float a, b, c, d;
};
struct GrSphere {
    Vec3 center;
    float radius;
};
// A sphere and a box around the same centre. All zero: empty.
struct GrBounds {
    GrSphere sphere;
    Vec3 half;
};
