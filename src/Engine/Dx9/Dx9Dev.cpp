#include "Engine/Dx9/Dx9Dev.h"

#include "Base/rtl/Assign.h"
#include "Base/rtl/Log.h"

namespace {

// Copies an anti-aliased picture, which can't be read directly, to a surface without anti-aliasing.
D3DPtr<IDirect3DSurface> Resolve(Dx9Device& device, IDirect3DSurface* from) {
    const auto [format, width, height] = device.backBuffer;
    IDirect3DSurface* made = nullptr;
    D3DResult result = device.GetInterface().CreateRenderTarget(width, height, format, made);
    if (D3DFailed(result)) {
        device.GetInterface().EvictManagedResources();  // makes room on the graphics card
        result = device.GetInterface().CreateRenderTarget(width, height, format, made);
    }
    D3DPtr<IDirect3DSurface> copy(made);
    if (D3DFailed(result)) {
        LogPrintf(kLogProblem,
                  "Unable to create temp resolving surface for anti-aliased back buffer. (%u, %u) %u 0x%08x", width,
                  height, format, result);
        return nullptr;
    }
    result = device.GetInterface().StretchRect(from, made);
    if (!D3DFailed(result)) return copy;
    LogPrintf(kLogProblem, "StretchRect to resolve surface failed. (%u, %u) %u 0x%08x", width, height, format, result);
    return nullptr;
}

}  // namespace

Dx9Device::Dx9Device() : DxDeviceOf(Dx9GetBackEnd()) {}
Dx9Device::~Dx9Device() { ReleaseMaterialsAndShaders(); }

D3DResult Dx9Device::CreateMemorySurface(const D3DSurfaceDesc& desc, IDirect3DSurface*& surface) {
    return GetInterface().CreateOffscreenPlainSurface(desc.width, desc.height, desc.format, surface);
}
D3DResult Dx9Device::CopyPicture(IDirect3DSurface* from, IDirect3DSurface* to) {
    return GetInterface().StretchRect(from, to);
}
D3DResult Dx9Device::ReadPicture(IDirect3DSurface* from, IDirect3DSurface* memory) {
    const bool hasSamples = multisample && from == target.backBuffer.get();
    const D3DPtr<IDirect3DSurface> resolved = hasSamples ? Resolve(*this, from) : nullptr;
    return GetInterface().GetRenderTargetData(resolved ? resolved.get() : from, memory);
}
D3DResult Dx9Device::SetTarget(IDirect3DSurface* color, IDirect3DSurface* depth) {
    const D3DResult result = GetInterface().SetRenderTarget(color);
    return D3DFailed(result) ? result : GetInterface().SetDepthStencilSurface(depth);
}
D3DResult Dx9Device::SendSamplerState(uint32_t sampler, uint32_t state, uint32_t value) {
    return GetInterface().SetSamplerState(sampler, state, value);
}
void Dx9Device::SetScreenVertexFormat(uint32_t format) { GetInterface().SetFVF(format); }

D3DResult Dx9Device::DrawIndexed(IDirect3DBuffer* indices, uint32_t baseVertex, uint32_t vertexCount,
                                 uint32_t firstIndex, uint32_t triangles) {
    if (Assign(boundIndices, indices)) DxAssertOk(GetInterface().SetIndices(indices));
    return GetInterface().DrawIndexedPrimitive(D3DPT_TRIANGLELIST, baseVertex, vertexCount, firstIndex, triangles);
}

DxBackEnd& Dx9GetBackEnd() {
    // The object is never destroyed, because the process may end on a different thread from the one that draws.
    static DxBackEnd& s_backEnd = *new DxBackEnd{
        .version = 9,
        .create = []() -> IDirect3D* { return Direct3DCreate9(); },
        .createDevice = []() -> std::unique_ptr<DxDevice> { return std::make_unique<Dx9Device>(); },
        .firstBoneConstant = kDx9FirstBoneRegister,
        .sharedBufferSize = 256 * 1024,
    };
    return s_backEnd;
}
