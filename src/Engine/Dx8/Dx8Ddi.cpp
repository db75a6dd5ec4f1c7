#include "Engine/Dx8/Dx8Ddi.h"

#include "Engine/Dx/DxDdi.h"
#include "Engine/Dx8/Dx8Dev.h"

GrDdiResult Dx8DdiExecute(GrDeviceId device, std::span<const uint8_t> commands) {
    return DxDdiExecute(Dx8GetBackEnd(), device, commands);
}
