// Generates vertex shaders for materials without shaders of their own. These shaders transform and light the vertices,
// add the haze, and compute coordinates for each texture.
#pragma once

#include <span>

#include "Base/rtl/Array.h"
#include "Engine/Dx/DxFvf.h"

// The constants that a shader can name. Constants that the game registers follow these.
enum Dx9ConstantId : uint32_t {
    kDx9Projection = 0,
    kDx9View = 1,
    kDx9ViewProj = 2,
    kDx9World = 3,
    kDx9WorldView = 4,
    kDx9WorldViewProj = 5,
    kDx9LightAmbient = 6,
    // kDx9LightDirDiffuse to kDx9LightPtPos have eight ids each, one per light. kDx9TexTrans has eight, too, one per
    // output.
    kDx9LightDirDiffuse = 7,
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

// The key of a generated shader: the numbers of lights (three bits for each kind), the kind of haze, and how the
// material uses the light.
enum Dx9VsKey : uint32_t {
    kDx9VsDirectional = 0x1,
    kDx9VsPoint = 0x8,
    kDx9VsHazeHeight = 0x40,
    kDx9VsNoHaze = 0x80,
    kDx9VsHaze = 0xC0,  // mask for the kind of haze; 0: it only depends on the distance
    // Which lights go into which colour. Without kDx9VsOtherLights, the first colour contains all lights.
    kDx9VsMainLight = 0x100,    // the first light, in the first colour
    kDx9VsOtherLights = 0x200,  // all other lights, in the second colour
    kDx9VsViewAngle = 0x400,    // brighter where the surface faces the viewer
    kDx9VsWrapped = 0x800,      // light reaches around edges
    kDx9VsHalfColors = 0x1000,  // halves the colours that the light gives
};
constexpr uint32_t kDx9MostLights = 7;  // directional lights, and as many point lights; also the mask of three bits
inline uint32_t Dx9VsDirectionalLights(uint32_t key) { return key / kDx9VsDirectional & kDx9MostLights; }
inline uint32_t Dx9VsPointLights(uint32_t key) { return key / kDx9VsPoint & kDx9MostLights; }
constexpr uint32_t kDx9VsLightingShift = 8;  // the position of kDx9VsMainLight

// The source of an output's coordinates, and how they are changed.
enum Dx9TexCoordDesc : uint32_t {
    // Mask for the source. 0 to 7: a texture coordinate set of the vertex; above: a computed vector, kDx9CoordEye to
    // kDx9CoordDepth.
    kDx9CoordSource = 0xF,
    kDx9CoordEye = 8,
    kDx9CoordHalf = 9,
    kDx9CoordLight = 10,
    kDx9CoordNormal = 11,
    kDx9CoordPosition = 12,
    kDx9CoordDepth = 13,
    // The space of a computed vector. Without these flags, it is model space.
    kDx9CoordTangentSpace = 0x10,
    kDx9CoordViewSpace = 0x20,
    kDx9CoordWorldSpace = 0x30,
    kDx9CoordProjected = 0x100,     // writes all four components
    kDx9CoordThree = 0x200,         // writes three components
    kDx9CoordSphere = 0x400,        // turns a direction into a place on a sphere map
    kDx9CoordReflected = 0x2000,    // reflects the vector at the surface
    kDx9CoordTransform2 = 0x8000,   // applies the output's texture transform to two components
    kDx9CoordTransform3 = 0x10000,  // applies the output's texture transform to three components
    kDx9CoordAsColor = 0x20000,     // writes to a colour output
    kDx9CoordSwapped = 0x40000,     // swaps x and w of the colour
    kDx9NoCoords = 0xFFFFFFFF,
};
constexpr uint32_t kDx9MostCoords = 7;  // how many outputs a pass can have; materials never use the eighth stage

// The first register for bones. All other constants come before it. That kDx9Bones is the same number is a coincidence.
constexpr uint32_t kDx9FirstBoneRegister = 53;

// Returns false if the shader needs more constants than there are registers.
bool Dx9ShaderGenerate(Array<uint32_t>& tokens, Array<Dx9Constant>& constants, uint32_t key, DxFvf format,
                       std::span<const uint32_t> coords, uint32_t boneCapacity);
