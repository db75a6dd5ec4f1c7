// The back-end that draws the graphics layer's commands with Direct3D 8, for graphics cards that Direct3D 9 asks too
// much of. Whoever starts the program registers it:
//
//     GrBackEndSet(GrBackEndKind::kDx8, Dx8DdiExecute);
#pragma once

#include "Engine/Graphics/GrBackEnd.h"

GrDdiResult Dx8DdiExecute(GrDeviceId device, std::span<const uint8_t> commands);
