// The back-ends that can draw. Each registers its function before the first device is created. Tests register a
// function that records the commands.
#pragma once

#include "Engine/Graphics/GrCommand.h"

void GrBackEndRegister(GrBackEndKind kind, GrDdiExecute execute);
GrDdiExecute GrBackEndGet(GrBackEndKind kind);
