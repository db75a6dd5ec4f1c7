// The back-end that draws the graphics layer's commands with Direct3D 9. It opens the game's window, and owns
// everything on the graphics card. The program registers it when it starts:
//
//     GrBackEndRegister(GrBackEndKind::kDx9, Dx9DdiExecute);
#pragma once

#include "Engine/Graphics/GrBackEnd.h"

GrDdiResult Dx9DdiExecute(GrDeviceId device, std::span<const uint8_t> commands);
