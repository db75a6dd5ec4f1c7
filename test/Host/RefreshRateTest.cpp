#include <gtest/gtest.h>

#include <set>

#include "Host/HostWindow.h"
#include "test/Host/Screen.h"
// After the others: its names are everybody's.
#define Screen XScreen
#include <X11/extensions/Xrandr.h>
#undef Screen

namespace {

TEST(FullScreen, HasTheWantedRateOnlyWhileItIsThere) {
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
    std::set<int32_t> rates;
    for (const HostScreenMode& mode : HostScreenGetModes(window))
        if (mode.width == 800) rates.insert(mode.refresh);
    EXPECT_EQ(rates, (std::set{0, 75})) << "this size is stretched over the screen, whose own rate is unknown here";
    for (auto [isFull, rate] : {std::pair{true, 75}, {true, 60}, {true, 75}, {false, 75}, {true, 75}}) {
        HostWindowSetFullScreen(window, isFull, rate);
        EXPECT_EQ(isFaster(), isFull && rate == 75) << isFull << ' ' << rate;
    }
    HostWindowClose(window);
    EXPECT_FALSE(isFaster());
    XRRFreeScreenResources(resources);
    XCloseDisplay(display);
}

}  // namespace
