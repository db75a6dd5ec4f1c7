// Says where the attributes of a vertex are in a buffer, and where shaders find them.
#pragma once

#include <span>

#include "Host/D3D/D3DTypes.h"

// The locations of the attributes. They are the same for all vertex formats and shaders.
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
// Returns kD3DAttributes if the attribute isn't supported.
uint32_t D3DFindAttribute(uint32_t usage, uint32_t usageIndex);

struct D3DVertexLayout {
    struct Attribute {
        bool isPresent;
        D3DDeclType type;
        uint16_t offset;
    };
    Attribute attributes[kD3DAttributes];
    uint32_t number;  // each layout has its own number, which is never 0
    bool isInPixels;  // the positions are already in pixels (D3DFVF_XYZRHW)
};

uint16_t D3DGetSize(D3DDeclType type);
D3DVertexLayout D3DMakeLayout(std::span<const D3DVertexElement> elements);
D3DVertexLayout D3DMakeLayout(uint32_t format);  // `format` is a D3DFvf
