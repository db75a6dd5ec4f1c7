// The device's states, and how they translate to OpenGL. Materials from files can set them to any number; invalid
// values count as the default.
#pragma once

#include "Host/D3D/D3DGl.h"
#include "Host/D3D/D3DShaderText.h"

struct D3DSamplerKey {  // all settings of a sampler
    auto operator<=>(const D3DSamplerKey&) const = default;

    uint32_t addressU, addressV, magFilter, minFilter, mipFilter, lodBias, anisotropy;
};

class D3DState {
public:
    D3DState();  // sets all states to Direct3D's defaults

    void StoreRenderState(uint32_t state, uint32_t value);
    void StoreSamplerState(uint32_t sampler, uint32_t state, uint32_t value);
    void StoreStageState(uint32_t stage, uint32_t state, uint32_t value);

    uint32_t GetRenderState(uint32_t state) const { return m_render[state]; }
    uint32_t GetStageState(uint32_t stage, uint32_t state) const { return m_stages[stage][state]; }
    D3DGlRenderStates GetGlRenderStates() const;
    D3DSamplerKey GetSamplerKey(uint32_t sampler) const;
    // The key contains all texture stages if there is a pixel shader, and otherwise only those that are in use.
    D3DPixelKey GetPixelKey(const D3DTextureKind (&textures)[kD3DStages], bool hasShader) const;
    void GetSettings(const D3DViewport& viewport, float (&settings)[kD3DSettings][4]) const;

private:
    uint32_t m_render[256]{};               // by D3DRenderState
    uint32_t m_samplers[kD3DStages][16]{};  // by D3DSamplerState
    uint32_t m_stages[kD3DStages][32]{};    // by D3DTextureStageState
};

void D3DSetColor(float (&values)[4], D3DColor color);
GLuint D3DMakeSampler(const D3DSamplerKey& key);
