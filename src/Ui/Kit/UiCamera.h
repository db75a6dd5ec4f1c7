// For drawing anything besides the player's own view. While a scope exists, the camera's matrices start from the
// identity; afterwards the old ones are restored.
#pragma once

#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrTrans.h"

// For views of the world. It leaves the haze alone: the weather sets it only when it changes, so what it sets here has
// to last.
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

// For scenes outside the world, where there is no haze.
class UiCameraScope : UiViewScope {
public:
    UiCameraScope() {
        GrDevicePushHaze(nullptr);
        GrDeviceSetHaze(nullptr, 0, 0, 0);
        GrDeviceSetHazeHeight(nullptr, 0, 0);
    }
    ~UiCameraScope() { GrDevicePopHaze(nullptr); }
};
