#include "Engine/Dx9/Dx9Dev.h"

#include <cmath>

#include "Base/rtl/Str.h"
#include "Platform/EdReport.h"
#include "Platform/OsInput.h"

namespace {

// Changes that only another device can show.
constexpr uint32_t kNeedsReset = kGrDirtyColorDepth | 0x4 | kGrDirtyLockable | kDx9ApplyAll | kGrDirtyAntiAliasing |
                                 0x200 | kGrDirtyPresentation | kGrDirtySize;

bool HasSetting(const Dx9Device& device, GrDevSetting setting, uint32_t& value) {
    return device.layer.deviceGetSetting(device.id, setting, value);
}

void TellCaps(Dx9Device& device) {
    device.layer.deviceSetSetting(device.id, device.window.mode, GrDevSetting::kCaps, device.adapter.caps, false);
}

D3DFormat ChooseColor(Dx9Device& device) {
    if (device.window.mode != GrDevMode::kFullScreen) return D3DFMT_X8R8G8B8;
    const uint32_t bits = Dx9GetSetting(device, GrDevSetting::kColorDepth, 32) > 16 ? 32 : 16;
    device.layer.deviceSetSetting(device.id, device.window.mode, GrDevSetting::kColorDepth, bits, false);
    return bits == 32 ? D3DFMT_X8R8G8B8 : D3DFMT_R5G6B5;
}

void ChooseMultisampling(const Dx9Device& device, D3DPresentParameters& parameters) {
    constexpr uint32_t kSamples[] = {0, 2, 3, 4, 8};
    const uint32_t level = std::min(Dx9GetSetting(device, GrDevSetting::kAntiAliasing), 4u);
    if (!level || device.adapter.quirks & kDx9NoMultisample) return;
    parameters.multisample = device.adapter.hasQualityLevels ? uint32_t(D3DMULTISAMPLE_NONMASKABLE) : kSamples[level];
    parameters.multisampleQuality = device.adapter.qualityLevels[level];
}

D3DPresentParameters Presentation(Dx9Device& device) {
    D3DPresentParameters parameters{};
    parameters.window = device.window.host;
    parameters.width = uint32_t(device.window.place.width);
    parameters.height = uint32_t(device.window.place.height);
    parameters.windowed = device.window.mode != GrDevMode::kFullScreen;
    parameters.format = ChooseColor(device);
    ChooseMultisampling(device, parameters);
    uint32_t waits;
    if (HasSetting(device, GrDevSetting::kVerticalSync, waits))
        parameters.interval = waits ? D3DPRESENT_INTERVAL_ONE : D3DPRESENT_INTERVAL_IMMEDIATE;
    return parameters;
}

// Hardware first; a device that computes vertices in software is better than none.
bool CreateDirect3D(Dx9Device& device, const D3DPresentParameters& parameters) {
    const bool isSoftware = device.adapter.quirks & kDx9SoftwareVertices || !(device.adapter.caps & kDx9VertexShader11);
    const uint32_t wanted = isSoftware ? D3DCREATE_SOFTWARE_VERTEXPROCESSING : D3DCREATE_HARDWARE_VERTEXPROCESSING;
    for (uint32_t behavior : {wanted | D3DCREATE_PUREDEVICE, wanted, uint32_t(D3DCREATE_SOFTWARE_VERTEXPROCESSING)}) {
        IDirect3DDevice9* made = nullptr;
        if (D3DFailed(Dx9GetDirect3D()->CreateDevice(device.adapter.ordinal, behavior, parameters, made))) continue;
        device.direct3D.reset(made);
        device.hasSoftwareVertices = behavior & D3DCREATE_SOFTWARE_VERTEXPROCESSING;
        return true;
    }
    return false;
}

// For crash reports.
void LogAdapter(const Dx9AdapterInfo& info) {
    static bool s_isLogged;
    if (std::exchange(s_isLogged, true)) return;
    D3DAdapterIdentifier identifier{};
    Dx9Check(Dx9GetDirect3D()->GetAdapterIdentifier(info.ordinal, identifier));
    const uint64_t version = identifier.driverVersion;
    char text[1024];
    StrPrintfA(text, sizeof text,
               "VendorId    = 0x%04x\r\nDeviceId    = 0x%04x\r\nVersion     = %u.%u.%04u.%04u\r\nDescription = "
               "%s\r\nCompat      = 0x%08x\r\nVidMem      = %u MB\r\n",
               info.vendor, info.chip, uint32_t(version >> 48), uint32_t(version >> 32 & 0xFFFF),
               uint32_t(version >> 16 & 0xFFFF), uint32_t(version & 0xFFFF), identifier.description, info.quirks,
               uint32_t((uint64_t{info.videoMemory} + 0x80000) >> 20));
    EdLogLine("DirectX Device Info", text);
}

void TellAdapter(Dx9Device& device) {
    const Dx9AdapterInfo& info = device.adapter;
    for (GrDevMode mode : {GrDevMode::kFullScreen, GrDevMode::kOwnSize, GrDevMode::kWindowed}) {
        const std::pair<GrDevSetting, uint32_t> values[] = {{GrDevSetting::kVideoMemory, info.videoMemory},
                                                            {GrDevSetting::kAdapterClass0, info.classes[0]},
                                                            {GrDevSetting::kAdapterClass1, info.classes[1]},
                                                            {GrDevSetting::kAdapter0, info.vendor},
                                                            {GrDevSetting::kAdapter1, info.chip}};
        for (const auto& [setting, value] : values)
            device.layer.deviceSetSetting(device.id, mode, setting, value, false);
    }
}

void SetGamma(Dx9Device& device) {
    uint32_t setting;
    if (!(device.adapter.caps & kDx9Gamma) || !HasSetting(device, GrDevSetting::kGamma, setting)) return;
    const float exponent = setting ? 65536.0f / float(setting) : 1.0f;
    D3DGammaRamp ramp;
    for (uint32_t i = 0; i < 256; ++i)
        ramp.red[i] = ramp.green[i] = ramp.blue[i] = uint16_t(std::pow(float(i) * (1.0f / 255), exponent) * 65535.0f);
    device.direct3D->SetGammaRamp(ramp);
}

// What the device itself must not hold while it is reset.
void ReleaseResources(Dx9Device& device) {
    device.shaders.declarations.Clear();
    Dx9BufferDestroyAll(device);
    Dx9TextureReleaseDefaultPool(device);
    for (D3DPtr<IDirect3DSurface>* surface :
         {&device.target.textureDepth, &device.target.backBuffer, &device.target.depthBuffer, &device.readBack})
        surface->reset();
    device.target.textureDepthSize = {};
}

void ReadBackBufferDesc(Dx9Device& device) {
    IDirect3DSurface* surface = nullptr;
    Dx9Check(device.direct3D->GetBackBuffer(surface));
    Dx9Check(D3DPtr<IDirect3DSurface>(surface)->GetDesc(device.backBuffer));
}

}  // namespace

