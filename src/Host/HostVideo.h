// The types and functions that the source files of the window layer share.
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
    HostRect place;                  // the place that the program has set last, or that was reported to it last
    SDL_Point picture{};             // the size from HostWindowSetPicture; 0: none was set
    HostBorder border{};             // the size of the frame when the window was last put in its place
    uint64_t shown = 0;              // the time when the window was last shown, from SDL_GetTicks64; 0: not shown yet
    std::vector<uint32_t> pixels{};  // the surface of HostWindowGetSurface; used only on Wayland
};
// Moves the window to its `place`, but never moves the title bar above the screen.
void HostPutInPlace(HostWindow* window);

HostWindow* HostVideoFindWindow(uint32_t sdlId);  // null: the window has already closed

// Wayland measures in points, and a point may have several pixels. On X, a point is a pixel.
bool HostIsWayland();
float HostGetScale(HostWindow* window);
bool HostHasFrames(HostWindow* window);  // returns whether the desktop puts frames around windows
HostBorder HostGetFrame(HostWindow* window);
inline int32_t HostToPixels(int32_t points, float scale) { return int32_t(std::lround(float(points) * scale)); }
inline int32_t HostToPoints(int32_t pixels, float scale) { return int32_t(std::lround(float(pixels) / scale)); }
// The size of a window, and of the picture that fills the window. SDL reports the mouse in points, but the program gets
// pixels.
struct HostView {
    SDL_Point points, picture;
};
HostView HostGetView(HostWindow* window);

// The screens that X reports, with the main screen first. The list is empty if the program isn't on X.
struct HostDesktop {
    std::vector<SDL_Rect> screens;
    SDL_Rect workArea;  // the area of all screens together, without the desktop's panels
};
void HostDesktopStart();
void HostDesktopStop();
HostDesktop HostAskDesktop();
void HostCorrectSize(HostWindow* window);                // only on X: tells SDL the real size of the window
void HostMoveCursor(HostWindow* window, SDL_Point way);  // only on X: moves the cursor by the distance `way`
void HostReleaseButtons(HostWindow* window);             // only on X: tells SDL that no mouse button is down
bool HostDesktopHasNewScreens();  // only on X: returns whether the screens have changed since the last call
// Returns null if the screen already has this refresh rate, or doesn't support it.
std::optional<SDL_DisplayMode> HostFindRate(HostWindow* window, uint32_t refresh);

// Makes the program ignore errors that X reports. Otherwise, a request for a window that is already closed would end
// the program.
void HostForgiveLateRequests();
// Ends the program immediately when the connection to X breaks, such as when the user logs out. X would call exit(),
// which destroys objects that other threads still use.
void HostEndWithScreen();

// The input stream opens with the first window, and closes with the last one.
bool HostInputStart();
void HostInputStop();
void HostInputForget(HostWindow* window);  // call this before the window closes
void HostInputDropMoves();                 // removes the mouse moves that the program hasn't taken yet

// Adds a record to the input stream.
void HostInputPut(const HostInput& input, std::u16string text, const HostCandidates* candidates = nullptr);

// Returns the position in the window that clicks report while HostMouseLock holds the cursor, and otherwise nothing.
std::optional<SDL_Point> HostMouseGetLockedPlace();
// Returns the motion in pixels, or nothing if the program has to ignore the motion.
std::optional<SDL_Point> HostMouseMeasure(const SDL_MouseMotionEvent& motion);
// Call this after all events, so that the hidden cursor never reaches the screen's edge.
void HostMousePutBack();
void HostMouseSkipWindowMove();            // call this when the desktop has moved the window
void HostMouseForget(HostWindow* window);  // call this before the window closes

void HostWaylandStart(HostWindow* window);
void HostWaylandStop();
void HostWaylandForget(HostWindow* window);  // call this before the window closes
void HostWaylandShow(HostWindow* window, const HostSurface& picture);
// Looks a key up in Wayland's keyboard layout. Returns false if there is no layout. The layout arrives a moment after
// the first window. `modifiers` are bits of X. Those in `held` are added if their keys are down.
bool HostKeymapLookUp(uint32_t code, uint32_t& modifiers, uint32_t held, uint32_t& symbol);

void HostGlForget(HostWindow* window);  // call this before the window closes

// Connects to the input methods. While this object exists, SDL can't find them. Otherwise, SDL and the program would
// both handle the same keys.
class HostImeStart {
public:
    HostImeStart();
    ~HostImeStart();

private:
    std::optional<std::string> m_address;
};
void HostImeStop();
void HostImePump();  // adds everything that the input methods have sent to the input stream
bool HostImeTakesKey(uint16_t key, uint32_t modifiers, bool isDown);
void HostImeFocusWindow(HostWindow* window);  // null: none of our windows has the focus
void HostImeForget(HostWindow* window);       // call this before the window closes
void HostImeEnableText(bool isOn);
void HostImeReset();
void HostImeSetCaret(const HostRect& place);  // `place` is in screen coordinates
