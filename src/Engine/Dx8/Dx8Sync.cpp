#include "Engine/Dx8/Dx8Sync.h"

#include "Engine/Dx8/Dx8Dev.h"

namespace {

bool NeedsSync(const Dx8Device& device) {
    const bool isHidden = device.window.mode == GrDevMode::kOwnSize;
    return device.sync.target && device.sync.isSlow && !isHidden && !device.isLost;
}

D3DPtr<IDirect3DSurface> SurfaceOf(IDirect3DTexture& texture) {
    IDirect3DSurface* surface = nullptr;
    texture.GetSurfaceLevel(0, surface);
    return D3DPtr<IDirect3DSurface>(surface);
}

}  // namespace

void Dx8SyncCreate(Dx8Device& device) {
    Dx8Sync& sync = device.sync;
    if (device.adapter.quirks & kDxNoSync || !(device.adapter.caps & kDxRenderTargets)) return;
    constexpr uint32_t kSize = 4;
    auto create = [&](uint32_t usage, D3DPool pool) {
        IDirect3DTexture* made = nullptr;
        const D3DResult result = device.direct3D->CreateTexture(kSize, kSize, 1, usage, D3DFMT_R5G6B5, pool, made);
        return D3DPtr<IDirect3DTexture>(D3DFailed(result) ? nullptr : made);
    };
    auto target = create(D3DUSAGE_RENDERTARGET, D3DPOOL_DEFAULT);
    auto memory = target ? create(0, D3DPOOL_SYSTEMMEM) : nullptr;
    if (!memory) return;
    sync.target = std::move(target);
    sync.memory = std::move(memory);
}

void Dx8SyncDrawProbe(Dx8Device& device) {
    if (!NeedsSync(device) || device.target.texture) return;
    IDirect3DDevice8& direct3D = device.GetInterface();
    IDirect3DSurface *color = nullptr, *depth = nullptr;
    if (D3DFailed(direct3D.GetRenderTarget(color))) return;
    const D3DPtr<IDirect3DSurface> colorOwner(color);  // releases `color` at the end
    if (D3DFailed(direct3D.GetDepthStencilSurface(depth))) return;
    const D3DPtr<IDirect3DSurface> depthOwner(depth);
    // Draws something for Dx8SyncEndFrame to read back.
    constexpr GrArgb kAnyColor = 0xFF00FF00;
    if (!D3DFailed(direct3D.SetRenderTarget(SurfaceOf(*device.sync.target).get(), nullptr)))
        direct3D.Clear(D3DCLEAR_TARGET, kAnyColor);
    DxAssertOk(direct3D.SetRenderTarget(color, depth));
    DxApplyViewport(device);
}

void Dx8SyncEndFrame(Dx8Device& device, bool wasInScene) {
    using namespace std::chrono;
    constexpr milliseconds kSlow{40}, kFast{28};  // between them, `isSlow` stays as it is
    Dx8Sync& sync = device.sync;
    const auto now = steady_clock::now();
    const auto elapsed = duration_cast<milliseconds>(now - sync.lastFrame);
    sync.lastFrame = now;
    if (elapsed > kSlow) sync.isSlow = true;
    if (elapsed < kFast) sync.isSlow = false;
    if (wasInScene && NeedsSync(device))
        device.GetInterface().CopyRects(SurfaceOf(*sync.target).get(), SurfaceOf(*sync.memory).get());
}
