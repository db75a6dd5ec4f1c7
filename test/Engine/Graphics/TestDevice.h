// Creates a device with a window of the given size. The caller has to set the back-end first.
#pragma once

#include "Engine/Graphics/GrDevice.h"

inline HGrDevice CreateTestDevice(GrBackEndKind kind, ImgSize size) {
    const HGrDevice device = GrDeviceCreate(kind, 0, nullptr);
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kWidth, size.width);
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kHeight, size.height);
    GrDeviceSetMode(device, GrDevMode::kWindowed);
    return device;
}
