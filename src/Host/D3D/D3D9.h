// Direct3D 9: every vertex goes through a vertex shader, and samplers have states of their own.
#pragma once

#include "Host/D3D/Direct3D.h"

class IDirect3DVertexDeclaration9 : public D3DObject {};
class IDirect3DVertexShader9 : public D3DObject {};
class IDirect3DPixelShader9 : public D3DObject {};

class IDirect3DDevice9 : public IDirect3DDevice {
public:
    // Render targets. Setting one also sets a viewport that covers it.
    virtual D3DResult SetRenderTarget(IDirect3DSurface* surface) = 0;
    virtual D3DResult SetDepthStencilSurface(IDirect3DSurface* surface) = 0;  // null: none
    virtual D3DResult CreateRenderTarget(uint32_t width, uint32_t height, D3DFormat format,
                                         IDirect3DSurface*& surface) = 0;
    virtual D3DResult CreateOffscreenPlainSurface(uint32_t width, uint32_t height, D3DFormat format,
                                                  IDirect3DSurface*& surface) = 0;  // in system memory
    virtual D3DResult StretchRect(IDirect3DSurface* from, IDirect3DSurface* to) = 0;
    virtual D3DResult GetRenderTargetData(IDirect3DSurface* target, IDirect3DSurface* memory) = 0;

    virtual D3DResult SetSamplerState(uint32_t sampler, uint32_t state, uint32_t value) = 0;

    // Shaders. A constant register holds four floats.
    virtual D3DResult CreateVertexShader(std::span<const uint32_t> tokens, IDirect3DVertexShader9*& shader) = 0;
    virtual D3DResult CreatePixelShader(std::span<const uint32_t> tokens, IDirect3DPixelShader9*& shader) = 0;
    virtual D3DResult SetVertexShader(IDirect3DVertexShader9* shader) = 0;
    virtual D3DResult SetPixelShader(IDirect3DPixelShader9* shader) = 0;
    virtual D3DResult SetVertexShaderConstantF(uint32_t firstRegister, std::span<const float> values) = 0;
    virtual D3DResult SetPixelShaderConstantF(uint32_t firstRegister, std::span<const float> values) = 0;

    // Geometry.
    virtual D3DResult CreateVertexDeclaration(std::span<const D3DVertexElement> elements,
                                              IDirect3DVertexDeclaration9*& declaration) = 0;
    virtual D3DResult SetVertexDeclaration(IDirect3DVertexDeclaration9* declaration) = 0;
    virtual D3DResult SetFVF(uint32_t format) = 0;
    virtual D3DResult SetIndices(IDirect3DBuffer* buffer) = 0;
    // `vertexCount` says how many vertices the indices refer to. OpenGL doesn't need it.
    virtual D3DResult DrawIndexedPrimitive(D3DPrimitive kind, uint32_t baseVertex, uint32_t vertexCount,
                                           uint32_t firstIndex, uint32_t count) = 0;
};

class IDirect3D9 : public IDirect3D {
public:
    virtual D3DResult CreateDevice(uint32_t adapter, uint32_t behavior, const D3DPresentParameters& parameters,
                                   IDirect3DDevice9*& device) = 0;
};

IDirect3D9* Direct3DCreate9();  // null: OpenGL 3.3 isn't available
