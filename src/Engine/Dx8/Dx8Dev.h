// The device, when Direct3D 8 draws. It transforms and lights most vertices itself; only what it can't do goes through
// a shader.
#pragma once

#include "Engine/Dx/DxDev.h"
#include "Engine/Dx8/Dx8Shader.h"
#include "Engine/Dx8/Dx8Sync.h"
#include "Host/D3D/D3D8.h"

// What the device has for vertices without a shader.
struct Dx8FixedState {
    GrViewId view;
    uint32_t lights = 0;  // those that are on, a bit for each
    bool isWorldPlain = false;
};

struct Dx8Device final : DxDeviceOf<IDirect3D8, IDirect3DDevice8> {
    Dx8Device();
    ~Dx8Device() override;

    D3DResult CreateMemorySurface(const D3DSurfaceDesc& desc, IDirect3DSurface*& surface) override;
    D3DResult CopyPicture(IDirect3DSurface* from, IDirect3DSurface* to) override;
    D3DResult ReadPicture(IDirect3DSurface* from, IDirect3DSurface* memory) override;
    D3DResult SetTarget(IDirect3DSurface* color, IDirect3DSurface* depth) override;
    D3DResult SetSamplerState(uint32_t sampler, uint32_t state, uint32_t value) override;
    void SetPixelVertices(uint32_t format) override;
    D3DResult DrawIndexed(IDirect3DBuffer* indices, uint32_t baseVertex, uint32_t vertexCount, uint32_t firstIndex,
                          uint32_t triangles) override;

    uint32_t GetPassCount(GrMaterialDescId material) override;
    uint32_t BeginPass(GrMaterialDescId material, uint32_t pass, int32_t (&textures)[kD3DStages]) override;
    void SetUpItem(const DxDrawItem& item, uint32_t pass) override;
    void EndBatch() override;
    void ReleaseObject(GrIdType type, uint32_t id) override;
    void SetPlainState() override;
    void ResetShaderState() override;
    void ReleaseShaderState() override;

    void BeforeReset() override;
    void AfterReset() override;
    void OnBeginScene() override { Dx8SyncBeginScene(*this); }
    void OnEndFrame(bool wasInScene) override { Dx8SyncEndFrame(*this, wasInScene); }
    void ApplyHaze() override;
    void ApplyLight(uint32_t slot) override;

    Dx8ShaderState shaders;
    Dx8FixedState fixed;
    Dx8Sync sync;
    std::optional<bool> passHasShader;  // as its states are set; none: they aren't yet
};

DxVersion& Dx8GetVersion();
