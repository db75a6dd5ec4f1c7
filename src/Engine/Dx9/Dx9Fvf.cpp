#include "Engine/Dx9/Dx9Fvf.h"

#include "Engine/Dx9/Dx9Enum.h"

namespace {

constexpr struct {
    GrFvf from;
    Dx9Fvf to;
} kFields[] = {
    {kGrFvfPosition | kGrFvfBone, kDx9FvfSkinned},
    {kGrFvfPosition, D3DFVF_XYZ},
    {kGrFvfNormal, D3DFVF_NORMAL},
    {kGrFvfTangent, kDx9FvfTangent},
    {kGrFvfBinormal, kDx9FvfBinormal},
    {kGrFvfColor, D3DFVF_DIFFUSE},
    {kGrFvfFrame, kDx9FvfFrame},
};

constexpr uint32_t kNeedsDeclaration = kDx9FvfTangent | kDx9FvfBinormal | kDx9FvfFrame;

// In the order in which the fields lie in a vertex.
Array<D3DVertexElement> ElementsOf(Dx9Fvf format) {
    Array<D3DVertexElement> elements;
    uint16_t offset = 0;
    auto add = [&](D3DDeclType type, D3DDeclUsage usage, uint8_t index = 0) {
        elements.Add(offset, type, usage, index);
        offset += type == D3DDECLTYPE_FLOAT3 ? 12 : type == D3DDECLTYPE_FLOAT2 ? 8 : 4;
    };
    add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_POSITION);
    if (Dx9FvfIsSkinned(format)) add(D3DDECLTYPE_D3DCOLOR, D3DDECLUSAGE_BLENDINDICES);
    if (format & D3DFVF_NORMAL) add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_NORMAL);
    if (format & D3DFVF_DIFFUSE) add(D3DDECLTYPE_D3DCOLOR, D3DDECLUSAGE_COLOR);
    if (format & kDx9FvfTangent) add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_TANGENT);
    if (format & kDx9FvfBinormal) add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_BINORMAL);
    if (format & kDx9FvfFrame)
        for (D3DDeclUsage usage : {D3DDECLUSAGE_NORMAL, D3DDECLUSAGE_TANGENT, D3DDECLUSAGE_BINORMAL})
            add(D3DDECLTYPE_D3DCOLOR, usage);
    for (uint8_t set = 0; set < Dx9FvfTextureCount(format); ++set) add(D3DDECLTYPE_FLOAT2, D3DDECLUSAGE_TEXCOORD, set);
    return elements;
}

}  // namespace

Dx9Fvf Dx9FvfFromGrFvf(GrFvf format) {
    EdCheck(!(format & kGrFvfFrame) || !(format & (kGrFvfNormal | kGrFvfTangent | kGrFvfBinormal)));
    Dx9Fvf result = GetFvfTextureCount(format) << kD3DFvfTexCountShift;
    format &= ~uint32_t(kGrFvfTextures);
    for (const auto& field : kFields) {
        if ((format & field.from) != field.from) continue;
        result |= field.to;
        format &= ~field.from;
    }
    EdCheck(format == 0);
    return result;
}

void Dx9FvfApply(IDirect3DDevice9& device, Array<Dx9Declaration>& known, Dx9Fvf format) {
    if (!(format & kNeedsDeclaration)) return Dx9Check(device.SetFVF(format));
    for (const Dx9Declaration& declaration : known)
        if (declaration.format == format) return Dx9Check(device.SetVertexDeclaration(declaration.object.get()));
    const Array<D3DVertexElement> elements = ElementsOf(format);
    IDirect3DVertexDeclaration9* made = nullptr;
    if (D3DFailed(device.CreateVertexDeclaration({elements.Data(), elements.Count()}, made))) return;
    known.Add(format, D3DPtr<IDirect3DVertexDeclaration9>(made));
    Dx9Check(device.SetVertexDeclaration(made));
}
