#include <thread>

#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrTexture.h"
#include "test/Engine/Dx/Textures.h"
#include "test/Engine/Dx8/Stage8.h"

namespace {

using Calls = std::vector<std::string>;

TEST(Adapter8, HasOldShadersAndNoScreenEffects) {
    setenv("SDL_VIDEODRIVER", "offscreen", 0);
    GrBackEndRegister(GrBackEndKind::kDx8, Dx8DdiExecute);
    GrAdapterInfo info;
    ASSERT_TRUE(GrDeviceQueryAdapter(GrBackEndKind::kDx8, 0, info));
    constexpr uint32_t kFlatAngles = 0xE;  // anisotropic filtering, which only graphics cards have
    EXPECT_EQ(info.caps | kFlatAngles, 0x02C0FFFFu);
}

TEST_F(Stage8, VerticesGoThroughAShaderOnlyWhenTheyMust) {
    HGrModel model = Model(Triangle(), Plain());
    Render({model});
    EXPECT_EQ(g_fake.Count("CreateVertexShader"), 0u);
    EXPECT_EQ(g_fake.Find("SetVertexShader "), Calls{"SetVertexShader 12"});
    EXPECT_EQ(g_fake.Count("DrawIndexed"), 1u);

    GrDeviceSetHaze(device, 0x808080, 10, 100);
    GrDeviceSetHazeHeight(device, 0, 10);
    Render({model});
    EXPECT_EQ(g_fake.Count("CreateVertexShader"), 1u);
    EXPECT_EQ(g_fake.Count("DrawIndexed"), 2u);
    Render({Model(Triangle(), Plain(kGrInputLightColor, kGrMaterialTwoSided | kGrMaterialIgnoresHaze))});
    EXPECT_EQ(g_fake.Find("SetVertexShader ").back(), "SetVertexShader 12");
}

TEST_F(Stage8, LightsAreSwitchedForWhatTheyShineOn) {
    Keep(GrLightCreate(GrLightKind::kDirectional, {255, 255, 255}, 1));  // without a direction
    HGrLight lamp = Keep(GrLightCreate(GrLightKind::kPoint, {255, 255, 255}, 1));
    HGrModel model = Model(Triangle(), Plain());
    Render({model, model});
    EXPECT_EQ(g_fake.Count("LightEnable"), 2u);
    g_fake.Clear();
    GrLightDisable(lamp);
    Render({model});
    EXPECT_EQ(g_fake.Find("LightEnable 1"), Calls{"LightEnable 1 0"});
}

// The far model is drawn right after the torch has changed, and stays dark.
TEST_F(Stage8, AFlickeringTorchShinesOnWhatIsNear) {
    HGrLight torch = Keep(GrLightCreate(GrLightKind::kPoint, {255, 255, 255}, 1));
    GrLightSetRange(torch, 20, 20);
    HGrModel near = Model(Triangle(), Plain());
    HGrModel far = Model(Triangle(kGrFvfPosition | kGrFvfNormal, 100), Plain());
    Render({near});
    g_fake.Clear();
    GrLightSetColor(torch, {0, 128, 255}, 1);
    Render({far, near});
    EXPECT_EQ(g_fake.Find("LightEnable"), (Calls{"LightEnable 0 0", "LightEnable 0 1"}));
}

TEST_F(Bench8, LightsFallOffWithTheirRange) {
    const D3DLight& light = static_cast<FakeDevice8*>(g_fake.device)->lights[3];
    GrCmdSetLight command{};
    command.slot = 3;
    command.isPoint = true;
    command.diffuse = {0.1f, 0.2f, 0.3f};  // blue, green, red
    const struct { float range, found, constant, linear; } cases[] = {{64, 64, 0, 0.5f}, {1e20f, 1e19f, 1, 0}};
    for (const auto& c : cases) {
        command.nearRange = command.farRange = c.range;
        DxSetLight(device, command);
        EXPECT_EQ(light.range, c.found);
        EXPECT_EQ(light.attenuation0, c.constant);
        EXPECT_EQ(light.attenuation1, c.linear);
        EXPECT_EQ(light.diffuse[0], 0.3f);
    }
}

TEST_F(Stage8, HazeStaysBehindThePerformanceDisplay) {
    GrDeviceSetDebugView(device, 1);
    HGrModel model = Model(Triangle(), Plain());
    GrDeviceSetHaze(device, 0x808080, 10, 100);
    for (int frame = 0; frame < 2; ++frame) {
        Render({model});
        GrDeviceEndFrame(device);
    }
    EXPECT_GT(g_fake.Count("DrawPrimitiveUP"), 0u);
    EXPECT_EQ(g_fake.Find("SetRenderState 140").back(), "SetRenderState 140 3");
}

TEST_F(Stage8, AFailedCopyDoesNotSpoilTheFrame) {
    GrDeviceClear(device, kGrClearColor, 0);
    GrDeviceFlush(device);
    HGrTexture copy = Keep(GrTextureCreateRenderTarget({400, 300}, false));
    EXPECT_TRUE(GrDeviceCopyBackBuffer(device, copy));
    g_fake.copyResult = D3DERR_INVALIDCALL;
    EXPECT_FALSE(GrDeviceCopyBackBuffer(device, copy));
    Render({Model(Triangle(), Plain())});
    EXPECT_EQ(g_fake.Count("DrawIndexed"), 1u);
}

TEST_F(Stage8, SlowFramesWaitForTheGraphicsCard) {
    const Calls waiting = {"SetRenderTarget 0", "SetRenderTarget 1", "CopyRects"};
    auto drawFrame = [&](int milliseconds) {
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
        g_fake.Clear();
        GrDeviceClear(device, kGrClearColor, 0);
        GrDeviceEndFrame(device);
        Calls calls = g_fake.Find("SetRenderTarget");
        const Calls copies = g_fake.Find("CopyRects");
        calls.insert(calls.end(), copies.begin(), copies.end());
        return calls;
    };
    drawFrame(0);
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kWidth, 500);
    drawFrame(0);  // resets the device, which creates the surfaces that it needs for waiting
    drawFrame(45);
    EXPECT_EQ(drawFrame(45), waiting);
    int frames = 0;
    while (drawFrame(0) != Calls{} && frames < 1000) ++frames;  // until frames are fast again
    EXPECT_LT(frames, 1000);
}

using Textures8 = TexturesOn<Bench8>;

TEST_F(Textures8, TakeTheFormatsOfOldCards) {
    s_formats = {kImgR32F};
    Use(1);
    EXPECT_EQ(g_fake.Find("CreateTexture").back(), "CreateTexture 4x4 1 levels usage 0 format 26");
    // A render target without alpha gets the screen's format.
    device.backBuffer.format = D3DFMT_R5G6B5;
    s_flags[2] = s_flags[3] = kGrTextureIsTarget;
    s_formats = {kImgXrgb8888, kImgRgb565};
    Use(2);
    EXPECT_EQ(g_fake.Find("CreateTexture").back(), "CreateTexture 256x256 9 levels usage 1 format 23");
    s_formats = {kImgArgb8888};
    Use(3);
    EXPECT_EQ(g_fake.Find("CreateTexture").back(), "CreateTexture 256x256 9 levels usage 1 format 21");
}

TEST_F(Bench8, BuffersShareAMegabyte) {
    auto sizeFor = [&](uint32_t bytes) {
        return DxBufferAllocVertices(device, D3DFVF_XYZ, 1, bytes, false)->owner->size;
    };
    EXPECT_EQ(sizeFor(699'049), 1'048'576u);
    EXPECT_EQ(sizeFor(700'000), 700'000u);
}

}  // namespace
