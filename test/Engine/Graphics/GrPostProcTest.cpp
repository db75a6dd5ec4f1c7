#include "Engine/Graphics/GrPostProc.h"
#include "Engine/Graphics/GrPostProcData.h"
#include "test/Engine/Graphics/Recorder.h"

namespace {

class PostProc : public RecorderTest {
protected:
    PostProc() { PostProcReset(); }
    ~PostProc() override { PostProcShutdown(); }
};

TEST_F(PostProc, FadesItsEffectsInAndOut) {
    PostProcSetTintRest(0xFFFFFFFF, {0, 1});
    PostProcSetTint(0xFFFF0000, {0.5f, 0.8f});
    PostProcSetIntensity(0.5f);
    const PostProcLook& look = PostProcGetLook();
    float last = 0;
    for (int frame = 0; frame < 100; ++frame) {
        PostProcUpdate(0.02f);
        EXPECT_GE(look.tint.x, last);
        EXPECT_LE(look.tint.x, 0.5f);
        last = look.tint.x;
        if (frame == 5) {
            EXPECT_LT(last, 0.4f);
        }
    }
    EXPECT_NEAR(look.tint.x, 0.5f, 0.001f);
    EXPECT_NEAR(look.tint.y, 0.8f, 0.001f);
    EXPECT_NEAR(look.tintColor.y, 0, 0.01f);
    EXPECT_EQ(look.passes, uint32_t(kPostProcTint));

    PostProcReleaseIntensity(0.5f);
    for (int frame = 0; frame < 300; ++frame) PostProcUpdate(0.02f);
    EXPECT_EQ(look.tint, (Vec2{0, 1}));
    EXPECT_EQ(look.passes, 0u);
}

TEST_F(PostProc, TakesNoTimeWhenNoneIsGiven) {
    for (int time = 0; time < 2; ++time) {
        PostProcSetMotionBlur({0.5f, 1.02f});
        PostProcSetIntensity(0);
        PostProcUpdate(0.02f);
        EXPECT_EQ(PostProcGetLook().motionBlur, (Vec2{0.5f, 1.02f}));
        PostProcReleaseIntensity(0);
        PostProcUpdate(0.02f);
        EXPECT_EQ(PostProcGetLook().motionBlur, (Vec2{0, 1}));
    }
}

TEST_F(PostProc, PutsAVeilOfLightOverThePictureWithoutShaders) {
    EXPECT_FALSE(PostProcInitialize());  // the recorder has no capabilities
    for (float amount : {0.0f, 0.4f}) {
        PostProcSetMode(0, amount);
        PostProcUpdate(0.02f);
        Forget();
        PostProcManagerRender({}, {}, true, 0xFF102030);
        GrDeviceEndFrame(device);
        ASSERT_EQ(Recorded<GrCmdClear>().size(), 1u);
        EXPECT_EQ(Recorded<GrCmdClear>()[0]->flags, uint32_t(kGrClearColor | kGrClearDepth));
        const auto draws = Recorded<GrCmdBatchDrawGeoset>();
        ASSERT_EQ(draws.size(), amount > 0 ? 1u : 0u);
        for (const GrCmdBatchDrawGeoset* draw : draws) EXPECT_EQ(draw->draw.color, 0x99999999u);
    }
}

}  // namespace
