// What SDL doesn't ask or tell X.
#include <SDL_syswm.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "Host/HostVideo.h"

namespace {

Display* GetDisplay(HostWindow* window) {  // null: it isn't on X
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    return SDL_GetWindowWMInfo(window->sdl, &info) && info.subsystem == SDL_SYSWM_X11 ? info.info.x11.display : nullptr;
}

}  // namespace

// It tells all programs, in dots per inch.
float HostScreenGetScale(HostWindow* window) {
    Display* display = GetDisplay(window);
    if (!display) return HostGetScale(window);
    const char* dpi = XGetDefault(display, "Xft", "dpi");
    return dpi ? std::clamp(std::round(std::strtof(dpi, nullptr) / 24) / 4, 1.0f, 4.0f) : 1;
}

bool HostHasFrames(HostWindow* window) {
    Display* display = GetDisplay(window);
    if (!display) return HostIsWayland();
    Atom type;
    int format;
    unsigned long count = 0, left;
    unsigned char* data = nullptr;
    XGetWindowProperty(display, DefaultRootWindow(display), XInternAtom(display, "_NET_SUPPORTING_WM_CHECK", False), 0,
                       1, False, AnyPropertyType, &type, &format, &count, &left, &data);
    if (data) XFree(data);
    return count != 0;
}

void HostForgiveLateRequests() {
    XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
}

void HostEndWithScreen() {
    XSetIOErrorHandler([](Display*) -> int { _exit(1); });
}
