#include "Engine/Dx9/Dx9Ddi.h"

#include "Engine/Dx/DxDdi.h"
#include "Engine/Dx9/Dx9Dev.h"

GrDdiResult Dx9DdiExecute(GrDeviceId device, std::span<const uint8_t> commands) {
    return DxDdiExecute(Dx9GetBackEnd(), device, commands);
}
