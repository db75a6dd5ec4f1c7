// What SDL doesn't ask or tell X.
#include <SDL_syswm.h>
#include <X11/extensions/Xrandr.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "Host/HostVideo.h"

namespace {

// SDL keeps what it hears of the screens to itself, so they have a connection of their own. Null: not on X.
Display* s_screens;
int s_firstScreenEvent;

Display* GetDisplay(HostWindow* window) {  // null: it isn't on X
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    return SDL_GetWindowWMInfo(window->sdl, &info) && info.subsystem == SDL_SYSWM_X11 ? info.info.x11.display : nullptr;
}

// What the desktop tells all programs: so many numbers, or none.
std::vector<int32_t> GetProperty(Display* display, const char* name, long count) {
    Atom type;
    int format;
    unsigned long found = 0, left;
    unsigned char* data = nullptr;
    XGetWindowProperty(display, DefaultRootWindow(display), XInternAtom(display, name, False), 0, count, False,
                       AnyPropertyType, &type, &format, &found, &left, &data);
    std::vector<int32_t> numbers;
    if (data && format == 32 && long(found) == count)
        for (long i = 0; i < count; ++i) numbers.push_back(int32_t(reinterpret_cast<long*>(data)[i]));
    if (data) XFree(data);
    return numbers;
}

}  // namespace

void HostDesktopStart() {
    int firstError;
    s_screens = XOpenDisplay(nullptr);
    if (s_screens && XRRQueryExtension(s_screens, &s_firstScreenEvent, &firstError))
        XRRSelectInput(s_screens, DefaultRootWindow(s_screens), RRScreenChangeNotifyMask | RRCrtcChangeNotifyMask);
}

void HostDesktopStop() {
    if (s_screens) XCloseDisplay(s_screens);
    s_screens = nullptr;
}

bool HostDesktopHasNewScreens() {
    bool hasNew = false;
    while (s_screens && XPending(s_screens)) {
        XEvent event;
        XNextEvent(s_screens, &event);
        hasNew |= event.type >= s_firstScreenEvent;
    }
    return hasNew;
}

HostDesktop HostAskDesktop() {
    HostDesktop desktop{};
    if (!s_screens) return desktop;
    int count = 0;
    XRRMonitorInfo* found = XRRGetMonitors(s_screens, DefaultRootWindow(s_screens), True, &count);
    for (const XRRMonitorInfo* screen = found; screen < found + count; ++screen) {
        const SDL_Rect area = {screen->x, screen->y, screen->width, screen->height};
        desktop.screens.insert(screen->primary ? desktop.screens.begin() : desktop.screens.end(), area);
    }
    if (found) XRRFreeMonitors(found);
    if (const std::vector<int32_t> area = GetProperty(s_screens, "_NET_WORKAREA", 4); !area.empty())
        desktop.workArea = {area[0], area[1], area[2], area[3]};
    return desktop;
}

// It tells all programs, in dots per inch.
float HostScreenGetScale(HostWindow* window) {
    Display* display = GetDisplay(window);
    if (!display) return HostGetScale(window);
    const char* dpi = XGetDefault(display, "Xft", "dpi");
    return dpi ? std::clamp(std::round(std::strtof(dpi, nullptr) / 24) / 4, 1.0f, 4.0f) : 1;
}

bool HostHasFrames(HostWindow* window) {
    Display* display = GetDisplay(window);
    return display ? !GetProperty(display, "_NET_SUPPORTING_WM_CHECK", 1).empty() : HostIsWayland();
}

void HostForgiveLateRequests() {
    XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
}

void HostEndWithScreen() {
    XSetIOErrorHandler([](Display*) -> int { _exit(1); });
}
