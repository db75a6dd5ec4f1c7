// The real device without a display, drawing with either version of Direct3D. Its pictures can be read.
#pragma once

#include <cstdlib>

#include "Engine/Dx8/Dx8Ddi.h"
#include "Engine/Dx9/Dx9Ddi.h"
#include "test/Engine/Graphics/TestDevice.h"

inline HGrDevice CreateRealDevice(GrBackEndKind kind, ImgSize size) {
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    GrBackEndRegister(GrBackEndKind::kDx8, Dx8DdiExecute);
    GrBackEndRegister(GrBackEndKind::kDx9, Dx9DdiExecute);
    return CreateTestDevice(kind, size);
}
