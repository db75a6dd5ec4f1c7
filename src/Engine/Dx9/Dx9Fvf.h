// How the device is told what a vertex holds: by Direct3D's own bits, or by a declaration for what those can't say.
#pragma once

#include "Base/rtl/Array.h"
#include "Engine/Dx/DxFvf.h"
#include "Host/D3D/D3D9.h"

struct Dx9Declaration {
    DxFvf format;
    D3DPtr<IDirect3DVertexDeclaration9> object;
};
void Dx9FvfApply(IDirect3DDevice9& device, Array<Dx9Declaration>& known, DxFvf format);
