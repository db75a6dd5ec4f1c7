// From the first clear to the picture in the window.
#include <thread>

#include "Base/rtl/Log.h"
#include "Engine/Dx9/Dx9Dev.h"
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

void CacheSurfaces(Dx9Device& device) {
    IDirect3DSurface* surface = nullptr;
    if (!device.target.backBuffer) {
        Dx9Check(device.direct3D->GetBackBuffer(surface));
        device.target.backBuffer.reset(surface);
    }
    if (!device.target.depthBuffer) {
        Dx9Check(device.direct3D->GetDepthStencilSurface(surface));
        device.target.depthBuffer.reset(surface);
    }
}

// The device's own depth buffer serves the textures that it covers; the others share one that grows.
GrDdiResult FindDepthBuffer(Dx9Device& device, ImgSize size, IDirect3DSurface*& depth) {
    Dx9Target& target = device.target;
    depth = target.depthBuffer.get();
    if (size.width <= device.backBuffer.width && size.height <= device.backBuffer.height && !device.multisample)
        return GrDdiResult::kOk;
    ImgSize& known = target.textureDepthSize;
    if (!target.textureDepth || known.width < size.width || known.height < size.height) {
        const ImgSize needed = {std::max(known.width, size.width), std::max(known.height, size.height)};
        target.textureDepth = nullptr;
        known = {};
        device.direct3D->EvictManagedResources();
        IDirect3DSurface* made = nullptr;
        const D3DResult result =
            device.direct3D->CreateDepthStencilSurface(needed.width, needed.height, device.depthFormat, made);
        if (result == D3DERR_OUTOFVIDEOMEMORY) return GrDdiResult::kOutOfVideoMemory;
        Dx9Check(result);
        target.textureDepth.reset(made);
        known = needed;
    }
    depth = target.textureDepth.get();
    return GrDdiResult::kOk;
}

// Anti-aliased pictures can only be read through a plain copy.
D3DPtr<IDirect3DSurface> Resolve(Dx9Device& device, IDirect3DSurface& from) {
    const auto [format, width, height] = device.backBuffer;
    IDirect3DSurface* made = nullptr;
    D3DResult result = device.direct3D->CreateRenderTarget(width, height, format, made);
    if (D3DFailed(result)) {
        device.direct3D->EvictManagedResources();
        result = device.direct3D->CreateRenderTarget(width, height, format, made);
    }
    D3DPtr<IDirect3DSurface> copy(made);
    if (D3DFailed(result)) {
        LogPrintf(2, "Unable to create temp resolving surface for anti-aliased back buffer. (%u, %u) %u 0x%08x", width,
                  height, format, result);
        return nullptr;
    }
    result = device.direct3D->StretchRect(&from, made);
    if (!D3DFailed(result)) return copy;
    LogPrintf(2, "StretchRect to resolve surface failed. (%u, %u) %u 0x%08x", width, height, format, result);
    return nullptr;
}

GrDdiResult CopyPicture(Dx9Device& device) {
    const auto [format, width, height] = device.backBuffer;
    if (!device.readBack) {
        IDirect3DSurface* made = nullptr;
        const D3DResult result = device.direct3D->CreateOffscreenPlainSurface(width, height, format, made);
        if (result == D3DERR_INVALIDCALL) LogPrintf(2, "(%u, %u, %u)\n", width, height, format);
        Dx9Check(result);
        device.readBack.reset(made);
    }
    CacheSurfaces(device);
    IDirect3DSurface* from = device.target.backBuffer.get();
    const D3DPtr<IDirect3DSurface> resolved = device.multisample ? Resolve(device, *from) : nullptr;
    switch (device.direct3D->GetRenderTargetData(resolved ? resolved.get() : from, device.readBack.get())) {
        case D3D_OK: return GrDdiResult::kOk;
        case D3DERR_DEVICELOST: return GrDdiResult::kDeviceLost;
        case D3DERR_NOTAVAILABLE: return GrDdiResult::kFailed;
        default: return GrDdiResult::kUnknown;
    }
}

void DrawHud(Dx9Device& device) {
    if (!device.hud || device.isLost) return;
    Dx9SetPlainState(device);
    Dx9PerfOverlayDraw(device);
    Dx9ResetShaderState(device);
}

// What the pictures that are drawn into take, besides the textures.
uint64_t CountMemory(Dx9Device& device) {
    const uint64_t pixels = uint64_t{device.backBuffer.width} * device.backBuffer.height;
    const ImgSize depth = device.target.textureDepthSize;
    const uint64_t bytes = 4 * (3 * pixels + uint64_t{depth.width} * depth.height);  // on the screen, drawn, and depth
    device.layer.perfAddCount(kGrPerfTextureBytes, device.textures.frameBytes);
    device.layer.perfAddCount(kGrPerfVideoBytes, uint32_t(device.textures.frameBytes + bytes));
    return bytes;
}

