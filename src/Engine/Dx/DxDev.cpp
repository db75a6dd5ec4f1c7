#include "Engine/Dx/DxDev.h"

#include <cmath>

#include "Base/rtl/Str.h"
#include "Platform/EdReport.h"
#include "Platform/OsInput.h"

namespace {

// Changes that take effect only when the device is reset.
constexpr uint32_t kNeedsReset =
    kGrDirtyColorDepth | kGrDirtyLockable | kDxDirtyDevice | kGrDirtyAntiAliasing | kGrDirtyPresentation | kGrDirtySize;

// Returns false if the setting isn't set.
bool ReadSetting(const DxDevice& device, GrDevSetting setting, uint32_t& value) {
    return device.layer.deviceGetSetting(device.id, setting, value);
}

// Stores a value in the settings for the game to read. It doesn't count as a change that has to be applied.
void StoreSetting(const DxDevice& device, GrDevMode mode, GrDevSetting setting, uint32_t value) {
    device.layer.deviceSetSetting(device.id, mode, setting, value, kGrAlreadyKnown);
}

void StoreCaps(const DxDevice& device) {
    StoreSetting(device, device.window.mode, GrDevSetting::kCaps, device.adapter.caps);
}

D3DFormat ChooseColor(DxDevice& device) {
    if (device.window.mode != GrDevMode::kFullScreen) return D3DFMT_X8R8G8B8;
    const uint32_t bits = DxGetSetting(device, GrDevSetting::kColorDepth, 32) > 16 ? 32 : 16;
    StoreSetting(device, device.window.mode, GrDevSetting::kColorDepth, bits);
    return bits == 32 ? D3DFMT_X8R8G8B8 : D3DFMT_R5G6B5;
}

void ChooseMultisampling(const DxDevice& device, D3DPresentParameters& parameters) {
    constexpr uint32_t kSamples[] = {0, 2, 3, 4, 8};  // the number for each value of the setting
    const uint32_t level =
        std::min(DxGetSetting(device, GrDevSetting::kAntiAliasing), uint32_t(std::size(kSamples) - 1));
    if (!level || device.adapter.quirks & kDxNoMultisample) return;
    parameters.multisample = device.adapter.hasQualityLevels ? uint32_t(D3DMULTISAMPLE_NONMASKABLE) : kSamples[level];
    parameters.multisampleQuality = device.adapter.qualityLevels[level];
}

D3DPresentParameters Presentation(DxDevice& device) {
    D3DPresentParameters parameters{};
    parameters.window = device.window.host;
    parameters.width = device.window.place.picture.width;
    parameters.height = device.window.place.picture.height;
    parameters.windowed = device.window.mode != GrDevMode::kFullScreen;
    parameters.format = ChooseColor(device);
    ChooseMultisampling(device, parameters);
    uint32_t waits;
    const bool canWait = device.backEnd.version == 9 || !parameters.windowed;  // Direct3D 8 can't in a window
    if (canWait && ReadSetting(device, GrDevSetting::kVerticalSync, waits))
        parameters.interval = waits ? D3DPRESENT_INTERVAL_ONE : D3DPRESENT_INTERVAL_IMMEDIATE;
    return parameters;
}

// Prefers a device that processes vertices in hardware, but accepts one that does so in software.
bool CreateDirect3D(DxDevice& device, const D3DPresentParameters& parameters) {
    const bool needsShaders = device.backEnd.version == 9;
    const bool isSoftware =
        device.adapter.quirks & kDxSoftwareVertices || (needsShaders && !(device.adapter.caps & kDxVertexShader11));
    const uint32_t wanted = isSoftware ? D3DCREATE_SOFTWARE_VERTEXPROCESSING : D3DCREATE_HARDWARE_VERTEXPROCESSING;
    for (uint32_t behavior : {wanted | D3DCREATE_PUREDEVICE, wanted, uint32_t(D3DCREATE_SOFTWARE_VERTEXPROCESSING)}) {
        if (D3DFailed(device.CreateDirect3D(behavior, parameters))) continue;
        device.hasSoftwareVertices = behavior & D3DCREATE_SOFTWARE_VERTEXPROCESSING;
        return true;
    }
    return false;
}

// Describes the adapter for crash reports.
void LogAdapter(const DxDevice& device) {
    const DxAdapterInfo& info = device.adapter;
    static bool s_isLogged;
    if (std::exchange(s_isLogged, true)) return;
    D3DAdapterIdentifier identifier{};
    DxAssertOk(device.backEnd.direct3D->GetAdapterIdentifier(info.ordinal, identifier));
    const uint64_t version = identifier.driverVersion;
    const auto megabytes = uint32_t((uint64_t{info.videoMemory} + 0x80000) >> 20);  // rounded
    char text[1024];
    StrPrintfA(text, sizeof text,
               "VendorId    = 0x%04x\r\nDeviceId    = 0x%04x\r\nVersion     = %u.%u.%04u.%04u\r\nDescription = "
               "%s\r\nCompat      = 0x%08x\r\nVidMem      = %u MB\r\n",
               info.vendor, info.chip, uint32_t(version >> 48), uint32_t(version >> 32 & 0xFFFF),
               uint32_t(version >> 16 & 0xFFFF), uint32_t(version & 0xFFFF), identifier.description, info.quirks,
               megabytes);
    EdLogLine("DirectX Device Info", text);
}

// Each window mode has settings of its own, so this writes to all of them.
void StoreAdapterInfo(DxDevice& device) {
    const DxAdapterInfo& info = device.adapter;
    for (GrDevMode mode : {GrDevMode::kFullScreen, GrDevMode::kOwnSize, GrDevMode::kWindowed}) {
        const std::pair<GrDevSetting, uint32_t> values[] = {{GrDevSetting::kVideoMemory, info.videoMemory},
                                                            {GrDevSetting::kEffectRating, info.effectRating},
                                                            {GrDevSetting::kShadowRating, info.shadowRating},
                                                            {GrDevSetting::kAdapterVendor, info.vendor},
                                                            {GrDevSetting::kAdapterChip, info.chip}};
        for (const auto& [setting, value] : values) StoreSetting(device, mode, setting, value);
    }
}

void SetGamma(DxDevice& device) {
    uint32_t setting;
    if (!(device.adapter.caps & kDxGamma) || !ReadSetting(device, GrDevSetting::kGamma, setting)) return;
    constexpr float kOne = 65536;  // the setting is a 16.16 fixed-point number
    const float exponent = setting ? kOne / float(setting) : 1.0f;
    D3DGammaRamp ramp;
    for (uint32_t i = 0; i < 256; ++i)
        ramp.red[i] = ramp.green[i] = ramp.blue[i] = uint16_t(std::pow(float(i) * (1.0f / 255), exponent) * 65535.0f);
    device.direct3D->SetGammaRamp(ramp);
}

// Releases the resources that Direct3D doesn't allow during a reset.
void ReleaseResources(DxDevice& device) {
    DxBufferDestroyAll(device);
    DxTextureReleaseDefaultPool(device);
    device.BeforeReset();
    for (D3DPtr<IDirect3DSurface>* surface :
         {&device.target.textureDepth, &device.target.backBuffer, &device.target.depthBuffer, &device.readBack})
        surface->reset();
    device.target.textureDepthSize = {};
}

void ReadBackBufferDesc(DxDevice& device) {
    IDirect3DSurface* surface = nullptr;
    DxAssertOk(device.direct3D->GetBackBuffer(surface));
    DxAssertOk(D3DPtr<IDirect3DSurface>(surface)->GetDesc(device.backBuffer));
}

bool Reset(DxDevice& device) {
    const bool isFirst = !device.direct3D;
    if (!isFirst) ReleaseResources(device);
    D3DPresentParameters parameters = Presentation(device);
    const bool isShallow = device.adapter.quirks & kDxShallowDepth && device.window.mode == GrDevMode::kWindowed;
    for (D3DFormat depth : {D3DFMT_D24S8, D3DFMT_D16}) {
        if (depth == D3DFMT_D24S8 && isShallow) continue;
        parameters.depthFormat = depth;
        if (isFirst)
            device.isLost = !CreateDirect3D(device, parameters);
        else
            device.isLost =
                D3DFailed(device.direct3D->TestCooperativeLevel()) || D3DFailed(device.direct3D->Reset(parameters));
        if (!device.isLost) break;
    }
    if (device.isLost) return false;

    device.depthFormat = parameters.depthFormat;
    device.multisample = parameters.multisample;
    ReadBackBufferDesc(device);
    // After a reset, the device draws into the whole back buffer.
    device.target.texture = {};
    device.target.hasDepth = true;
    device.batchView = {};
    device.SendDefaultStates();
    device.AfterReset();
    DxTextureRecreateMissing(device);
    SetGamma(device);
    device.adapter.caps &= ~uint32_t(kDxStencil);
    if (parameters.depthFormat == D3DFMT_D24S8) device.adapter.caps |= kDxStencil;
    StoreCaps(device);
    if (isFirst) {  // nobody has used the device yet, so nobody has to be told of the reset
        LogAdapter(device);
        StoreAdapterInfo(device);
        return true;
    }
    DxApplyViewport(device);
    OsInputPost({.kind = OsInputKind::kDeviceReset});
    device.layer.deviceNotifyReset(device.id);
    return true;
}

}  // namespace

