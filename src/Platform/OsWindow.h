// The program's own small windows, for the time before the game has its window and for when that can't be used: drawn
// in software and measured in units of 1/96 inch, so that they look alike on every screen. All of them belong to one
// thread.
#pragma once

#include <string_view>

#include "Host/HostFont.h"
#include "Host/HostWindow.h"
#include "Platform/OsInput.h"

struct OsRect {
    int32_t left, top, right, bottom;
};

struct OsWindow;

class OsWindowOwner {
public:
    virtual void Idle() {}                       // nothing is waiting
    virtual void Input(const OsInputRecord&) {}  // places are in units
    virtual void Draw(const HostSurface&) {}     // OsWindowScale of its pixels make a unit

    OsWindow* window = nullptr;  // from OsWindowCreate to OsWindowDestroyOwner

protected:
    ~OsWindowOwner() = default;
};

// False: no display. Closing the window, by the program or by the user, leaves the owner as it is.
bool OsWindowCreate(OsWindowOwner& owner, const char* title, int32_t width, int32_t height, bool isClosable);
void OsWindowDestroyOwner(OsWindowOwner& owner);
bool OsWindowClose(OsWindowOwner& owner);                                  // false: it was closed already
void OsWindowResize(OsWindowOwner& owner, int32_t width, int32_t height);  // its middle stays where it is
void OsWindowRepaint(OsWindowOwner& owner);                                // now
void OsWindowSetIcon(OsWindowOwner& owner, const HostSurface& icon);
float OsWindowScale(const OsWindowOwner& owner);

// Handles what is waiting, for all windows; then calls Idle, and when it may block, waits for more. False: none is
// open.
bool OsWindowPumpStep(bool mayBlock);
void OsWindowRun(const OsWindowOwner& owner);  // such steps until its window is closed
void OsWindowStopRuns();                       // now and later: the program ends, whatever they ask. Any thread

void OsWindowSetTimer(OsWindowOwner& owner, uint32_t ms);  // sends kTimer again and again
void OsWindowTimerKill(OsWindowOwner& owner);

// Text is UTF-8.
uint32_t OsWindowAddFont(OsWindowOwner& owner, HostFontFamily family, HostFontWeight weight, float size);
int32_t OsWindowFontHeight(const OsWindowOwner& owner, uint32_t font);  // of a line
float OsWindowTextWidth(const OsWindowOwner& owner, uint32_t font, std::string_view text);
HostFont* OsWindowFont(const OsWindowOwner& owner, uint32_t font);  // which measures in pixels

enum OsTextFlags : uint32_t {
    kTextCenter = 1,
    kTextRight = 2,  // wins
    kTextMiddle = 4,
    kTextBottom = 8,  // wins
    kTextWrap = 0x10,
    kTextUnderline = 0x40,
};
// Draws one line and returns what follows it. Only within Draw.
std::string_view OsWindowDrawText(const OsWindowOwner& owner, uint32_t font, uint32_t color, const OsRect& place,
                                  uint32_t flags, std::string_view text);
