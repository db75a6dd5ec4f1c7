// A device that draws nothing.
#pragma once

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrBackEnd.h"
#include "test/Engine/Graphics/TestDevice.h"

inline Owned<HGrDevice> CreateIdleDevice() {
    GrBackEndRegister(GrBackEndKind::kDx9, [](GrDeviceId, std::span<const uint8_t>) { return GrDdiResult::kOk; });
    return Owned(CreateTestDevice(GrBackEndKind::kDx9, {1024, 768}));
}
