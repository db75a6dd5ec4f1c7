// Windows on the desktop. All belong to the thread that created the first one. After the last one is closed, another
// thread can create windows. Sizes are in pixels, texts in UTF-8. A window's place is the area inside its frame, in
// screen coordinates.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "Host/HostInput.h"
#include "Host/HostSurface.h"

enum HostWindowStyle : uint32_t {
    kHostWindowResizable = 1,
    kHostWindowHidden = 2,  // until HostWindowShow
    kHostWindowOpenGl = 4,  // drawn with OpenGL (HostGl.h); other windows are painted through their surface
};
constexpr int32_t kHostCentered = INT32_MIN;  // for HostWindowCreate, as x or y of the place

HostWindow* HostWindowCreate(const char* title, const HostRect& place, uint32_t style);  // null: no display
void HostWindowClose(HostWindow* window);
void HostWindowSetTitle(HostWindow* window, const char* title);
void HostWindowSetIcon(HostWindow* window, const HostSurface& icon);
void HostWindowSetPlace(HostWindow* window, const HostRect& place);
HostRect HostWindowGetPlace(HostWindow* window);
struct HostFrameSize {
    int32_t left, top, right, bottom;
    bool operator==(const HostFrameSize&) const = default;
};
// Returns the size of the frame around the window's place. Before the desktop has added one, this is an estimate.
HostFrameSize HostWindowGetFrameSize(HostWindow* window);
// Switches full screen on or off. The screen keeps its resolution. If `refresh` is 0 or an unsupported rate, the screen
// also keeps its refresh rate. Without full screen, `refresh` has no effect.
void HostWindowSetFullScreen(HostWindow* window, bool isFull, uint32_t refresh);
bool HostWindowIsFullScreen(HostWindow* window);  // the desktop can also turn full screen on or off
// Sets the size of the picture that the program draws. It is stretched over the whole window, and positions of the
// mouse and the caret are given in the picture's pixels.
void HostWindowSetPictureSize(HostWindow* window, int32_t width, int32_t height);
void HostWindowShow(HostWindow* window);
void HostWindowHide(HostWindow* window);
void HostWindowMinimize(HostWindow* window);
void HostWindowRestore(HostWindow* window);
bool HostWindowIsMinimized(HostWindow* window);
bool HostWindowHasFocus(HostWindow* window);

// Painting in software: draw into the surface, then call HostWindowPresent. The surface is valid until the window's
// size changes.
HostSurface HostWindowGetSurface(HostWindow* window);
void HostWindowPresent(HostWindow* window);

// The cursor over the program's windows.
void HostCursorSet(const HostSurface& picture, int32_t hotX, int32_t hotY);
void HostCursorSetArrow();
void HostCursorSetConfined(HostWindow* window, bool isConfined);  // keeps the cursor inside the window

// The screens on which a window can be, the main one first. There is always at least one.
struct HostScreen {
    HostRect area, workArea;      // workArea: without the desktop's panels
    std::vector<uint32_t> rates;  // refresh rates in Hz, at the current resolution; 0: unknown
    bool operator==(const HostScreen&) const = default;
};
std::vector<HostScreen> HostScreenList(HostWindow* window);  // `window` may be null
// Returns false while no monitor is connected. Many count as unplugged while they are switched off or sleep. SDL 2.26
// crashes if a window opens, hides or is minimized then. Works only while there is a window. kScreenChanged reports any
// change.
bool HostScreenIsOn();
// Returns the index of the screen that shows most of `place`, or 0 if none does.
size_t HostScreenUnder(std::span<const HostScreen> screens, const HostRect& place);
float HostScreenGetScale(HostWindow* window);  // as chosen by the user, in steps of 0.25
// Keeps an idle computer from dimming its screen, locking or sleeping, or allows it again. Works only while there is a
// window.
void HostScreenKeepOn(bool isKeptOn);

// The clipboard works only while there is a window.
bool HostClipboardSetText(const char* text);
std::string HostClipboardGetText();
