// The entry of the back-ends: it carries out the graphics layer's commands, whichever version of Direct3D draws.
#pragma once

#include "Engine/Dx/DxEnum.h"

GrDdiResult DxDdiExecute(DxVersion& version, GrDeviceId device, std::span<const uint8_t> commands);
