#include "Host/HostGl.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>

#include "Base/rtl/Assign.h"
#include "Host/HostPath.h"
#include "Host/HostProcess.h"
#include "Host/HostVideo.h"

namespace {

SDL_GLContext s_context;
HostWindow* s_hiddenWindow;  // keeps the context alive
HostWindow* s_target;
int s_interval;  // how many screen updates a swap waits for; -1: unknown

}  // namespace

// Mesa 22.3 maps the index of its shader cache into memory, but doesn't reserve the file's space on the disk. If the
// disk is full when Mesa writes to the index, the program ends. So this reserves the space, or turns the cache off.
void HostGlPrepareShaderCache() {
    constexpr char kFolderVariable[] = "MESA_SHADER_CACHE_DIR";
    constexpr off_t kIndexBytes = 1'310'728;
    if (!getenv(kFolderVariable)) HostEnvironmentSet(kFolderVariable, HostUserFolder(HostFolder::kCache).c_str());
    const std::string parent = getenv(kFolderVariable), folder = parent + "/mesa_shader_cache";
    for (const std::string& path : {parent, folder}) mkdir(path.c_str(), 0755);
    const int index = open((folder + "/index").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0644);
    if (posix_fallocate(index, 0, kIndexBytes) != 0) HostEnvironmentSet("MESA_SHADER_CACHE_DISABLE", "true");
    close(index);
}

bool HostGlStart() {
    s_hiddenWindow = HostWindowCreate("", {0, 0, 1, 1}, kHostWindowOpenGl | kHostWindowHidden);
    if (!s_hiddenWindow) return false;
    s_context = SDL_GL_CreateContext(s_hiddenWindow->sdl);
    s_target = s_hiddenWindow;
    s_interval = -1;
    if (!s_context) HostGlStop();
    return s_context;
}

void HostGlSetWindow(HostWindow* window) {
    if (!window) window = s_hiddenWindow;
    if (window == s_target) return;
    s_target = window;
    s_interval = -1;  // each window has its own interval
    SDL_GL_MakeCurrent(window->sdl, s_context);
}

void HostGlSwap(bool waitsForScreen) {
    const int interval = waitsForScreen ? 1 : 0;
    if (Assign(s_interval, interval)) SDL_GL_SetSwapInterval(interval);
    SDL_GL_SwapWindow(s_target->sdl);
}

void HostGlStop() {
    if (s_context) SDL_GL_DeleteContext(s_context);
    s_context = nullptr;
    if (s_hiddenWindow) HostWindowClose(s_hiddenWindow);
    s_hiddenWindow = s_target = nullptr;
}

void HostGlForget(HostWindow* window) {
    if (window == s_target && window != s_hiddenWindow) HostGlSetWindow(nullptr);
}
