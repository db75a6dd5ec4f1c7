#include "Host/HostWindow.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <string>
#include <vector>

#include "Host/HostProcess.h"
#include "Host/HostVideo.h"

namespace {

constexpr char kDataName[] = "window";

constexpr struct {
    HostWindowStyle bit;
    SDL_WindowFlags sdlFlag;
} kStyles[] = {
    {kHostWindowResizable, SDL_WINDOW_RESIZABLE},
    {kHostWindowHidden, SDL_WINDOW_HIDDEN},
    {kHostWindowOpenGl, SDL_WINDOW_OPENGL},
};

uint32_t s_windowCount;

// Cursors are kept and used again, because some desktops never free one.
struct Cursor {
    std::vector<uint32_t> picture;
    int32_t hotX, hotY;
    SDL_Cursor* sdl;
};
std::vector<Cursor> s_cursors;

// Sets an environment variable, unless the user has set it.
void SetDefault(const char* variable, const char* value) {
    if (!getenv(variable)) HostEnvironmentSet(variable, value);
}

// SDL connects to the session's bus. Without an address, it would start a new bus with fork(), which can hang a program
// with threads. So this sets the usual address.
void KeepFromStartingBus() {
    const char* folder = getenv("XDG_RUNTIME_DIR");
    const std::string address = std::string("unix:path=") + (folder ? folder : "") + "/bus";
    SetDefault("DBUS_SESSION_BUS_ADDRESS", address.c_str());
}

bool StartVideo() {
    if (s_windowCount == 0) {
        SDL_SetMainReady();
        // Most of these keep SDL from doing what the program does itself, such as handling signals.
        const char* const hints[][2] = {
            {SDL_HINT_NO_SIGNAL_HANDLERS, "1"},
            {SDL_HINT_FRAMEBUFFER_ACCELERATION, "0"},  // painted windows need no OpenGL
            {SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1"},  // reports the click that activates a window
            {SDL_HINT_MOUSE_AUTO_CAPTURE, "0"},
            {SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0"},  // the desktop keeps its effects
            {SDL_HINT_MOUSE_DOUBLE_CLICK_RADIUS, "2"},           // by default, SDL allows 32 pixels between the clicks
            {SDL_HINT_VIDEO_MINIMIZE_ON_FOCUS_LOSS, "0"},
            {SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1"},  // long unfinished text arrives whole
            {SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0"},
            {SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1"},  // see HostScreenKeepOn
            {SDL_HINT_APP_NAME, "Quellmark"},         // the name in the desktop's volume mixer
        };
        for (const auto& [name, value] : hints) SDL_SetHint(name, value);
        // The desktop recognises the program's windows by this name.
        for (const char* variable : {"SDL_VIDEO_X11_WMCLASS", "SDL_VIDEO_WAYLAND_WMCLASS"})
            SetDefault(variable, "quellmark");
        KeepFromStartingBus();
        if (!HostSdlStart()) return false;  // this starts SDL, which needs the settings above
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
        SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);  // windows only get the finished picture
    }
    ++s_windowCount;
    return true;
}

void StopVideo() {
    if (--s_windowCount) return;
    HostCursorSetArrow();
    for (const Cursor& cursor : s_cursors) SDL_FreeCursor(cursor.sdl);
    s_cursors.clear();
    HostSdlStop();
}

SDL_Surface* WrapSurface(const HostSurface& surface) {
    return SDL_CreateRGBSurfaceWithFormatFrom(surface.pixels, surface.width, surface.height, 32, surface.stride * 4,
                                              SDL_PIXELFORMAT_ARGB8888);
}

}  // namespace

HostWindow* HostVideoFindWindow(uint32_t sdlId) {
    SDL_Window* sdl = SDL_GetWindowFromID(sdlId);
    return sdl ? static_cast<HostWindow*>(SDL_GetWindowData(sdl, kDataName)) : nullptr;
}

float HostGetPixelsPerPoint(HostWindow* window) {
    int points, pixels;
    SDL_GetWindowSize(window->sdl, &points, nullptr);
    SDL_GetWindowSizeInPixels(window->sdl, &pixels, nullptr);
    return points > 0 && pixels > 0 ? float(pixels) / float(points) : 1;
}

HostWindowSizes HostGetWindowAndPictureSize(HostWindow* window) {
    SDL_Point points, picture = window->pictureSize;
    SDL_GetWindowSize(window->sdl, &points.x, &points.y);
    if (!picture.x) SDL_GetWindowSizeInPixels(window->sdl, &picture.x, &picture.y);
    auto atLeastOne = [](const SDL_Point& size) { return SDL_Point{std::max(size.x, 1), std::max(size.y, 1)}; };
    return {atLeastOne(points), atLeastOne(picture)};
}

HostWindow* HostWindowCreate(const char* title, const HostRect& place, uint32_t style) {
    if (style & kHostWindowOpenGl) HostGlPrepareShaderCache();
    if (!StartVideo()) return nullptr;
    uint32_t flags = SDL_WINDOW_ALLOW_HIGHDPI;
    for (const auto& [bit, sdlFlag] : kStyles)
        if (style & bit) flags |= sdlFlag;
    auto coordinate = [](int32_t at) { return at == kHostCentered ? int(SDL_WINDOWPOS_CENTERED) : at; };
    SDL_Window* sdl =
        SDL_CreateWindow(title, coordinate(place.x), coordinate(place.y), place.width, place.height, flags);
    if (!sdl) {
        StopVideo();
        return nullptr;
    }
    auto* window = new HostWindow{.sdl = sdl, .place = {}};
    SDL_SetWindowData(sdl, kDataName, window);
    HostWaylandStart(window);
    window->place = HostWindowGetPlace(window);
    // Sets the size in pixels. SDL made the window in points, and only now is its scale known.
    HostWindowSetPlace(window, {window->place.x, window->place.y, place.width, place.height});
    return window;
}

void HostWindowClose(HostWindow* window) {
    HostInputForget(window);
    HostGlForget(window);
    HostWaylandIgnoreMessages(window);
    // SDL 2.26 would crash, and what the program still has to save would be lost. So the window stays open until the
    // program ends.
    if (!HostScreenIsOn()) return;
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

void HostMoveToPlace(HostWindow* window) {
    // On Wayland, the desktop chooses the position. If we set one, SDL would believe it, and assume the wrong screen.
    if (HostIsWayland()) return;
    window->frameSize = HostGetFrame(window);
    // Keeps the title bar on the screen, where the user can reach it.
    const std::vector<HostScreen> screens = HostScreenList(window);
    const HostRect &place = window->place, &area = screens[HostScreenUnder(screens, place)].workArea;
    SDL_SetWindowPosition(window->sdl, place.x, std::max(place.y, area.y + window->frameSize.top));
}

void HostWindowSetPlace(HostWindow* window, const HostRect& place) {
    const float scale = HostGetPixelsPerPoint(window);
    if (place.width != window->place.width || place.height != window->place.height)
        SDL_SetWindowSize(window->sdl, HostToPoints(place.width, scale), HostToPoints(place.height, scale));
    const bool isMoved = place.x != window->place.x || place.y != window->place.y;
    window->place = place;
    if (isMoved) HostMoveToPlace(window);
}

HostRect HostWindowGetPlace(HostWindow* window) {
    HostRect place;
    SDL_GetWindowPosition(window->sdl, &place.x, &place.y);
    SDL_GetWindowSizeInPixels(window->sdl, &place.width, &place.height);
    return place;
}

HostFrameSize HostGetFrame(HostWindow* window) {
    HostFrameSize frame{};
    SDL_GetWindowBordersSize(window->sdl, &frame.top, &frame.left, &frame.bottom, &frame.right);
    return frame;
}

HostFrameSize HostWindowGetFrameSize(HostWindow* window) {
    constexpr int32_t kUsualTitleBar = 32;  // its height in points
    HostFrameSize frame = HostGetFrame(window);
    // Reserves the room below the window, because HostMoveToPlace moves it down if its title bar needs that.
    if (frame == HostFrameSize{} && HostDesktopAddsFrames(window))
        frame.bottom = HostToPixels(kUsualTitleBar, HostGetPixelsPerPoint(window));
    return frame;
}

void HostWindowSetFullScreen(HostWindow* window, bool isFull, uint32_t refresh) {
    if (!HostScreenIsOn()) return;  // SDL 2.26 would crash. The program can try again after kScreenChanged
    if (!isFull) HostCursorSetConfined(window, false);  // the cursor mustn't stay confined to the old area
    const std::optional<SDL_DisplayMode> otherRate = HostFindModeToSwitchTo(window, refresh);
    if (otherRate) SDL_SetWindowDisplayMode(window->sdl, &*otherRate);
    // Only SDL_WINDOW_FULLSCREEN uses the mode that was set.
    const uint32_t full = otherRate ? SDL_WINDOW_FULLSCREEN : SDL_WINDOW_FULLSCREEN_DESKTOP;
    const bool wasFull = HostWindowIsFullScreen(window);
    SDL_SetWindowFullscreen(window->sdl, isFull ? full : 0);
    // SDL 2.26 uses the old size of the screen until X sends the new one. If the window filled the screen already, X
    // doesn't send it, so this does.
    if (isFull && wasFull) HostTellSdlRealSize(window);
    window->place = HostWindowGetPlace(window);
}

void HostWindowSetPictureSize(HostWindow* window, int32_t width, int32_t height) {
    window->pictureSize = {width, height};
}

void HostWindowShow(HostWindow* window) {
    constexpr uint32_t kPlacedAlready = SDL_WINDOW_SHOWN | SDL_WINDOW_FULLSCREEN;
    const bool isPlaced = SDL_GetWindowFlags(window->sdl) & kPlacedAlready;
    SDL_ShowWindow(window->sdl);
    if (isPlaced) return;
    window->shownAt = SDL_GetTicks64();
    // The desktop adds the frame only now, and puts the frame's corner where the inside of the window should begin. So
    // the window has to be moved.
    SDL_PumpEvents();
    HostMoveToPlace(window);
}
void HostWindowHide(HostWindow* window) {
    HostCursorSetConfined(window, false);
    SDL_HideWindow(window->sdl);
}
void HostWindowMinimize(HostWindow* window) { SDL_MinimizeWindow(window->sdl); }
void HostWindowRestore(HostWindow* window) { SDL_RestoreWindow(window->sdl); }

bool HostWindowIsMinimized(HostWindow* window) { return SDL_GetWindowFlags(window->sdl) & SDL_WINDOW_MINIMIZED; }
bool HostWindowHasFocus(HostWindow* window) { return SDL_GetWindowFlags(window->sdl) & SDL_WINDOW_INPUT_FOCUS; }

HostSurface HostWindowGetSurface(HostWindow* window) {
    if (HostIsWayland()) {
        const HostRect place = HostWindowGetPlace(window);
        window->pixels.resize(size_t(place.width) * size_t(place.height));
        return {window->pixels.data(), place.width, place.height, place.width};
    }
    SDL_Surface* surface = SDL_GetWindowSurface(window->sdl);
    if (!surface || surface->format->BytesPerPixel != 4) return {};
    return {static_cast<uint32_t*>(surface->pixels), surface->w, surface->h, surface->pitch / 4};
}

void HostWindowPresent(HostWindow* window) {
    if (HostIsWayland())
        HostWaylandPresent(window, HostWindowGetSurface(window));
    else
        SDL_UpdateWindowSurface(window->sdl);
}

void HostCursorSetArrow() { SDL_SetCursor(SDL_GetDefaultCursor()); }

void HostCursorSet(const HostSurface& picture, int32_t hotX, int32_t hotY) {
    std::vector<uint32_t> pixels;
    for (int32_t y = 0; y < picture.height; ++y)
        pixels.insert(pixels.end(), picture.Row(y), picture.Row(y) + picture.width);
    auto found = std::ranges::find_if(s_cursors, [&](const Cursor& cursor) {
        return cursor.hotX == hotX && cursor.hotY == hotY && cursor.picture == pixels;
    });
    if (found == s_cursors.end()) {
        SDL_Surface* surface = WrapSurface(picture);
        SDL_Cursor* cursor = SDL_CreateColorCursor(surface, hotX, hotY);
        SDL_FreeSurface(surface);
        if (!cursor) return HostCursorSetArrow();
        found = s_cursors.insert(found, {std::move(pixels), hotX, hotY, cursor});
    }
    SDL_SetCursor(found->sdl);
}

void HostCursorSetConfined(HostWindow* window, bool isConfined) {
    SDL_Rect inside = {};
    SDL_GetWindowSize(window->sdl, &inside.w, &inside.h);
    SDL_SetWindowMouseRect(window->sdl, isConfined ? &inside : nullptr);
}

bool HostClipboardSetText(const char* text) { return s_windowCount && SDL_SetClipboardText(text) == 0; }

std::string HostClipboardGetText() {
    if (!s_windowCount) return {};
    char* copy = SDL_GetClipboardText();
    std::string text = copy;
    SDL_free(copy);
    return text;
}
