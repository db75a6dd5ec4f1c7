// The harbour town as a player sees it, on a device that draws nothing. So a frame costs what the game thread needs for
// it, without the renderer.
#pragma once

#include <benchmark/benchmark.h>

#include "bench/Measure.h"
#include "test/Engine/Graphics/IdleDevice.h"
#include "test/PackedContent.h"
#include "test/Ui/Game/InGame.h"

struct Harbour {
    static const char16_t* GetMap() { return FileIdToName(300001); }
    PackedContent content{SampleFolder() / "content"};
};

class IdleDevice {
protected:
    virtual ~IdleDevice() = default;
    static void Forget() {}

    const Owned<HGrDevice> device = CreateIdleDevice();
};

using InHarbour = InGameOn<IdleDevice, Harbour>;
