// Vertex formats for the device: the FVF bits of Direct3D, and three bits of our own for fields that Direct3D lacks.
#pragma once

#include "Engine/Graphics/GrFvf.h"
#include "Host/D3D/D3DTypes.h"

using DxFvf = uint32_t;
enum DxFvfBits : uint32_t {
    kDxFvfSkinned = D3DFVF_XYZB1 | D3DFVF_LASTBETA_D3DCOLOR,
    kDxFvfPositionMask = D3DFVF_POSITION | 0x4000,  // 0x4000 marks positions with four components
    kDxFvfTangent = 0x10000,
    kDxFvfBinormal = 0x20000,
    kDxFvfFrame = 0x40000,  // normal, tangent and binormal, packed into a word each
};

DxFvf DxFvfFromGrFvf(GrFvf format);
inline uint32_t DxFvfTextureCount(DxFvf format) { return (format & D3DFVF_TEXCOUNT) >> kD3DFvfTexCountShift; }
inline bool DxFvfIsSkinned(DxFvf format) { return (format & kDxFvfPositionMask) == D3DFVF_XYZB1; }
