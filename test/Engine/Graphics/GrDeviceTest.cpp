#include "Engine/Graphics/GrDdi.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrId.h"
#include "test/Engine/Graphics/Recorder.h"

namespace {

using GrDeviceStream = RecorderTest;

TEST_F(GrDeviceStream, WritesAFrameInOrder) {
    GrDeviceGetMode(device);
    Forget();
    GrDeviceClear(device, kGrClearColor | kGrClearDepth, 0xFF102030);
    EXPECT_TRUE(Ops().empty());  // nothing is sent before the scene ends
    GrDeviceEndFrame(device);
    EXPECT_EQ(Ops(), (std::vector{GrOp::kClear, GrOp::kPerfSample, GrOp::kEndFrame}));
    EXPECT_EQ(Recorded<GrCmdClear>()[0]->color, 0xFF102030u);
}

TEST_F(GrDeviceStream, SendsASettingOnceAndOnlyWhenItChanged) {
    GrDeviceApplySettings(device);
    Forget();
    // A setting for the full screen isn't sent while the device has a window.
    GrDeviceSetModeSetting(device, GrDevMode::kFullScreen, GrDevSetting::kGamma, 0x10000);
    GrDeviceApplySettings(device);
    EXPECT_TRUE(Ops().empty());
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kGamma, 0x10000);
    GrDeviceClear(device, kGrClearColor, 0);
    GrDeviceEndFrame(device);
    ASSERT_EQ(Recorded<GrCmdApplySettings>().size(), 1u);
    EXPECT_EQ(Recorded<GrCmdApplySettings>()[0]->changed, uint32_t(kGrDirtyGamma));
}

TEST_F(GrDeviceStream, RestoresTheHazeBelow) {
    GrDeviceSetHaze(device, 0x112233, 10, 20);
    GrDevicePushHaze(device);
    GrDeviceSetHaze(device, 0x445566, 1, 2);
    GrDevicePopHaze(device);
    GrDeviceFlush(device);
    EXPECT_EQ(Recorded<GrCmdSetHaze>().back()->color, 0x112233u);
    EXPECT_EXIT(GrDevicePopHaze(device), testing::ExitedWithCode(1), "");
}

TEST_F(GrDeviceStream, HidesTheFrameAfterAReset) {
    GrDdiGetCallbacks().deviceNotifyReset(GrDeviceGetCurrentId());
    GrDeviceEndFrame(device);
    GrDeviceEndFrame(device);
    auto frames = Recorded<GrCmdEndFrame>();
    EXPECT_TRUE(frames[0]->skipPresent);
    EXPECT_FALSE(frames[1]->skipPresent);
}

TEST_F(GrDeviceStream, TellsTheBackEndToReleaseDestroyedObjects) {
    struct Object : GrIdObject {
        Object() : GrIdObject(GrIdType::kPerfGraph) {}
    };
    auto marked = std::make_unique<Object>(), unmarked = std::make_unique<Object>();
    uint32_t id = marked->Id();
    GrIdMark(GrDeviceGetCurrentId(), GrIdType::kPerfGraph, id);
    marked.reset();
    unmarked.reset();
    GrDeviceFlush(device);
    ASSERT_EQ(Recorded<GrCmdReleaseObject>().size(), 1u);
    EXPECT_EQ(Recorded<GrCmdReleaseObject>()[0]->id, id);
}

TEST(GrMaterialConst, KeepsOneNumberForAName) {
    uint32_t first = GrMaterialConstRegister("TestFirst", 4);
    EXPECT_EQ(GrMaterialConstRegister("TestSecond", 1), first + 1);
    EXPECT_EQ(GrMaterialConstRegister("TestFirst", 2), first);
    EXPECT_STREQ(GrMaterialConstGetName(first), "TestFirst");
    EXPECT_STREQ(GrMaterialConstGetName(9999), "");
}

}  // namespace