uint32_t DxGetSetting(const DxDevice& device, GrDevSetting setting, uint32_t absent) {
    uint32_t value;
    return ReadSetting(device, setting, value) ? value : absent;
}

uint32_t DxMaxAnisotropy(const DxDevice& device) {
    const uint32_t caps = device.adapter.caps;
    return caps & kDxAnisotropy16 ? 16 : caps & kDxAnisotropy8 ? 8 : caps & kDxAnisotropy4 ? 4 : 1;
}

GrDdiResult DxDeviceInit(DxDevice& device, const GrCmdCreateDevice& command) {
    device.layer = *command.callbacks;
    if (!DxBindAddRef(device.backEnd)) return GrDdiResult::kNoDirect3D;
    if (!DxAdapterGet(device.backEnd, command.adapter, device.adapter)) return GrDdiResult::kNoDevice;
    if (!DxWindowCreate(device)) return GrDdiResult::kNoDevice;
    constexpr uint32_t kBoneRegisters = 3;  // one for each row of a bone's matrix
    if (device.adapter.vertexConstants)
        device.boneMatrices = (device.adapter.vertexConstants - device.backEnd.firstBoneConstant) / kBoneRegisters;
    return GrDdiResult::kOk;
}

DxDevice::~DxDevice() {
    // The device and all that is on it have to go before the window and the library.
    if (direct3D) {
        DxEndSceneIfBegun(*this);
        ReleaseResources(*this);
        DxTextureDestroyAll(*this);
        hud = nullptr;
        direct3D = nullptr;
    }
    DxWindowDestroy(*this);
    DxBindRelease(backEnd);
}

