// Windows on the desktop. They belong to one thread at a time: the one that made the first of them. After the last one
// is closed another thread can make the next. Sizes are in pixels, texts in UTF-8; a window's place is that of its
// inside on the screen.
#pragma once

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
void HostWindowSetFullScreen(HostWindow* window, bool isFull, int32_t refresh);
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
void HostCursorClip(HostWindow* window, const HostRect* inside);             // null: free again

// The screen that a window is on; null: the main one.
struct HostScreenMode {
    int32_t width, height, refresh;
};
HostRect HostScreenGetArea(HostWindow* window);
HostRect HostScreenGetWorkArea(HostWindow* window);  // without the desktop's panels
float HostScreenGetScale(HostWindow* window);        // the user's choice, in quarters; never null
HostScreenMode HostScreenGetMode(HostWindow* window);
// What a full screen can show: a picture of any usual size, stretched, at any rate that the screen has in its own size.
std::vector<HostScreenMode> HostScreenGetModes(HostWindow* window);

// The clipboard lives as long as there is a window.
bool HostClipboardSetText(const char* text);
std::string HostClipboardGetText();
