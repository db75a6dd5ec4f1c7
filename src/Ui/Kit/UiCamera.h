// For what is drawn in 3D beside the world: the camera begins empty, there is no haze, and afterwards all is as it was.
#pragma once

#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrTrans.h"

class UiCameraScope {
public:
    UiCameraScope() {
        for (GrStack stack : {kGrStackProjection, kGrStackView}) {
            GrTransPush(stack);
            GrTransLoadIdentity(stack);
        }
        GrDevicePushHaze(nullptr);
        GrDeviceSetHaze(nullptr, 0, 0, 0);
        GrDeviceSetHazeHeight(nullptr, 0, 0);
    }
    UiCameraScope(const UiCameraScope&) = delete;
    ~UiCameraScope() {
        GrDevicePopHaze(nullptr);
        for (GrStack stack : {kGrStackProjection, kGrStackView}) GrTransPop(stack);
    }
};
