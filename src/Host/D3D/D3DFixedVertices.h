// Fixed-function vertex processing. It transforms and lights vertices that have no shader, and computes their texture
// coordinates and fog. Each combination of these tasks gets a generated shader of its own.
#pragma once

#include <span>

#include "Host/D3D/D3DShaderText.h"
#include "Host/D3D/D3DState.h"
#include "Host/D3D/D3DVertexLayout.h"

// The constant registers of the generated shaders. A matrix takes one register for each of its columns.
enum D3DFixedConstant : uint32_t {
    kD3DFixedFirst = kD3DVertexConstants8,  // after the registers that the game can set
    kD3DFixedToScreen = kD3DFixedFirst,
    kD3DFixedToViewer = kD3DFixedToScreen + 4,
    kD3DFixedNormals = kD3DFixedToViewer + 3,
    kD3DFixedFog = kD3DFixedNormals + 3,  // fog = x * depth + y
    kD3DFixedAmbient,
    kD3DFixedTextures,  // three registers for each stage
    // Each light has three registers. Their x, y and z hold its position (or the direction to it), its diffuse colour
    // and its ambient colour. Their w hold its range, attenuation0 and attenuation1.
    kD3DFixedLights = kD3DFixedTextures + 3 * kD3DStages
};
constexpr uint32_t kD3DFixedLightSize = 3;
static_assert(kD3DFixedLights + kD3DFixedLightSize * kD3DLights <= kD3DVertexConstants);

// Everything that a generated shader's text depends on.
struct D3DFixedKey {
    auto operator<=>(const D3DFixedKey&) const = default;

    struct Stage {
        auto operator<=>(const Stage&) const = default;

        uint32_t source;            // a set of texture coordinates in the vertex, or a D3DTextureSource
        uint32_t transformedCount;  // how many coordinates the texture transform returns; 0: no transform
        bool isProjected;
    };
    Stage stages[kD3DStages];
    uint32_t stageCount;
    bool isLit, isNormalized;
    uint32_t directionalLights, pointLights;
    bool hasFog;
};
D3DShaderText D3DWriteFixedVertices(const D3DFixedKey& key);

class D3DFixedVertices {
public:
    struct Matrix {
        float m[4][4];
    };

    D3DFixedVertices();

    // SetTransform, SetLight and EnableLight return D3DERR_INVALIDCALL if there is no such matrix or light.
    D3DResult SetTransform(uint32_t transform, const float (&matrix)[4][4]);
    D3DResult SetLight(uint32_t index, const D3DLight& light);
    D3DResult EnableLight(uint32_t index, bool isOn);

    D3DFixedKey GetKey(const D3DState& state, bool hasPixelShader) const;
    // Returns the shader's constants, from register kD3DFixedFirst on.
    std::span<const float> GetConstants(const D3DState& state, const D3DFixedKey& key);

private:
    Matrix m_world, m_view, m_projection, m_textures[kD3DStages];
    D3DLight m_lights[kD3DLights]{};
    uint32_t m_lightsOn = 0;  // a bit for each light
    float m_constants[kD3DVertexConstants - kD3DFixedFirst][4]{};
};
