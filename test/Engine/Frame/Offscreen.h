// The real device without a display, whose pictures can be read.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>

#include "Engine/Dx9/Dx9Ddi.h"
#include "test/Engine/Graphics/TestDevice.h"

constexpr ImgSize kScreen = {1024, 768};

class OffscreenDevice : public testing::Test {
protected:
    OffscreenDevice() {
        setenv("SDL_VIDEODRIVER", "offscreen", 1);
        GrBackEndRegister(GrBackEndKind::kDx9, Dx9DdiExecute);
        device = CreateTestDevice(GrBackEndKind::kDx9, kScreen);
    }
    ~OffscreenDevice() override { HandleClose(device); }
    HGrDevice device;
};
