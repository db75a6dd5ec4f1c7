// Calls to X that SDL doesn't make.
#include <SDL_syswm.h>
#include <X11/extensions/Xrandr.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "Host/HostVideo.h"

namespace {

// SDL doesn't report all changes of the screens, so this connection of our own listens for them. Null: not on X.
Display* s_connection;
int s_firstScreenEvent;

struct XWindow {
    Display* display;  // null: the window isn't on X
    Window id;
};
XWindow GetXWindow(HostWindow* window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    const bool isOnX = SDL_GetWindowWMInfo(window->sdl, &info) && info.subsystem == SDL_SYSWM_X11;
    return isOnX ? XWindow{info.info.x11.display, info.info.x11.window} : XWindow{};
}

// Returns the numbers in a window's property. The root window's properties hold what the desktop tells all programs.
std::vector<long> GetProperty(const XWindow& window, const char* name) {
    constexpr long kMost = 64;
    Atom type;
    int format = 0;
    unsigned long count = 0, bytesAfter;
    unsigned char* data = nullptr;
    XGetWindowProperty(window.display, window.id, XInternAtom(window.display, name, False), 0, kMost, False,
                       AnyPropertyType, &type, &format, &count, &bytesAfter, &data);
    const auto* first = reinterpret_cast<const long*>(data);
    std::vector<long> numbers;
    if (format == 32) numbers.assign(first, first + count);  // Xlib stores each 32-bit number in a long
    if (data) XFree(data);
    return numbers;
}
std::vector<long> GetProperty(Display* display, const char* name) {
    return GetProperty({display, DefaultRootWindow(display)}, name);
}

}  // namespace

void HostXConnect() {
    int firstError;
    s_connection = XOpenDisplay(nullptr);
    if (s_connection && XRRQueryExtension(s_connection, &s_firstScreenEvent, &firstError))
        XRRSelectInput(s_connection, DefaultRootWindow(s_connection),
                       RRScreenChangeNotifyMask | RRCrtcChangeNotifyMask);
}

void HostXDisconnect() {
    if (s_connection) XCloseDisplay(s_connection);
    s_connection = nullptr;
}

bool HostXHasNewScreens() {
    bool hasNew = false;
    while (s_connection && XPending(s_connection)) {
        XEvent event;
        XNextEvent(s_connection, &event);
        if (event.type >= s_firstScreenEvent) hasNew = true;  // the events of X itself have lower numbers
    }
    return hasNew;
}

HostXScreens HostAskXScreens() {
    HostXScreens screens{};
    if (!s_connection) return screens;
    int count = 0;
    XRRMonitorInfo* found = XRRGetMonitors(s_connection, DefaultRootWindow(s_connection), True, &count);
    for (const XRRMonitorInfo* screen = found; screen < found + count; ++screen) {
        const SDL_Rect area = {screen->x, screen->y, screen->width, screen->height};
        screens.areas.insert(screen->primary ? screens.areas.begin() : screens.areas.end(), area);
    }
    if (found) XRRFreeMonitors(found);
    if (const std::vector<long> area = GetProperty(s_connection, "_NET_WORKAREA"); area.size() >= 4)
        screens.workArea = {int(area[0]), int(area[1]), int(area[2]), int(area[3])};
    return screens;
}

// The desktop's scale is given in dots per inch: 96 means 1. Rounds to quarters.
float HostScreenGetScale(HostWindow* window) {
    Display* display = GetXWindow(window).display;
    if (!display) return HostGetPixelsPerPoint(window);
    const char* dpi = XGetDefault(display, "Xft", "dpi");
    if (!dpi) return 1;
    const float scale = std::strtof(dpi, nullptr) / 96;
    return std::clamp(std::round(scale * 4) / 4, 1.0f, 4.0f);
}

// On X, a window manager adds the frames. This property exists only while one runs.
bool HostDesktopAddsFrames(HostWindow* window) {
    Display* display = GetXWindow(window).display;
    return display ? !GetProperty(display, "_NET_SUPPORTING_WM_CHECK").empty() : HostIsWayland();
}

// On X, SDL 2.26 doesn't notice when the desktop switches full screen on or off, so this asks X. X never lists a
// minimized window as full screen, but SDL remembers whether it was.
bool HostWindowIsFullScreen(HostWindow* window) {
    const XWindow own = GetXWindow(window);
    const uint32_t flags = SDL_GetWindowFlags(window->sdl);
    if (!own.display || !HostDesktopAddsFrames(window) || flags & SDL_WINDOW_MINIMIZED)
        return flags & SDL_WINDOW_FULLSCREEN;
    const Atom full = XInternAtom(own.display, "_NET_WM_STATE_FULLSCREEN", False);
    return std::ranges::count(GetProperty(own, "_NET_WM_STATE"), long(full)) != 0;
}

void HostTellSdlRealSize(HostWindow* window) {
    const XWindow own = GetXWindow(window);
    const HostRect believed = HostWindowGetPlace(window);
    XWindowAttributes real;
    if (!own.display || !XGetWindowAttributes(own.display, own.id, &real)) return;
    if (real.width == believed.width && real.height == believed.height) return;
    XEvent event{};
    XConfigureEvent& size = event.xconfigure;
    size = {.type = ConfigureNotify, .event = own.id, .window = own.id, .x = believed.x, .y = believed.y};
    size.height = real.height;
    for (int change : {1, 0}) {  // sends a wrong width first, because SDL ignores a size that equals the previous one
        size.width = real.width + change;
        XSendEvent(own.display, own.id, False, StructureNotifyMask, &event);
    }
}

// Asks X to move the cursor by a distance. SDL can only set a position, and by then the cursor may have moved on.
void HostMoveCursor(HostWindow* window, SDL_Point way) {
    Display* display = GetXWindow(window).display;
    if (!display) return;
    XWarpPointer(display, None, None, 0, 0, 0, 0, way.x, way.y);
    XSync(display, False);
}

// Tells SDL that no button is down. SDL 2.26 doesn't notice when the user releases one over another program's window,
// and would ignore the next press.
void HostTellSdlButtonsAreUp(HostWindow* window) {
    const XWindow own = GetXWindow(window);
    if (!own.display) return;
    constexpr unsigned kButtons = 9;  // the usual three, four for the wheels, and two at the side
    for (unsigned button = 1; button <= kButtons; ++button) {
        XEvent event{};
        event.xbutton = {.type = ButtonRelease, .window = own.id, .button = button};
        XSendEvent(own.display, own.id, False, ButtonReleaseMask, &event);
    }
}

void HostIgnoreXErrors() {
    XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
}

void HostExitWhenXDisconnects() {
    XSetIOErrorHandler([](Display*) -> int { _exit(1); });
}
