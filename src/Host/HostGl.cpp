#include "Host/HostGl.h"

#include "Host/HostVideo.h"

namespace {

SDL_GLContext s_context;
HostWindow* s_target;
int s_interval = -1;

}  // namespace

bool HostGlStart(HostWindow* window) {
    s_context = SDL_GL_CreateContext(window->sdl);
    s_target = window;
    s_interval = -1;
    return s_context != nullptr;
}

void HostGlAttach(HostWindow* window) {
    s_target = window;
    SDL_GL_MakeCurrent(window->sdl, s_context);
}

void HostGlSwap(bool waitsForScreen) {
    if (s_interval != int(waitsForScreen)) SDL_GL_SetSwapInterval(s_interval = waitsForScreen);
    SDL_GL_SwapWindow(s_target->sdl);
}

void HostGlStop() {
    if (s_context) SDL_GL_DeleteContext(s_context);
    s_context = nullptr;
}
