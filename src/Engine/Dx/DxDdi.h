// The entry point that both back-ends share. It carries out the graphics layer's commands with either version of
// Direct3D.
#pragma once

#include "Engine/Dx/DxEnum.h"

GrDdiResult DxDdiExecute(DxBackEnd& backEnd, GrDeviceId device, std::span<const uint8_t> commands);
