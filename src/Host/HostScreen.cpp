// The desktop's screens.
#include <algorithm>
#include <optional>
#include <set>

#include "Host/HostVideo.h"

namespace {

// Returns the current display mode, and then all modes of the same size, which differ in their refresh rates. The
// current mode is also among these.
std::vector<SDL_DisplayMode> RatesOf(int display) {
    std::vector<SDL_DisplayMode> rates(1);
    SDL_GetDesktopDisplayMode(display, &rates.front());
    const SDL_DisplayMode current = rates.front();
    for (int i = 0; i < SDL_GetNumDisplayModes(display); ++i)
        if (SDL_DisplayMode mode{};
            SDL_GetDisplayMode(display, i, &mode) == 0 && mode.w == current.w && mode.h == current.h)
            rates.push_back(mode);
    return rates;
}

// Returns SDL's number for a screen, or -1. SDL 2.26 doesn't notice when screens are moved or changed later. If it has
// the wrong area for a screen, players can't choose that screen's refresh rate.
int FindDisplay(const SDL_Rect& area) {
    for (int display = 0; display < SDL_GetNumVideoDisplays(); ++display)
        if (SDL_Rect found{}; SDL_GetDisplayBounds(display, &found) == 0 && SDL_RectEquals(&found, &area))
            return display;
    return -1;
}

// Returns the pixels per point. On Wayland, `area` is in points, and the largest display mode has the size in pixels.
// SDL lists that mode first.
float PixelsPerPointOf(int display, const SDL_Rect& area) {
    SDL_DisplayMode largest{};
    if (!HostIsWayland() || area.w <= 0 || SDL_GetDisplayMode(display, 0, &largest) != 0) return 1;
    return float(largest.w) / float(area.w);
}

// `workArea` may be that of all screens together.
HostScreen Describe(int display, const SDL_Rect& area, SDL_Rect workArea) {
    if (!SDL_IntersectRect(&area, &workArea, &workArea)) workArea = area;
    // Positions stay in points, as in HostWindowGetPlace.
    auto toPixels = [scale = PixelsPerPointOf(display, area)](const SDL_Rect& rect) {
        return HostRect{rect.x, rect.y, HostToPixels(rect.w, scale), HostToPixels(rect.h, scale)};
    };
    std::set<uint32_t> rates;
    for (const SDL_DisplayMode& mode : RatesOf(display)) rates.insert(uint32_t(mode.refresh_rate));
    return {toPixels(area), toPixels(workArea), {rates.begin(), rates.end()}};
}

}  // namespace

std::vector<HostScreen> HostScreenList(HostWindow* window) {
    static std::vector<HostScreen> s_latest;
    std::vector<HostScreen> screens;
    const HostXScreens onX = HostAskXScreens();
    for (const SDL_Rect& area : onX.areas) screens.push_back(Describe(FindDisplay(area), area, onX.workArea));
    if (!screens.empty()) return s_latest = screens;
    // Without X, programs can't choose a screen, and only know the screen on which the desktop has put the window.
    const int display = window ? std::max(SDL_GetWindowDisplayIndex(window->sdl), 0) : 0;
    SDL_Rect area{}, workArea{};
    const bool hasScreen = SDL_GetDisplayBounds(display, &area) == 0;
    // Many monitors disappear when they are switched off or sleep. Windows stay as they are until a monitor is back.
    if (!hasScreen && !s_latest.empty()) return s_latest;
    SDL_GetDisplayUsableBounds(display, &workArea);
    HostScreen screen = Describe(display, area, workArea);
    // Uses the size of a window that fills the screen, because SDL may miss a change of the resolution.
    if (window && HostWindowIsFullScreen(window)) screen.area = screen.workArea = HostWindowGetPlace(window);
    return s_latest = {screen};
}

bool HostScreenIsOn() { return SDL_GetNumVideoDisplays() > 0; }

void HostScreenKeepOn(bool isKeptOn) {
    if (isKeptOn)
        SDL_DisableScreenSaver();
    else
        SDL_EnableScreenSaver();
}

size_t HostScreenUnder(std::span<const HostScreen> screens, const HostRect& place) {
    auto covered = [&](const HostScreen& screen) {
        const HostRect& area = screen.area;
        const int64_t width = std::min(place.x + place.width, area.x + area.width) - std::max(place.x, area.x);
        const int64_t height = std::min(place.y + place.height, area.y + area.height) - std::max(place.y, area.y);
        return std::max<int64_t>(width, 0) * std::max<int64_t>(height, 0);
    };
    return size_t(std::ranges::max_element(screens, {}, covered) - screens.begin());
}

std::optional<SDL_DisplayMode> HostFindModeToSwitchTo(HostWindow* window, uint32_t refresh) {
    const std::vector<SDL_DisplayMode> rates = RatesOf(std::max(SDL_GetWindowDisplayIndex(window->sdl), 0));
    const auto found = std::ranges::find(rates, int(refresh), &SDL_DisplayMode::refresh_rate);
    const bool isOther = refresh && found != rates.begin() && found != rates.end();
    return isOther ? std::optional(*found) : std::nullopt;
}
