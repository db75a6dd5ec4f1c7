// Creates the devices of both versions of Direct3D.
#pragma once

#include "Host/D3D/D3D8.h"
#include "Host/D3D/D3D9.h"

D3DResult D3DCreateDevice8(const D3DPresentParameters& parameters, IDirect3DDevice8*& device);
D3DResult D3DCreateDevice9(const D3DPresentParameters& parameters, IDirect3DDevice9*& device);