uint32_t Dx9GetSetting(const Dx9Device& device, GrDevSetting setting, uint32_t absent) {
    uint32_t value;
    return HasSetting(device, setting, value) ? value : absent;
}

uint32_t Dx9MaxAnisotropy(const Dx9Device& device) {
    const uint32_t caps = device.adapter.caps;
    return caps & kDx9Anisotropy16 ? 16 : caps & kDx9Anisotropy8 ? 8 : caps & kDx9Anisotropy4 ? 4 : 1;
}

GrDdiResult Dx9DeviceCreate(Dx9Device& device, const GrCmdCreateDevice& command) {
    device.layer = *command.callbacks;
    if (!Dx9BindAddRef()) return GrDdiResult::kNoDirect3D;
    if (!Dx9AdapterGet(command.adapter, device.adapter)) return GrDdiResult::kNoDevice;
    if (!Dx9WindowCreate(device)) return GrDdiResult::kNoDevice;
    if (device.adapter.vertexConstants) device.boneMatrices = (device.adapter.vertexConstants - kDx9FirstBone) / 3;
    return GrDdiResult::kOk;
}

Dx9Device::~Dx9Device() {
    if (direct3D) {
        Dx9DeviceEndScene(*this);
        Dx9DestroyShaderState(*this);
        ReleaseResources(*this);
        Dx9TextureDestroyAll(*this);
        hud = nullptr;
        direct3D = nullptr;
    }
    Dx9WindowDestroy(*this);
    Dx9BindRelease();
}

