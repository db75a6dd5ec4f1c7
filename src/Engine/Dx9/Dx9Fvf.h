// Sets the vertex format on the device: by FVF bits, or by a vertex declaration if there are fields without such a bit.
#pragma once

#include "Base/rtl/Array.h"
#include "Engine/Dx/DxFvf.h"
#include "Host/D3D/D3D9.h"

struct Dx9Declaration {
    DxFvf format;
    D3DPtr<IDirect3DVertexDeclaration9> object;
};
void Dx9FvfApply(IDirect3DDevice9& device, Array<Dx9Declaration>& known, DxFvf format);
