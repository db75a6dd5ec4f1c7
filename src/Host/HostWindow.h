// Windows on the desktop. They belong to one thread at a time: the one that made the first of them. After the last one
// is closed another thread can make the next. Sizes are in pixels, texts in UTF-8; a window's place is that of its
// inside on the screen.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "Host/HostInput.h"
#include "Host/HostSurface.h"

enum HostWindowStyle : uint32_t {
    kHostWindowResizable = 1,
    kHostWindowHidden = 2,  // until HostWindowShow
    kHostWindowOpenGl = 4,  // for HostGl.h; others are painted through their surface
};
constexpr int32_t kHostCentered = INT32_MIN;  // as x or y of a place

HostWindow* HostWindowCreate(const char* title, const HostRect& place, uint32_t style);  // null: no display
void HostWindowClose(HostWindow* window);
void HostWindowSetTitle(HostWindow* window, const char* title);
void HostWindowSetIcon(HostWindow* window, const HostSurface& icon);
void HostWindowSetPlace(HostWindow* window, const HostRect& place);
HostRect HostWindowGetPlace(HostWindow* window);
struct HostBorder {
    int32_t left, top, right, bottom;
    bool operator==(const HostBorder&) const = default;
};
HostBorder HostWindowGetBorder(HostWindow* window);  // the frame around its place. As long as it has none, room for one
// Covers its screen, which keeps its size, and its refresh rate as well where it doesn't have this one or it is 0.
void HostWindowSetFullScreen(HostWindow* window, bool isFull, uint32_t refresh);
bool HostWindowIsFullScreen(HostWindow* window);  // the desktop may have begun or ended it
// What the program draws fills the window, whatever its size: places of the mouse and of the caret are those in the
// picture.
void HostWindowSetPicture(HostWindow* window, int32_t width, int32_t height);
void HostWindowShow(HostWindow* window);
void HostWindowHide(HostWindow* window);
void HostWindowMinimize(HostWindow* window);
void HostWindowRestore(HostWindow* window);
bool HostWindowIsMinimized(HostWindow* window);
bool HostWindowHasFocus(HostWindow* window);

// Painting in software: draw into the surface, then show it. The surface lives until the size changes.
HostSurface HostWindowGetSurface(HostWindow* window);
void HostWindowPresent(HostWindow* window);

// The cursor over the program's windows.
void HostCursorSet(const HostSurface* picture, int32_t hotX, int32_t hotY);  // null: the arrow
void HostCursorClip(HostWindow* window, bool isHeld);                        // within the window

// The screens on which a window can be, the main one first. There is always one.
struct HostScreen {
    HostRect area, workArea;      // that one without the desktop's panels
    std::vector<uint32_t> rates;  // at which it can show its pixels; 0: nobody knows
    bool operator==(const HostScreen&) const = default;
};
std::vector<HostScreen> HostScreensGet(HostWindow* window);                          // null: any
size_t HostScreenUnder(std::span<const HostScreen> screens, const HostRect& place);  // under most of it, else the first
float HostScreenGetScale(HostWindow* window);                                        // the user's choice, in quarters

// The clipboard lives as long as there is a window.
bool HostClipboardSetText(const char* text);
std::string HostClipboardGetText();
