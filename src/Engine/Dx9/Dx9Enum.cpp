#include "Engine/Dx9/Dx9Enum.h"

#include <algorithm>
#include <iterator>

#include "Base/rtl/Str.h"

namespace {

IDirect3D9* (*s_create)() = Direct3DCreate9;
// Never destroyed: the process may end on another thread than the one that draws.
D3DPtr<IDirect3D9>& s_direct3D = *new D3DPtr<IDirect3D9>;
uint32_t s_devices;
Array<Dx9AdapterInfo> s_adapters(1);

constexpr D3DFormat kScreenFormat = D3DFMT_X8R8G8B8;

// Shader versions carry their kind in the upper half.
bool HasVersion(uint32_t version, uint32_t wanted) { return (version & 0xFFFF) >= wanted; }

uint32_t CapsOf(const D3DCaps& caps, uint32_t quirks) {
    uint32_t anisotropy = quirks & kDx9NoAnisotropy ? 1 : caps.maxAnisotropy;
    const struct {
        bool isThere;
        uint32_t cap;
    } kRows[] = {
        {true, kDx9Always | kDx9Hardware},
        {caps.hardwareRasterization, kDx9HardwareRasterization},
        {caps.hardwareTransform, kDx9HardwareTransform},
        {caps.fullScreenGamma, kDx9Gamma},
        {anisotropy >= 4, kDx9Anisotropy4},
        {anisotropy >= 8, kDx9Anisotropy8},
        {anisotropy >= 16, kDx9Anisotropy16},
        {caps.mipLinear, kDx9BlendsMipLevels},
        {caps.cubeMipPoint, kDx9CubeMipLevels},
        {HasVersion(caps.pixelShaderVersion, 0x101), kDx9PixelShader11},
        {HasVersion(caps.pixelShaderVersion, 0x104), kDx9PixelShader14},
        {HasVersion(caps.pixelShaderVersion, 0x200), kDx9PixelShader20},
        {HasVersion(caps.vertexShaderVersion, 0x101), kDx9VertexShader11},
        {!caps.onlyPowersOfTwo, kDx9AnyTextureSize},
    };
    uint32_t found = 0;
    for (const auto& row : kRows)
        if (row.isThere) found |= row.cap;
    return found;
}

void FindMultisampling(Dx9AdapterInfo& info) {
    constexpr uint32_t kSampleCaps[][2] = {{2, kDx9Samples2}, {3, kDx9Samples3}, {4, kDx9Samples4}, {8, kDx9Samples8}};
    for (const auto& [samples, cap] : kSampleCaps)
        if (!D3DFailed(s_direct3D->CheckDeviceMultiSampleType(info.ordinal, kScreenFormat, samples, nullptr)))
            info.caps |= cap;
    if (info.caps & (kDx9Samples2 | kDx9Samples3 | kDx9Samples4)) return;

    uint32_t levels = 0;
    if (D3DFailed(
            s_direct3D->CheckDeviceMultiSampleType(info.ordinal, kScreenFormat, D3DMULTISAMPLE_NONMASKABLE, &levels)))
        return;
    constexpr uint32_t kFineLevelsVendor = 0x10DE;
    bool isFine = info.vendor == kFineLevelsVendor;
    constexpr uint32_t kFine[] = {0, 0, 1, 2, 2}, kCoarse[] = {0, 0, 0, 1, 1};
    std::ranges::copy(isFine ? kFine : kCoarse, info.qualityLevels);
    info.hasQualityLevels = true;
    info.caps |= kDx9Samples2;
    if (isFine && levels > 0) info.caps |= kDx9Samples3;
    if (levels > (isFine ? 1 : 0)) info.caps |= kDx9Samples4;
}

uint32_t VideoMemory(uint32_t quirks, uint32_t megabytes) {
    if (quirks & kDx9Memory16) megabytes = 16;
    if (quirks & kDx9Memory64) megabytes = 64;
    return std::min(megabytes, 4095u) << 20;
}

void Describe(uint32_t ordinal) {
    D3DCaps caps{};
    if (D3DFailed(s_direct3D->GetDeviceCaps(ordinal, caps)) || !caps.hardwareRasterization) return;
    D3DAdapterIdentifier identifier{};
    Dx9Check(s_direct3D->GetAdapterIdentifier(ordinal, identifier));
    const Dx9Compat compat = Dx9CompatFind(identifier.vendorId, identifier.deviceId, identifier.driverVersion);

    Dx9AdapterInfo& info = s_adapters.Add();
    info.ordinal = ordinal;
    info.vendor = identifier.vendorId;
    info.chip = identifier.deviceId;
    info.quirks = compat.quirks;
    info.family = compat.family;
    std::ranges::copy(compat.classes, info.classes);
    info.videoMemory = VideoMemory(compat.quirks, identifier.videoMemory);
    info.textureStages = std::min(caps.maxTextureBlendStages, caps.maxSimultaneousTextures);
    info.pixelShaderVersion = caps.pixelShaderVersion;
    info.vertexShaderVersion = caps.vertexShaderVersion;
    info.caps = CapsOf(caps, info.quirks);
    if (info.quirks & kDx9AssumeVertexShaders) {
        EdCheck(info.quirks & kDx9SoftwareVertices);
        info.vertexShaderVersion = 0xFFFE0101;
        info.caps |= kDx9VertexShader11 | kDx9HardwareTransform;
    }
    if (!(info.caps & kDx9PixelShader11)) info.caps &= ~uint32_t(kDx9VertexShader11);
    if (info.caps & kDx9VertexShader11) {
        info.caps |= kDx9UsesVertexShaders;
        info.vertexConstants = std::clamp(caps.maxVertexShaderConst, 96u, kD3DVertexConstants);
    }
    if (!(info.quirks & kDx9NoMultisample)) FindMultisampling(info);
}

void Unbind() {
    s_adapters.Free();
    s_direct3D = nullptr;
}

}  // namespace

