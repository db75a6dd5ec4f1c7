#include "Platform/OsWindow.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <utility>
#include <vector>

#include "Base/rtl/Assign.h"
#include "Base/rtl/EdAssert.h"
#include "Base/rtl/PriQ.h"
#include "Base/rtl/Time.h"
#include "Host/HostThread.h"

struct Font {
    HostFontFamily family;
    HostFontWeight weight;
    float size;  // in units of 1/96 inch
    HostFont* host;
};

struct OsWindow {
    OsWindowOwner& owner;
    HostWindow* host;  // null once it is closed
    bool isClosable;
    int32_t width, height;  // in units of 1/96 inch
    float scale;
    std::vector<Font> fonts;
    HostSurface surface{};  // only valid while the window is painted
    uint32_t timerMs = 0;   // 0: no timer
    uint32_t timerDue = 0;
};

namespace {

std::vector<OsWindow*> s_windows;
std::atomic<bool> s_isEnding;

int32_t ToPixels(const OsWindow& window, int32_t units) { return int32_t(std::lround(float(units) * window.scale)); }

int32_t ToUnits(const OsWindow& window, int32_t pixels) { return int32_t(std::floor(float(pixels) / window.scale)); }

void Paint(OsWindow& window) {
    if (!window.host || window.surface.pixels) return;  // it is closed, or is being painted already
    window.surface = HostWindowGetSurface(window.host);
    if (window.surface.pixels) window.owner.Draw(window.surface);
    window.surface = {};
    HostWindowPresent(window.host);  // even if there was no surface to draw to: the window then stays empty
}

HostFont* OpenFont(const OsWindow& window, const Font& font) {
    return HostFontOpen(font.family, font.weight, font.size * window.scale);
}

// Adapts the window to the scale of its screen, which changes when the window moves to a different one.
void Rescale(OsWindow& window) {
    if (!Assign(window.scale, HostScreenGetScale(window.host))) return;
    for (Font& font : window.fonts) {
        HostFontClose(font.host);
        font.host = OpenFont(window, font);
    }
    OsWindowResize(window.owner, window.width, window.height);
    Paint(window);
}

bool HandleInput(const HostInput& input, UserWord user) {
    auto& window = *reinterpret_cast<OsWindow*>(user);
    if (input.kind == HostInputKind::kResized) Rescale(window);  // a new scale also changes the size in pixels
    if (input.kind == HostInputKind::kExposed) Paint(window);
    if (input.kind == HostInputKind::kClose) {
        if (window.isClosable) OsWindowClose(window.owner);
        return true;
    }
    OsInputRecord record{};
    if (OsInputTranslate(input, record)) {
        record.x = ToUnits(window, record.x);
        record.y = ToUnits(window, record.y);
        window.owner.Input(record);
    }
    return true;
}

// Calls `action` for each open window. The action may open and close windows.
template <class Action>
void ForEach(Action action) {
    for (OsWindow* window : std::vector(s_windows))
        if (std::ranges::find(s_windows, window) != s_windows.end() && window->host) action(*window);
}

bool RunTimers() {
    uint32_t now = ExeTimeMs();
    bool hasRun = false;
    ForEach([&](OsWindow& window) {
        if (!window.timerMs || TimeBefore()(now, window.timerDue)) return;
        window.timerDue = now + window.timerMs;
        window.owner.Input({.kind = OsInputKind::kTimer});
        hasRun = true;
    });
    return hasRun;
}

uint32_t MsToTimer() {
    uint32_t least = kHostNoLimit;
    ForEach([&](OsWindow& window) {
        if (!window.timerMs) return;
        const auto left = int32_t(window.timerDue - ExeTimeMs());  // negative: overdue
        least = std::min(least, uint32_t(std::max(left, 0)));
    });
    return least;
}

bool IsAnyOpen() {
    return std::ranges::any_of(s_windows, [](const OsWindow* window) { return window->host != nullptr; });
}

}  // namespace

bool OsWindowCreate(OsWindowOwner& owner, const char* title, int32_t width, int32_t height, bool isClosable) {
    HostWindow* host = HostWindowCreate(title, {kHostCentered, kHostCentered, width, height}, kHostWindowHidden);
    if (!host) return false;
    owner.window = new OsWindow{.owner = owner,
                                .host = host,
                                .isClosable = isClosable,
                                .width = width,
                                .height = height,
                                .scale = HostScreenGetScale(host),
                                .fonts = {}};
    OsWindowResize(owner, width, height);  // until now, the size was taken as pixels
    HostWindowShow(host);
    OsInputAttach(host, HandleInput, UserWord(owner.window));
    s_windows.push_back(owner.window);
    return true;
}

void OsWindowDestroyOwner(OsWindowOwner& owner) {
    OsWindow* window = owner.window;
    if (!window) return;
    EdCheck(!window->surface.pixels);
    OsWindowClose(owner);
    std::erase(s_windows, window);
    for (const Font& font : window->fonts) HostFontClose(font.host);
    delete window;
    owner.window = nullptr;
}

