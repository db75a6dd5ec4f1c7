// The part of DxDev.h that draws a frame, from clearing the picture to showing it.
#include <thread>

#include "Base/rtl/Log.h"
#include "Engine/Dx/DxDev.h"
#include "Engine/Dx/DxView.h"
#include "Engine/Graphics/GrPerf.h"
#include "Platform/OsInput.h"

namespace {

ImgFormat PixelFormatOf(D3DFormat format) {
    switch (format) {
        case D3DFMT_A8R8G8B8:
        case D3DFMT_X8R8G8B8: return kImgArgb8888;
        case D3DFMT_R8G8B8: return kImgRgb888;
        case D3DFMT_R5G6B5: return kImgRgb565;
        case D3DFMT_X1R5G5B5:
        case D3DFMT_A1R5G5B5: return kImgArgb1555;
        case D3DFMT_A4R4G4B4:
        case D3DFMT_X4R4G4B4: return kImgArgb4444;
        default: EdCheck(false); return kImgNoFormat;
    }
}

void CacheSurfaces(DxDevice& device) {
    IDirect3DSurface* surface = nullptr;
    if (!device.target.backBuffer) {
        DxAssertOk(device.direct3D->GetBackBuffer(surface));
        device.target.backBuffer.reset(surface);
    }
    if (!device.target.depthBuffer) {
        DxAssertOk(device.direct3D->GetDepthStencilSurface(surface));
        device.target.depthBuffer.reset(surface);
    }
}

// Textures no larger than the back buffer use the window's depth buffer, unless that is anti-aliased. All others share
// a second one, which grows when necessary.
GrDdiResult FindDepthBuffer(DxDevice& device, ImgSize size, IDirect3DSurface*& depth) {
    DxTarget& target = device.target;
    depth = target.depthBuffer.get();
    if (size.width <= device.backBuffer.width && size.height <= device.backBuffer.height && !device.multisample)
        return GrDdiResult::kOk;
    ImgSize& madeSize = target.textureDepthSize;
    if (!target.textureDepth || madeSize.width < size.width || madeSize.height < size.height) {
        const ImgSize needed = {std::max(madeSize.width, size.width), std::max(madeSize.height, size.height)};
        target.textureDepth = nullptr;
        madeSize = {};
        device.direct3D->EvictManagedResources();
        IDirect3DSurface* made = nullptr;
        const D3DResult result =
            device.direct3D->CreateDepthStencilSurface(needed.width, needed.height, device.depthFormat, made);
        if (result == D3DERR_OUTOFVIDEOMEMORY) return GrDdiResult::kOutOfVideoMemory;
        DxAssertOk(result);
        target.textureDepth.reset(made);
        madeSize = needed;
    }
    depth = target.textureDepth.get();
    return GrDdiResult::kOk;
}

// Copies the back buffer to `readBack`.
GrDdiResult FillReadBack(DxDevice& device) {
    const auto [format, width, height] = device.backBuffer;
    if (!device.readBack) {
        IDirect3DSurface* made = nullptr;
        const D3DResult result = device.CreateMemorySurface(device.backBuffer, made);
        if (result == D3DERR_INVALIDCALL) LogPrintf(kLogProblem, "(%u, %u, %u)\n", width, height, format);
        DxAssertOk(result);
        device.readBack.reset(made);
    }
    CacheSurfaces(device);
    switch (device.ReadPicture(device.target.backBuffer.get(), device.readBack.get())) {
        case D3D_OK: return GrDdiResult::kOk;
        case D3DERR_DEVICELOST: return GrDdiResult::kDeviceLost;
        case D3DERR_NOTAVAILABLE: return GrDdiResult::kFailed;
        default: return GrDdiResult::kUnknown;
    }
}

void DrawHud(DxDevice& device) {
    if (!device.hud || device.isLost) return;
    device.SetPlainState();
    DxPerfHudDraw(device);
    device.SendDefaultStates();
}

// Reports how much video memory is used. Returns how many bytes the screen, the back buffer and the depth buffers take.
uint64_t CountMemory(DxDevice& device) {
    const uint64_t pixels = uint64_t{device.backBuffer.width} * device.backBuffer.height;
    const ImgSize depth = device.target.textureDepthSize;
    // Each pixel takes four bytes, in the front, back and depth buffers and in the depth buffer for textures.
    const uint64_t bytes = 4 * (3 * pixels + uint64_t{depth.width} * depth.height);
    device.layer.perfAddCount(kGrPerfTextureBytes, device.textures.frameBytes);
    device.layer.perfAddCount(kGrPerfVideoBytes, uint32_t(device.textures.frameBytes + bytes));
    return bytes;
}

void KeepFrameInterval(DxDevice& device) {
    if (device.frameInterval)
        std::this_thread::sleep_until(device.lastPresent + std::chrono::milliseconds(device.frameInterval));
    device.lastPresent = std::chrono::steady_clock::now();
}

}  // namespace

