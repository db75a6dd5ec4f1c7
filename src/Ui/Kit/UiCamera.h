// Scopes for drawing with a temporary camera. Each starts with identity matrices, and ends by restoring the old ones.
#pragma once

#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrTrans.h"

// For views of the world. Changes to the haze remain after the scope: the weather only sets the haze when it changes,
// so restoring the old haze would undo such a change.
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

// For scenes outside the world, which have no haze. The scope restores the haze at its end.
class UiCameraScope : UiViewScope {
public:
    UiCameraScope() {
        GrDevicePushHaze(nullptr);
        GrDeviceSetHaze(nullptr, 0, 0, 0);
        GrDeviceSetHazeHeight(nullptr, 0, 0);
    }
    ~UiCameraScope() { GrDevicePopHaze(nullptr); }
};
