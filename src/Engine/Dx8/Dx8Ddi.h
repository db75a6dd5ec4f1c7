// The back-end that draws the graphics layer's commands with Direct3D 8, for graphics cards that are too weak for
// Direct3D 9. The program registers it when it starts:
//
//     GrBackEndRegister(GrBackEndKind::kDx8, Dx8DdiExecute);
#pragma once

#include "Engine/Graphics/GrBackEnd.h"

GrDdiResult Dx8DdiExecute(GrDeviceId device, std::span<const uint8_t> commands);
