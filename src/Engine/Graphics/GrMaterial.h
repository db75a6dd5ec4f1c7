// How a surface is drawn: its textures, how they combine, and when it is drawn. Equal materials are one object, so
// making the same one again is cheap.
//
//     const GrMaterialStage stage = {.texture = texture, .op = kGrBlendByAlpha};
//     HGrMaterial material = GrMaterialCreate({&stage, 1});
#pragma once

#include <span>

#include "Engine/Graphics/GrTypes.h"

enum GrMaterialFlags : uint32_t {
    kGrMaterialTestsAlpha = 0x1,       // clear pixels leave no depth, however it blends
    kGrMaterialWaitForTextures = 0x2,  // not drawn before all its textures are there
    kGrMaterialSameDepth = 0x4,        // only over what was drawn in the same place
    kGrMaterialNoColor = 0x8,          // it shows in the depth alone
    kGrMaterialOnlyAlpha = 0x10,
    kGrMaterialIgnoresDepth = 0x20,
    kGrMaterialKeepsDepth = 0x40,  // what lies behind it can still be drawn
    kGrMaterialTwoSided = 0x80,
    kGrMaterialIgnoresHaze = 0x100,
    kGrMaterialIsJagged = 0x200,   // without anti-aliasing
    kGrMaterialTwoLights = 0x400,  // ambient and point lights alone, in the second colour
    kGrMaterialWrapsLight = 0x800,
    kGrMaterialOnlyPointLights = 0x1000,
    kGrMaterialHalfColors = 0x2000,  // of the model's parts
    kGrMaterialHalfLight = 0x4000,   // files only
    kGrMaterialFarthest = 0x8000,    // behind everything, whatever its depth
    // Translucent triangles, the farthest first: by which corner.
    kGrMaterialSortsByNearest = 0x20000,
    kGrMaterialSortsByMiddle = 0x40000,
    kGrMaterialSortsByFarthest = 0x80000,
    kGrMaterialSorts = 0xE0000,  // any of these
    // For shadows that have a volume: their fronts and backs are counted, and the shade lies where a front is left.
    kGrMaterialCountsUp = 0x100000,
    kGrMaterialCountsDown = 0x200000,
    kGrMaterialWhereCounted = 0x400000,
    // For what lies on the screen.
    kGrMaterialOnScreen = kGrMaterialIgnoresDepth | kGrMaterialKeepsDepth | kGrMaterialTwoSided |
                          kGrMaterialIgnoresHaze | kGrMaterialIsJagged,
    // For materials made from programs; those of stages tell it by what they read.
    kGrMaterialReadsTint = 0x800000,
    kGrMaterialLit = 0x1000000,
};

// When a material is drawn, 1 to 16: what is opaque, the nearest first, then the rest, the farthest first.
enum GrSortOrder : uint32_t {
    kGrSortByMaterial = 0,  // chooses one of the others
    kGrSortOpaque = 2,
    kGrSortLastOpaque = 3,
    kGrSortTranslucent = 11,
    kGrSortCountsUp = 12,
    kGrSortCountsDown = 13,
    kGrSortWhereCounted = 14,
    kGrSortLate = 15,     // over all that is translucent
    kGrSortOverlay = 16,  // drawn only when asked for; see GrDeviceRenderModels
};

// How a texture is laid over those before it, and a pass over the picture. Content also has those between, up to 15.
enum GrBlend : uint32_t {
    kGrBlendReplace = 0,
    kGrBlendAdd = 3,
    kGrBlendAddByAlpha = 4,
    kGrBlendByAlpha = 7,
    kGrBlendMultiplied = 11,  // the same, for colours that hold their alpha already
    kGrBlendModulate = 13,
    kGrBlendModulateTwice = 14,  // middle grey changes nothing
    kGrBlendDarken = 15,         // the brighter, the more
};

// One texture of a material.
struct GrMaterialStage {
    HGrTexture texture;
    uint32_t op = kGrBlendReplace;
    uint32_t flags = 0;    // GrStageFlags
    int32_t coordSet = 0;  // -1 none, -2 and -3 generated ones
    int32_t transform = 0;
};
HGrMaterial GrMaterialCreate(std::span<const GrMaterialStage> stages, uint32_t flags = 0,
                             uint32_t sortOrder = kGrSortByMaterial);

// Stages given as they reach the device, pass by pass.
struct GrMaterialState {
    HGrTexture texture;  // may be null
    uint32_t inputs;     // GrStageInputs
    uint32_t colorOp;
    uint32_t alphaOp;
    uint32_t flags = 0;
    int32_t coordSet = 0;
    int32_t transform = -1;
};
struct GrMaterialPass {
    uint32_t blendCode;  // GrBlend
    std::span<const GrMaterialState> states;
};
HGrMaterial GrMaterialCreateWithStates(std::span<const GrMaterialPass> passes, uint32_t flags = 0,
                                       uint32_t sortOrder = kGrSortByMaterial);

// Passes drawn by programs of their own.
struct GrMaterialProgramPass {
    HGrMaterialProgram pixel;
    HGrMaterialProgram vertex;  // may be null
    uint32_t blendCode;
    std::span<const GrMaterialStage> stages;  // their ops don't count
};
enum class GrProgramKind : uint32_t { kPixel, kVertex };
HGrMaterialProgram GrMaterialProgramCreate(GrProgramKind kind, std::span<const uint8_t> tokens,
                                           std::span<const char* const> constants = {});
HGrMaterial GrMaterialCreateFromPrograms(std::span<const GrMaterialProgramPass> passes, uint32_t flags = 0,
                                         uint32_t sortOrder = kGrSortByMaterial);

// Materials made by the content's tools. The file numbers its texture transforms; `transforms` gives the model's for
// each.
HGrMaterial GrMaterialCreateFromFile(const char16_t* name, std::span<const HGrTexture> textures,
                                     std::span<const uint32_t> transforms = {}, uint32_t flags = 0);
HGrMaterial GrMaterialCreateFromData(std::span<const uint8_t> file, std::span<const HGrTexture> textures,
                                     std::span<const uint32_t> transforms = {}, uint32_t flags = 0);
bool GrMaterialIsValid(HGrMaterial material);  // false: its file is missing or doesn't fit. It waits for the file
bool GrMaterialIsReady(HGrMaterial material);
