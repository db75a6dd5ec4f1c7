// Where a vertex's attributes are in a buffer, and where shaders find them.
#pragma once

#include <span>

#include "Host/D3D/D3DTypes.h"

// The attributes' locations, which are the same for all vertex formats and shaders.
enum D3DAttribute : uint32_t {
    kD3DPosition,
    kD3DBlendIndices,
    kD3DNormal,
    kD3DTangent,
    kD3DBinormal,
    kD3DColor0,
    kD3DColor1,
    kD3DTexture0,
    kD3DAttributes = kD3DTexture0 + kD3DStages,
};
uint32_t D3DFindAttribute(uint32_t usage, uint32_t usageIndex);  // kD3DAttributes: not supported

struct D3DVertexLayout {
    struct Attribute {
        bool isPresent;
        D3DDeclType type;
        uint16_t offset;
    };
    Attribute attributes[kD3DAttributes];
    uint32_t number;  // unique, never 0
    bool isInPixels;  // positions are already in pixels: D3DFVF_XYZRHW
};

uint16_t D3DGetSize(D3DDeclType type);
D3DVertexLayout D3DMakeLayout(std::span<const D3DVertexElement> elements);
D3DVertexLayout D3DMakeLayout(uint32_t format);  // D3DFvf
