#include "Engine/Dx8/Dx8Dev.h"

#include <algorithm>

namespace {

// Returns Direct3D 8's number for a sampler state, which belongs to the texture stages there.
uint32_t StageStateOf(uint32_t samplerState) {
    switch (samplerState) {
        case D3DSAMP_ADDRESSU: return D3DTSS_ADDRESSU;
        case D3DSAMP_ADDRESSV: return D3DTSS_ADDRESSV;
        case D3DSAMP_MAGFILTER: return D3DTSS_MAGFILTER;
        case D3DSAMP_MINFILTER: return D3DTSS_MINFILTER;
        case D3DSAMP_MIPFILTER: return D3DTSS_MIPFILTER;
        case D3DSAMP_MIPMAPLODBIAS: return D3DTSS_MIPMAPLODBIAS;
        default: EdCheck(samplerState == D3DSAMP_MAXANISOTROPY); return D3DTSS_MAXANISOTROPY;
    }
}

}  // namespace

Dx8Device::Dx8Device() : DxDeviceOf(Dx8GetBackEnd()) {}
Dx8Device::~Dx8Device() {
    if (direct3D) ReleaseMaterialsAndShaders();
}

D3DResult Dx8Device::CreateMemorySurface(const D3DSurfaceDesc& desc, IDirect3DSurface*& surface) {
    return GetInterface().CreateImageSurface(desc.width, desc.height, desc.format, surface);
}
D3DResult Dx8Device::CopyPicture(IDirect3DSurface* from, IDirect3DSurface* to) {
    return GetInterface().CopyRects(from, to);
}
D3DResult Dx8Device::ReadPicture(IDirect3DSurface* from, IDirect3DSurface* memory) {
    return GetInterface().CopyRects(from, memory);
}
D3DResult Dx8Device::SetTarget(IDirect3DSurface* color, IDirect3DSurface* depth) {
    return GetInterface().SetRenderTarget(color, depth);
}
D3DResult Dx8Device::SendSamplerState(uint32_t sampler, uint32_t state, uint32_t value) {
    return GetInterface().SetTextureStageState(sampler, StageStateOf(state), value);
}
void Dx8Device::SetScreenVertexFormat(uint32_t format) { Dx8BindVertexShader(*this, format); }

D3DResult Dx8Device::DrawIndexed(IDirect3DBuffer* indices, uint32_t baseVertex, uint32_t vertexCount,
                                 uint32_t firstIndex, uint32_t triangles) {
    DxAssertOk(GetInterface().SetIndices(indices, baseVertex));
    return GetInterface().DrawIndexedPrimitive(D3DPT_TRIANGLELIST, vertexCount, firstIndex, triangles);
}

void Dx8Device::BeforeReset() {
    // A device can't be reset while there are textures in its memory. Dx8SyncCreate makes both again.
    sync.target = nullptr;
    sync.memory = nullptr;
}

void Dx8Device::AfterReset() {
    fixed = {};
    // A device that is about to be lost refuses even materials that it can draw. So refused materials are compiled
    // again when they are next drawn.
    for (auto& material : shaders.materials)
        if (material && material->empty()) material = nullptr;
    Dx8SyncCreate(*this);
    for (uint32_t slot = 0; slot < kDxLights; ++slot) ApplyLight(slot);
}

void Dx8Device::ApplyHaze() {
    if (!direct3D || isLost) return;
    DxSetRenderState(*this, D3DRS_FOGVERTEXMODE, haze.isOn ? D3DFOG_LINEAR : D3DFOG_NONE);
    if (!haze.isOn) return;
    DxSetRenderState(*this, D3DRS_FOGSTART, std::bit_cast<uint32_t>(haze.params.x));
    DxSetRenderState(*this, D3DRS_FOGEND, std::bit_cast<uint32_t>(haze.params.y));
}

void Dx8Device::ApplyLight(uint32_t slot) {
    if (!direct3D || isLost) return;
    const DxLight& from = lights[slot];
    D3DLight light{.isPoint = from.isPoint, .range = kDxFarthestLight, .attenuation0 = 1};
    std::copy_n(&from.diffuse.x, 4, light.diffuse);
    std::copy_n(&from.ambient.x, 4, light.ambient);
    std::copy_n(&from.place.x, 3, from.isPoint ? light.position : light.direction);
    if (from.isPoint && !from.isEverywhere) {
        light.range = from.range;
        light.attenuation0 = 0;
        light.attenuation1 = kDxLightFalloff / from.range;
    }
    DxAssertOk(GetInterface().SetLight(slot, light));
}

DxBackEnd& Dx8GetBackEnd() {
    // The object is never destroyed, because the process may end on a different thread from the one that draws.
    static DxBackEnd& s_backEnd = *new DxBackEnd{
        .version = 8,
        .create = []() -> IDirect3D* { return Direct3DCreate8(); },
        .createDevice = []() -> std::unique_ptr<DxDevice> { return std::make_unique<Dx8Device>(); },
        .firstBoneConstant = kDx8Bones,
        .sharedBufferSize = 1024 * 1024,  // four times as much as with Direct3D 9
    };
    return s_backEnd;
}
