// The graphics adapters of this computer, and the binding to Direct3D that finds them.
#pragma once

#include <memory>

#include "Engine/Dx/DxCompat.h"
#include "Engine/Graphics/GrCommand.h"
#include "Host/D3D/Direct3D.h"

// What an adapter can do. The graphics layer and the game read these flags, too.
enum DxCaps : uint32_t {
    kDxCubeMipLevels = 0x1,
    kDxAnisotropy4 = 0x2,
    kDxAnisotropy8 = 0x4,
    kDxAnisotropy16 = 0x8,
    kDxBlendsMipLevels = 0x10,
    kDxGamma = 0x20,
    kDxHardware = 0x40,
    kDxHardwareRasterization = 0x80,
    kDxHardwareTransform = 0x100,
    kDxNoScreenEffects = 0x200,  // the adapter is too weak for screen effects
    kDxSamples2 = 0x400,
    kDxSamples3 = 0x800,
    kDxSamples4 = 0x1000,
    kDxSamples8 = 0x2000,
    kDxAnyTextureSize = 0x4000,
    kDxPixelShader11 = 0x8000,
    kDxPixelShader14 = 0x10000,
    kDxPixelShader20 = 0x20000,
    kDxRenderTargets = 0x80000,
    kDxRenderTargetsWithAlpha = 0x100000,
    kDxStencil = 0x200000,
    kDxUsesVertexShaders = 0x400000,  // set with kDxVertexShader11, but the game can clear it alone (DxDisableCaps)
    kDxVertexShader11 = 0x800000,
    kDxDrawsInWindows = 0x2000000,
};

struct DxAdapterInfo {
    uint32_t ordinal;
    uint32_t quirks;  // DxQuirks
    uint32_t caps;    // DxCaps
    uint32_t vendor, chip;
    uint32_t effectRating, shadowRating;  // see DxCompat
    const char16_t* family;
    uint32_t textureStages;    // how many textures one pass can combine
    uint32_t vertexConstants;  // registers; 0 without vertex shaders
    uint32_t vertexShaderVersion, pixelShaderVersion;
    bool hasQualityLevels;      // anti-aliasing is chosen by quality level, not by number of samples
    uint32_t qualityLevels[5];  // one for each value of GrDevSetting::kAntiAliasing
    uint32_t videoMemory;       // in bytes
};

struct DxDevice;

// The back-end for one version of Direct3D. Direct3D is loaded when it is first needed, and released with the last
// device.
struct DxBackEnd {
    uint32_t version;  // 8 or 9
    IDirect3D* (*create)();
    std::unique_ptr<DxDevice> (*createDevice)();
    uint32_t firstBoneConstant;  // bones use the vertex shader registers from this one on
    uint32_t sharedBufferSize;   // in bytes; small sets of vertices or indices share a buffer

    D3DPtr<IDirect3D> direct3D;
    uint32_t devices = 0;
    Array<DxAdapterInfo> adapters = Array<DxAdapterInfo>(1);
};
IDirect3D* DxGetDirect3D(DxBackEnd& backEnd);  // null: this version isn't available
// Counts a device of this version. Returns false if the version isn't available, but counts the device even then.
bool DxBindAddRef(DxBackEnd& backEnd);
void DxBindRelease(DxBackEnd& backEnd);
void DxBindSetLibrary(DxBackEnd& backEnd, IDirect3D* (*create)());  // for tests: replaces the Host's Direct3D

bool DxAdapterGet(const DxBackEnd& backEnd, uint32_t index, DxAdapterInfo& info);  // false: there is no such adapter

GrDdiResult DxQueryAdapter(DxBackEnd& backEnd, const GrCmdQueryAdapter& command);

// For calls that can only fail through our own mistakes: an error is fatal.
void DxAssertOk(D3DResult result, const char* file = __builtin_FILE(), int line = __builtin_LINE());
