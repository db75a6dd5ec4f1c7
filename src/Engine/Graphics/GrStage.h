// How a material combines its textures: one record a texture stage, closed by one that ends the pass. Materials of
// every kind end in these records; a back-end turns them into device state.
#pragma once

#include "Engine/Graphics/GrTypes.h"

// What a stage reads. In the first record of a pass, 6 bits further up, its second argument.
enum GrStageInputs : uint32_t {
    kGrInputTextureColor = 0x1,
    kGrInputTextureAlpha = 0x2,
    kGrInputTintColor = 0x4,
    kGrInputTintAlpha = 0x8,
    kGrInputLightColor = 0x10,
    kGrInputLightAlpha = 0x20,
    kGrInputTint = 0x30C,  // either, as either argument
    kGrInputLight = 0xC30,
};

enum GrStageFlags : uint32_t {
    // How it takes in the input that the next flags choose: at most one of the three.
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
    kGrStageProjected = 0x1000,  // generated coordinates, divided by the last one
    kGrStageAnisotropic = 0x2000,
    kGrStageSofter = 0x4000,         // by half a mip level
    kGrStageSharper = 0x8000,        // by half a mip level
    kGrStageOneLevel = 0x10000,      // never blends two mip levels
    kGrStageBlendsLevels = 0x20000,  // always does, whatever the settings say
    kGrStageOpaque = 0x40000,        // it doesn't make the material translucent
    kGrStageLit = 0x80000,           // carried to the later stages of the pass and to its end
    kGrStageTintIsSecond = 0x100000,
    kGrStageSecondSet = 0x200000,
    kGrStageSplit = 0x400000,  // starts a new chunk; carried like kGrStageLit
    kGrStageBump = 0x800000,
    kGrStageNoCoords = 0x1000000,
};

// Of the whole material.
enum GrMaterialDescFlags : uint32_t {
    kGrDescTestsAlpha = 0x2,             // whatever the blend codes say
    kGrDescFrontClockwise = 0x4,         // so the others are culled
    kGrDescFrontCounterClockwise = 0x8,  // likewise
    kGrDescTwoSided = 0x10,
    kGrDescNoColor = 0x20,
    kGrDescOnlyAlpha = 0x40,
    kGrDescNoDepthTest = 0x80,
    kGrDescNoDepthWrite = 0x100,
    kGrDescTwoLights = 0x800,  // ambient and point lights alone, in a colour of their own
    kGrDescHalfColors = 0x1000,
    kGrDescBump = 0x4000,
    kGrDescFarthest = 0x8000,  // behind everything, whatever its depth
    kGrDescReadsTint = 0x20000,
    kGrDescTintIsSecond = 0x40000,
    kGrDescLit = 0x80000,
    kGrDescGeneratedCoords = 0x100000,
    kGrDescNeedsFrame = 0x200000,  // vertices with normal, tangent and binormal
    kGrDescOrderDependent = 0x400000,
    kGrDescCountsUp = 0x800000,  // what a pixel is covered by, for shadows that have a volume
    kGrDescCountsDown = 0x1000000,
    kGrDescWhereCounted = 0x2000000,
    kGrDescTranslucent = 0x4000000,
    kGrDescHasPrograms = 0x10000000,
    kGrDescNeedsVertexShader = 0x20000000,
    kGrDescSplit = 0x40000000,
};

constexpr uint32_t kGrStageKeep = 16;           // as operation: what the stages before made goes on
constexpr uint32_t kGrStageBumpOp = 23;         // the last operation: moves the next stage's coordinates
constexpr uint32_t kGrStagePassEnd = 24;        // alphaOp of the record that ends a pass
constexpr int32_t kGrStageUnused = 0x7FFFFFFF;  // coordSet of a stage without texture
constexpr int32_t kGrStageGeneratedCoordsA = -2, kGrStageGeneratedCoordsB = -3;  // coordSets that no vertex has

struct GrStageRecord {
    uint32_t inputs;
    uint32_t colorOp;  // at a pass end: the pass's blend code
    uint32_t alphaOp;
    uint32_t flags;
    int32_t texture;  // its place in the material's textures, or -1
    int32_t coordSet;
    int32_t transform;
    GrPixelProgramId pixelProgram;  // at the pass ends of materials made from programs
    GrVertexProgramId vertexProgram;
    bool operator==(const GrStageRecord&) const = default;
};

// Splits layers into passes. `counts` holds how many records a pass can have at most, and for the passes before `pass`
// how many they got; it receives the number of this one. False: the layers make no sense, or don't fit.
struct GrStageLayers {
    uint32_t count;
    const uint32_t* ops;
    const uint32_t* flags;
};
bool GrStagePlan(const GrStageLayers& layers, uint32_t pass, uint32_t* counts, GrStageRecord* records, bool& isLast);
