// Writes the vertex shaders of materials that bring none of their own: transformation, lights, haze, and coordinates
// for each texture.
#pragma once

#include <span>

#include "Base/rtl/Array.h"
#include "Engine/Dx/DxFvf.h"

// The constants that a shader can name. Those that the game registers follow the built-in ones.
enum Dx9ConstantId : uint32_t {
    kDx9Projection = 0,
    kDx9View = 1,
    kDx9ViewProj = 2,
    kDx9World = 3,
    kDx9WorldView = 4,
    kDx9WorldViewProj = 5,
    kDx9LightAmbient = 6,
    kDx9LightDirDiffuse = 7,  // eight of each
    kDx9LightDirDir = 15,
    kDx9LightPtDiffuse = 23,
    kDx9LightPtPos = 31,
    kDx9TexTrans = 39,
    kDx9CameraPosition = 47,
    kDx9ModelColor = 48,
    kDx9Time = 49,
    kDx9HazeColor = 50,
    kDx9HazeHeight = 51,
    kDx9HazeParams = 52,
    kDx9Bones = 53,
    kDx9BuiltInConstants = 54,
};

struct Dx9Constant {
    uint32_t id;
    uint16_t first, count;  // registers
};

// What is drawn decides the shader: how many lights (three bits for each kind) and what haze, and what the material
// does with the light.
enum Dx9VsKey : uint32_t {
    kDx9VsDirectional = 0x1,
    kDx9VsPoint = 0x8,
    kDx9VsHazeHeight = 0x40,
    kDx9VsNoHaze = 0x80,
    kDx9VsHaze = 0xC0,
    kDx9VsMainLight = 0x100,    // the first light has a colour output of its own
    kDx9VsOtherLights = 0x200,  // and the others the second
    kDx9VsViewAngle = 0x400,    // brighter where the surface faces the viewer
    kDx9VsWrapped = 0x800,      // light reaches around edges
    kDx9VsHalfColors = 0x1000,
};
constexpr uint32_t kDx9MostLights = 7;  // of each kind
constexpr uint32_t kDx9VsLightingShift = 8;

// Where an output gets its coordinates.
enum Dx9TexCoordDesc : uint32_t {
    kDx9CoordSource = 0xF,  // a texture set of the vertex up to 7; beyond, a vector that is computed:
    kDx9CoordEye = 8,
    kDx9CoordHalf = 9,
    kDx9CoordLight = 10,
    kDx9CoordNormal = 11,
    kDx9CoordPosition = 12,
    kDx9CoordDepth = 13,
    kDx9CoordTangentSpace = 0x10,  // none: the model's own space
    kDx9CoordViewSpace = 0x20,
    kDx9CoordWorldSpace = 0x30,
    kDx9CoordProjected = 0x100,  // all four components
    kDx9CoordThree = 0x200,
    kDx9CoordSphere = 0x400,
    kDx9CoordReflected = 0x2000,
    kDx9CoordTransform2 = 0x8000,  // with the output's texture transform, of two or three components
    kDx9CoordTransform3 = 0x10000,
    kDx9CoordAsColor = 0x20000,
    kDx9CoordSwapped = 0x40000,  // x and w of such a colour
    kDx9NoCoords = 0xFFFFFFFF,
};
constexpr uint32_t kDx9MostCoords = 7;

constexpr uint32_t kDx9FirstBone = 53;  // the register; what lies before is for all other constants

// False: this takes more constants than there are registers.
bool Dx9ShaderGenerate(Array<uint32_t>& tokens, Array<Dx9Constant>& constants, uint32_t key, DxFvf format,
                       std::span<const uint32_t> coords, uint32_t boneCapacity);