GrDdiResult DxBeginSceneIfNeeded(DxDevice& device) {
    if (device.isInScene) return GrDdiResult::kOk;
    if ((device.isLost || !device.direct3D) && !DxDeviceApplySettings(device, kDxDirtyDevice))
        return GrDdiResult::kDeviceLost;
    if (D3DFailed(device.direct3D->BeginScene())) return GrDdiResult::kDeviceLost;
    device.isInScene = true;
    device.OnBeginScene();
    return GrDdiResult::kOk;
}
void DxEndSceneIfBegun(DxDevice& device) {
    if (std::exchange(device.isInScene, false)) device.direct3D->EndScene();
}

GrDdiResult DxClear(DxDevice& device, const GrCmdClear& command) {
    if (GrDdiResult result = DxBeginSceneIfNeeded(device); result != GrDdiResult::kOk) return result;
    uint32_t targets = command.flags & kGrClearColor ? D3DCLEAR_TARGET : 0u;
    if (command.flags & kGrClearDepth) targets |= D3DCLEAR_ZBUFFER;
    if (command.flags & kGrClearStencil && device.adapter.caps & kDxStencil) targets |= D3DCLEAR_STENCIL;
    EdCheck(device.target.hasDepth || !(targets & (D3DCLEAR_ZBUFFER | D3DCLEAR_STENCIL)));
    DxAssertOk(device.direct3D->Clear(targets, command.color));
    return GrDdiResult::kOk;
}

void DxSetClipPlanes(DxDevice& device, const GrCmdSetClipPlanes& command) {
    device.clipPlanes.Clear();
    device.clipPlanes.Append(GrTail<GrPlane>(command), command.count);
    device.batchView.view = {};  // the next item sets the view again: the projection includes the clip plane
}

GrDdiResult DxSetViewport(DxDevice& device, const GrCmdSetViewport& command) {
    device.target.viewport = command.fractions;
    return command.isFrameOpen && !device.isLost ? DxApplyViewport(device) : GrDdiResult::kOk;
}

GrDdiResult DxApplyViewport(DxDevice& device) {
    EdCheck(bool(device.direct3D));
    ImgSize size;
    if (!device.target.texture || !DxTextureGetSize(device, device.target.texture, size))
        size = {device.backBuffer.width, device.backBuffer.height};
    const GrRect& r = device.target.viewport;  // y counts upward, so `r.bottom` is the upper edge of the picture
    const float width = float(size.width), height = float(size.height);
    const uint32_t x = MathRoundUInt(width * r.left), y = MathRoundUInt(height * (1 - r.bottom));
    const uint32_t right = MathRoundUInt(width * r.right), bottom = MathRoundUInt(height * (1 - r.top));
    const D3DResult result = device.direct3D->SetViewport({x, y, right - x, bottom - y});
    return D3DFailed(result) ? GrDdiResult::kFailed : GrDdiResult::kOk;
}

void DxSetHaze(DxDevice& device, const GrCmdSetHaze& command) {
    DxHaze& haze = device.haze;
    haze.isOn = command.end != 0 && command.end >= command.start;
    if (haze.isOn) {
        const float span = command.end > command.start ? command.end - command.start : 1;
        haze.argb = command.color;
        haze.color = DxColorOf(command.color | 0xFF000000);
        haze.params = {command.start, command.end, 1 / span, command.end / span};
    }
    device.ApplyHaze();
}

void DxSetHazeHeight(DxDevice& device, const GrCmdSetHazeHeight& command) {
    if (device.adapter.quirks & kDxNoHazeHeight) return;
    device.haze.hasHeight = command.low < command.high;
    const float span = command.high - command.low;
    device.haze.height =
        device.haze.hasHeight ? Vec4{command.low, 1 / (2 * span), 1 / span, command.high / span} : DxHaze::kNoHeight;
}