void KeepFrameInterval(Dx9Device& device) {
    if (device.frameInterval)
        std::this_thread::sleep_until(device.lastPresent + std::chrono::milliseconds(device.frameInterval));
    device.lastPresent = std::chrono::steady_clock::now();
}

}  // namespace

GrDdiResult Dx9DeviceBeginScene(Dx9Device& device) {
    if (device.isInScene) return GrDdiResult::kOk;
    if ((device.isLost || !device.direct3D) && !Dx9DeviceApplySettings(device, kDx9ApplyAll))
        return GrDdiResult::kDeviceLost;
    if (D3DFailed(device.direct3D->BeginScene())) return GrDdiResult::kDeviceLost;
    device.isInScene = true;
    return GrDdiResult::kOk;
}
void Dx9DeviceEndScene(Dx9Device& device) {
    if (std::exchange(device.isInScene, false)) device.direct3D->EndScene();
}

GrDdiResult Dx9Clear(Dx9Device& device, const GrCmdClear& command) {
    if (GrDdiResult result = Dx9DeviceBeginScene(device); result != GrDdiResult::kOk) return result;
    uint32_t targets = command.flags & kGrClearColor ? D3DCLEAR_TARGET : 0u;
    if (command.flags & kGrClearDepth) targets |= D3DCLEAR_ZBUFFER;
    if (command.flags & kGrClearStencil && device.adapter.caps & kDx9Stencil) targets |= D3DCLEAR_STENCIL;
    EdCheck(device.target.hasDepth || !(targets & (D3DCLEAR_ZBUFFER | D3DCLEAR_STENCIL)));
    Dx9Check(device.direct3D->Clear(targets, command.color));
    return GrDdiResult::kOk;
}

void Dx9SetClipPlanes(Dx9Device& device, const GrCmdSetClipPlanes& command) {
    device.clipPlanes.Clear();
    device.clipPlanes.Append(GrTail<GrPlane>(command), command.count);
    device.draw.view = {};  // its projection holds the plane
}

GrDdiResult Dx9SetViewport(Dx9Device& device, const GrCmdSetViewport& command) {
    device.target.viewport = command.fractions;
    return command.isInFrame && !device.isLost ? Dx9DeviceSetViewport(device) : GrDdiResult::kOk;
}

GrDdiResult Dx9DeviceSetViewport(Dx9Device& device) {
    EdCheck(bool(device.direct3D));
    ImgSize size;
    if (!device.target.texture || !Dx9TextureGetSize(device, device.target.texture, size))
        size = {device.backBuffer.width, device.backBuffer.height};
    const GrRect& r = device.target.viewport;
    const float width = float(size.width), height = float(size.height);
    const uint32_t x = MathRoundUInt(width * r.left), y = MathRoundUInt(height * (1 - r.bottom));
    const uint32_t right = MathRoundUInt(width * r.right), bottom = MathRoundUInt(height * (1 - r.top));
    const D3DResult result = device.direct3D->SetViewport({x, y, right - x, bottom - y});
    return D3DFailed(result) ? GrDdiResult::kFailed : GrDdiResult::kOk;
}

void Dx9SetHaze(Dx9Device& device, const GrCmdSetHaze& command) {
    Dx9Haze& haze = device.haze;
    haze.isOn = command.end != 0 && command.end >= command.start;
    if (!haze.isOn) return;
    const float span = command.end > command.start ? command.end - command.start : 1;
    auto channel = [&](uint32_t shift) { return float(command.color >> shift & 0xFF) / 255; };
    haze.argb = command.color;
    haze.color = {channel(16), channel(8), channel(0), 1};
    haze.params = {command.start, command.end, 1 / span, command.end / span};
}

void Dx9SetHazeHeight(Dx9Device& device, const GrCmdSetHazeHeight& command) {
    if (device.adapter.quirks & kDx9NoHazeHeight) return;
    device.haze.hasHeight = command.low < command.high;
    if (!device.haze.hasHeight) return;
    const float span = command.high - command.low;
    device.haze.height = {command.low, 1 / (2 * span), 1 / span, command.high / span};
}

