// A device of the back-end's own, on the fake Direct3D: for what the stream of commands doesn't show.
#pragma once

#include <gtest/gtest.h>

#include "Engine/Dx9/Dx9Dev.h"
#include "test/Engine/Dx9/FakeD3D.h"

class Bench : public testing::Test {
protected:
    Bench() {
        g_fake = {};
        Dx9BindSetLibrary(FakeD3DCreate);
        Dx9BindAddRef();
        device.layer = GrDdiGetCallbacks();
        device.layer.deviceGetSetting = [](GrDeviceId, GrDevSetting, uint32_t&) { return false; };
        IDirect3DDevice9* made = nullptr;
        Dx9GetDirect3D()->CreateDevice(0, 0, {}, made);
        device.direct3D.reset(made);
    }

    Dx9Device device;
};