GrDdiResult DxSetRenderTarget(DxDevice& device, const GrCmdSetRenderTarget& command) {
    if (!device.direct3D) return GrDdiResult::kNoDevice;
    if (device.isLost) return GrDdiResult::kDeviceLost;
    CacheSurfaces(device);
    DxTarget& target = device.target;
    IDirect3DSurface *color = target.backBuffer.get(), *depth = target.depthBuffer.get();
    D3DPtr<IDirect3DSurface> surface;
    if (command.texture) {
        const DxTexture* texture;
        const GrDdiResult found = DxTextureGetTargetSurface(device, command.texture, texture, surface);
        if (found != GrDdiResult::kOk) return found;
        color = surface.get();
        depth = nullptr;
        if (command.hasDepth || device.adapter.quirks & kDxTargetsNeedDepth) {
            const GrDdiResult made = FindDepthBuffer(device, texture->size, depth);
            if (made != GrDdiResult::kOk) return made;
        }
    }
    const D3DResult result = device.SetTarget(color, depth);
    if (result == D3DERR_DRIVERINTERNALERROR) {
        DxDeviceRequestReset(device);
        return GrDdiResult::kDriverError;
    }
    DxAssertOk(result);
    target.texture = command.texture;
    target.hasDepth = !command.texture || command.hasDepth;
    // SetTarget has also set a viewport that covers the target. For the back buffer, the game's own replaces it.
    return command.texture ? GrDdiResult::kOk : DxApplyViewport(device);
}

GrDdiResult DxCopyBackBuffer(DxDevice& device, const GrCmdCopyBackBuffer& command) {
    if (!device.direct3D) return GrDdiResult::kNoDevice;
    if (device.isLost) return GrDdiResult::kDeviceLost;
    DxEndSceneIfBegun(device);
    EdCheck(!device.target.texture);
    const DxTexture* texture;
    D3DPtr<IDirect3DSurface> to;
    DxTextureGetTargetSurface(device, command.texture, texture, to);  // `to` stays null after an error
    if (!to || texture->size != ImgSize{device.backBuffer.width, device.backBuffer.height}) return GrDdiResult::kFailed;
    CacheSurfaces(device);
    const D3DResult result = device.CopyPicture(device.target.backBuffer.get(), to.get());
    if (!D3DFailed(result)) return GrDdiResult::kOk;
    if (result == D3DERR_DEVICELOST) return GrDdiResult::kDeviceLost;
    if (result == D3DERR_DRIVERINTERNALERROR) {
        DxDeviceRequestReset(device);
        return GrDdiResult::kDriverError;
    }
    LogPrintf(kLogProblem, "Failed to copy %u to %u.\n", device.backBuffer.format, texture->format);
    return GrDdiResult::kFailed;
}

GrDdiResult DxReadBackBuffer(DxDevice& device, const GrCmdReadBackBuffer& command) {
    if (!device.direct3D) return GrDdiResult::kNoDevice;
    if (device.isLost) return GrDdiResult::kDeviceLost;
    DxEndSceneIfBegun(device);
    DrawHud(device);  // otherwise DxEndFrame would draw it too late for a screenshot
    GrPixels pixels{};
    D3DPtr<IDirect3DSurface> ofTexture;
    if (device.target.texture) {
        const DxTexture* texture;
        const GrDdiResult result = DxTextureReadBack(device, device.target.texture, texture, ofTexture);
        if (result != GrDdiResult::kOk) return result;
        pixels.format = texture->format;
        pixels.size = texture->size;
    } else {
        const GrDdiResult result = FillReadBack(device);
        if (result != GrDdiResult::kOk) return result;
        pixels.format = PixelFormatOf(device.backBuffer.format);
        pixels.size = {device.backBuffer.width, device.backBuffer.height};
    }
    IDirect3DSurface& surface = ofTexture ? *ofTexture : *device.readBack;
    D3DLockedRect locked;
    const bool isLocked = !D3DFailed(surface.LockRect(locked, D3DLOCK_READONLY));
    if (isLocked) {
        pixels.data = locked.bits;
        pixels.pitch = uint32_t(locked.pitch);
    }
    command.copy(command.to, pixels);  // without data if the lock failed
    if (isLocked) DxAssertOk(surface.UnlockRect());
    return GrDdiResult::kOk;
}

GrDdiResult DxEndFrame(DxDevice& device, const GrCmdEndFrame& command) {
    if (!device.window.host) return GrDdiResult::kOk;
    if (!device.direct3D) return GrDdiResult::kNoDevice;
    const bool wasInScene = device.isInScene;
    DxEndSceneIfBegun(device);
    device.OnEndFrame(wasInScene);
    const uint64_t otherBytes = CountMemory(device);
    DrawHud(device);
    if (!command.skipPresent && device.direct3D->Present() == D3DERR_DEVICELOST) device.isLost = true;
    KeepFrameInterval(device);
    DxBufferEndFrame(device);
    DxTextureAdjustDetailToBudget(device, otherBytes);
    if (++device.frame == 0) device.frame = 1;
    device.textures.frameBytes = 0;
    if (std::exchange(device.needsReset, false)) OsInputPost({.kind = OsInputKind::kDeviceFailed});
    return GrDdiResult::kOk;
}
