// Which back-end draws. Each one registers its entry before the first device is made; tests put a recorder there.
#pragma once

#include "Engine/Graphics/GrCommand.h"

void GrBackEndSet(GrBackEndKind kind, GrDdiExecute execute);
GrDdiExecute GrBackEndGet(GrBackEndKind kind);