GrDdiResult Dx9SetRenderTarget(Dx9Device& device, const GrCmdSetRenderTarget& command) {
    if (!device.direct3D) return GrDdiResult::kNoDevice;
    if (device.isLost) return GrDdiResult::kDeviceLost;
    CacheSurfaces(device);
    Dx9Target& target = device.target;
    IDirect3DSurface *color = target.backBuffer.get(), *depth = target.depthBuffer.get();
    D3DPtr<IDirect3DSurface> surface;
    if (command.texture) {
        const Dx9Texture* texture;
        const GrDdiResult found = Dx9TextureGetSurface(device, command.texture, false, true, texture, surface);
        if (found != GrDdiResult::kOk) return found;
        color = surface.get();
        depth = nullptr;
        if (command.hasDepth || device.adapter.quirks & kDx9TargetsNeedDepth) {
            const GrDdiResult made = FindDepthBuffer(device, texture->size, depth);
            if (made != GrDdiResult::kOk) return made;
        }
    }
    const D3DResult result = device.direct3D->SetRenderTarget(color);
    if (result == D3DERR_DRIVERINTERNALERROR) {
        Dx9DeviceRequestReset(device);
        return GrDdiResult::kDriverError;
    }
    Dx9Check(result);
    Dx9Check(device.direct3D->SetDepthStencilSurface(depth));
    target.texture = command.texture;
    target.hasDepth = !command.texture || command.hasDepth;
    return command.texture ? GrDdiResult::kOk : Dx9DeviceSetViewport(device);
}

GrDdiResult Dx9CopyBackBuffer(Dx9Device& device, const GrCmdCopyBackBuffer& command) {
    if (!device.direct3D) return GrDdiResult::kNoDevice;
    if (device.isLost) return GrDdiResult::kDeviceLost;
    Dx9DeviceEndScene(device);
    EdCheck(!device.target.texture);
    const Dx9Texture* texture;
    D3DPtr<IDirect3DSurface> to;
    Dx9TextureGetSurface(device, command.texture, false, true, texture, to);
    if (!to || texture->size != ImgSize{device.backBuffer.width, device.backBuffer.height}) return GrDdiResult::kFailed;
    CacheSurfaces(device);
    const D3DResult result = device.direct3D->StretchRect(device.target.backBuffer.get(), to.get());
    if (result == D3DERR_DEVICELOST) return GrDdiResult::kDeviceLost;
    if (D3DFailed(result)) LogPrintf(2, "Failed to copy %u to %u.\n", device.backBuffer.format, texture->format);
    Dx9Check(result);
    return GrDdiResult::kOk;
}

GrDdiResult Dx9ReadBackBuffer(Dx9Device& device, const GrCmdReadBackBuffer& command) {
    if (!device.direct3D) return GrDdiResult::kNoDevice;
    if (device.isLost) return GrDdiResult::kDeviceLost;
    Dx9DeviceEndScene(device);
    DrawHud(device);
    GrPixels pixels{};
    D3DPtr<IDirect3DSurface> ofTexture;
    if (device.target.texture) {
        const Dx9Texture* texture;
        const GrDdiResult result = Dx9TextureGetSurface(device, device.target.texture, true, true, texture, ofTexture);
        if (result != GrDdiResult::kOk) return result;
        pixels.format = texture->format;
        pixels.size = texture->size;
    } else {
        const GrDdiResult result = CopyPicture(device);
        if (result != GrDdiResult::kOk) return result;
        pixels.format = PixelFormatOf(device.backBuffer.format);
        pixels.size = {device.backBuffer.width, device.backBuffer.height};
    }
    IDirect3DSurface& surface = ofTexture ? *ofTexture : *device.readBack;
    D3DLockedRect locked;
    const bool isLocked = !D3DFailed(surface.LockRect(locked, D3DLOCK_READONLY));
    if (isLocked) pixels.data = locked.bits, pixels.pitch = uint32_t(locked.pitch);
    command.copy(command.to, pixels);
    if (isLocked) Dx9Check(surface.UnlockRect());
    return GrDdiResult::kOk;
}

GrDdiResult Dx9EndFrame(Dx9Device& device, const GrCmdEndFrame& command) {
    if (!device.window.host) return GrDdiResult::kOk;
    if (!device.direct3D) return GrDdiResult::kNoDevice;
    Dx9DeviceEndScene(device);
    const uint64_t otherBytes = CountMemory(device);
    DrawHud(device);
    if (!command.skipPresent && device.direct3D->Present() == D3DERR_DEVICELOST) device.isLost = true;
    KeepFrameInterval(device);
    Dx9BufferEndFrame(device);
    Dx9TextureBudget(device, otherBytes);
    if (++device.frame == 0) device.frame = 1;
    device.textures.frameBytes = 0;
    if (std::exchange(device.needsReset, false)) OsInputPost({.kind = OsInputKind::kDeviceFailed});
    return GrDdiResult::kOk;
}
