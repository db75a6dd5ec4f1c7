// How a surface is drawn: its textures, how they combine, and when it is drawn. Equal materials are shared, so it is
// cheap to create the same one again.
//
//     const GrMaterialStage stage = {.texture = texture, .op = kGrBlendByAlpha};
//     HGrMaterial material = GrMaterialCreate({&stage, 1});
#pragma once

#include <span>

#include "Engine/Graphics/GrTypes.h"

enum GrMaterialFlags : uint32_t {
    kGrMaterialTestsAlpha = 0x1,       // with Direct3D 8: transparent pixels write no depth, whatever the blend
    kGrMaterialWaitForTextures = 0x2,  // not drawn until all its textures are loaded
    kGrMaterialSameDepth = 0x4,        // drawn only on surfaces that were drawn earlier, at exactly their depth
    kGrMaterialNoColor = 0x8,          // writes only depth
    kGrMaterialOnlyAlpha = 0x10,
    kGrMaterialIgnoresDepth = 0x20,
    kGrMaterialKeepsDepth = 0x40,  // writes no depth, so things behind it can still be drawn
    kGrMaterialTwoSided = 0x80,
    kGrMaterialIgnoresHaze = 0x100,
    kGrMaterialIsJagged = 0x200,    // drawn without anti-aliasing
    kGrMaterialTwoLights = 0x400,   // gives shaders a second colour: the light without directional lights
    kGrMaterialWrapsLight = 0x800,  // light reaches around to the far side
    kGrMaterialOnlyPointLights = 0x1000,
    kGrMaterialHalfColors = 0x2000,  // halves the colours of the model's parts
    kGrMaterialHalfLight = 0x4000,   // halves the light; only for materials from files
    kGrMaterialFarthest = 0x8000,    // drawn behind everything, whatever its depth
    // Sorts translucent triangles from far to near, by the depth of their nearest corner, their middle or their
    // farthest corner.
    kGrMaterialSortsByNearest = 0x20000,
    kGrMaterialSortsByMiddle = 0x40000,
    kGrMaterialSortsByFarthest = 0x80000,
    kGrMaterialSorts = 0xE0000,  // any of these three flags
    // Stencil shadow volumes: front faces count up, back faces count down, and the shadow is drawn where the count is
    // above 0.
    kGrMaterialCountsUp = 0x100000,
    kGrMaterialCountsDown = 0x200000,
    kGrMaterialWhereCounted = 0x400000,
    // For flat pictures on the screen, such as the interface.
    kGrMaterialOnScreen = kGrMaterialIgnoresDepth | kGrMaterialKeepsDepth | kGrMaterialTwoSided |
                          kGrMaterialIgnoresHaze | kGrMaterialIsJagged,
    // Materials made from programs have to set these flags. For those made from stages, they follow from what the
    // stages read.
    kGrMaterialReadsTint = 0x800000,
    kGrMaterialLit = 0x1000000,
};

// When a material is drawn, from 1 to 16. Opaque materials come first, sorted from near to far, then the others, from
// far to near.
enum GrSortOrder : uint32_t {
    kGrSortByMaterial = 0,  // the material decides
    kGrSortOpaque = 2,
    kGrSortLastOpaque = 3,
    kGrSortTranslucent = 11,
    kGrSortCountsUp = 12,
    kGrSortCountsDown = 13,
    kGrSortWhereCounted = 14,
    kGrSortLate = 15,     // after everything translucent
    kGrSortOverlay = 16,  // drawn only when asked for; see GrDeviceRenderModels
};

// How a texture is blended with those before it, or a pass with the picture. Content also uses the numbers up to 15
// that have no name here.
enum GrBlend : uint32_t {
    kGrBlendReplace = 0,  // 1 and 2: the same, but only where the alpha is high (1) or low (2)
    kGrBlendAdd = 3,
    kGrBlendAddByAlpha = 4,
    kGrBlendByAlpha = 7,      // 8: by the inverted alpha
    kGrBlendMultiplied = 11,  // for premultiplied alpha
    kGrBlendModulate = 13,
    kGrBlendModulateTwice = 14,  // middle grey changes nothing
    kGrBlendDarken = 15,         // the brighter the texture, the darker the result
};

// One texture of a material.
struct GrMaterialStage {
    HGrTexture texture;
    uint32_t op = kGrBlendReplace;
    uint32_t flags = 0;     // GrStageFlags
    int32_t coordSet = 0;   // negative: generated from the position (-1), normal (-2) or reflection (-3)
    int32_t transform = 0;  // index of the model's texture transform, used with kGrStageHasTransform
};
HGrMaterial GrMaterialCreate(std::span<const GrMaterialStage> stages, uint32_t flags = 0,
                             uint32_t sortOrder = kGrSortByMaterial);

// A stage exactly as the device gets it.
struct GrDeviceStage {
    HGrTexture texture;  // may be null
    uint32_t inputs;     // GrStageInputs
    uint32_t colorOp;    // GrBlend, or an operation from GrStage.h
    uint32_t alphaOp;
    uint32_t flags = 0;
    int32_t coordSet = 0;
    int32_t transform = -1;
};
struct GrMaterialPass {
    uint32_t blendCode;  // GrBlend
    std::span<const GrDeviceStage> states;
};
HGrMaterial GrMaterialCreateWithStates(std::span<const GrMaterialPass> passes, uint32_t flags = 0,
                                       uint32_t sortOrder = kGrSortByMaterial);

// A pass with its own shader programs.
struct GrMaterialProgramPass {
    HGrMaterialProgram pixel;
    HGrMaterialProgram vertex;  // may be null
    uint32_t blendCode;
    std::span<const GrMaterialStage> stages;  // their `op` is ignored
};
enum class GrProgramKind : uint32_t { kPixel, kVertex };
// `tokens` is the program's binary code, and `constants` has the names of the constants in it.
HGrMaterialProgram GrMaterialProgramCreate(GrProgramKind kind, std::span<const uint8_t> tokens,
                                           std::span<const char* const> constants = {});
HGrMaterial GrMaterialCreateFromPrograms(std::span<const GrMaterialProgramPass> passes, uint32_t flags = 0,
                                         uint32_t sortOrder = kGrSortByMaterial);

// Materials from files, which the content's tools make. For each texture transform that the file uses, `transforms` has
// the index of the model's transform.
HGrMaterial GrMaterialCreateFromFile(const char16_t* name, std::span<const HGrTexture> textures,
                                     std::span<const uint32_t> transforms = {}, uint32_t flags = 0);
HGrMaterial GrMaterialCreateFromData(std::span<const uint8_t> file, std::span<const HGrTexture> textures,
                                     std::span<const uint32_t> transforms = {}, uint32_t flags = 0);
// Waits for the material's file. Returns false if the file is missing, or if the material needs more textures or
// transforms than it was given.
bool GrMaterialIsValid(HGrMaterial material);
bool GrMaterialIsReady(HGrMaterial material);  // whether it can be drawn yet
