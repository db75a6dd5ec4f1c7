#include "Engine/Dx/DxEnum.h"

#include <algorithm>
#include <iterator>

#include "Base/rtl/Str.h"

namespace {

constexpr D3DFormat kScreenFormat = D3DFMT_X8R8G8B8;

// Compares only the lower half of a shader version. The upper half says whether the shader is for vertices or pixels.
bool HasVersion(uint32_t version, uint32_t wanted) { return (version & 0xFFFF) >= wanted; }

uint32_t CapsOf(const D3DCaps& caps, uint32_t quirks) {
    uint32_t anisotropy = quirks & kDxNoAnisotropy ? 1 : caps.maxAnisotropy;
    const struct {
        bool isSupported;
        uint32_t cap;
    } kRows[] = {
        {true, kDxHardware},  // other devices aren't listed
        {caps.canRenderWindowed, kDxDrawsInWindows},
        {caps.hardwareRasterization, kDxHardwareRasterization},
        {caps.hardwareTransform, kDxHardwareTransform},
        {caps.fullScreenGamma, kDxGamma},
        {anisotropy >= 4, kDxAnisotropy4},
        {anisotropy >= 8, kDxAnisotropy8},
        {anisotropy >= 16, kDxAnisotropy16},
        {caps.mipLinear, kDxBlendsMipLevels},
        {caps.cubeMipPoint, kDxCubeMipLevels},
        {HasVersion(caps.pixelShaderVersion, 0x101), kDxPixelShader11},
        {HasVersion(caps.pixelShaderVersion, 0x104), kDxPixelShader14},
        {HasVersion(caps.pixelShaderVersion, 0x200), kDxPixelShader20},
        {HasVersion(caps.vertexShaderVersion, 0x101), kDxVertexShader11},
        {!caps.onlyPowersOfTwo, kDxAnyTextureSize},
    };
    uint32_t found = 0;
    for (const auto& row : kRows)
        if (row.isSupported) found |= row.cap;
    return found;
}

void FindMultisampling(IDirect3D& direct3D, DxAdapterInfo& info) {
    constexpr uint32_t kSampleCaps[][2] = {{2, kDxSamples2}, {3, kDxSamples3}, {4, kDxSamples4}, {8, kDxSamples8}};
    for (const auto& [samples, cap] : kSampleCaps)
        if (!D3DFailed(direct3D.CheckDeviceMultiSampleType(info.ordinal, kScreenFormat, samples, nullptr)))
            info.caps |= cap;
    if (info.caps & (kDxSamples2 | kDxSamples3 | kDxSamples4)) return;  // 8 samples alone don't count

    uint32_t levels = 0;
    if (D3DFailed(
            direct3D.CheckDeviceMultiSampleType(info.ordinal, kScreenFormat, D3DMULTISAMPLE_NONMASKABLE, &levels)))
        return;
    constexpr uint32_t kFineLevelsVendor = 0x10DE;
    bool isFine = info.vendor == kFineLevelsVendor;
    constexpr uint32_t kFine[] = {0, 0, 1, 2, 2}, kCoarse[] = {0, 0, 0, 1, 1};
    std::ranges::copy(isFine ? kFine : kCoarse, info.qualityLevels);
    info.hasQualityLevels = true;
    // These flags now say which values of the anti-aliasing setting the device offers. This can be one value more
    // than there are quality levels for.
    info.caps |= kDxSamples2;
    if (isFine) {
        if (levels > 0) info.caps |= kDxSamples3;
        if (levels > 1) info.caps |= kDxSamples4;
    } else if (levels > 0) {
        info.caps |= kDxSamples4;
    }
}

uint32_t VideoMemory(uint32_t quirks, uint32_t megabytes) {
    if (quirks & kDxMemory16) megabytes = 16;
    if (quirks & kDxMemory64) megabytes = 64;
    return std::min(megabytes, 4095u) << 20;  // the number of bytes has to fit into 32 bits
}

void Describe(DxBackEnd& backEnd, uint32_t ordinal) {
    IDirect3D& direct3D = *backEnd.direct3D;
    D3DCaps caps{};
    if (D3DFailed(direct3D.GetDeviceCaps(ordinal, caps)) || !caps.hardwareRasterization) return;
    D3DAdapterIdentifier identifier{};
    DxAssertOk(direct3D.GetAdapterIdentifier(ordinal, identifier));
    const DxCompat compat =
        DxCompatFind(identifier.vendorId, identifier.deviceId, identifier.driverVersion, backEnd.version);

    DxAdapterInfo& info = backEnd.adapters.Add();
    info.ordinal = ordinal;
    info.vendor = identifier.vendorId;
    info.chip = identifier.deviceId;
    info.quirks = compat.quirks;
    info.family = compat.family;
    info.effectRating = compat.effectRating;
    info.shadowRating = compat.shadowRating;
    info.videoMemory = VideoMemory(compat.quirks, identifier.videoMemory);
    info.textureStages = std::min(caps.maxTextureBlendStages, caps.maxSimultaneousTextures);
    info.pixelShaderVersion = caps.pixelShaderVersion;
    info.vertexShaderVersion = caps.vertexShaderVersion;
    info.caps = CapsOf(caps, info.quirks);
    if (backEnd.version == 8) info.caps |= kDxNoScreenEffects;
    if (info.quirks & kDxAssumeVertexShaders) {
        EdCheck(info.quirks & kDxSoftwareVertices);
        info.vertexShaderVersion = 0xFFFE0101;  // 1.1
        info.caps |= kDxVertexShader11 | kDxHardwareTransform;
    }
    // Vertex shaders are only used together with pixel shaders.
    if (!(info.caps & kDxPixelShader11)) info.caps &= ~uint32_t(kDxVertexShader11);
    if (info.caps & kDxVertexShader11) {
        info.caps |= kDxUsesVertexShaders;
        constexpr uint32_t kLeastConstants = 96;  // every card with vertex shaders has these
        info.vertexConstants = std::clamp(caps.maxVertexShaderConst, kLeastConstants, kD3DVertexConstants);
    }
    if (!(info.quirks & kDxNoMultisample)) FindMultisampling(direct3D, info);
}

void Unbind(DxBackEnd& backEnd) {
    backEnd.adapters.Free();
    backEnd.direct3D = nullptr;
}

}  // namespace

