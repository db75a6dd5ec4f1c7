// A Direct3D that draws nothing, records the calls, and fails on demand.
#pragma once

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

#include "Host/D3D/Direct3D.h"

// The parameters and constants that a device has now.
struct FakeDeviceRecord {
    D3DPresentParameters parameters;
    float constants[kD3DVertexConstants][4] = {};
};

// The newest device, the recorded calls, and what the next calls will return.
struct FakeD3DState {
    D3DAdapterIdentifier adapter{.description = "Fake", .videoMemory = 512};
    FakeDeviceRecord* device = nullptr;
    std::vector<std::string> calls;
    std::vector<std::vector<uint8_t>> written;  // the bytes of each buffer when it was unlocked
    D3DResult drawResult = D3D_OK, presentResult = D3D_OK, createResult = D3D_OK, textureResult = D3D_OK,
              copyResult = D3D_OK, validateResult = D3D_OK;
    int refusedBuffers = 0, refusedShaders = 0;

    template <class... Args>
    D3DResult Add(const char* format, Args... args) {
        char text[128];
        if constexpr (sizeof...(args) == 0)
            std::snprintf(text, sizeof text, "%s", format);
        else
            std::snprintf(text, sizeof text, format, args...);
        calls.emplace_back(text);
        return D3D_OK;
    }
    // Returns the calls since the last Clear that begin with `start`.
    std::vector<std::string> Find(std::string_view start) const {
        std::vector<std::string> found;
        std::ranges::copy_if(calls, std::back_inserter(found),
                             [&](const std::string& call) { return call.starts_with(start); });
        return found;
    }
    size_t Count(std::string_view start) const { return Find(start).size(); }
    void Clear() { calls.clear(); }
};
inline FakeD3DState g_fake;

template <class Interface>
struct FakeObject : Interface {
    virtual ~FakeObject() = default;
    void Release() override { delete this; }
};

struct FakeSurface : FakeObject<IDirect3DSurface> {
    explicit FakeSurface(const D3DSurfaceDesc& description)
        : desc(description), pixels(size_t{desc.width} * desc.height) {}
    D3DResult GetDesc(D3DSurfaceDesc& out) override { return out = desc, D3D_OK; }
    D3DResult LockRect(D3DLockedRect& locked, uint32_t) override {
        locked = {reinterpret_cast<uint8_t*>(pixels.data()), int32_t(desc.width * 4)};
        return D3D_OK;
    }
    D3DResult UnlockRect() override { return D3D_OK; }
    D3DSurfaceDesc desc;
    std::vector<uint32_t> pixels;
};

struct FakeTexture : FakeObject<IDirect3DTexture> {
    explicit FakeTexture(const D3DSurfaceDesc& description)
        : desc(description), pixels(size_t{desc.width} * desc.height) {}
    D3DResult LockRect(uint32_t, uint32_t, D3DLockedRect& locked, uint32_t) override {
        locked = {reinterpret_cast<uint8_t*>(pixels.data()), int32_t(desc.width * 4)};
        return D3D_OK;
    }
    D3DResult UnlockRect(uint32_t, uint32_t) override { return D3D_OK; }
    D3DResult AddDirtyRect(const D3DRect& r) override {
        return g_fake.Add("AddDirtyRect %d %d %d %d", r.left, r.top, r.right, r.bottom);
    }
    D3DResult GetSurfaceLevel(uint32_t, IDirect3DSurface*& surface) override {
        surface = new FakeSurface(desc);
        return D3D_OK;
    }
    void SetLOD(uint32_t level) override { lod = level; }
    void SetPriority(uint32_t) override {}
    void PreLoad() override {}
    D3DSurfaceDesc desc;
    std::vector<uint32_t> pixels;
    uint32_t lod = 0;
};

struct FakeBuffer : FakeObject<IDirect3DBuffer> {
    explicit FakeBuffer(uint32_t size) : bytes(size) { g_fake.Add("CreateBuffer %u", size); }
    D3DResult Lock(uint32_t offset, uint32_t size, void*& out, uint32_t flags) override {
        out = bytes.data() + offset;
        locked = {bytes.data() + offset, size};
        return g_fake.Add("Lock %u %u %x", offset, size, flags);
    }
    D3DResult Unlock() override {
        g_fake.written.emplace_back(locked.begin(), locked.end());
        return D3D_OK;
    }
    std::vector<uint8_t> bytes;
    std::span<const uint8_t> locked;
};

// What the fake devices of both versions have in common.
template <class Interface>
struct FakeDevice : FakeObject<Interface>, FakeDeviceRecord {
    explicit FakeDevice(const D3DPresentParameters& p) : FakeDeviceRecord{p} { g_fake.device = this; }

    D3DResult TestCooperativeLevel() override { return D3D_OK; }
    D3DResult Reset(const D3DPresentParameters& p) override {
        parameters = p;
        g_fake.Add("Reset %ux%u", p.width, p.height);
        return g_fake.createResult;
    }
    D3DResult BeginScene() override { return D3D_OK; }
    D3DResult EndScene() override { return D3D_OK; }
    D3DResult Present() override {
        g_fake.Add("Present");
        return g_fake.presentResult;
    }
    D3DResult EvictManagedResources() override { return D3D_OK; }
    void SetGammaRamp(const D3DGammaRamp& ramp) override { g_fake.Add("SetGammaRamp %u", ramp.red[128]); }

