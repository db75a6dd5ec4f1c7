// Direct3D 8: vertices go through a vertex shader or are transformed and lit by the device itself.
//
// Direct3D 9's sampler states are texture stage states here, from D3DTSS_ADDRESSU to D3DTSS_MAXANISOTROPY.
#pragma once

#include "Host/D3D/Direct3D.h"

class IDirect3DDevice8 : public IDirect3DDevice {
public:
    // Render targets. Setting one also sets a viewport that covers it.
    virtual D3DResult GetRenderTarget(IDirect3DSurface*& surface) = 0;
    virtual D3DResult SetRenderTarget(IDirect3DSurface* surface, IDirect3DSurface* depth) = 0;  // `depth` may be null
    virtual D3DResult CreateImageSurface(uint32_t width, uint32_t height, D3DFormat format,
                                         IDirect3DSurface*& surface) = 0;  // in system memory
    // Copies the whole surface. `to` may be in system memory.
    virtual D3DResult CopyRects(IDirect3DSurface* from, IDirect3DSurface* to) = 0;

    // Returns whether the device can draw with its current states, and how many passes it needs for that.
    virtual D3DResult ValidateDevice(uint32_t& passes) = 0;

    // Shaders have handles, which are never 0. A constant register holds four floats.
    virtual D3DResult CreateVertexShader(std::span<const D3DVertexInput> declaration, std::span<const uint32_t> tokens,
                                         uint32_t& shader) = 0;
    // If the argument is a D3DFvf, the device itself transforms the vertices.
    virtual D3DResult SetVertexShader(uint32_t shaderOrFormat) = 0;
    virtual D3DResult DeleteVertexShader(uint32_t shader) = 0;
    virtual D3DResult SetVertexShaderConstant(uint32_t firstRegister, std::span<const float> values) = 0;
    virtual D3DResult CreatePixelShader(std::span<const uint32_t> tokens, uint32_t& shader) = 0;
    virtual D3DResult SetPixelShader(uint32_t shader) = 0;  // 0: use the texture stages
    virtual D3DResult DeletePixelShader(uint32_t shader) = 0;
    virtual D3DResult SetPixelShaderConstant(uint32_t firstRegister, std::span<const float> values) = 0;

    // Settings for vertices without a shader. Vectors are rows, so a matrix has its translation in the last row. The
    // device's material can't be set: it is always white.
    virtual D3DResult SetTransform(uint32_t transform, const float (&matrix)[4][4]) = 0;  // D3DTransform
    virtual D3DResult SetLight(uint32_t index, const D3DLight& light) = 0;
    virtual D3DResult LightEnable(uint32_t index, bool isOn) = 0;

    virtual D3DResult SetIndices(IDirect3DBuffer* buffer, uint32_t baseVertex) = 0;
    // `vertexCount` says how many vertices the indices refer to. OpenGL doesn't need it.
    virtual D3DResult DrawIndexedPrimitive(D3DPrimitive kind, uint32_t vertexCount, uint32_t firstIndex,
                                           uint32_t count) = 0;
};

class IDirect3D8 : public IDirect3D {
public:
    virtual D3DResult CreateDevice(uint32_t adapter, uint32_t behavior, const D3DPresentParameters& parameters,
                                   IDirect3DDevice8*& device) = 0;
};

IDirect3D8* Direct3DCreate8();  // null: OpenGL 3.3 isn't available
