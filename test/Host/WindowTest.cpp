#include <gtest/gtest.h>
#include <sys/stat.h>

#include <algorithm>
#include <filesystem>
#include <optional>
#include <thread>

#include "Host/HostGl.h"
#include "Host/HostWindow.h"
#include "test/Host/Await.h"
#include "test/Host/FullDisk.h"
#include "test/Host/Screen.h"

namespace {

using Kind = HostInputKind;

TEST(Window, ReportsWhatTheUserDoes) {
    Screen screen;
    HostWindow* window = HostWindowCreate("Test", {100, 50, 300, 200}, 0);
    ASSERT_TRUE(window);
    Await(Kind::kExposed);
    screen.Use(
        "mousemove 120 80 click --repeat 2 1 key Return keydown shift key a keyup shift key KP_Enter Up mousemove 900 "
        "600");
    struct {
        Kind kind;
        int32_t x, y, value;
        uint32_t modifiers = 0;
        bool isDouble = false;
    } expected[] = {
        {Kind::kMouseMove, 20, 30, 0},
        {Kind::kMouseDown, 20, 30, 0},
        {Kind::kMouseUp, 20, 30, 0},
        {Kind::kMouseDown, 20, 30, 0, 0, true},
        {Kind::kMouseUp, 20, 30, 0},
        {Kind::kKeyDown, 0, 0, 0x1C},
        {Kind::kCharacter, 0, 0, '\r'},
        {Kind::kKeyUp, 0, 0, 0x1C},
        {Kind::kKeyDown, 0, 0, 0x2A, kHostShift},
        {Kind::kKeyDown, 0, 0, 0x1E, kHostShift},
        {Kind::kCharacter, 0, 0, 'A', kHostShift},
        {Kind::kKeyUp, 0, 0, 0x1E, kHostShift},
        {Kind::kKeyUp, 0, 0, 0x2A},
        {Kind::kKeyDown, 0, 0, kHostKeyExtended | 0x1C},
        {Kind::kCharacter, 0, 0, '\r'},
        {Kind::kKeyUp, 0, 0, kHostKeyExtended | 0x1C},
        {Kind::kKeyDown, 0, 0, kHostKeyExtended | 0x48},
        {Kind::kKeyUp, 0, 0, kHostKeyExtended | 0x48},
        {Kind::kMouseMove, 299, 199, 0},
        {Kind::kMouseLeave, 0, 0, 0},
    };
    for (const auto& record : expected) {
        HostInput input{};
        do {
            for (int tries = 0; !HostInputNext(input) && tries < 500; ++tries) HostInputWait(20);
        } while (input.kind == Kind::kFocusGained || input.kind == Kind::kExposed);
        ASSERT_EQ(input.kind, record.kind) << &record - expected;
        EXPECT_EQ(input.x, record.x);
        EXPECT_EQ(input.y, record.y);
        EXPECT_EQ(input.value, record.value);
        EXPECT_EQ(input.modifiers, record.modifiers) << &record - expected;
        EXPECT_EQ(input.isDouble, record.isDouble);
        EXPECT_EQ(input.window, window);
    }
    screen.Use("mousemove 120 80 keydown a");
    Await(Kind::kKeyDown);
    EXPECT_TRUE(HostKeyIsDown(0x1E));
    HostWindowClose(window);
    EXPECT_TRUE(HostKeyIsDown(0x1E));  // a key stays down after its window has closed
    screen.Use("keyup a");
    EXPECT_FALSE(HostKeyIsDown(0x1E));
}

TEST(Mouse, DoubleClicksOnlyInOnePlaceAndScrollsOnlyVertically) {
    Screen screen;
    HostWindow* window = HostWindowCreate("Test", {0, 0, 300, 200}, 0);
    Await(Kind::kExposed);
    screen.Use("mousemove 20 20 click 1 mousemove 44 20 click 1 mousemove 46 20 click 1");
    for (bool isDouble : {false, false, true}) EXPECT_EQ(Await(Kind::kMouseDown).isDouble, isDouble);
    screen.Use("click 6 click 7 click 4 click 6 click 5");
    for (int32_t turn : {120, -120}) EXPECT_EQ(Await(Kind::kMouseWheel).value, turn);
    HostWindowClose(window);
}

TEST(Window, ReportsItsPlaceOnlyWhenTheUserChangesIt) {
    Screen screen;
    HostWindow* window = HostWindowCreate("Test", {kHostCentered, kHostCentered, 300, 200}, kHostWindowResizable);
    ASSERT_TRUE(window);
    EXPECT_EQ(HostWindowGetPlace(window), (HostRect{490, 260, 300, 200}));
    Await(Kind::kExposed);
    HostWindowSetPlace(window, {10, 20, 320, 240});
    screen.Use("search --name Test windowsize --sync 400 300 windowsize --sync 500 350 windowmove --sync 70 80");
    HostInput moved = Await(Kind::kMoved);
    EXPECT_EQ(moved.x, 70);
    EXPECT_EQ(moved.y, 80);
    HostInput resized = Await(Kind::kResized);
    EXPECT_EQ(resized.x, 500);
    EXPECT_EQ(resized.y, 350);
    HostWindowClose(window);
}

// When a desktop adds a frame, the window's content moves down and to the right, so the program moves the window back.
// The place that it asks for is that of the frame's corner.
TEST(Window, StaysInPlaceWhenItGetsAFrameButMovesWhenItIsTiled) {
    Screen screen;
    HostWindow* window = HostWindowCreate("Test", {100, 50, 300, 200}, kHostWindowResizable);
    ASSERT_TRUE(window);
    HostWindowShow(window);
    Await(Kind::kExposed);
    screen.SetFrame("Test", "1,1,20,1");
    screen.Use("search --name Test windowsize --sync 320 200 windowmove --sync 101 70");
    Await(Kind::kResized);
    EXPECT_EQ(HostWindowGetPlace(window), (HostRect{100 - 1, 50 - 20, 320, 200}));
    screen.SetFrame("Test", "0,0,20,0");
    screen.Use("search --name Test windowsize --sync 640 700 windowmove --sync 0 20");
    Await(Kind::kResized);
    EXPECT_EQ(HostWindowGetPlace(window), (HostRect{0, 20, 640, 700}));
    HostWindowClose(window);
}

// SDL alone isn't enough: it would give the window the size that the screen had at first.
TEST(Window, FillsItsScreenEvenAfterTheScreensSizeHasChanged) {
    Screen screen("1280x720x24");
    HostWindow* window = HostWindowCreate("Test", {100, 50, 300, 200}, kHostWindowResizable);
    ASSERT_TRUE(window);
    HostWindowShow(window);
    Await(Kind::kExposed);
    screen.Arrange("--newmode 800x600 1 800 800 800 800 600 600 600 600");
    screen.Arrange("--addmode screen 800x600");
    screen.Arrange("--output screen --mode 800x600");
    screen.PretendWindowManager();
    screen.SetState("Test", "_NET_WM_STATE_FULLSCREEN");
    screen.Use("search --name Test windowsize --sync 800 600 windowmove --sync 0 0");
    Await(Kind::kResized);
    HostWindowSetFullScreen(window, true, 0);
    Await(Kind::kResized);
    EXPECT_EQ(HostWindowGetPlace(window), (HostRect{0, 0, 800, 600}));
    HostWindowClose(window);
}

// While a window is minimized, X doesn't list it as full screen. If the program believed that, the window would no
// longer fill the screen when it returns.
TEST(Window, StaysInFullScreenWhileMinimized) {
    Screen screen;
    screen.PretendWindowManager();
    HostWindow* window = HostWindowCreate("Test", {100, 50, 300, 200}, kHostWindowResizable);
    ASSERT_TRUE(window);
    HostWindowShow(window);
    Await(Kind::kExposed);
    HostWindowSetFullScreen(window, true, 0);
    screen.SetState("Test", "_NET_WM_STATE_FULLSCREEN");
    EXPECT_TRUE(HostWindowIsFullScreen(window));
    screen.Use("search --name Test windowunmap --sync");
    Await(Kind::kMinimized);
    EXPECT_TRUE(HostWindowIsFullScreen(window));
    screen.Use("search --name Test windowmap --sync");
    Await(Kind::kRestored);
    screen.SetState("Test", "_NET_WM_STATE_FOCUSED");  // the desktop turns full screen off
    EXPECT_FALSE(HostWindowIsFullScreen(window));
    HostWindowClose(window);
}

// Adds up the movements of a locked mouse until its next click.
HostInput AwaitWay() {
    HostInput way{};
    for (int tries = 0; tries < 500; ++tries, HostInputWait(20))
        for (HostInput input; HostInputNext(input);) {
            if (input.kind == Kind::kMouseUp) return way;
            if (input.kind != Kind::kMouseMove) continue;
            way.x += input.x;
            way.y += input.y;
        }
    ADD_FAILURE() << "no click";
    return way;
}

TEST(Window, ReportsOnlyTheMotionWhileTheMouseIsLocked) {
    Screen screen;
    HostWindow* window = HostWindowCreate("Test", {100, 50, 300, 200}, 0);
    ASSERT_TRUE(window);
    Await(Kind::kExposed);
    std::string steps;
    for (int i = 0; i < 10; ++i) steps += "mousemove_relative 4 3 ";  // several moves within a millisecond
    // If `reportsPlaces`, the mouse reports places instead of movements, as on a remote desktop.
    for (bool reportsPlaces : {false, true}) {
        screen.Use("mousemove 200 100 click 1");
        Await(Kind::kMouseUp);
        HostMouseCapture(window);
        HostMouseLock(window);
        for (int i = 1; i <= 10; ++i) {  // the mouse goes far beyond the window
            const std::string place = std::to_string(200 + 40 * i) + " " + std::to_string(100 + 30 * i);
            screen.Use((reportsPlaces ? "mousemove " + place + " " : steps) + "click 1");
            const HostInput way = AwaitWay();
            EXPECT_EQ(way.x, 40) << reportsPlaces << i;
            EXPECT_EQ(way.y, 30) << reportsPlaces << i;
        }
        screen.Use("click 1 mousemove_relative 4 3 click 3");  // the mouse is still moving when it is unlocked
        Await(Kind::kMouseUp);
        HostMouseLock(nullptr);
        const HostInput click = Await(Kind::kMouseDown);  // the click is where the player sees the cursor again
        EXPECT_EQ(click.x, 100);
        EXPECT_EQ(click.y, 50);
        EXPECT_NE(Await(Kind::kMouseMove).x, 4);
        HostMouseCapture(nullptr);
        int32_t x, y;
        HostMouseGetScreenPlace(x, y);
        EXPECT_EQ(x, 200);
        EXPECT_EQ(y, 100);
    }
    HostWindowClose(window);
}

TEST(Window, ReportsTheMotionFromTheScreensEdgeAndWhileTheDesktopMovesIt) {
    Screen screen;
    std::string steps;
    for (int i = 0; i < 40; ++i) steps += "mousemove_relative 1 1 ";
    // The desktop moves one window half off the screen, and the other one back onto the screen.
    const std::pair<HostRect, std::string> kMoves[] = {{{980, 520, 300, 200}, "1130 520"},
                                                       {{1130, 520, 300, 200}, "900 500"}};
    for (const auto& [place, newPlace] : kMoves) {
        HostWindow* window = HostWindowCreate("Test", place, 0);
        Await(Kind::kExposed);
        screen.Use("mousemove 1279 719 click 1");
        Await(Kind::kMouseUp);
        HostMouseCapture(window);
        HostMouseLock(window);
        for (const std::string& move : {std::string(), newPlace, std::string()}) {
            screen.Use((move.empty() ? "" : "search --name Test windowmove --sync " + move + " ") + steps + "click 1");
            const HostInput way = AwaitWay();
            EXPECT_NEAR(way.x, 40, 1) << place.x << move;  // while the window moves, one of the 40 steps may get lost
            EXPECT_NEAR(way.y, 40, 1) << place.x << move;
        }
        HostWindowClose(window);
    }
}

TEST(Mouse, ClicksAgainAfterItsButtonWasReleasedElsewhere) {
    Screen screen;
    HostWindow* window = HostWindowCreate("Test", {0, 0, 300, 200}, 0);
    Await(Kind::kExposed);
    screen.Use("mousemove 20 20 mousedown 3");
    Await(Kind::kMouseDown);
    HostMouseCapture(window);
    screen.Use("search --name Test windowunmap --sync");
    Await(Kind::kCaptureLost);
    screen.Use("mouseup 3 search --name Test windowmap --sync windowfocus --sync");
    Await(Kind::kFocusGained);
    screen.Use("click 3");
    EXPECT_EQ(Await(Kind::kMouseDown).value, 2);
    HostWindowClose(window);
}

// A picture of half the window's size is stretched over the whole window.
TEST(Window, CountsThePixelsOfItsPicture) {
    Screen screen;
    HostWindow* window = HostWindowCreate("Test", {100, 50, 300, 200}, 0);
    ASSERT_TRUE(window);
    HostWindowSetPictureSize(window, 150, 100);
    Await(Kind::kExposed);
    screen.Use("mousemove 399 150 click 1");
    const HostInput click = Await(Kind::kMouseUp);
    EXPECT_EQ(click.x, 149);
    EXPECT_EQ(click.y, 50);

    // A slow mouse reports single pixels. Each is half a pixel of the picture, and none may be lost.
    HostMouseCapture(window);
    HostMouseLock(window);
    std::string moves;
    for (int i = 0; i < 10; ++i) moves += "mousemove_relative -- 1 -1 sleep 0.02 ";
    screen.Use(moves + "click 1");
    const HostInput way = AwaitWay();
    EXPECT_EQ(way.x, 5);
    EXPECT_EQ(way.y, -5);
    HostMouseLock(nullptr);
    HostWindowClose(window);
}

// After the key that opens a text box, players may go on typing before the program has opened it.
TEST(Keyboard, TypesTheSameBeforeATextBoxOpens) {
    Screen screen;
    HostWindow* window = HostWindowCreate("Test", {0, 0, 300, 200}, 0);
    Await(Kind::kFocusGained);
    for (bool isWanted : {true, false}) {
        HostInputEnableIme(isWanted);
        screen.Use("key h I exclam space ctrl+c Delete F2 alt+x Tab a Escape");
        std::u16string typed;
        while (!typed.ends_with(u'\x1B')) typed += char16_t(Await(Kind::kCharacter).value);
        EXPECT_EQ(typed, u"hI! x\ta\x1B") << isWanted;
    }
    HostWindowClose(window);
}

TEST(Keyboard, FollowsTheDesktopIfItSwapsKeys) {
    constexpr int32_t kEscape = 0x01, kBackspace = 0x0E, kCtrl = 0x1D, kAlt = 0x38, kCapsLock = 0x3A, kSuper = 0x15B;
    constexpr const char *kOnCapsLock = "66", *kOnAlt = "64", *kOnSuper = "133";
    Screen screen;
    HostWindow* window = HostWindowCreate("Test", {0, 0, 300, 200}, 0);
    Await(Kind::kFocusGained);
    const std::tuple<const char*, const char*, int32_t> cases[] = {
        {"us", kOnCapsLock, kCapsLock},
        {"us -option ctrl:nocaps", kOnCapsLock, kCtrl},
        {"us -option caps:escape", kOnCapsLock, kEscape},
        {"us -option caps:backspace", kOnCapsLock, kBackspace},
        {"us -option altwin:swap_lalt_lwin", kOnAlt, kSuper},
        {"us -option altwin:swap_lalt_lwin", kOnSuper, kAlt},
    };
    for (const auto& [layout, keycode, key] : cases) {
        screen.SetLayout(layout);
        for (bool isDown : {true, false}) {
            screen.Use((isDown ? "keydown " : "keyup ") + std::string(keycode));
            EXPECT_EQ(Await(isDown ? Kind::kKeyDown : Kind::kKeyUp).value, key) << layout;
            EXPECT_EQ(HostKeyIsDown(uint16_t(key)), isDown) << layout;
        }
    }
    HostWindowClose(window);
}

// Keys are also read before there is a window, and while the thread of the windows hangs.
TEST(Keyboard, KnowsWhichKeysAreHeldWithoutAWindow) {
    constexpr uint16_t kShift = 0x2A, kRight = 0x14D;
    Screen screen;
    for (bool isDown : {true, false}) {
        screen.Use(isDown ? "keydown shift keydown Right" : "keyup shift keyup Right");
        for (uint16_t key : {kShift, kRight}) EXPECT_EQ(HostKeyIsDown(key), isDown) << key;
    }
    constexpr uint16_t kPause = 0x45, kNumLock = 0x145;  // Linux has the number 0x45 for Num Lock
    const std::pair<const char*, uint16_t> kCases[] = {{"Pause", kPause}, {"Num_Lock", kNumLock}};
    for (const auto& [name, pressed] : kCases) {
        screen.Use(std::string("keydown ") + name);
        for (uint16_t key : {kPause, kNumLock}) EXPECT_EQ(HostKeyIsDown(key), key == pressed) << name << ' ' << key;
        screen.Use(std::string("keyup ") + name);
    }
}

TEST(Window, CanBeOpenedByOneThreadAfterAnother) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    for (int i = 0; i < 2; ++i) {
        std::thread([] {
            HostWindow* window = HostWindowCreate("Test", {0, 0, 64, 32}, 0);
            ASSERT_TRUE(window);
            HostSurface surface = HostWindowGetSurface(window);
            EXPECT_EQ(surface.width, 64);
            EXPECT_EQ(surface.height, 32);
            surface.Row(31)[63] = 0xFF00FF;
            HostWindowPresent(window);

            std::thread other([&] { HostInputPost({.kind = Kind::kKeyDown, .window = window, .value = 0x1C}); });
            EXPECT_EQ(Await(Kind::kKeyDown).value, 0x1C);
            other.join();
            HostWindowClose(window);
        }).join();
    }
}

