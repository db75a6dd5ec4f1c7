// A device that draws nothing.
#pragma once

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrBackEnd.h"
#include "Engine/Graphics/GrDevice.h"

inline Owned<HGrDevice> CreateIdleDevice() {
    GrBackEndSet(GrBackEndKind::kDx9, [](GrDeviceId, std::span<const uint8_t>) { return GrDdiResult::kOk; });
    Owned device(GrDeviceCreate(GrBackEndKind::kDx9, 0, nullptr));
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kWidth, 1024);
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kHeight, 768);
    GrDeviceSetMode(device, GrDevMode::kWindowed);
    return device;
}
