// Windows on the desktop. All windows belong to the thread that created the first one. When the last window is closed,
// another thread can create windows. Sizes are in pixels, texts in UTF-8. The place of a window is the area inside its
// frame, in screen coordinates.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "Host/HostInput.h"
#include "Host/HostSurface.h"

enum HostWindowStyle : uint32_t {
    kHostWindowResizable = 1,
    kHostWindowHidden = 2,  // the window is hidden until HostWindowShow
    // The window is drawn with OpenGL (HostGl.h); other windows are painted through their surface.
    kHostWindowOpenGl = 4,
};
constexpr int32_t kHostCentered = INT32_MIN;  // as x or y of a place: the window is in the middle of the screen

HostWindow* HostWindowCreate(const char* title, const HostRect& place, uint32_t style);  // null: there is no display
void HostWindowClose(HostWindow* window);
void HostWindowSetTitle(HostWindow* window, const char* title);
void HostWindowSetIcon(HostWindow* window, const HostSurface& icon);
void HostWindowSetPlace(HostWindow* window, const HostRect& place);
HostRect HostWindowGetPlace(HostWindow* window);
struct HostBorder {
    int32_t left, top, right, bottom;
    bool operator==(const HostBorder&) const = default;
};
// Returns the size of the frame around the window's place. Until the desktop has added a frame, the size is an
// estimate.
HostBorder HostWindowGetBorder(HostWindow* window);
// Switches full screen on or off. The screen keeps its resolution. If `refresh` is 0 or an unsupported rate, the screen
// also keeps its refresh rate.
void HostWindowSetFullScreen(HostWindow* window, bool isFull, uint32_t refresh);
bool HostWindowIsFullScreen(HostWindow* window);  // the desktop can also switch full screen on or off
// Sets the size of the picture that the program draws. The picture is stretched over the whole window. The positions of
// the mouse and the caret are in pixels of this picture.
void HostWindowSetPicture(HostWindow* window, int32_t width, int32_t height);
void HostWindowShow(HostWindow* window);
void HostWindowHide(HostWindow* window);
void HostWindowMinimize(HostWindow* window);
void HostWindowRestore(HostWindow* window);
bool HostWindowIsMinimized(HostWindow* window);
bool HostWindowHasFocus(HostWindow* window);

// To paint in software, draw into the surface, then call HostWindowPresent. The surface is valid until the size of the
// window changes.
HostSurface HostWindowGetSurface(HostWindow* window);
void HostWindowPresent(HostWindow* window);

// These functions control the cursor over the program's windows.
void HostCursorSet(const HostSurface* picture, int32_t hotX, int32_t hotY);  // null: the cursor is the usual arrow
void HostCursorClip(HostWindow* window, bool isHeld);  // while `isHeld` is true, the cursor stays inside the window

// A screen on which a window can be. The main screen comes first, and there is always at least one screen.
struct HostScreen {
    HostRect area, workArea;      // workArea: the area without the desktop's panels
    std::vector<uint32_t> rates;  // refresh rates in Hz, at the current resolution; 0: unknown
    bool operator==(const HostScreen&) const = default;
};
std::vector<HostScreen> HostScreensGet(HostWindow* window);  // `window` may be null
// Returns the index of the screen that shows most of `place`. If no screen shows any of it, returns 0.
size_t HostScreenUnder(std::span<const HostScreen> screens, const HostRect& place);
float HostScreenGetScale(HostWindow* window);  // returns the scale that the user has chosen, in steps of 0.25

// The clipboard works only while there is a window.
bool HostClipboardSetText(const char* text);
std::string HostClipboardGetText();
