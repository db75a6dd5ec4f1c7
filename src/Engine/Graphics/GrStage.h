// How a material combines its textures: one record for each texture stage, and one that ends the pass. All kinds of
// materials are converted to these records, and a back-end turns them into device state.
#pragma once

#include "Engine/Graphics/GrTypes.h"

// What a stage reads: its texture, the model's colour (the tint), or the lit colour of the vertices. The first record
// of a pass can have a second argument, too (GrAsSecondArgument).
enum GrStageInputs : uint32_t {
    kGrInputTextureColor = 0x1,
    kGrInputTextureAlpha = 0x2,
    kGrInputTintColor = 0x4,
    kGrInputTintAlpha = 0x8,
    kGrInputLightColor = 0x10,
    kGrInputLightAlpha = 0x20,
    kGrInputTint = 0x30C,  // colour or alpha, as first or second argument
    kGrInputLight = 0xC30,
};
constexpr uint32_t GrAsSecondArgument(uint32_t inputs) { return inputs << 6; }

enum GrStageFlags : uint32_t {
    // How the stage applies the tint or the light. The four flags after kGrStageSelector say whether the stage takes
    // its colour, and its alpha, from the tint or from the light. At most one of kGrStageAdds, kGrStageModulates and
    // kGrStageModulatesTwice is set.
    kGrStageAdds = 0x1,
    kGrStageModulates = 0x2,
    kGrStageModulatesTwice = 0x4,
    kGrStageSelector = 0x7,
    kGrStageColorFromTint = 0x8,
    kGrStageAlphaFromTint = 0x10,
    kGrStageColorFromLight = 0x20,
    kGrStageAlphaFromLight = 0x40,
    kGrStageClampU = 0x80,
    kGrStageClampV = 0x100,
    kGrStageHasTransform = 0x800,
    kGrStageProjected = 0x1000,  // generated coordinates are divided by their last component
    kGrStageAnisotropic = 0x2000,
    kGrStageSofter = 0x4000,          // by half a mip level
    kGrStageSharper = 0x8000,         // by half a mip level
    kGrStageOneLevel = 0x10000,       // never blends two mip levels
    kGrStageBlendsLevels = 0x20000,   // always blends two mip levels, whatever the settings
    kGrStageOpaque = 0x40000,         // doesn't make the material translucent
    kGrStageLit = 0x80000,            // also set on all later records of the pass
    kGrStageOverBlack = 0x100000,     // a pass's first texture is blended over black by its alpha, without the tint
    kGrStageHidesTexture = 0x200000,  // doesn't show its texture, and only applies the tint or the light
    kGrStageWireframe = 0x400000,     // drawn as a wireframe, in a pass of its own
    kGrStageBump = 0x800000,          // `transform` is the number of a bump matrix
    kGrStageNoCoords = 0x1000000,     // the coordinates are generated, and don't come from the vertices
};

// Flags of the whole material.
enum GrMaterialDescFlags : uint32_t {
    kGrDescTestsAlpha = 0x2,             // see kGrMaterialTestsAlpha
    kGrDescFrontClockwise = 0x4,         // clockwise triangles are front faces; others are culled
    kGrDescFrontCounterClockwise = 0x8,  // counter-clockwise triangles are front faces
    kGrDescTwoSided = 0x10,
    kGrDescNoColor = 0x20,
    kGrDescOnlyAlpha = 0x40,
    kGrDescNoDepthTest = 0x80,
    kGrDescNoDepthWrite = 0x100,
    kGrDescTwoLights = 0x800,   // see kGrMaterialTwoLights
    kGrDescHalfLight = 0x1000,  // see kGrMaterialHalfLight
    kGrDescBump = 0x4000,
    kGrDescFarthest = 0x8000,  // drawn behind everything, whatever its depth
    kGrDescReadsTint = 0x20000,
    kGrDescOverBlack = 0x40000,  // see kGrStageOverBlack
    kGrDescLit = 0x80000,
    kGrDescGeneratedCoords = 0x100000,
    kGrDescNeedsFrame = 0x200000,  // needs vertices with normal, tangent and binormal
    kGrDescOrderDependent = 0x400000,
    kGrDescCountsUp = 0x800000,  // see kGrMaterialCountsUp
    kGrDescCountsDown = 0x1000000,
    kGrDescWhereCounted = 0x2000000,
    kGrDescTranslucent = 0x4000000,
    kGrDescHasPrograms = 0x10000000,
    kGrDescNeedsVertexShader = 0x20000000,
    kGrDescHasWireframe = 0x40000000,  // some stages are wireframes (kGrStageWireframe)
};

constexpr uint32_t kGrStageKeep = 16;  // an operation: keeps the result of the earlier stages
// Operations like 1, 2, 4, 5, 7 and 8 in GrBlend, but with the alpha of the earlier stages instead of the texture's.
constexpr uint32_t kGrStageLowestEarlierAlphaOp = 17, kGrStageHighestEarlierAlphaOp = 22;
constexpr uint32_t kGrStageBumpOp = 23;   // the highest operation: shifts the texture coordinates of the next stage
constexpr uint32_t kGrStagePassEnd = 24;  // alphaOp of the record that ends a pass
// Fills fields that have no meaning: the coordSet of a stage without texture, and several in the record that ends a
// pass.
constexpr int32_t kGrStageUnused = 0x7FFFFFFF;
// Generated coordinates, in view space.
constexpr int32_t kGrStageCoordsFromPosition = -1, kGrStageCoordsFromNormal = -2, kGrStageCoordsFromReflection = -3;

struct GrStageRecord {
    uint32_t inputs;
    uint32_t colorOp;  // in the record that ends a pass: the blend code
    uint32_t alphaOp;
    uint32_t flags;
    int32_t texture;  // its index in the material's textures, or -1
    int32_t coordSet;
    int32_t transform;
    GrPixelProgramId pixelProgram;  // only set in the record that ends a pass with programs
    GrVertexProgramId vertexProgram;
    bool operator==(const GrStageRecord&) const = default;
};

struct GrStageLayers {
    uint32_t count;
    const uint32_t* ops;
    const uint32_t* flags;
};
// Splits a material's layers into passes, and writes the records of one pass. Before the call, `counts` says for each
// earlier pass how many records it got, and for each other pass how many it can have. The entry for this pass receives
// the number of records written. Returns false if the layers are invalid, or don't fit.
bool GrStagePlan(const GrStageLayers& layers, uint32_t pass, uint32_t* counts, GrStageRecord* records, bool& isLast);
