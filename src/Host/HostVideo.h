// Shared by the sources of the window layer.
#pragma once

#include <SDL.h>

#include <cmath>
#include <optional>
#include <string>
#include <vector>

#include "Host/HostIme.h"
#include "Host/HostWindow.h"

struct HostWindow {
    SDL_Window* sdl;
    HostRect place;                  // as the program knows it: set by it or reported to it
    SDL_Point picture{};             // its size, where the program has set one
    HostBorder border{};             // that it had when it was put there
    uint64_t shown = 0;              // when it was
    std::vector<uint32_t> pixels{};  // that are painted in software, on Wayland
};
void HostPutInPlace(HostWindow* window);

HostWindow* HostVideoFindWindow(uint32_t sdlId);  // null: closed meanwhile

// Wayland measures in points, of which each may have several pixels. Elsewhere they are the same.
bool HostIsWayland();
float HostGetScale(HostWindow* window);
bool HostHasFrames(HostWindow* window);  // the desktop puts some around windows
HostBorder HostGetFrame(HostWindow* window);
inline int32_t HostToPixels(int32_t points, float scale) { return int32_t(std::lround(float(points) * scale)); }
inline int32_t HostToPoints(int32_t pixels, float scale) { return int32_t(std::lround(float(pixels) / scale)); }

// What X tells of its screens, the main one first. Elsewhere it has none.
struct HostDesktop {
    std::vector<SDL_Rect> screens;
    SDL_Rect workArea;  // of them all, without panels
};
void HostDesktopStart();
void HostDesktopStop();
HostDesktop HostAskDesktop();
void HostCorrectSize(HostWindow* window);                // on X, SDL is told anew how large it is
void HostMoveCursor(HostWindow* window, SDL_Point way);  // on X
void HostReleaseButtons(HostWindow* window);             // on X, SDL takes them to be up
bool HostDesktopHasNewScreens();                         // since this was last asked
std::optional<SDL_DisplayMode> HostFindRate(HostWindow* window, uint32_t refresh);  // none: its screen has it, or can't

// X ends a program that still says something to a window which is closed by now.
void HostForgiveLateRequests();
// Where the screen goes, as when its user logs out, the program ends. X would first run what belongs to an orderly end,
// while other threads still need what that takes away.
void HostEndWithScreen();

// The input stream opens with the first window and closes with the last.
bool HostInputStart();
void HostInputStop();
void HostInputForget(HostWindow* window);  // it is being closed

void HostInputPut(const HostInput& input, std::u16string text, const HostCandidates* candidates = nullptr);

void HostWaylandStart(HostWindow* window);
void HostWaylandStop();
void HostWaylandForget(HostWindow* window);  // it is being closed
void HostWaylandShow(HostWindow* window, const HostSurface& picture);
// The keyboard's layout on Wayland, which comes a moment after the first window. False: there is none. The modifiers
// are those of X; it adds those of `held` that are held.
bool HostKeymapLookUp(uint32_t code, uint32_t& modifiers, uint32_t held, uint32_t& symbol);

void HostGlForget(HostWindow* window);  // likewise

// Connects to the input methods. As long as this lives, SDL doesn't find them: it would take the same keys.
class HostImeStart {
public:
    HostImeStart();
    ~HostImeStart();

private:
    std::optional<std::string> m_address;
};
void HostImeStop();
void HostImePump();  // puts what they sent
bool HostImeTakesKey(uint16_t key, uint32_t modifiers, bool isDown);
void HostImeFocusWindow(HostWindow* window);  // null: none of ours has it
void HostImeForget(HostWindow* window);
void HostImeEnableText(bool isOn);
void HostImeReset();
void HostImeSetCaret(const HostRect& place);  // on the screen