void Dx9Check(D3DResult result, const char* file, int line) {
    if (!D3DFailed(result)) return;
    char text[64];
    StrPrintfA(text, sizeof text, "!FAILED(result), result = 0x%x", result);
    EdAssert(text, file, line);
}

IDirect3D9* Dx9GetDirect3D() {
    if (s_direct3D) return s_direct3D.get();
    s_direct3D.reset(s_create());
    if (!s_direct3D) return nullptr;
    for (uint32_t i = 0; i < s_direct3D->GetAdapterCount(); ++i) Describe(i);
    return s_direct3D.get();
}

bool Dx9BindAddRef() {
    ++s_devices;
    return Dx9GetDirect3D() != nullptr;
}

void Dx9BindRelease() {
    EdCheck(s_devices > 0);
    if (--s_devices == 0) Unbind();
}

void Dx9BindSetLibrary(IDirect3D9* (*create)()) {
    EdCheck(s_devices == 0);
    Unbind();
    s_create = create;
}

bool Dx9AdapterGet(uint32_t index, Dx9AdapterInfo& info) {
    if (index >= s_adapters.Count()) return false;
    info = s_adapters[index];
    return true;
}

GrDdiResult Dx9QueryAdapter(const GrCmdQueryAdapter& command) {
    if (!Dx9GetDirect3D()) return GrDdiResult::kNoDirect3D;
    Dx9AdapterInfo info;
    if (!Dx9AdapterGet(command.adapter, info)) return GrDdiResult::kNoDevice;
    if (command.description && command.capacity) {
        D3DAdapterIdentifier identifier{};
        Dx9Check(s_direct3D->GetAdapterIdentifier(info.ordinal, identifier));
        OsStrAnsiToWide(command.description, identifier.description, command.capacity);
    }
    if (command.caps) *command.caps = info.caps;
    if (command.videoMemory) *command.videoMemory = info.videoMemory;
    return GrDdiResult::kOk;
}

GrDdiResult Dx9EnumMode(const GrCmdEnumMode& command) {
    if (!Dx9GetDirect3D()) return GrDdiResult::kNoDirect3D;
    Dx9AdapterInfo info;
    if (!Dx9AdapterGet(command.adapter, info)) return GrDdiResult::kNoDevice;
    if (command.index >= s_direct3D->GetAdapterModeCount(info.ordinal)) return GrDdiResult::kBadIndex;
    D3DDisplayMode mode{};
    Dx9Check(s_direct3D->EnumAdapterModes(info.ordinal, command.index, mode));
    *command.mode = {{mode.width, mode.height}, 24, mode.refreshRate};
    return GrDdiResult::kOk;
}
