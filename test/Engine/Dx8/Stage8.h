// The test fixtures of Stage.h for Direct3D 8.
#pragma once

#include "Engine/Dx8/Dx8Ddi.h"
#include "Engine/Dx8/Dx8Dev.h"
#include "test/Engine/Dx/Stage.h"

struct FakeDevice8 : FakeDevice<IDirect3DDevice8> {
    using FakeDevice::FakeDevice;

    D3DResult GetRenderTarget(IDirect3DSurface*& surface) override { return GetBackBuffer(surface); }
    D3DResult SetRenderTarget(IDirect3DSurface*, IDirect3DSurface* depth) override {
        return g_fake.Add("SetRenderTarget %d", depth != nullptr);
    }
    D3DResult CreateImageSurface(uint32_t w, uint32_t h, D3DFormat format, IDirect3DSurface*& surface) override {
        surface = new FakeSurface({format, w, h});
        return D3D_OK;
    }
    D3DResult CopyRects(IDirect3DSurface*, IDirect3DSurface*) override {
        g_fake.Add("CopyRects");
        return g_fake.copyResult;
    }

    D3DResult ValidateDevice(uint32_t& passes) override {
        passes = 1;
        g_fake.Add("ValidateDevice");
        return g_fake.validateResult;
    }

    D3DResult CreateVertexShader(std::span<const D3DVertexInput> inputs, std::span<const uint32_t> tokens,
                                 uint32_t& shader) override {
        g_fake.Add("CreateVertexShader %zu %zu", inputs.size(), tokens.size());
        if (g_fake.refusedShaders && g_fake.refusedShaders--) return D3DERR_INVALIDCALL;
        m_nextHandle += 2;
        shader = m_nextHandle;
        return D3D_OK;
    }
    D3DResult SetVertexShader(uint32_t shader) override { return g_fake.Add("SetVertexShader %x", shader); }
    D3DResult DeleteVertexShader(uint32_t) override { return g_fake.Add("DeleteVertexShader"); }
    D3DResult SetVertexShaderConstant(uint32_t first, std::span<const float> values) override {
        std::ranges::copy(values, constants[0] + 4 * size_t{first});
        return g_fake.Add("SetVertexShaderConstant %u %zu", first, values.size() / 4);
    }
    D3DResult CreatePixelShader(std::span<const uint32_t> tokens, uint32_t& shader) override {
        m_nextHandle += 2;
        shader = m_nextHandle;
        return g_fake.Add("CreatePixelShader %zu", tokens.size());
    }
    D3DResult SetPixelShader(uint32_t shader) override { return g_fake.Add("SetPixelShader %x", shader); }
    D3DResult DeletePixelShader(uint32_t) override { return g_fake.Add("DeletePixelShader"); }
    D3DResult SetPixelShaderConstant(uint32_t first, std::span<const float> values) override {
        return g_fake.Add("SetPixelShaderConstant %u %zu", first, values.size() / 4);
    }

    D3DResult SetTransform(uint32_t transform, const float (&)[4][4]) override {
        return g_fake.Add("SetTransform %u", transform);
    }
    D3DResult SetLight(uint32_t index, const D3DLight& light) override {
        lights[index] = light;
        return D3D_OK;
    }
    D3DResult LightEnable(uint32_t index, bool isOn) override { return g_fake.Add("LightEnable %u %d", index, isOn); }

    D3DResult SetIndices(IDirect3DBuffer*, uint32_t base) override { return g_fake.Add("SetIndices %u", base); }
    D3DResult DrawIndexedPrimitive(D3DPrimitive, uint32_t vertices, uint32_t first, uint32_t count) override {
        g_fake.Add("DrawIndexedPrimitive %u %u %u", vertices, first, count);
        return g_fake.drawResult;
    }

    D3DLight lights[kDxLights] = {};

private:
    uint32_t m_nextHandle = 0xFFFF0001;
};

struct FakeD3D8 : FakeD3D<IDirect3D8> {
    D3DResult GetDeviceCaps(uint32_t adapter, D3DCaps& caps) override {
        FakeD3D::GetDeviceCaps(adapter, caps);
        caps.maxSimultaneousTextures = 4;
        caps.maxVertexShaderConst = 96;
        caps.vertexShaderVersion = 0xFFFE0101;
        caps.pixelShaderVersion = 0xFFFF0101;
        return D3D_OK;
    }
    D3DResult CheckDeviceFormat(uint32_t adapter, uint32_t usage, D3DFormat format) override {
        return format == D3DFMT_R5G6B5 ? D3D_OK : FakeD3D::CheckDeviceFormat(adapter, usage, format);
    }
    D3DResult CreateDevice(uint32_t, uint32_t, const D3DPresentParameters& parameters,
                           IDirect3DDevice8*& device) override {
        if (g_fake.createResult) return g_fake.createResult;
        device = new FakeDevice8(parameters);
        return D3D_OK;
    }
};
inline IDirect3D* FakeD3D8Create() { return new FakeD3D8; }

class Bench8 : public BenchOf<Dx8Device> {
protected:
    Bench8() : BenchOf(Dx8GetBackEnd(), FakeD3D8Create) {}
};

class Stage8 : public StageBase {
protected:
    Stage8() : StageBase(Dx8GetBackEnd(), FakeD3D8Create, GrBackEndKind::kDx8, Dx8DdiExecute) {}
};
