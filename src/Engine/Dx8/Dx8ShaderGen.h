// Vertex shaders for Direct3D 8: generated for the items that are drawn, or linked from the materials' own programs.
//
// Every constant has an id, and gets the register of the same number if that is free.
#pragma once

#include "Engine/Dx/DxFvf.h"
#include "Engine/Graphics/GrDdi.h"

enum Dx8ConstantId : uint32_t {
    kDx8WorldViewProj = 0,  // a matrix has an id for each row
    kDx8World = 4,
    kDx8View = 7,
    kDx8WorldView = 10,
    kDx8ViewProj = 13,
    kDx8LightAmbient = 17,
    // kDx8LightDir to kDx8LightPointDiffuse have eight ids each, one per light.
    kDx8LightDir = 18,
    kDx8LightDirDiffuse = 26,
    kDx8LightPoint = 34,         // w: the light's strength
    kDx8LightPointDiffuse = 42,  // w: the light's range
    kDx8TexTransform = 50,       // four rows for each stage
    kDx8HazeColor = 66,
    kDx8HazeParams = 67,
    kDx8HazeHeight = 68,
    kDx8Camera = 69,
    kDx8Color = 70,    // the texture factor
    kDx8Numbers = 71,  // 0, 0.5, 1, 2
    kDx8Half = 72,     // kDx8Half and kDx8One are only for the materials' own programs
    kDx8One = 73,
    kDx8BoneScale = 74,
    kDx8Bones = 75,             // bones use all registers from this one on
    kDx8BuiltInConstants = 96,  // the number of registers; from here on: constants that the game registers
};

struct Dx8Constant {
    uint32_t id, registerNumber;
    bool operator==(const Dx8Constant&) const = default;
};

// The matrices that a shader reads, and whether it reads the camera's position. Most matrices have to be computed for
// each item, so those that the shader doesn't need are skipped.
enum Dx8Use : uint32_t {
    kDx8UsesCamera = 0x1,
    kDx8UsesView = 0x2,
    kDx8UsesViewProj = 0x4,
    kDx8UsesWorld = 0x8,
    kDx8UsesWorldView = 0x10,
    kDx8UsesWorldViewProj = 0x20,
};

struct Dx8ShaderCode {
    Array<uint32_t> tokens;
    Array<Dx8Constant> constants;  // sorted by register
    uint32_t uses = 0;             // Dx8Use
};

// kDistance grows with the depth, kRadial with the distance from the camera.
enum class Dx8Haze : uint32_t { kDistance, kHeight, kNone, kRadial };

constexpr uint32_t kDx8MostStages = 7;             // more than DxCompileMaterial ever puts into a pass
constexpr uint32_t kDx8MostTextureTransforms = 4;  // there are no registers for more

// The properties of an item that determine its vertex shader. Dx8VsKeyHash reads its bytes, so there must be no
// padding. That is why truth values are stored as uint32_t.
struct Dx8VsKey {
    bool operator==(const Dx8VsKey&) const = default;

    struct Stage {
        bool operator==(const Stage&) const = default;

        uint32_t source;     // D3DTSS_TEXCOORDINDEX
        uint32_t transform;  // D3DTSS_TEXTURETRANSFORMFLAGS
    };
    DxFvf format = 0;
    Dx8Haze haze = Dx8Haze::kNone;
    uint32_t directionalLights = 0, pointLights = 0;
    uint32_t hasSecondColor = false;  // the second colour holds the light without the directional lights
    uint32_t isFarthest = false;      // draws everything on the far plane
    Stage stages[kDx8MostStages] = {{0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}, {5, 0}, {6, 0}};
    GrVertexProgramId program;  // none: the shader is generated
};

Dx8ShaderCode Dx8ShaderGenerate(const Dx8VsKey& key);

// Returns the number of a constant that isn't built in. A new name is registered.
using Dx8FindConstant = uint32_t (*)(const char* name, uint32_t registers);
Dx8ShaderCode Dx8ShaderLink(const Dx8VsKey& key, const GrProgramCode& program, Dx8FindConstant find);
Dx8ShaderCode Dx8ShaderLinkPixel(const GrProgramCode& program, Dx8FindConstant find);
