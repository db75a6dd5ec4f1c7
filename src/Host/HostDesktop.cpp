// What SDL doesn't ask or tell X.
#include <SDL_syswm.h>
#include <X11/extensions/XInput2.h>
#include <X11/extensions/Xrandr.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "Host/HostVideo.h"

namespace {

// SDL keeps what it hears of the screens to itself, and takes equal steps of a quick mouse for one that came twice, so
// both have a connection of their own. Null: not on X.
Display* s_own;
int s_firstScreenEvent;
bool s_followsMouse;
double s_mouseWay[2];  // x and y

struct XWindow {
    Display* display;  // null: it isn't on X
    Window id;
};
XWindow GetXWindow(HostWindow* window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    const bool isOnX = SDL_GetWindowWMInfo(window->sdl, &info) && info.subsystem == SDL_SYSWM_X11;
    return isOnX ? XWindow{info.info.x11.display, info.info.x11.window} : XWindow{};
}

// The numbers that it holds: of the root window, what the desktop tells all programs.
std::vector<long> GetProperty(const XWindow& window, const char* name) {
    constexpr long kMost = 64;
    Atom type;
    int format = 0;
    unsigned long count = 0, left;
    unsigned char* data = nullptr;
    XGetWindowProperty(window.display, window.id, XInternAtom(window.display, name, False), 0, kMost, False,
                       AnyPropertyType, &type, &format, &count, &left, &data);
    const auto* first = reinterpret_cast<const long*>(data);
    const std::vector<long> numbers(first, first + (format == 32 ? count : 0));
    if (data) XFree(data);
    return numbers;
}
std::vector<long> GetProperty(Display* display, const char* name) {
    return GetProperty({display, DefaultRootWindow(display)}, name);
}

}  // namespace

void HostDesktopStart() {
    s_own = XOpenDisplay(nullptr);
    if (!s_own) return;
    int firstError;
    if (XRRQueryExtension(s_own, &s_firstScreenEvent, &firstError))
        XRRSelectInput(s_own, DefaultRootWindow(s_own), RRScreenChangeNotifyMask | RRCrtcChangeNotifyMask);
    int major = 2, minor = 2;  // the first versions keep the steps from all but the one who holds the mouse
    s_followsMouse = XIQueryVersion(s_own, &major, &minor) == Success;
    if (!s_followsMouse) return;
    unsigned char steps[XIMaskLen(XI_RawMotion)] = {};
    XISetMask(steps, XI_RawMotion);
    XIEventMask wanted = {XIAllMasterDevices, sizeof steps, steps};
    XISelectEvents(s_own, DefaultRootWindow(s_own), &wanted, 1);
}

void HostDesktopStop() {
    if (s_own) XCloseDisplay(s_own);
    s_own = nullptr;
    s_followsMouse = false;
}

bool HostDesktopFollowsMouse() { return s_followsMouse; }

HostDesktopNews HostDesktopPump() {
    HostDesktopNews news;
    while (s_own && XPending(s_own)) {
        XEvent event;
        XNextEvent(s_own, &event);
        news.hasNewScreens |= event.type >= s_firstScreenEvent;
        if (!XGetEventData(s_own, &event.xcookie)) continue;
        const XIValuatorState& step = static_cast<const XIRawEvent*>(event.xcookie.data)->valuators;
        const double* value = step.values;  // only of what has changed
        for (int axis : {0, 1})
            if (XIMaskIsSet(step.mask, axis)) s_mouseWay[axis] += *value++;
        XFreeEventData(s_own, &event.xcookie);
    }
    news.mouseWay = {int(s_mouseWay[0]), int(s_mouseWay[1])};
    s_mouseWay[0] -= news.mouseWay.x;
    s_mouseWay[1] -= news.mouseWay.y;
    return news;
}

HostDesktop HostAskDesktop() {
    HostDesktop desktop{};
    if (!s_own) return desktop;
    int count = 0;
    XRRMonitorInfo* found = XRRGetMonitors(s_own, DefaultRootWindow(s_own), True, &count);
    for (const XRRMonitorInfo* screen = found; screen < found + count; ++screen) {
        const SDL_Rect area = {screen->x, screen->y, screen->width, screen->height};
        desktop.screens.insert(screen->primary ? desktop.screens.begin() : desktop.screens.end(), area);
    }
    if (found) XRRFreeMonitors(found);
    if (const std::vector<long> area = GetProperty(s_own, "_NET_WORKAREA"); area.size() >= 4)
        desktop.workArea = {int(area[0]), int(area[1]), int(area[2]), int(area[3])};
    return desktop;
}

// It tells all programs, in dots per inch.
float HostScreenGetScale(HostWindow* window) {
    Display* display = GetXWindow(window).display;
    if (!display) return HostGetScale(window);
    const char* dpi = XGetDefault(display, "Xft", "dpi");
    return dpi ? std::clamp(std::round(std::strtof(dpi, nullptr) / 24) / 4, 1.0f, 4.0f) : 1;
}

bool HostHasFrames(HostWindow* window) {
    Display* display = GetXWindow(window).display;
    return display ? !GetProperty(display, "_NET_SUPPORTING_WM_CHECK").empty() : HostIsWayland();
}

// SDL follows the desktop in this on Wayland only.
bool HostWindowIsFullScreen(HostWindow* window) {
    const XWindow own = GetXWindow(window);
    if (!own.display || !HostHasFrames(window)) return SDL_GetWindowFlags(window->sdl) & SDL_WINDOW_FULLSCREEN;
    const Atom full = XInternAtom(own.display, "_NET_WM_STATE_FULLSCREEN", False);
    return std::ranges::count(GetProperty(own, "_NET_WM_STATE"), long(full)) != 0;
}

void HostCorrectSize(HostWindow* window) {
    const XWindow own = GetXWindow(window);
    const HostRect believed = HostWindowGetPlace(window);
    XWindowAttributes real;
    if (!own.display || !XGetWindowAttributes(own.display, own.id, &real)) return;
    if (real.width == believed.width && real.height == believed.height) return;
    XEvent event{};
    XConfigureEvent& size = event.xconfigure;
    size = {.type = ConfigureNotify, .event = own.id, .window = own.id, .x = believed.x, .y = believed.y};
    size.height = real.height;
    for (int change : {1, 0}) {  // SDL passes over the size that it was told last
        size.width = real.width + change;
        XSendEvent(own.display, own.id, False, StructureNotifyMask, &event);
    }
}

void HostForgiveLateRequests() {
    XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
}

void HostEndWithScreen() {
    XSetIOErrorHandler([](Display*) -> int { _exit(1); });
}
