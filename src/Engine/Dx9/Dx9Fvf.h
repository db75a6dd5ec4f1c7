// Vertex formats as the device knows them: the bits of Direct3D, and three of our own for what those can't tell. A
// format with one of these three is applied as a declaration.
#pragma once

#include "Base/rtl/Array.h"
#include "Engine/Graphics/GrFvf.h"
#include "Host/D3D/D3D9.h"

using Dx9Fvf = uint32_t;
enum Dx9FvfBits : uint32_t {
    kDx9FvfSkinned = D3DFVF_XYZB1 | D3DFVF_LASTBETA_D3DCOLOR,
    kDx9FvfPositionMask = D3DFVF_POSITION | 0x4000,
    kDx9FvfTangent = 0x10000,
    kDx9FvfBinormal = 0x20000,
    kDx9FvfFrame = 0x40000,  // normal, tangent and binormal, packed into a word each
};

Dx9Fvf Dx9FvfFromGrFvf(GrFvf format);
inline uint32_t Dx9FvfTextureCount(Dx9Fvf format) { return (format & D3DFVF_TEXCOUNT) >> kD3DFvfTexCountShift; }
inline bool Dx9FvfIsSkinned(Dx9Fvf format) { return (format & kDx9FvfPositionMask) == D3DFVF_XYZB1; }

struct Dx9Declaration {
    Dx9Fvf format;
    D3DPtr<IDirect3DVertexDeclaration9> object;
};
void Dx9FvfApply(IDirect3DDevice9& device, Array<Dx9Declaration>& known, Dx9Fvf format);
