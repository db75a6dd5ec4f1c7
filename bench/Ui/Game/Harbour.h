// The harbour town as a player has it before him, with a device that draws nothing: what a frame costs the game thread
// without the renderer's own part.
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>

#include "test/Ui/Game/InGame.h"
#include "test/scene/Reference.h"

struct Harbour {
    static const char16_t* GetMap() { return FileIdToName(300001); }
    PackedContent content{(SampleFolder() / "content").c_str()};
};

class IdleDevice {
protected:
    IdleDevice() {
        GrBackEndSet(GrBackEndKind::kDx9, [](GrDeviceId, std::span<const uint8_t>) { return GrDdiResult::kOk; });
        device = GrDeviceCreate(GrBackEndKind::kDx9, 0, nullptr);
        GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kWidth, 1024);
        GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kHeight, 768);
        GrDeviceSetMode(device, GrDevMode::kWindowed);
    }
    virtual ~IdleDevice() { HandleClose(device); }
    static void Forget() {}

    HGrDevice device;
};

using InHarbour = InGameOn<IdleDevice, Harbour>;

// In microseconds of this thread alone, so that a busy machine doesn't count.
inline double Now() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return 1e6 * double(time.tv_sec) + 1e-3 * double(time.tv_nsec);
}
