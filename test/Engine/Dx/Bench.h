// A device of the back-end's own, on the fake Direct3D: for what the stream of commands doesn't show.
#pragma once

#include <gtest/gtest.h>

#include "Engine/Dx9/Dx9Dev.h"
#include "test/Engine/Dx/FakeD3D.h"

class Bench : public testing::Test {
protected:
    Bench() {
        g_fake = {};
        DxBindSetLibrary(Dx9GetVersion(), FakeD3DCreate);
        DxBindAddRef(Dx9GetVersion());
        device.layer = GrDdiGetCallbacks();
        device.layer.deviceGetSetting = [](GrDeviceId, GrDevSetting, uint32_t&) { return false; };
        device.CreateDirect3D(0, {});
    }

    Dx9Device device;
};
