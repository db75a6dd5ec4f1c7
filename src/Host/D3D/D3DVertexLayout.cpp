#include "Host/D3D/D3DVertexLayout.h"

#include <vector>

uint32_t D3DFindAttribute(uint32_t usage, uint32_t usageIndex) {
    if (usage == D3DDECLUSAGE_TEXCOORD && usageIndex < kD3DStages) return kD3DTexture0 + usageIndex;
    if (usage == D3DDECLUSAGE_COLOR && usageIndex < 2) return kD3DColor0 + usageIndex;
    if (usageIndex != 0) return kD3DAttributes;
    switch (usage) {
        case D3DDECLUSAGE_POSITION: return kD3DPosition;
        case D3DDECLUSAGE_BLENDINDICES: return kD3DBlendIndices;
        case D3DDECLUSAGE_NORMAL: return kD3DNormal;
        case D3DDECLUSAGE_TANGENT: return kD3DTangent;
        case D3DDECLUSAGE_BINORMAL: return kD3DBinormal;
    }
    return kD3DAttributes;
}

uint16_t D3DGetSize(D3DDeclType type) {
    constexpr uint16_t kSizes[] = {8, 12, 16, 4};  // in the order of D3DDeclType
    return kSizes[type];
}

D3DVertexLayout D3DMakeLayout(std::span<const D3DVertexElement> elements) {
    static uint32_t s_number;
    D3DVertexLayout layout{.number = ++s_number};
    for (const D3DVertexElement& element : elements) {
        uint32_t attribute = D3DFindAttribute(element.usage, element.usageIndex);
        if (attribute < kD3DAttributes) layout.attributes[attribute] = {true, element.type, element.offset};
    }
    return layout;
}

D3DVertexLayout D3DMakeLayout(uint32_t format) {
    std::vector<D3DVertexElement> elements;
    uint16_t offset = 0;
    auto add = [&](D3DDeclType type, D3DDeclUsage usage, uint8_t usageIndex = 0) {
        elements.push_back({offset, type, usage, usageIndex});
        offset += D3DGetSize(type);
    };
    bool isInPixels = (format & D3DFVF_POSITION) == D3DFVF_XYZRHW;
    add(isInPixels ? D3DDECLTYPE_FLOAT4 : D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_POSITION);
    if ((format & D3DFVF_POSITION) == D3DFVF_XYZB1) add(D3DDECLTYPE_D3DCOLOR, D3DDECLUSAGE_BLENDINDICES);
    if (format & D3DFVF_NORMAL) add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_NORMAL);
    if (format & D3DFVF_DIFFUSE) add(D3DDECLTYPE_D3DCOLOR, D3DDECLUSAGE_COLOR);
    uint32_t textures = (format & D3DFVF_TEXCOUNT) >> kD3DFvfTexCountShift;
    for (uint32_t i = 0; i < textures; ++i) add(D3DDECLTYPE_FLOAT2, D3DDECLUSAGE_TEXCOORD, uint8_t(i));
    D3DVertexLayout layout = D3DMakeLayout(elements);
    layout.isInPixels = isInPixels;
    return layout;
}
