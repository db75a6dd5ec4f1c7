// The Direct3D 8 device. It transforms and lights most vertices without a shader; vertex shaders are only for what it
// can't do by itself.
#pragma once

#include "Engine/Dx/DxDev.h"
#include "Engine/Dx8/Dx8Shader.h"
#include "Engine/Dx8/Dx8Sync.h"
#include "Host/D3D/D3D8.h"

// The device's current settings for vertices without a shader.
struct Dx8FixedState {
    GrViewId view;
    uint32_t lights = 0;  // a bit for each light that is on
    bool isWorldIdentity = false;
};

struct Dx8Device final : DxDeviceOf<IDirect3D8, IDirect3DDevice8> {
    Dx8Device();
    ~Dx8Device() override;

    D3DResult CreateMemorySurface(const D3DSurfaceDesc& desc, IDirect3DSurface*& surface) override;
    D3DResult CopyPicture(IDirect3DSurface* from, IDirect3DSurface* to) override;
    D3DResult ReadPicture(IDirect3DSurface* from, IDirect3DSurface* memory) override;
    D3DResult SetTarget(IDirect3DSurface* color, IDirect3DSurface* depth) override;
    D3DResult SendSamplerState(uint32_t sampler, uint32_t state, uint32_t value) override;
    void SetScreenVertexFormat(uint32_t format) override;
    D3DResult DrawIndexed(IDirect3DBuffer* indices, uint32_t baseVertex, uint32_t vertexCount, uint32_t firstIndex,
                          uint32_t triangles) override;

    uint32_t GetPassCount(GrMaterialDescId material) override;
    const DxStagePass& BeginPass(GrMaterialDescId material, uint32_t pass) override;
    void SetUpItem(const DxDrawItem& item, uint32_t pass) override;
    void OnEndBatch() override;
    void ReleaseObject(GrIdType type, uint32_t id) override;
    void SetPlainState() override;
    void SendDefaultStates() override;
    void ReleaseMaterialsAndShaders() override;

    void BeforeReset() override;
    void AfterReset() override;
    void OnBeginScene() override { Dx8SyncDrawProbe(*this); }
    void OnEndFrame(bool wasInScene) override { Dx8SyncEndFrame(*this, wasInScene); }
    void ApplyHaze() override;
    void ApplyLight(uint32_t slot) override;

    Dx8ShaderState shaders;
    Dx8FixedState fixed;
    Dx8Sync sync;
    // Whether the pass's states are set for a vertex shader; empty: the states aren't set yet.
    std::optional<bool> passHasShader;
};

DxBackEnd& Dx8GetBackEnd();
