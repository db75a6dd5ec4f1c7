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
    if (const std::vector<long> area = GetProperty(s_screens, "_NET_WORKAREA"); area.size() >= 4)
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

// SDL knows only places to put it, and by then it may have gone on.
void HostMoveCursor(HostWindow* window, SDL_Point way) {
    Display* display = GetXWindow(window).display;
    if (!display) return;
    XWarpPointer(display, None, None, 0, 0, 0, 0, way.x, way.y);
    XSync(display, False);
}

// Where the hand lets go over another program, SDL doesn't hear of it, and would pass over the next press.
void HostReleaseButtons(HostWindow* window) {
    const XWindow own = GetXWindow(window);
    if (!own.display) return;
    for (unsigned button = 1; button <= 9; ++button) {
        XEvent event{};
        event.xbutton = {.type = ButtonRelease, .window = own.id, .button = button};
        XSendEvent(own.display, own.id, False, ButtonReleaseMask, &event);
    }
}

void HostForgiveLateRequests() {
    XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
}

void HostEndWithScreen() {
    XSetIOErrorHandler([](Display*) -> int { _exit(1); });
}
