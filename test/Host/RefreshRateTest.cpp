#include <gtest/gtest.h>

#include "Host/HostWindow.h"
#include "test/Host/Await.h"
#include "test/Host/Screen.h"
// The last one, because it defines very common names.
#include "test/Host/Monitor.h"

namespace {

TEST(FullScreen, SetsTheRefreshRateOnlyWhileItIsOpen) {
    Screen screen("1280x720x24");
    Display* display = XOpenDisplay(nullptr);
    ASSERT_TRUE(display);
    XRRScreenResources* resources = XRRGetScreenResources(display, DefaultRootWindow(display));
    auto addMode = [&](uint32_t width, uint32_t height, uint32_t rate) {
        std::string name = std::to_string(width);
        XRRModeInfo mode = {.width = width, .height = height, .dotClock = width * height * rate};
        mode.hTotal = width;
        mode.vTotal = height;
        mode.name = name.data();
        mode.nameLength = uint32_t(name.size());
        const RRMode id = XRRCreateMode(display, DefaultRootWindow(display), &mode);
        XRRAddOutputMode(display, resources->outputs[0], id);
        return id;
    };
    const RRMode faster = addMode(1280, 720, 75);
    addMode(800, 600, 60);
    XSync(display, false);
    auto isFaster = [&] {
        XRRCrtcInfo* now = XRRGetCrtcInfo(display, resources, resources->crtcs[0]);
        const bool isIt = now->mode == faster;
        XRRFreeCrtcInfo(now);
        return isIt;
    };

    HostWindow* window = HostWindowCreate("Test", {0, 0, 300, 200}, 0);
    EXPECT_EQ(HostScreenList(window).front().rates, (std::vector{0u, 75u})) << "the screen's own rate is unknown here";
    for (auto [isFull, rate] : {std::pair{true, 75u}, {true, 60u}, {true, 75u}, {false, 75u}, {true, 75u}}) {
        HostWindowSetFullScreen(window, isFull, rate);
        EXPECT_EQ(isFaster(), isFull && rate == 75) << isFull << ' ' << rate;
    }
    HostWindowClose(window);
    EXPECT_FALSE(isFaster());
    XRRFreeScreenResources(resources);
    XCloseDisplay(display);
}

TEST(Screens, StayTheSameWhileTheOnlyMonitorSleeps) {
    IgnoreLeaks();
    Screen screen;
    HostWindow* window = HostWindowCreate("Test", {0, 0, 300, 200}, 0);
    ASSERT_TRUE(window);
    Await(HostInputKind::kExposed);
    const std::vector<HostScreen> before = HostScreenList(window);
    screen.Use("mousemove 20 20");

    screen.Arrange("--output screen --off");
    PlugMonitor(false);
    Await(HostInputKind::kScreenChanged);
    EXPECT_FALSE(HostScreenIsOn());
    EXPECT_EQ(HostScreenList(window), before);
    HostWindowSetFullScreen(window, true, 0);  // as the game does when the screens have changed

    // Another monitor takes its place.
    screen.Arrange("--newmode 800x600 1 800 800 800 800 600 600 600 600");
    screen.Arrange("--addmode screen 800x600");
    screen.Arrange("--output screen --mode 800x600");
    PlugMonitor(true);
    Await(HostInputKind::kScreenChanged);
    EXPECT_TRUE(HostScreenIsOn());
    EXPECT_EQ(HostScreenList(window).front().area, (HostRect{0, 0, 800, 600}));
    HostWindowSetFullScreen(window, true, 0);
    EXPECT_TRUE(HostWindowIsFullScreen(window));
    HostWindowClose(window);
}

TEST(Screens, LetTheProgramEndWhileTheOnlyMonitorSleeps) {
    auto end = [] {
        IgnoreLeaks();
        Screen screen;
        HostWindow* window = HostWindowCreate("Test", {0, 0, 300, 200}, 0);
        Await(HostInputKind::kExposed);
        screen.Use("mousemove 20 20");
        PlugMonitor(false);
        Await(HostInputKind::kScreenChanged);
        HostWindowClose(window);
        std::exit(HostScreenIsOn());
    };
    EXPECT_EXIT(end(), ::testing::ExitedWithCode(0), "");
}

}  // namespace