    D3DResult GetBackBuffer(IDirect3DSurface*& surface) override {
        surface = new FakeSurface({parameters.format, parameters.width, parameters.height});
        return D3D_OK;
    }
    D3DResult GetDepthStencilSurface(IDirect3DSurface*& surface) override {
        surface = new FakeSurface({parameters.depthFormat, parameters.width, parameters.height});
        return D3D_OK;
    }
    D3DResult SetViewport(const D3DViewport& v) override {
        return g_fake.Add("SetViewport %u %u %u %u", v.x, v.y, v.width, v.height);
    }
    D3DResult Clear(uint32_t targets, D3DColor color) override { return g_fake.Add("Clear %u %08x", targets, color); }
    D3DResult CreateDepthStencilSurface(uint32_t w, uint32_t h, D3DFormat format, IDirect3DSurface*& surface) override {
        surface = new FakeSurface({format, w, h});
        return g_fake.Add("CreateDepthStencilSurface %u %u", w, h);
    }

    D3DResult CreateTexture(uint32_t w, uint32_t h, uint32_t levels, uint32_t usage, D3DFormat format, D3DPool,
                            IDirect3DTexture*& texture) override {
        g_fake.Add("CreateTexture %ux%u %u levels usage %u format %u", w, h, levels, usage, format);
        if (!g_fake.textureResult) texture = new FakeTexture({format, w, h});
        return g_fake.textureResult;
    }
    D3DResult CreateCubeTexture(uint32_t edge, uint32_t levels, uint32_t usage, D3DFormat format, D3DPool pool,
                                IDirect3DTexture*& texture) override {
        return CreateTexture(edge, edge, levels, usage, format, pool, texture);
    }
    D3DResult UpdateTexture(IDirect3DTexture*, IDirect3DTexture*) override { return D3D_OK; }
    D3DResult SetTexture(uint32_t stage, IDirect3DTexture* texture) override {
        return g_fake.Add("SetTexture %u %d", stage, texture != nullptr);
    }

    D3DResult SetRenderState(uint32_t state, uint32_t value) override {
        return g_fake.Add("SetRenderState %u %u", state, value);
    }
    D3DResult SetTextureStageState(uint32_t stage, uint32_t state, uint32_t value) override {
        return g_fake.Add("SetTextureStageState %u %u %u", stage, state, value);
    }

    D3DResult CreateVertexBuffer(uint32_t size, uint32_t, D3DPool, IDirect3DBuffer*& buffer) override {
        if (g_fake.refusedBuffers && g_fake.refusedBuffers--) return D3DERR_OUTOFVIDEOMEMORY;
        buffer = new FakeBuffer(size);
        return D3D_OK;
    }
    D3DResult CreateIndexBuffer(uint32_t size, uint32_t usage, D3DPool pool, IDirect3DBuffer*& buffer) override {
        return CreateVertexBuffer(size, usage, pool, buffer);
    }
    D3DResult SetStreamSource(IDirect3DBuffer*, uint32_t stride) override {
        return g_fake.Add("SetStreamSource %u", stride);
    }
    D3DResult DrawPrimitive(D3DPrimitive kind, uint32_t first, uint32_t count) override {
        g_fake.Add("DrawPrimitive %u %u %u", kind, first, count);
        return g_fake.drawResult;
    }
    D3DResult DrawPrimitiveUP(D3DPrimitive kind, uint32_t count, const void*, uint32_t stride) override {
        return g_fake.Add("DrawPrimitiveUP %u %u %u", kind, count, stride);
    }
};

template <class Interface>
struct FakeD3D : FakeObject<Interface> {
    uint32_t GetAdapterCount() override { return 1; }
    D3DResult GetAdapterIdentifier(uint32_t, D3DAdapterIdentifier& identifier) override {
        identifier = g_fake.adapter;
        return D3D_OK;
    }
    D3DResult GetDeviceCaps(uint32_t, D3DCaps& caps) override {
        caps = {true, true, true, true, false, true, true, 16, 0, 8, 8, 256, 0xFFFE0200, 0xFFFF0200};
        return D3D_OK;
    }
    D3DResult CheckDeviceMultiSampleType(uint32_t, D3DFormat, uint32_t, uint32_t*) override { return D3D_OK; }
    D3DResult CheckDeviceFormat(uint32_t, uint32_t usage, D3DFormat format) override {
        const bool isOffered = usage ? format == D3DFMT_A8R8G8B8 || format == D3DFMT_X8R8G8B8 : format != D3DFMT_R8G8B8;
        return isOffered ? D3D_OK : D3DERR_NOTAVAILABLE;
    }
    D3DResult CheckDepthStencilMatch(uint32_t, D3DFormat, D3DFormat) override { return D3D_OK; }
};
