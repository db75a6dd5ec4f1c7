// For drawing anything besides the player's own view. While a scope exists, the camera's matrices start from the
// identity; afterwards the old ones are restored.
#pragma once

#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrTrans.h"

// For views of the world. The haze isn't restored afterwards: the weather only sets it when it changes, so a change
// that happens during such a view has to last.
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
