#include "Engine/Dx9/Dx9Fvf.h"

#include "Engine/Dx/DxEnum.h"

namespace {

constexpr uint32_t kNeedsDeclaration = kDxFvfTangent | kDxFvfBinormal | kDxFvfFrame;

// The fields of a vertex, in their order in memory.
Array<D3DVertexElement> ElementsOf(DxFvf format) {
    Array<D3DVertexElement> elements;
    uint16_t offset = 0;
    auto add = [&](D3DDeclType type, D3DDeclUsage usage, uint8_t index = 0) {
        elements.Add(offset, type, usage, index);
        offset += type == D3DDECLTYPE_FLOAT3 ? 12 : type == D3DDECLTYPE_FLOAT2 ? 8 : 4;
    };
    add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_POSITION);
    if (DxFvfIsSkinned(format)) add(D3DDECLTYPE_D3DCOLOR, D3DDECLUSAGE_BLENDINDICES);
    if (format & D3DFVF_NORMAL) add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_NORMAL);
    if (format & D3DFVF_DIFFUSE) add(D3DDECLTYPE_D3DCOLOR, D3DDECLUSAGE_COLOR);
    if (format & kDxFvfTangent) add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_TANGENT);
    if (format & kDxFvfBinormal) add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_BINORMAL);
    if (format & kDxFvfFrame)
        for (D3DDeclUsage usage : {D3DDECLUSAGE_NORMAL, D3DDECLUSAGE_TANGENT, D3DDECLUSAGE_BINORMAL})
            add(D3DDECLTYPE_D3DCOLOR, usage);
    for (uint8_t set = 0; set < DxFvfTextureCount(format); ++set) add(D3DDECLTYPE_FLOAT2, D3DDECLUSAGE_TEXCOORD, set);
    return elements;
}

}  // namespace

void Dx9FvfApply(IDirect3DDevice9& device, Array<Dx9Declaration>& known, DxFvf format) {
    if (!(format & kNeedsDeclaration)) return DxAssertOk(device.SetFVF(format));
    for (const Dx9Declaration& declaration : known)
        if (declaration.format == format) return DxAssertOk(device.SetVertexDeclaration(declaration.object.get()));
    const Array<D3DVertexElement> elements = ElementsOf(format);
    IDirect3DVertexDeclaration9* made = nullptr;
    const D3DResult result = device.CreateVertexDeclaration({elements.Data(), elements.Count()}, made);
    if (D3DFailed(result)) return;  // not fatal: tried again when an item next changes to this format
    known.Add(format, D3DPtr<IDirect3DVertexDeclaration9>(made));
    DxAssertOk(device.SetVertexDeclaration(made));
}
