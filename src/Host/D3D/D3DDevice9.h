// The face that the core shows as Direct3D 9.
#pragma once

#include "Host/D3D/D3D9.h"

D3DResult D3DCreateDevice9(const D3DPresentParameters& parameters, IDirect3DDevice9*& device);
