// What the source files of the window layer share.
#pragma once

#include <SDL.h>

#include <cmath>
#include <optional>
#include <string>
#include <vector>

#include "Host/HostIme.h"
#include "Host/HostKeyboard.h"
#include "Host/HostWindow.h"

struct HostWindow {
    SDL_Window* sdl;
    HostRect place;                  // as last set by the program, or reported to it
    SDL_Point pictureSize{};         // the size that HostWindowSetPictureSize has set; 0: none
    HostFrameSize frameSize{};       // when the window was last put in its place
    uint64_t shownAt = 0;            // when the window was last shown, from SDL_GetTicks64; 0: not yet
    std::vector<uint32_t> pixels{};  // the surface of HostWindowGetSurface; used only on Wayland
};
void HostMoveToPlace(HostWindow* window);  // moves it to `place`, but never its title bar above the screen

HostWindow* HostVideoFindWindow(uint32_t sdlId);  // null: closed already

// Wayland measures in points, each of which may have several pixels. Elsewhere a point is a pixel.
bool HostIsWayland();
float HostGetPixelsPerPoint(HostWindow* window);  // on X this is 1, whatever HostScreenGetScale says
bool HostDesktopAddsFrames(HostWindow* window);
HostFrameSize HostGetFrame(HostWindow* window);  // zeros until the desktop has added the frame
inline int32_t HostToPixels(int32_t points, float pixelsPerPoint) {
    return int32_t(std::lround(float(points) * pixelsPerPoint));
}
inline int32_t HostToPoints(int32_t pixels, float pixelsPerPoint) {
    return int32_t(std::lround(float(pixels) / pixelsPerPoint));
}
// The size of a window, and of the picture that fills it. SDL reports the mouse in points, the program gets pixels.
struct HostWindowSizes {
    SDL_Point points, picture;
};
HostWindowSizes HostGetWindowAndPictureSize(HostWindow* window);

// The screens that X reports, the main one first. Empty if the program isn't on X.
struct HostXScreens {
    std::vector<SDL_Rect> areas;
    SDL_Rect workArea;  // all screens together, without the desktop's panels
};
void HostXConnect();
void HostXDisconnect();
HostXScreens HostAskXScreens();

// Only for X: on Wayland, the functions of this group do nothing.
void HostTellSdlRealSize(HostWindow* window);
void HostMoveCursor(HostWindow* window, SDL_Point way);  // `way` is a distance, not a position
void HostTellSdlButtonsAreUp(HostWindow* window);
bool HostXHasNewScreens();  // whether the screens have changed since the last call

// Returns the display mode with this refresh rate. Null: the screen already has this rate, or doesn't support it.
std::optional<SDL_DisplayMode> HostFindModeToSwitchTo(HostWindow* window, uint32_t refresh);

// Ignores errors that X reports. Otherwise a request for a window that is already closed would end the program.
void HostIgnoreXErrors();
// Ends the program at once when the connection to X breaks, such as when the user logs out. X would call exit(), which
// destroys objects that other threads still use.
void HostExitWhenXDisconnects();

// SDL and the input stream start with the first window, and stop with the last.
bool HostSdlStart();  // false: no display
void HostSdlStop();
void HostInputForget(HostWindow* window);  // called before the window closes
void HostInputDropMoves();                 // removes the mouse moves that the program hasn't taken yet

// Adds a record to the input stream. Other threads use HostInputPost.
void HostInputPut(const HostInput& input, std::u16string text, const HostCandidates* candidates = nullptr);

// Returns the position in the window that clicks report while HostMouseLock holds the cursor, and otherwise nothing.
std::optional<SDL_Point> HostMouseClickPlaceIfLocked();
// Returns a motion of the locked mouse in pixels, or nothing if the program should ignore the motion.
std::optional<SDL_Point> HostMouseMotionInPixels(const SDL_MouseMotionEvent& motion);
// Call this after all events, so that the hidden cursor never reaches the screen's edge.
void HostMouseRecenterIfLocked();
void HostMouseNoteWindowMove();            // call this when the desktop has moved the window
void HostMouseForget(HostWindow* window);  // called before the window closes

void HostWaylandStart(HostWindow* anyWindow);  // all windows share one connection
void HostWaylandStop();
void HostWaylandIgnoreMessages(HostWindow* window);  // called before the window closes
void HostWaylandPresent(HostWindow* window, const HostSurface& picture);
constexpr uint32_t kHostKeyCodeOffset = 8;  // keyboard layouts add this to Linux's key numbers
// Looks a key up in Wayland's keyboard layout. Returns null if there is none, or none yet: it arrives a moment after
// the first window. If the key types nothing, the symbol is XKB_KEY_NoSymbol. Modifiers are given as the bits that X
// uses for them. Those in `alsoIfHeld` count only if their keys are down at this moment.
std::optional<HostSymbol> HostWaylandFindSymbol(uint32_t code, uint32_t modifiers, uint32_t alsoIfHeld);

void HostGlPrepareShaderCache();        // call this before a window for OpenGL opens
void HostGlForget(HostWindow* window);  // if OpenGL draws into this window; called before the window closes

void HostImeConnect();
void HostImeDisconnect();
// While this object exists, SDL can't find the input methods to which HostImeConnect has connected. Otherwise both
// would handle the same keys.
class HostImeHiding {
public:
    HostImeHiding();
    ~HostImeHiding();

private:
    std::optional<std::string> m_realAddress;  // the input methods' bus; none: the variable for it wasn't set
};
void HostImePump();  // adds to the input stream what the input methods have sent
bool HostImeTakesKey(uint16_t key, uint32_t modifiers, bool isDown);
void HostImeFocusWindow(HostWindow* window);  // null: none of our windows has the focus
void HostImeForget(HostWindow* window);       // called before the window closes
void HostImeEnable(bool isOn);
void HostImeReset();
void HostImeSetCaret(const HostRect& place);  // in screen coordinates
