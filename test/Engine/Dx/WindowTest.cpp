#include "Engine/Graphics/GrPerf.h"
#include "Engine/Graphics/GrTexture.h"
#include "Platform/OsInput.h"
#include "test/Engine/Dx9/Stage9.h"

namespace {

class GameWindow : public Stage {
protected:
    GameWindow() {
        window = GrDeviceGetWindow(device);
        for (OsInputRecord record; OsInputNextRecord(record);) continue;
    }
    void Post(HostInput input) {
        input.window = window;
        HostInputPost(input);
    }
    void DrawFrame() {
        GrDeviceClear(device, kGrClearColor, 0);
        GrDeviceEndFrame(device);
    }

    HostWindow* window;
};

TEST_F(GameWindow, ResizingItResizesThePicture) {
    Post({.kind = HostInputKind::kMoved, .x = -20, .y = 30});
    Post({.kind = HostInputKind::kResized, .x = 500, .y = 350});
    OsInputRecord record;
    while (OsInputNextRecord(record) && record.kind != OsInputKind::kResized) continue;
    EXPECT_EQ(record.x, 500);
    DrawFrame();
    EXPECT_EQ(g_fake.Find("Reset"), std::vector<std::string>{"Reset 500x350"});
    EXPECT_EQ(int32_t(GrDeviceGetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kTop)), 30);
}

TEST_F(GameWindow, AltEnterSwitchesToFullScreenAndBack) {
    GrDeviceSetModeSetting(device, GrDevMode::kFullScreen, GrDevSetting::kWidth, 512);
    GrDeviceSetModeSetting(device, GrDevMode::kFullScreen, GrDevSetting::kHeight, 384);
    const HostInput altEnter = {.kind = HostInputKind::kKeyDown, .modifiers = kHostAlt, .value = 0x1C};
    Post(altEnter);
    while (OsInputPumpOne()) continue;
    EXPECT_FALSE(g_fake.device->parameters.windowed);
    EXPECT_EQ(GrDeviceGetMode(device), GrDevMode::kFullScreen);

    Post(altEnter);
    while (OsInputPumpOne()) continue;
    EXPECT_TRUE(g_fake.device->parameters.windowed);
    EXPECT_EQ(g_fake.device->parameters.width, 400u);

    g_fake.createResult = D3DERR_NOTAVAILABLE;  // the screen refuses the mode
    Post(altEnter);
    while (OsInputPumpOne()) continue;
    EXPECT_EQ(GrDeviceGetMode(device), GrDevMode::kWindowed);
    g_fake.createResult = D3D_OK;
}

// Some desktops make the game fill the screen, or put it back into a window, when the player presses one of the
// desktop's keys, or when a monitor is lost.
TEST_F(GameWindow, FollowsTheDesktopToFullScreenAndBack) {
    for (GrDevMode mode : {GrDevMode::kFullScreen, GrDevMode::kWindowed}) {
        HostWindowSetFullScreen(window, mode == GrDevMode::kFullScreen, 0);
        Post({.kind = HostInputKind::kResized});
        while (OsInputPumpOne()) continue;
        EXPECT_EQ(GrDeviceGetMode(device), mode);
    }
    EXPECT_EQ(g_fake.device->parameters.width, 400u);
}

// The interface is notified of each mode, even if the size stays the same.
TEST_F(GameWindow, KeepsItsSizeWhileItIsBorderless) {
    const HostRect screen = HostScreenList(window).front().area;
    const struct {
        GrDevMode mode;
        bool isBorderless;
        int32_t width;
    } steps[] = {{GrDevMode::kWindowed, true, screen.width},
                 {GrDevMode::kFullScreen, true, screen.width},
                 {GrDevMode::kWindowed, true, screen.width},
                 {GrDevMode::kWindowed, false, 400}};
    for (const auto& step : steps) {
        GrDeviceSetMode(device, step.mode);
        GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kBorderless, step.isBorderless);
        GrDeviceApplySettings(device);
        OsInputRecord record{};
        while (record.kind != OsInputKind::kResized && OsInputNextRecord(record)) continue;
        EXPECT_EQ(record.kind, OsInputKind::kResized) << &step - steps;
        EXPECT_EQ(record.x, step.width) << &step - steps;
    }
}

TEST_F(GameWindow, AChangeOfScreenResetsTheDevice) {
    Post({.kind = HostInputKind::kScreenChanged});
    while (OsInputPumpOne()) continue;
    EXPECT_EQ(g_fake.Find("Reset"), std::vector<std::string>{"Reset 400x300"});
}

TEST_F(GameWindow, TheDesktopsButtonsFillTheScreenOrCloseTheGame) {
    Post({.kind = HostInputKind::kMaximized});
    while (OsInputPumpOne()) continue;
    EXPECT_EQ(GrDeviceGetMode(device), GrDevMode::kFullScreen);
    Post({.kind = HostInputKind::kKeyDown, .modifiers = kHostAlt, .value = 0x3E});
    OsInputRecord record;
    while (OsInputNextRecord(record) && record.kind != OsInputKind::kClose) continue;
    EXPECT_EQ(record.kind, OsInputKind::kClose);
    DrawFrame();  // the window stays open until the game closes it
}

// Cursors are 32 pixels wide, whatever the size of the texture.
TEST_F(GameWindow, CursorsComeFromTexturesOfAnySize) {
    for (uint32_t size : {64u, 16u}) {
        GrDeviceSetCursor(device, Keep(GrTextureCreateEmpty(kImgArgb8888, {size, size}, 1, 0x100)), 0, 0);
        DrawFrame();
    }
}

TEST_F(GameWindow, KeysChangeThePerformanceDisplay) {
    GrDeviceSetDebugView(device, 1);
    const GrPerfSeries series = {u"Value", 0xFFFFFFFF};
    const char16_t* toggles[] = {u"One", u"Two", u"Three"};
    HGrPerfGraph graph = Keep(GrPerfGraphCreate(u"Graph", {&series, 1}, 0, 1, toggles));
    const float value = 0.5f;
    for (int i = 0; i < 3; ++i) {
        GrPerfGraphAddSample(graph, {&value, 1});
        DrawFrame();
    }
    auto lines = [&] {
        g_fake.Clear();
        DrawFrame();
        return g_fake.Find("DrawPrimitiveUP 2").front();
    };
    const std::string frameTimes = lines();
    Post({.kind = HostInputKind::kCharacter, .value = u'\t'});
    while (OsInputPumpOne()) continue;
    const std::string withToggles = lines();
    EXPECT_NE(withToggles, frameTimes);
    Post({.kind = HostInputKind::kCharacter, .modifiers = kHostAlt, .value = u'2'});
    while (OsInputPumpOne()) continue;
    EXPECT_NE(lines(), withToggles);  // the display shows one more check mark
    Post({.kind = HostInputKind::kCharacter, .modifiers = kHostAlt, .value = u'z'});  // no such toggle
    while (OsInputPumpOne()) continue;

    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kWidth, 100);
    GrPerfGraphAddSample(graph, {&value, 1});
    g_fake.Clear();
    DrawFrame();
    DrawFrame();
    EXPECT_EQ(g_fake.Count("DrawPrimitiveUP"), 0u);  // the window is too small for the performance display
}

}  // namespace
