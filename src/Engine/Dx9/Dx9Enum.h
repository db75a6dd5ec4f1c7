// The graphics adapters of this computer, and the binding to Direct3D that finds them.
#pragma once

#include "Engine/Dx9/Dx9Compat.h"
#include "Engine/Graphics/GrCommand.h"
#include "Host/D3D/D3D9.h"

// What an adapter can do, as the graphics layer and the game ask for it.
enum Dx9Caps : uint32_t {
    kDx9CubeMipLevels = 0x1,
    kDx9Anisotropy4 = 0x2,
    kDx9Anisotropy8 = 0x4,
    kDx9Anisotropy16 = 0x8,
    kDx9BlendsMipLevels = 0x10,
    kDx9Gamma = 0x20,
    kDx9Hardware = 0x40,
    kDx9HardwareRasterization = 0x80,
    kDx9HardwareTransform = 0x100,
    kDx9Samples2 = 0x400,
    kDx9Samples3 = 0x800,
    kDx9Samples4 = 0x1000,
    kDx9Samples8 = 0x2000,
    kDx9AnyTextureSize = 0x4000,
    kDx9PixelShader11 = 0x8000,
    kDx9PixelShader14 = 0x10000,
    kDx9PixelShader20 = 0x20000,
    kDx9RenderTargets = 0x80000,
    kDx9RenderTargetsWithAlpha = 0x100000,
    kDx9Stencil = 0x200000,
    kDx9UsesVertexShaders = 0x400000,
    kDx9VertexShader11 = 0x800000,
    kDx9Always = 0x2000000,
};

struct Dx9AdapterInfo {
    uint32_t ordinal;
    uint32_t quirks;  // Dx9Quirks
    uint32_t caps;    // Dx9Caps
    uint32_t vendor, chip;
    uint32_t classes[2];
    const char16_t* family;
    uint32_t textureStages;
    uint32_t vertexConstants;  // registers; 0 without vertex shaders
    uint32_t vertexShaderVersion, pixelShaderVersion;
    bool hasQualityLevels;  // anti-aliasing is asked for by these, and not by samples
    uint32_t qualityLevels[5];
    uint32_t videoMemory;  // bytes
};

// Direct3D is bound when it is first asked for. It goes with the last device.
IDirect3D9* Dx9GetDirect3D();  // null: there is none
bool Dx9BindAddRef();
void Dx9BindRelease();
void Dx9BindSetLibrary(IDirect3D9* (*create)());  // in place of the Host's; for tests

bool Dx9AdapterGet(uint32_t index, Dx9AdapterInfo& info);  // false: there is no such adapter

GrDdiResult Dx9QueryAdapter(const GrCmdQueryAdapter& command);
GrDdiResult Dx9EnumMode(const GrCmdEnumMode& command);

// For calls that only fail when we made a mistake.
void Dx9Check(D3DResult result, const char* file = __builtin_FILE(), int line = __builtin_LINE());
