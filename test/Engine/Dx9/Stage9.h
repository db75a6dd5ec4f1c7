// The test fixtures of Stage.h for Direct3D 9.
#pragma once

#include "Engine/Dx9/Dx9Ddi.h"
#include "Engine/Dx9/Dx9Dev.h"
#include "test/Engine/Dx/Stage.h"

struct FakeDevice9 : FakeDevice<IDirect3DDevice9> {
    using FakeDevice::FakeDevice;

    D3DResult SetRenderTarget(IDirect3DSurface*) override { return g_fake.Add("SetRenderTarget"); }
    D3DResult SetDepthStencilSurface(IDirect3DSurface* surface) override {
        return g_fake.Add("SetDepthStencilSurface %d", surface != nullptr);
    }
    D3DResult CreateRenderTarget(uint32_t w, uint32_t h, D3DFormat format, IDirect3DSurface*& surface) override {
        surface = new FakeSurface({format, w, h});
        return D3D_OK;
    }
    D3DResult CreateOffscreenPlainSurface(uint32_t w, uint32_t h, D3DFormat format,
                                          IDirect3DSurface*& surface) override {
        surface = new FakeSurface({format, w, h});
        return D3D_OK;
    }
    D3DResult StretchRect(IDirect3DSurface*, IDirect3DSurface*) override { return D3D_OK; }
    D3DResult GetRenderTargetData(IDirect3DSurface*, IDirect3DSurface*) override { return D3D_OK; }

    D3DResult SetSamplerState(uint32_t sampler, uint32_t state, uint32_t value) override {
        return g_fake.Add("SetSamplerState %u %u %u", sampler, state, value);
    }

    D3DResult CreateVertexShader(std::span<const uint32_t> tokens, IDirect3DVertexShader9*& shader) override {
        g_fake.Add("CreateVertexShader %zu", tokens.size());
        if (g_fake.refusedShaders && g_fake.refusedShaders--) return D3DERR_INVALIDCALL;
        shader = new FakeObject<IDirect3DVertexShader9>;
        return D3D_OK;
    }
    D3DResult CreatePixelShader(std::span<const uint32_t> tokens, IDirect3DPixelShader9*& shader) override {
        g_fake.Add("CreatePixelShader %zu", tokens.size());
        if (g_fake.refusedShaders && g_fake.refusedShaders--) return D3DERR_INVALIDCALL;
        shader = new FakeObject<IDirect3DPixelShader9>;
        return D3D_OK;
    }
    D3DResult SetVertexShader(IDirect3DVertexShader9*) override { return g_fake.Add("SetVertexShader"); }
    D3DResult SetPixelShader(IDirect3DPixelShader9*) override { return g_fake.Add("SetPixelShader"); }
    D3DResult SetVertexShaderConstantF(uint32_t first, std::span<const float> values) override {
        std::ranges::copy(values, constants[0] + 4 * size_t{first});
        return g_fake.Add("SetVertexShaderConstantF %u %zu", first, values.size() / 4);
    }
    D3DResult SetPixelShaderConstantF(uint32_t first, std::span<const float> values) override {
        return g_fake.Add("SetPixelShaderConstantF %u %zu", first, values.size() / 4);
    }

    D3DResult CreateVertexDeclaration(std::span<const D3DVertexElement> elements,
                                      IDirect3DVertexDeclaration9*& declaration) override {
        std::string text = "CreateVertexDeclaration";
        for (const D3DVertexElement& e : elements)
            text += " " + std::to_string(e.usage) + "@" + std::to_string(e.offset);
        g_fake.calls.push_back(text);
        declaration = new FakeObject<IDirect3DVertexDeclaration9>;
        return D3D_OK;
    }
    D3DResult SetVertexDeclaration(IDirect3DVertexDeclaration9*) override { return g_fake.Add("SetVertexDeclaration"); }
    D3DResult SetFVF(uint32_t format) override { return g_fake.Add("SetFVF %x", format); }
    D3DResult SetIndices(IDirect3DBuffer*) override { return g_fake.Add("SetIndices"); }
    D3DResult DrawIndexedPrimitive(D3DPrimitive, uint32_t base, uint32_t vertices, uint32_t first,
                                   uint32_t count) override {
        g_fake.Add("DrawIndexedPrimitive %u %u %u %u", base, vertices, first, count);
        return g_fake.drawResult;
    }
};

struct FakeD3D9 : FakeD3D<IDirect3D9> {
    D3DResult CreateDevice(uint32_t, uint32_t, const D3DPresentParameters& parameters,
                           IDirect3DDevice9*& device) override {
        if (g_fake.createResult) return g_fake.createResult;
        device = new FakeDevice9(parameters);
        return D3D_OK;
    }
};
inline IDirect3D* FakeD3D9Create() { return new FakeD3D9; }

class Bench : public BenchOf<Dx9Device> {
protected:
    Bench() : BenchOf(Dx9GetBackEnd(), FakeD3D9Create) {}
};

class Stage : public StageBase {
protected:
    Stage() : StageBase(Dx9GetBackEnd(), FakeD3D9Create, GrBackEndKind::kDx9, Dx9DdiExecute) {}
};
