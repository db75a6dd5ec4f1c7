#include "Host/HostWindow.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "Host/HostVideo.h"

namespace {

constexpr char kDataName[] = "window";

constexpr struct {
    HostWindowStyle bit;
    SDL_WindowFlags sdlFlag;
} kStyles[] = {
    {kHostWindowResizable, SDL_WINDOW_RESIZABLE},
    {kHostWindowBorderless, SDL_WINDOW_BORDERLESS},
    {kHostWindowHidden, SDL_WINDOW_HIDDEN},
    {kHostWindowOpenGl, SDL_WINDOW_OPENGL},
};

uint32_t s_windowCount;
SDL_Cursor* s_cursor;

// SDL asks for the session's bus. Where there is none, one would be started, by a fork that can hang a program with
// threads; this is where the bus is if there is one.
void KeepFromStartingBus() {
    const char* folder = getenv("XDG_RUNTIME_DIR");
    const std::string address = std::string("unix:path=") + (folder ? folder : "") + "/bus";
    setenv("DBUS_SESSION_BUS_ADDRESS", address.c_str(), 0);
}

bool StartVideo() {
    if (s_windowCount == 0) {
        SDL_SetMainReady();
        const char* const hints[][2] = {
            {SDL_HINT_NO_SIGNAL_HANDLERS, "1"},  // signals are the program's own business
            {SDL_HINT_FRAMEBUFFER_ACCELERATION, "0"},     {SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1"},
            {SDL_HINT_MOUSE_AUTO_CAPTURE, "0"},           {SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0"},
            {SDL_HINT_VIDEO_MINIMIZE_ON_FOCUS_LOSS, "0"}, {SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1"},
        };
        for (const auto& [name, value] : hints) SDL_SetHint(name, value);
        KeepFromStartingBus();
        if (!HostInputStart()) return false;
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
        SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
    }
    ++s_windowCount;
    return true;
}

void StopVideo() {
    if (--s_windowCount) return;
    HostCursorSet(nullptr, 0, 0);
    HostInputStop();
}

int ScreenOf(HostWindow* window) { return window ? std::max(SDL_GetWindowDisplayIndex(window->sdl), 0) : 0; }

HostRect FromSdl(const SDL_Rect& rect) { return {rect.x, rect.y, rect.w, rect.h}; }

HostScreenMode FromSdl(const SDL_DisplayMode& mode) { return {mode.w, mode.h, mode.refresh_rate}; }

SDL_Surface* WrapSurface(const HostSurface& surface) {
    return SDL_CreateRGBSurfaceWithFormatFrom(surface.pixels, surface.width, surface.height, 32, surface.stride * 4,
                                              SDL_PIXELFORMAT_ARGB8888);
}

}  // namespace

HostWindow* HostVideoFindWindow(uint32_t sdlId) {
    SDL_Window* sdl = SDL_GetWindowFromID(sdlId);
    return sdl ? static_cast<HostWindow*>(SDL_GetWindowData(sdl, kDataName)) : nullptr;
}

HostWindow* HostWindowCreate(const char* title, const HostRect& place, uint32_t style) {
    if (!StartVideo()) return nullptr;
    uint32_t flags = 0;
    for (const auto& [bit, sdlFlag] : kStyles)
        if (style & bit) flags |= sdlFlag;
    auto coordinate = [](int32_t at) { return at == kHostCentered ? int(SDL_WINDOWPOS_CENTERED) : at; };
    SDL_Window* sdl =
        SDL_CreateWindow(title, coordinate(place.x), coordinate(place.y), place.width, place.height, flags);
    if (!sdl) {
        StopVideo();
        return nullptr;
    }
    auto* window = new HostWindow{.sdl = sdl, .style = style, .place = {}};
    SDL_SetWindowData(sdl, kDataName, window);
    window->place = HostWindowGetPlace(window);
    return window;
}

void HostWindowClose(HostWindow* window) {
    HostInputForget(window);
    HostGlForget(window);
    SDL_DestroyWindow(window->sdl);
    delete window;
    StopVideo();
}

void HostWindowSetTitle(HostWindow* window, const char* title) { SDL_SetWindowTitle(window->sdl, title); }

void HostWindowSetIcon(HostWindow* window, const HostSurface& icon) {
    SDL_Surface* surface = WrapSurface(icon);
    SDL_SetWindowIcon(window->sdl, surface);
    SDL_FreeSurface(surface);
}

void HostWindowSetPlace(HostWindow* window, const HostRect& place) {
    if (place.width != window->place.width || place.height != window->place.height)
        SDL_SetWindowSize(window->sdl, place.width, place.height);
    if (place.x != window->place.x || place.y != window->place.y) SDL_SetWindowPosition(window->sdl, place.x, place.y);
    window->place = place;
}

HostRect HostWindowGetPlace(HostWindow* window) {
    HostRect place;
    SDL_GetWindowPosition(window->sdl, &place.x, &place.y);
    SDL_GetWindowSize(window->sdl, &place.width, &place.height);
    return place;
}

HostBorder HostWindowGetBorder(HostWindow* window) {
    HostBorder border{};
    if (SDL_GetWindowBordersSize(window->sdl, &border.top, &border.left, &border.bottom, &border.right)) return {};
    return border;
}

void HostWindowSetStyle(HostWindow* window, uint32_t style) {
    uint32_t changed = style ^ window->style;
    if (changed & kHostWindowBorderless) SDL_SetWindowBordered(window->sdl, SDL_bool(!(style & kHostWindowBorderless)));
    if (changed & kHostWindowResizable)
        SDL_SetWindowResizable(window->sdl, SDL_bool(bool(style & kHostWindowResizable)));
    window->style = style;
}

void HostWindowSetFullScreen(HostWindow* window, bool isFull) {
    SDL_SetWindowFullscreen(window->sdl, isFull ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
    window->place = HostWindowGetPlace(window);
}

void HostWindowShow(HostWindow* window) { SDL_ShowWindow(window->sdl); }
void HostWindowHide(HostWindow* window) { SDL_HideWindow(window->sdl); }
void HostWindowMinimize(HostWindow* window) { SDL_MinimizeWindow(window->sdl); }
void HostWindowRestore(HostWindow* window) { SDL_RestoreWindow(window->sdl); }

bool HostWindowIsMinimized(HostWindow* window) { return SDL_GetWindowFlags(window->sdl) & SDL_WINDOW_MINIMIZED; }
bool HostWindowHasFocus(HostWindow* window) { return SDL_GetWindowFlags(window->sdl) & SDL_WINDOW_INPUT_FOCUS; }

HostSurface HostWindowGetSurface(HostWindow* window) {
    SDL_Surface* surface = SDL_GetWindowSurface(window->sdl);
    if (!surface || surface->format->BytesPerPixel != 4) return {};
    return {static_cast<uint32_t*>(surface->pixels), surface->w, surface->h, surface->pitch / 4};
}

void HostWindowPresent(HostWindow* window) { SDL_UpdateWindowSurface(window->sdl); }

void HostCursorSet(const HostSurface* picture, int32_t hotX, int32_t hotY) {
    SDL_Cursor* cursor = nullptr;
    if (picture) {
        SDL_Surface* surface = WrapSurface(*picture);
        cursor = SDL_CreateColorCursor(surface, hotX, hotY);
        SDL_FreeSurface(surface);
    }
    SDL_SetCursor(cursor ? cursor : SDL_GetDefaultCursor());
    if (s_cursor) SDL_FreeCursor(s_cursor);
    s_cursor = cursor;
}

void HostCursorClip(HostWindow* window, const HostRect* inside) {
    SDL_Rect rect = inside ? SDL_Rect{inside->x, inside->y, inside->width, inside->height} : SDL_Rect{};
    SDL_SetWindowMouseRect(window->sdl, inside ? &rect : nullptr);
}

HostRect HostScreenGetArea(HostWindow* window) {
    SDL_Rect area{};
    SDL_GetDisplayBounds(ScreenOf(window), &area);
    return FromSdl(area);
}

HostRect HostScreenGetWorkArea(HostWindow* window) {
    SDL_Rect area{};
    SDL_GetDisplayUsableBounds(ScreenOf(window), &area);
    return FromSdl(area);
}

HostScreenMode HostScreenGetMode(HostWindow* window) {
    SDL_DisplayMode mode{};
    SDL_GetDesktopDisplayMode(ScreenOf(window), &mode);
    return FromSdl(mode);
}

uint32_t HostScreenGetModes(HostWindow* window, HostScreenMode* modes, uint32_t size) {
    int screen = ScreenOf(window);
    int count = std::max(SDL_GetNumDisplayModes(screen), 0);
    for (int i = 0; i < count && uint32_t(i) < size; ++i) {
        SDL_DisplayMode mode{};
        SDL_GetDisplayMode(screen, i, &mode);
        modes[i] = FromSdl(mode);
    }
    return uint32_t(count);
}

bool HostClipboardSetText(const char* text) { return s_windowCount && SDL_SetClipboardText(text) == 0; }

std::string HostClipboardGetText() {
    if (!s_windowCount) return {};
    char* copy = SDL_GetClipboardText();
    std::string text = copy;
    SDL_free(copy);
    return text;
}
