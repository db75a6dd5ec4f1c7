// Vertices without a shader of their own: the device transforms and lights them, and computes texture coordinates and
// fog. A shader is written for each combination of that.
#pragma once

#include <span>

#include "Host/D3D/D3DShaderText.h"
#include "Host/D3D/D3DState.h"
#include "Host/D3D/D3DVertexLayout.h"

// Where the written shaders find their values. Matrices are kept in rows.
enum D3DFixedConstant : uint32_t {
    kD3DFixedToScreen = kD3DVertexConstants8,
    kD3DFixedToViewer = kD3DFixedToScreen + 4,
    kD3DFixedNormals = kD3DFixedToViewer + 3,
    kD3DFixedFog = kD3DFixedNormals + 3,  // x: for each unit of depth; y: at the viewer
    kD3DFixedAmbient,
    kD3DFixedTextures,                                    // three rows for each stage
    kD3DFixedLights = kD3DFixedTextures + 3 * kD3DStages  // x, y, z of three registers: its place, or the way to it;
                                                          // diffuse; ambient. w: range, attenuation
};
constexpr uint32_t kD3DFixedLightSize = 3;
static_assert(kD3DFixedLights + kD3DFixedLightSize * kD3DLights <= kD3DVertexConstants);

// All that such a shader's text depends on.
struct D3DFixedKey {
    auto operator<=>(const D3DFixedKey&) const = default;

    struct Stage {
        auto operator<=>(const Stage&) const = default;

        uint32_t source;       // a texture set of the vertex, or a D3DTextureSource
        uint32_t coordinates;  // that the transform makes; 0: there is no transform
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

    bool SetTransform(uint32_t transform, const float (&matrix)[4][4]);
    bool SetLight(uint32_t index, const D3DLight& light);
    bool EnableLight(uint32_t index, bool isOn);

    D3DFixedKey GetKey(const D3DState& state, bool hasPixelShader) const;
    // What its shader reads, from register kD3DVertexConstants8 on.
    std::span<const float> GetConstants(const D3DState& state, const D3DFixedKey& key);

private:
    Matrix m_world, m_view, m_projection, m_textures[kD3DStages];
    D3DLight m_lights[kD3DLights]{};
    uint32_t m_lightsOn = 0;  // a bit for each
    float m_constants[kD3DVertexConstants - kD3DVertexConstants8][4]{};
};
