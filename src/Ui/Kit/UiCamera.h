// For what is drawn beside the player's own view: the camera begins empty, and afterwards all is as it was.
#pragma once

#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrTrans.h"

// The world. Its weather sets the haze, and only where that changes: what it sets here must last.
class UiViewScope {
public:
    UiViewScope() {
        for (GrStack stack : {kGrStackProjection, kGrStackView}) {
            GrTransPush(stack);
            GrTransLoadIdentity(stack);
        }
    }
    UiViewScope(const UiViewScope&) = delete;
    ~UiViewScope() {
        for (GrStack stack : {kGrStackProjection, kGrStackView}) GrTransPop(stack);
    }
};

// What stands outside of the world, where there is no haze.
class UiCameraScope : UiViewScope {
public:
    UiCameraScope() {
        GrDevicePushHaze(nullptr);
        GrDeviceSetHaze(nullptr, 0, 0, 0);
        GrDeviceSetHazeHeight(nullptr, 0, 0);
    }
    ~UiCameraScope() { GrDevicePopHaze(nullptr); }
};