TEST(Window, IsWokenByOtherThreadsWithAndWithoutAWindow) {
    Screen screen;
    for (bool hasWindow : {false, true}) {
        HostWindow* window = hasWindow ? HostWindowCreate("Test", {0, 0, 64, 32}, 0) : nullptr;
        HostInput input;
        while (HostInputNext(input)) continue;
        std::atomic<bool> isWoken = false;
        std::thread other([&] {
            isWoken = true;
            HostInputWake();
        });
        while (!isWoken) {
            HostInputWait(60000);
            while (HostInputNext(input)) continue;
        }
        other.join();
        if (window) HostWindowClose(window);
    }
}

TEST(Window, NeedsAScreenUnlessItIsToldOtherwise) {
    for (const char* variable : {"DISPLAY", "WAYLAND_DISPLAY", "SDL_VIDEODRIVER"}) unsetenv(variable);
    EXPECT_FALSE(HostWindowCreate("Test", {0, 0, 64, 32}, 0));
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    HostWindow* window = HostWindowCreate("Test", {0, 0, 64, 32}, 0);
    ASSERT_TRUE(window);
    HostWindowClose(window);
}

TEST(Window, LeavesNoHolesInTheShaderCacheForAFullDisk) {
    char folder[] = "/tmp/shaders-XXXXXX";
    setenv("MESA_SHADER_CACHE_DIR", mkdtemp(folder), 1);
    const std::string path = std::string(folder) + "/mesa_shader_cache/index";
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    EXPECT_TRUE(HostGlStart());
    HostGlStop();
    struct stat index {};
    stat(path.c_str(), &index);
    EXPECT_GE(index.st_blocks * 512, 1'310'728);
    EXPECT_EQ(index.st_size, 1'310'728) << "Mesa has corrected the size";
    std::filesystem::remove(path);
    {
        FullDisk disk;
        EXPECT_TRUE(HostGlStart());
        HostGlStop();
    }
    EXPECT_STREQ(getenv("MESA_SHADER_CACHE_DISABLE"), "true");
    std::filesystem::remove_all(folder);
}

TEST(Window, EndsTheProgramAtOnceWhenItsScreenDisappears) {
    auto loseTheScreen = [] {
        std::atexit([] { _exit(2); });
        std::optional<Screen> screen(std::in_place);
        HostWindowCreate("Test", {0, 0, 64, 32}, 0);
        screen.reset();
        for (HostInput input;; HostInputWait(20)) HostInputNext(input);
    };
    EXPECT_EXIT(loseTheScreen(), ::testing::ExitedWithCode(1), "");
}

TEST(Window, CanCloseBeforeItsOpenGlContext) {
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    ASSERT_TRUE(HostGlStart());
    for (int i = 0; i < 2; ++i) {
        HostWindow* window = HostWindowCreate("Test", {0, 0, 64, 32}, kHostWindowOpenGl);
        ASSERT_TRUE(window);
        HostGlSetWindow(window);
        HostGlSwap(false);
        HostWindowClose(window);
    }
    HostGlStop();
}

}  // namespace
