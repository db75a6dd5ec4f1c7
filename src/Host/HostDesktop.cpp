#include <SDL_syswm.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "Host/HostVideo.h"

// The desktop tells it to all programs, in dots per inch.
float HostScreenGetScale(HostWindow* window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (!SDL_GetWindowWMInfo(window->sdl, &info) || info.subsystem != SDL_SYSWM_X11) return 1;
    const char* dpi = XGetDefault(info.info.x11.display, "Xft", "dpi");
    return dpi ? std::clamp(std::round(std::strtof(dpi, nullptr) / 24) / 4, 1.0f, 4.0f) : 1;
}
