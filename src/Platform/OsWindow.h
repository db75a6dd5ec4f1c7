// Small windows of the program's own, for use before the game's window exists, and when it can't be used. They are
// drawn in software and measured in units of 1/96 inch, so that they look the same on every screen. All of them belong
// to one thread.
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
    virtual void Idle() {}                       // called when all waiting input has been handled
    virtual void Input(const OsInputRecord&) {}  // positions are in units
    virtual void Draw(const HostSurface&) {}     // a unit has OsWindowScale pixels

    OsWindow* window = nullptr;  // valid from OsWindowCreate to OsWindowDestroyOwner

protected:
    ~OsWindowOwner() = default;
};

// Returns false if there is no display. After the window has closed, `owner.window` is valid until
// OsWindowDestroyOwner.
bool OsWindowCreate(OsWindowOwner& owner, const char* title, int32_t width, int32_t height, bool isClosable);
void OsWindowDestroyOwner(OsWindowOwner& owner);  // destroys the owner's window, but not the owner
bool OsWindowClose(OsWindowOwner& owner);         // false: it was closed already
void OsWindowResize(OsWindowOwner& owner, int32_t width, int32_t height);  // keeps its centre in place
void OsWindowRepaint(OsWindowOwner& owner);                                // immediately
void OsWindowSetIcon(OsWindowOwner& owner, const HostSurface& icon);
float OsWindowScale(const OsWindowOwner& owner);

// Handles the input that is waiting, for all windows, and calls Idle. If there was nothing to do and `mayBlock` is set,
// it then waits for more input. Returns false if no window is open.
bool OsWindowPumpStep(bool mayBlock = false);
void OsWindowRunUntilClosed(const OsWindowOwner& owner);  // repeats OsWindowPumpStep until the owner's window is closed
// Ends all calls of OsWindowRunUntilClosed, now and later, because the program ends. Any thread may call this.
void OsWindowEndRunLoops();

void OsWindowSetTimer(OsWindowOwner& owner, uint32_t ms);  // sends kTimer every `ms`
void OsWindowTimerKill(OsWindowOwner& owner);

// Text is UTF-8.
uint32_t OsWindowAddFont(OsWindowOwner& owner, HostFontFamily family, HostFontWeight weight, float size);
int32_t OsWindowFontHeight(const OsWindowOwner& owner, uint32_t font);  // the height of a line
float OsWindowTextWidth(const OsWindowOwner& owner, uint32_t font, std::string_view text);
HostFont* OsWindowFont(const OsWindowOwner& owner, uint32_t font);  // for measuring in pixels

// DnTextFlags has the other bits.
enum OsTextFlags : uint32_t {
    kTextCenter = 1,  // horizontally
    kTextRight = 2,   // wins over kTextCenter
    kTextMiddle = 4,  // vertically
    kTextBottom = 8,  // wins over kTextMiddle
    kTextWrap = 0x10,
    kTextUnderline = 0x40,
};
// Draws one line and returns the rest of the text. Can only be called from Draw.
std::string_view OsWindowDrawText(const OsWindowOwner& owner, uint32_t font, uint32_t color, const OsRect& place,
                                  uint32_t flags, std::string_view text);