bool Dx9DeviceReset(Dx9Device& device) {
    const bool isFirst = !device.direct3D;
    if (!isFirst) ReleaseResources(device);
    D3DPresentParameters parameters = Presentation(device);
    const bool isShallow = device.adapter.quirks & kDx9ShallowDepth && device.window.mode == GrDevMode::kWindowed;
    device.isLost = true;
    for (D3DFormat depth : {D3DFMT_D24S8, D3DFMT_D16}) {
        if (depth == D3DFMT_D24S8 && isShallow) continue;
        parameters.depthFormat = depth;
        device.isLost = isFirst ? !CreateDirect3D(device, parameters)
                                : D3DFailed(device.direct3D->TestCooperativeLevel()) ||
                                      D3DFailed(device.direct3D->Reset(parameters));
        if (!device.isLost) break;
    }
    if (device.isLost) return false;

    device.depthFormat = parameters.depthFormat;
    device.multisample = parameters.multisample;
    ReadBackBufferDesc(device);
    // The device draws into its back buffer again, all of it.
    device.target.texture = {};
    device.target.hasDepth = true;
    device.draw = {};
    Dx9ResetShaderState(device);
    Dx9TextureRecreate(device);
    SetGamma(device);
    device.adapter.caps &= ~uint32_t(kDx9Stencil);
    if (parameters.depthFormat == D3DFMT_D24S8) device.adapter.caps |= kDx9Stencil;
    TellCaps(device);
    if (isFirst) {
        LogAdapter(device.adapter);
        TellAdapter(device);
        return true;
    }
    Dx9DeviceSetViewport(device);
    OsInputPost({.kind = OsInputKind::kDeviceReset});
    device.layer.deviceNotifyReset(device.id);
    return true;
}

void Dx9DeviceRequestReset(Dx9Device& device) { device.needsReset = true; }

GrDdiResult Dx9ResetCommand(Dx9Device& device) {
    if (!device.direct3D) return GrDdiResult::kNoDevice;
    Dx9DeviceEndScene(device);
    if (!device.isLost) Dx9DeviceReset(device);
    return GrDdiResult::kOk;
}

bool Dx9DeviceApplySettings(Dx9Device& device, uint32_t changed) {
    if (!device.window.host) return false;
    Dx9DeviceEndScene(device);
    GrDevMode mode;
    if (device.layer.deviceGetMode(device.id, mode))
        device.window.mode = mode;
    else
        device.layer.deviceSetMode(device.id, device.window.mode, false);
    if (changed & kGrDirtyShaderLevel) Dx9DestroyShaderState(device);
    if (changed & kGrDirtyTitle) {
        char title[256];
        StrToAnsi(title, device.layer.deviceGetTitle(device.id), sizeof title);
        HostWindowSetTitle(device.window.host, title);
    }
    if (changed & kGrDirtyFrameRate) {
        const uint32_t rate = Dx9GetSetting(device, GrDevSetting::kFrameRateLimit);
        device.frameInterval = rate ? 1000 / rate : 0;
    }
    // Settings that a first device is made with can't wait for a minimized window.
    if (changed & kNeedsReset && (!device.direct3D || !HostWindowIsMinimized(device.window.host))) {
        Dx9WindowFindPlace(device);
        if (!Dx9DeviceReset(device)) return false;
        Dx9WindowShow(device);
    } else if (changed & kGrDirtyPosition) {
        Dx9WindowFindPlace(device);
        Dx9WindowShow(device);
    }
    if (device.direct3D && !device.isLost) {
        if (changed & (kGrDirtySize | kDx9ApplyAll)) Dx9WindowUpdateCursor(device);
        if (changed & kGrDirtyGamma) SetGamma(device);
        if (changed & (kGrDirtySize | kDx9ApplyAll | kGrDirtyViewport)) Dx9DeviceSetViewport(device);
    }
    if (changed & kGrDirtyShaderLevel) device.shaderLevel = Dx9GetSetting(device, GrDevSetting::kShaderLevel, 3);
    if (changed & (kGrDirtyAnisotropy | kGrDirtyShaderEffects)) {
        device.blendsMipLevels =
            Dx9GetSetting(device, GrDevSetting::kShaderEffects, 1) && device.adapter.caps & kDx9BlendsMipLevels;
        Dx9DestroyShaderState(device);
    }
    if (changed & kGrDirtyMipLevels)
        Dx9TextureSetDetail(device, Dx9GetSetting(device, GrDevSetting::kSkippedMipLevels));
    return true;
}

GrDdiResult Dx9ClearCaps(Dx9Device& device, const GrCmdClearCaps& command) {
    EdCheck(command.mask & (kDx9PixelShader11 | kDx9UsesVertexShaders | kDx9VertexShader11));
    uint32_t mask = command.mask;
    if (mask & kDx9VertexShader11) mask |= kDx9UsesVertexShaders;
    device.adapter.caps &= ~mask;
    TellCaps(device);
    return GrDdiResult::kOk;
}

void Dx9GetDescription(const Dx9Device& device, const GrCmdGetDescription& command) {
    *command.isUsable = !(device.adapter.quirks & kDx9NotUsable);
    StrCopyW(command.text, device.adapter.family, command.capacity);
}