void DxAssertOk(D3DResult result, const char* file, int line) {
    if (!D3DFailed(result)) return;
    char text[64];
    StrPrintfA(text, sizeof text, "!FAILED(result), result = 0x%x", result);
    EdAssert(text, file, line);
}

IDirect3D* DxGetDirect3D(DxBackEnd& backEnd) {
    if (backEnd.direct3D) return backEnd.direct3D.get();
    backEnd.direct3D.reset(backEnd.create());
    if (!backEnd.direct3D) return nullptr;
    for (uint32_t i = 0; i < backEnd.direct3D->GetAdapterCount(); ++i) Describe(backEnd, i);
    return backEnd.direct3D.get();
}

bool DxBindAddRef(DxBackEnd& backEnd) {
    ++backEnd.devices;
    return DxGetDirect3D(backEnd) != nullptr;
}

void DxBindRelease(DxBackEnd& backEnd) {
    EdCheck(backEnd.devices > 0);
    if (--backEnd.devices == 0) Unbind(backEnd);
}

void DxBindSetLibrary(DxBackEnd& backEnd, IDirect3D* (*create)()) {
    EdCheck(backEnd.devices == 0);
    Unbind(backEnd);
    backEnd.create = create;
}

bool DxAdapterGet(const DxBackEnd& backEnd, uint32_t index, DxAdapterInfo& info) {
    if (index >= backEnd.adapters.Count()) return false;
    info = backEnd.adapters[index];
    return true;
}

GrDdiResult DxQueryAdapter(DxBackEnd& backEnd, const GrCmdQueryAdapter& command) {
    if (!DxGetDirect3D(backEnd)) return GrDdiResult::kNoDirect3D;
    DxAdapterInfo info;
    if (!DxAdapterGet(backEnd, command.adapter, info)) return GrDdiResult::kNoDevice;
    if (command.description && command.capacity) {
        D3DAdapterIdentifier identifier{};
        DxAssertOk(backEnd.direct3D->GetAdapterIdentifier(info.ordinal, identifier));
        OsStrAnsiToWide(command.description, identifier.description, command.capacity);
    }
    if (command.caps) *command.caps = info.caps;
    if (command.videoMemory) *command.videoMemory = info.videoMemory;
    return GrDdiResult::kOk;
}