bool OsWindowClose(OsWindowOwner& owner) {
    HostWindow* host = owner.window ? std::exchange(owner.window->host, nullptr) : nullptr;
    if (!host) return false;
    OsInputDetach(host);
    HostWindowClose(host);
    return true;
}

void OsWindowResize(OsWindowOwner& owner, int32_t width, int32_t height) {
    OsWindow& window = *owner.window;
    if (!window.host) return;
    window.width = width;
    window.height = height;
    const std::vector<HostScreen> screens = HostScreenList(window.host);
    const HostRect before = HostWindowGetPlace(window.host);
    const HostRect& screen = screens[HostScreenUnder(screens, before)].workArea;
    HostRect place{0, 0, ToPixels(window, width), ToPixels(window, height)};
    // The upper left corner stays on the screen, so that the player can reach the title bar.
    place.x = std::max(before.x + (before.width - place.width) / 2, screen.x);
    place.y = std::max(before.y + (before.height - place.height) / 2, screen.y);
    HostWindowSetPlace(window.host, place);
}

void OsWindowRepaint(OsWindowOwner& owner) {
    if (owner.window) Paint(*owner.window);
}

void OsWindowSetIcon(OsWindowOwner& owner, const HostSurface& icon) { HostWindowSetIcon(owner.window->host, icon); }

float OsWindowScale(const OsWindowOwner& owner) { return owner.window->scale; }

bool OsWindowPumpStep(bool mayBlock) {
    if (!IsAnyOpen()) return false;
    bool wasBusy = false;
    while (OsInputPumpOne()) wasBusy = true;
    wasBusy |= RunTimers();
    ForEach([](OsWindow& window) { window.owner.Idle(); });
    if (mayBlock && !wasBusy && IsAnyOpen()) HostInputWait(MsToTimer());
    return true;
}

void OsWindowRunUntilClosed(const OsWindowOwner& owner) {
    constexpr bool kMayBlock = true;
    while (owner.window && owner.window->host && !s_isEnding) OsWindowPumpStep(kMayBlock);
}

void OsWindowEndRunLoops() {
    s_isEnding = true;
    HostInputWake();
}

void OsWindowSetTimer(OsWindowOwner& owner, uint32_t ms) {
    owner.window->timerMs = ms;
    owner.window->timerDue = ExeTimeMs() + ms;
}
void OsWindowTimerKill(OsWindowOwner& owner) { owner.window->timerMs = 0; }

uint32_t OsWindowAddFont(OsWindowOwner& owner, HostFontFamily family, HostFontWeight weight, float size) {
    std::vector<Font>& fonts = owner.window->fonts;
    fonts.push_back({family, weight, size, nullptr});
    fonts.back().host = OpenFont(*owner.window, fonts.back());
    return uint32_t(fonts.size() - 1);
}

int32_t OsWindowFontHeight(const OsWindowOwner& owner, uint32_t font) {
    return int32_t(std::lround(float(HostFontHeight(owner.window->fonts[font].host)) / owner.window->scale));
}

float OsWindowTextWidth(const OsWindowOwner& owner, uint32_t font, std::string_view text) {
    return HostFontMeasure(owner.window->fonts[font].host, text) / owner.window->scale;
}

HostFont* OsWindowFont(const OsWindowOwner& owner, uint32_t font) { return owner.window->fonts[font].host; }

std::string_view OsWindowDrawText(const OsWindowOwner& owner, uint32_t font, uint32_t color, const OsRect& place,
                                  uint32_t flags, std::string_view text) {
    const OsWindow& window = *owner.window;
    EdCheck(window.surface.pixels);
    HostFont* face = window.fonts[font].host;
    int32_t left = ToPixels(window, place.left), right = ToPixels(window, place.right);
    int32_t top = ToPixels(window, place.top), bottom = ToPixels(window, place.bottom);

    size_t length = std::min(text.find('\n'), text.size());
    size_t rest = length;  // where the next line begins
    if (flags & kTextWrap)
        length = HostFontWrap(face, text, float(right - left), rest);
    else if (rest < text.size())
        ++rest;  // leaves out the line feed
    std::string_view line = text.substr(0, length);

    float width = HostFontMeasure(face, line);
    int32_t height = HostFontHeight(face);
    float x = float(left);
    if (flags & kTextRight)
        x = float(right) - width;
    else if (flags & kTextCenter)
        x += (float(right - left) - width) / 2;
    int32_t y = top;
    if (flags & kTextBottom)
        y = bottom - height;
    else if (flags & kTextMiddle)
        y += (bottom - top - height) / 2;
    HostRect clip{left, top, right - left, bottom - top};
    HostFontDraw(face, window.surface, clip, x, y, color, line);
    if (flags & kTextUnderline) {
        int32_t thickness = std::max(ToPixels(window, 1), 1);
        HostRect under{int32_t(std::lround(x)), y + HostFontAscent(face) + 2 * thickness, int32_t(std::lround(width)),
                       thickness};
        HostBlendRect(window.surface, under, color);
    }
    return text.substr(rest);
}