void DxDeviceRequestReset(DxDevice& device) { device.needsReset = true; }

GrDdiResult DxDeviceResetUnlessLost(DxDevice& device) {
    if (!device.direct3D) return GrDdiResult::kNoDevice;
    DxEndSceneIfBegun(device);
    if (!device.isLost) Reset(device);  // a lost device is reset when the next scene begins
    return GrDdiResult::kOk;
}

bool DxDeviceApplySettings(DxDevice& device, uint32_t changed) {
    if (!device.window.host) return false;
    DxEndSceneIfBegun(device);
    GrDevMode mode;
    if (device.layer.deviceGetMode(device.id, mode))
        device.window.mode = mode;
    else  // none is chosen yet
        device.layer.deviceSetMode(device.id, device.window.mode, kGrAlreadyKnown);
    if (changed & kGrDirtyShaderLevel) device.ReleaseMaterialsAndShaders();
    if (changed & kGrDirtyTitle) {
        char title[256];
        StrToAnsi(title, device.layer.deviceGetTitle(device.id), sizeof title);
        HostWindowSetTitle(device.window.host, title);
    }
    if (changed & kGrDirtyFrameRate) {
        const uint32_t rate = DxGetSetting(device, GrDevSetting::kFrameRateLimit);
        device.frameInterval = rate ? 1000 / rate : 0;
    }
    // While the window is minimised, an existing device isn't reset, but a missing one is created.
    if (changed & kNeedsReset && (!device.direct3D || !HostWindowIsMinimized(device.window.host))) {
        DxWindowChoosePlace(device);
        if (!Reset(device)) return false;
        DxWindowMoveAndShow(device);
    } else if (changed & kGrDirtyPosition) {
        DxWindowChoosePlace(device);
        DxWindowMoveAndShow(device);
    }
    if (device.direct3D && !device.isLost) {
        if (changed & (kGrDirtySize | kDxDirtyDevice)) DxWindowUpdateCursor(device);
        if (changed & kGrDirtyGamma) SetGamma(device);
        if (changed & (kGrDirtySize | kDxDirtyDevice | kGrDirtyViewport)) DxApplyViewport(device);
    }
    if (changed & kGrDirtyShaderLevel) device.shaderLevel = DxGetSetting(device, GrDevSetting::kShaderLevel, 3);
    if (changed & (kGrDirtyAnisotropy | kGrDirtyShaderEffects)) {
        device.blendsMipLevels =
            DxGetSetting(device, GrDevSetting::kShaderEffects, 1) && device.adapter.caps & kDxBlendsMipLevels;
        device.ReleaseMaterialsAndShaders();  // the materials contain the old filters
    }
    if (changed & kGrDirtyMipLevels) DxTextureSetDetail(device, DxGetSetting(device, GrDevSetting::kSkippedMipLevels));
    return true;
}

GrDdiResult DxDisableCaps(DxDevice& device, const GrCmdClearCaps& command) {
    EdCheck(command.mask & (kDxPixelShader11 | kDxUsesVertexShaders | kDxVertexShader11));
    uint32_t mask = command.mask;
    if (mask & kDxVertexShader11) mask |= kDxUsesVertexShaders;
    device.adapter.caps &= ~mask;
    StoreCaps(device);
    return GrDdiResult::kOk;
}

void DxDescribeChip(const DxDevice& device, const GrCmdGetDescription& command) {
    *command.isUsable = !(device.adapter.quirks & kDxNotUsable);
    StrCopyW(command.text, device.adapter.family, command.capacity);
}
