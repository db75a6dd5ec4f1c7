// Direct3D on top of OpenGL 3.3, as far as the game uses it. This header has what versions 8 and 9 have in common. Only
// the game thread may use it.
//
// Objects are reference-counted, as in Direct3D. If a function returns an object, the caller has to release it; D3DPtr
// does this. An object that is bound, or that another one needs, lives on after its release.
#pragma once

#include <memory>
#include <span>

#include "Host/D3D/D3DTypes.h"

class D3DObject {
public:
    virtual void Release() = 0;

protected:
    ~D3DObject() = default;
};

struct D3DReleaser {
    void operator()(D3DObject* object) const { object->Release(); }
};
template <class T>
using D3DPtr = std::unique_ptr<T, D3DReleaser>;

// A picture that can be drawn to or read: the back buffer, a level of a texture, a depth buffer, or system memory.
class IDirect3DSurface : public D3DObject {
public:
    virtual D3DResult GetDesc(D3DSurfaceDesc& desc) = 0;
    virtual D3DResult LockRect(D3DLockedRect& locked, uint32_t flags) = 0;  // system memory only
    virtual D3DResult UnlockRect() = 0;
};

// A flat texture has one face, a cube six.
class IDirect3DTexture : public D3DObject {
public:
    // With D3DLOCK_NO_DIRTY_UPDATE, the changes reach the texture only when AddDirtyRect is called.
    virtual D3DResult LockRect(uint32_t face, uint32_t level, D3DLockedRect& locked, uint32_t flags) = 0;
    virtual D3DResult UnlockRect(uint32_t face, uint32_t level) = 0;
    virtual D3DResult AddDirtyRect(const D3DRect& part) = 0;                            // flat textures only
    virtual D3DResult GetSurfaceLevel(uint32_t level, IDirect3DSurface*& surface) = 0;  // flat textures only
    virtual void SetLOD(uint32_t finestLevel) = 0;
    virtual void SetPriority(uint32_t priority) = 0;
    virtual void PreLoad() = 0;
};

// Vertices or indices. They can be written, but not read.
class IDirect3DBuffer : public D3DObject {
public:
    virtual D3DResult Lock(uint32_t offset, uint32_t size, void*& bytes, uint32_t flags) = 0;  // size 0: up to the end
    virtual D3DResult Unlock() = 0;
};

class IDirect3DDevice : public D3DObject {
public:
    virtual D3DResult TestCooperativeLevel() = 0;
    virtual D3DResult Reset(const D3DPresentParameters& parameters) = 0;  // all states return to their defaults
    virtual D3DResult BeginScene() = 0;
    virtual D3DResult EndScene() = 0;
    virtual D3DResult Present() = 0;
    virtual D3DResult EvictManagedResources() = 0;
    virtual void SetGammaRamp(const D3DGammaRamp& ramp) = 0;  // visible only in full screen

    virtual D3DResult GetBackBuffer(IDirect3DSurface*& surface) = 0;
    // Returns the depth buffer that the device itself has created.
    virtual D3DResult GetDepthStencilSurface(IDirect3DSurface*& surface) = 0;
    virtual D3DResult CreateDepthStencilSurface(uint32_t width, uint32_t height, D3DFormat format,
                                                IDirect3DSurface*& surface) = 0;
    virtual D3DResult SetViewport(const D3DViewport& viewport) = 0;
    virtual D3DResult Clear(uint32_t targets, D3DColor color) = 0;  // clears the viewport; depth to 1, stencil to 0

    // Textures. If `levels` is 0, they have all levels, down to a single pixel.
    virtual D3DResult CreateTexture(uint32_t width, uint32_t height, uint32_t levels, uint32_t usage, D3DFormat format,
                                    D3DPool pool, IDirect3DTexture*& texture) = 0;
    virtual D3DResult CreateCubeTexture(uint32_t edge, uint32_t levels, uint32_t usage, D3DFormat format, D3DPool pool,
                                        IDirect3DTexture*& texture) = 0;
    // Copies the parts that AddDirtyRect has marked. Flat textures only.
    virtual D3DResult UpdateTexture(IDirect3DTexture* from, IDirect3DTexture* to) = 0;
    virtual D3DResult SetTexture(uint32_t stage, IDirect3DTexture* texture) = 0;

    virtual D3DResult SetRenderState(uint32_t state, uint32_t value) = 0;
    virtual D3DResult SetTextureStageState(uint32_t stage, uint32_t state, uint32_t value) = 0;

    // Geometry. The `count` of a draw call is a number of lines or triangles.
    virtual D3DResult CreateVertexBuffer(uint32_t size, uint32_t usage, D3DPool pool, IDirect3DBuffer*& buffer) = 0;
    // Indices have 16 bits.
    virtual D3DResult CreateIndexBuffer(uint32_t size, uint32_t usage, D3DPool pool, IDirect3DBuffer*& buffer) = 0;
    virtual D3DResult SetStreamSource(IDirect3DBuffer* buffer, uint32_t stride) = 0;
    virtual D3DResult DrawPrimitive(D3DPrimitive kind, uint32_t firstVertex, uint32_t count) = 0;
    virtual D3DResult DrawPrimitiveUP(D3DPrimitive kind, uint32_t count, const void* vertices, uint32_t stride) = 0;
};

class IDirect3D : public D3DObject {
public:
    virtual uint32_t GetAdapterCount() = 0;
    virtual D3DResult GetAdapterIdentifier(uint32_t adapter, D3DAdapterIdentifier& identifier) = 0;
    virtual D3DResult GetDeviceCaps(uint32_t adapter, D3DCaps& caps) = 0;
    // `qualityLevels` may be null.
    virtual D3DResult CheckDeviceMultiSampleType(uint32_t adapter, D3DFormat format, uint32_t multisample,
                                                 uint32_t* qualityLevels) = 0;
    // `usage` is 0 or D3DUSAGE_RENDERTARGET. Returns D3DERR_NOTAVAILABLE if the format isn't supported.
    virtual D3DResult CheckDeviceFormat(uint32_t adapter, uint32_t usage, D3DFormat format) = 0;
    virtual D3DResult CheckDepthStencilMatch(uint32_t adapter, D3DFormat target, D3DFormat depth) = 0;
};
