// The least that the device needs of modules that don't exist yet. Each line goes when its module comes.
#include "Engine/Graphics/GrInt.h"

std::unique_ptr<GrDebugView> GrDebugViewCreate(uint32_t) { return nullptr; }
