// The Direct3D 9 device. It draws every item with a vertex shader: the material's own, or a generated one.
#pragma once

#include "Engine/Dx/DxDev.h"
#include "Engine/Dx9/Dx9Shader.h"

struct Dx9Device final : DxDeviceOf<IDirect3D9, IDirect3DDevice9> {
    Dx9Device();
    ~Dx9Device() override;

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

    Dx9ShaderState shaders;
    IDirect3DBuffer* boundIndices = nullptr;  // null between batches, when buffers may be released
};

DxBackEnd& Dx9GetBackEnd();
