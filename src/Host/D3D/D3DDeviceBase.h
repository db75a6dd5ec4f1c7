// The calls that Direct3D 8 and 9 have in common, passed on to D3DCore. Each version adds its own calls.
#pragma once

#include <unordered_map>

#include "Host/D3D/D3DCore.h"

template <class Interface>
class D3DDeviceBase : public D3DCounted<Interface> {
public:
    D3DResult Reset(const D3DPresentParameters& parameters) override { return m_core.Reset(parameters); }
    D3DResult Present() override { return m_core.Present(); }
    D3DResult BeginScene() override { return m_core.IsLost() ? D3DERR_DEVICELOST : D3D_OK; }
    // These have nothing to do, because OpenGL needs no scenes and manages its memory itself.
    D3DResult TestCooperativeLevel() override { return D3D_OK; }
    D3DResult EndScene() override { return D3D_OK; }
    D3DResult EvictManagedResources() override { return D3D_OK; }

    void SetGammaRamp(const D3DGammaRamp& ramp) override { m_core.GetScreen().SetGamma(ramp); }

    D3DResult GetBackBuffer(IDirect3DSurface*& surface) override { return Share(m_core.GetBackBuffer(), surface); }
    D3DResult GetDepthStencilSurface(IDirect3DSurface*& surface) override {
        return Share(m_core.GetOwnDepthBuffer(), surface);
    }
    D3DResult CreateDepthStencilSurface(uint32_t width, uint32_t height, D3DFormat format,
                                        IDirect3DSurface*& surface) override {
        D3DRef<D3DSurface> made;
        if (!D3DIsDepthFormat(format)) return D3DERR_INVALIDCALL;
        D3DResult result = D3DSurface::CreateBuffer(width, height, format, 0, made);
        return Give(result, made, surface);
    }
    D3DResult SetViewport(const D3DViewport& viewport) override {
        m_core.SetViewport(viewport);
        return D3D_OK;
    }
    D3DResult Clear(uint32_t targets, D3DColor color) override {
        m_core.Clear(targets, color);
        return D3D_OK;
    }

    D3DResult CreateTexture(uint32_t width, uint32_t height, uint32_t levels, uint32_t usage, D3DFormat format,
                            D3DPool pool, IDirect3DTexture*& texture) override {
        return CreateTexture({width, height, levels, format, pool, usage}, texture);
    }
    D3DResult CreateCubeTexture(uint32_t edge, uint32_t levels, uint32_t usage, D3DFormat format, D3DPool pool,
                                IDirect3DTexture*& texture) override {
        D3DTextureDesc desc{edge, edge, levels, format, pool, usage};
        desc.isCube = true;
        return CreateTexture(desc, texture);
    }
    D3DResult UpdateTexture(IDirect3DTexture* from, IDirect3DTexture* to) override {
        return static_cast<D3DTexture*>(to)->Update(*static_cast<D3DTexture*>(from));
    }
    D3DResult SetTexture(uint32_t stage, IDirect3DTexture* texture) override {
        m_core.SetTexture(stage, static_cast<D3DTexture*>(texture));
        return D3D_OK;
    }

    D3DResult SetRenderState(uint32_t state, uint32_t value) override {
        m_core.SetRenderState(state, value);
        return D3D_OK;
    }
    D3DResult SetTextureStageState(uint32_t stage, uint32_t state, uint32_t value) override {
        m_core.SetStageState(stage, state, value);
        return D3D_OK;
    }

    D3DResult CreateVertexBuffer(uint32_t size, uint32_t, D3DPool pool, IDirect3DBuffer*& buffer) override {
        D3DRef<D3DBuffer> made;
        D3DResult result = D3DBuffer::Create(size, pool, made);
        return Give(result, made, buffer);
    }
    D3DResult CreateIndexBuffer(uint32_t size, uint32_t usage, D3DPool pool, IDirect3DBuffer*& buffer) override {
        return CreateVertexBuffer(size, usage, pool, buffer);
    }
    D3DResult SetStreamSource(IDirect3DBuffer* buffer, uint32_t stride) override {
        m_core.SetVertices(static_cast<D3DBuffer*>(buffer), stride);
        return D3D_OK;
    }
    D3DResult DrawPrimitive(D3DPrimitive kind, uint32_t firstVertex, uint32_t count) override {
        return m_core.Draw(kind, firstVertex, count);
    }
    D3DResult DrawPrimitiveUP(D3DPrimitive kind, uint32_t count, const void* vertices, uint32_t stride) override {
        return m_core.DrawFromMemory(kind, count, vertices, stride);
    }

protected:
    static D3DSurface& ToSurface(IDirect3DSurface* surface) { return *static_cast<D3DSurface*>(surface); }
    static D3DResult CreatePicture(const D3DTextureDesc& desc, IDirect3DSurface*& receiver) {
        D3DRef<D3DTexture> made;
        D3DResult result = D3DTexture::Create(desc, made);
        return D3DFailed(result) ? result : made->GetSurfaceLevel(0, receiver);
    }
    void SetVertexFormat(uint32_t format) {
        auto [found, isNew] = m_layouts.try_emplace(format);
        if (isNew) found->second = D3DMakeLayout(format);
        m_core.SetLayout(found->second);
    }

    static D3DResult Share(D3DSurface& surface, IDirect3DSurface*& receiver) {
        surface.AddRef();
        receiver = &surface;
        return D3D_OK;
    }

    D3DCore m_core;

private:
    // Hands a new object to the caller, or null if it couldn't be created.
    template <class Object, class T>
    static D3DResult Give(D3DResult result, D3DRef<T>& object, Object*& receiver) {
        receiver = object.Give();
        return result;
    }
    static D3DResult CreateTexture(const D3DTextureDesc& desc, IDirect3DTexture*& receiver) {
        D3DRef<D3DTexture> made;
        D3DResult result = D3DTexture::Create(desc, made);
        return Give(result, made, receiver);
    }

    std::unordered_map<uint32_t, D3DVertexLayout> m_layouts;  // by D3DFvf
};

// Creates a device with its back buffer and depth buffer.
template <class Device, class Interface>
D3DResult D3DMakeDevice(const D3DPresentParameters& parameters, Interface*& device) {
    auto made = D3DRef<Device>::Take(new Device);
    D3DResult result = made->Reset(parameters);
    if (D3DFailed(result)) return result;
    device = made.Give();
    return D3D_OK;
}
