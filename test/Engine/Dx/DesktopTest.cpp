// The game's window on a real desktop, changed by real input.
#include <gtest/gtest.h>

#include "Engine/Dx9/Dx9Ddi.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Graphics/GrTrans.h"
#include "Host/HostWindow.h"
#include "Platform/OsInput.h"
#include "test/Host/Screen.h"

namespace {

bool WaitFor(OsInputKind kind, int32_t x = 0) {
    for (int i = 0; i < 100; ++i) {
        for (OsInputRecord record; OsInputNextRecord(record);)
            if (record.kind == kind && record.x == x) return true;
        HostInputWait(100);
    }
    return false;
}
bool WaitForWidth(int32_t width) { return WaitFor(OsInputKind::kResized, width); }

TEST(Desktop, ThePictureSurvivesEveryChangeOfTheWindow) {
    Screen screen("800x600x24");
    GrBackEndRegister(GrBackEndKind::kDx9, Dx9DdiExecute);
    HGrDevice device = GrDeviceCreate(GrBackEndKind::kDx9, 0, nullptr);
    for (auto [mode, width] : {std::pair{GrDevMode::kWindowed, 320u}, {GrDevMode::kFullScreen, 640u}}) {
        GrDeviceSetModeSetting(device, mode, GrDevSetting::kWidth, width);
        GrDeviceSetModeSetting(device, mode, GrDevSetting::kHeight, width * 3 / 4);
    }
    // The window's saved place is on a screen that doesn't exist any more.
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kLeft, 1000);
    GrDeviceSetTitle(device, u"Quellmark");
    GrDeviceSetMode(device, GrDevMode::kWindowed);
    HGrMaterial material = GrMaterialCreateFromColor(0xFFFF00FF, kGrMaterialTwoSided);
    HGrModel model = GrModelCreateQuad({-1, -1, 1, 1}, GrMapping::kWhole, 0.5f, material);
    GrTransLoadIdentity(kGrStackWorld);
    GrModelSetTransform(model, 0);

    auto expectPicture = [&] {
        GrTransLoadIdentity(kGrStackView);
        GrTransLoadIdentity(kGrStackProjection);
        GrTransOrtho(kGrStackProjection, {-1, -1, 1, 1}, 1);
        GrModelBindView(model);
        for (int frame = 0; frame < 2; ++frame) {
            GrDeviceClear(device, kGrClearColor | kGrClearDepth, 0);
            GrDeviceRenderModels(device, {&model, 1});
            uint32_t pixel = 0;
            GrDeviceReadBackBuffer(device, kImgXrgb8888, {1, 1}, &pixel);
            EXPECT_EQ(pixel & 0xFFFFFF, 0xFF00FFu);
            GrDeviceEndFrame(device);
        }
    };
    expectPicture();
    EXPECT_TRUE(WaitForWidth(320));
    EXPECT_EQ(HostWindowGetPlace(GrDeviceGetWindow(device)), (HostRect{480, 0, 320, 240}));
    screen.Use("search --name Quellmark windowsize 400 300");
    EXPECT_TRUE(WaitForWidth(400));
    expectPicture();
    screen.Use("key alt+Return");
    EXPECT_TRUE(WaitForWidth(640));
    expectPicture();
    screen.Use("key alt+Return");
    EXPECT_TRUE(WaitForWidth(400));
    expectPicture();

    screen.SetState("Quellmark", "_NET_WM_STATE_HIDDEN");
    for (int i = 0; i < 100 && !HostWindowIsMinimized(GrDeviceGetWindow(device)); ++i) {
        HostInputWait(100);
        for (OsInputRecord record; OsInputNextRecord(record);) continue;
    }
    EXPECT_TRUE(HostWindowIsMinimized(GrDeviceGetWindow(device)));
    expectPicture();
    screen.SetState("Quellmark", "_NET_WM_STATE_FOCUSED");
    EXPECT_TRUE(WaitForWidth(400));
    expectPicture();
    screen.Use("search --maxdepth 0 .* windowfocus");
    EXPECT_TRUE(WaitFor(OsInputKind::kFocusLost));
    expectPicture();
    screen.Use("search --name Quellmark windowfocus --sync key alt+F4");
    EXPECT_TRUE(WaitFor(OsInputKind::kClose));
    expectPicture();

    HandleClose(model);
    HandleClose(material);
    HandleClose(device);
}

// SDL doesn't notice changes of the monitors, so the game has to.
TEST(Desktop, TheGameFollowsItsMonitors) {
    Screen screen("2304x800x24");
    screen.Arrange("--newmode 1280x800 1 1280 1280 1280 1280 800 800 800 800");
    screen.Arrange("--newmode 1366x768 1 1366 1366 1366 1366 768 768 768 768");
    for (const char* mode : {"1280x800", "1366x768"}) screen.Arrange(std::string("--addmode screen ") + mode);
    screen.Arrange("--setmonitor Left 1280/300x800/200+0+0 screen");
    screen.Arrange("--setmonitor Right 1024/300x768/200+1280+0 none");
    GrBackEndRegister(GrBackEndKind::kDx9, Dx9DdiExecute);
    HGrDevice device = GrDeviceCreate(GrBackEndKind::kDx9, 0, nullptr);
    for (auto [setting, value] : {std::pair{GrDevSetting::kLeft, 1400},
                                  {GrDevSetting::kTop, 100},
                                  {GrDevSetting::kWidth, 800},
                                  {GrDevSetting::kHeight, 600}})
        GrDeviceSetModeSetting(device, GrDevMode::kWindowed, setting, uint32_t(value));
    auto show = [&](GrDevMode mode) {
        GrDeviceSetMode(device, mode);
        EXPECT_TRUE(GrDeviceApplySettings(device));
    };
    HostWindow* window = GrDeviceGetWindow(device);
    auto expectPlace = [&](const HostRect& wanted) {
        for (int i = 0; i < 100 && HostWindowGetPlace(window) != wanted; ++i) {
            for (OsInputRecord record; OsInputNextRecord(record);) continue;
            HostInputWait(100);
        }
        EXPECT_EQ(HostWindowGetPlace(window), wanted);
    };
    auto offers = [&](const ImgSize& size) {
        GrDisplayMode mode;
        for (uint32_t i = 0; GrDeviceEnumMode(GrBackEndKind::kDx9, 0, i, mode); ++i)
            if (mode.size == size) return true;
        return false;
    };
    show(GrDevMode::kWindowed);
    expectPlace({1400, 100, 800, 600});
    EXPECT_FALSE(offers({1280, 800}));
    screen.Arrange("--delmonitor Right --output screen --mode 1280x800");
    expectPlace({480, 100, 800, 600});
    EXPECT_TRUE(offers({1280, 800}));

    show(GrDevMode::kFullScreen);
    EXPECT_TRUE(WaitForWidth(1280));
    screen.Arrange("--delmonitor Left --output screen --mode 1366x768");
    EXPECT_TRUE(WaitForWidth(1366));
    HandleClose(device);
}

}  // namespace
