// Small windows of the program's own, for times when the game's window doesn't exist yet or can't be used. They are
// drawn in software and measured in units of 1/96 inch, so that they look the same on every screen. All these windows
// belong to one thread.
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
    virtual void Idle() {}                       // called when the window has handled all waiting input
    virtual void Input(const OsInputRecord&) {}  // positions are in units
    virtual void Draw(const HostSurface&) {}     // one unit has OsWindowScale pixels

    OsWindow* window = nullptr;  // valid from OsWindowCreate to OsWindowDestroyOwner

protected:
    ~OsWindowOwner() = default;
};

// Opens a window. Returns false if there is no display. After the window has closed, `owner.window` stays valid until
// OsWindowDestroyOwner.
bool OsWindowCreate(OsWindowOwner& owner, const char* title, int32_t width, int32_t height, bool isClosable);
void OsWindowDestroyOwner(OsWindowOwner& owner);
bool OsWindowClose(OsWindowOwner& owner);  // returns false if the window was already closed
void OsWindowResize(OsWindowOwner& owner, int32_t width, int32_t height);  // the centre of the window stays in place
void OsWindowRepaint(OsWindowOwner& owner);                                // draws the window immediately
void OsWindowSetIcon(OsWindowOwner& owner, const HostSurface& icon);
float OsWindowScale(const OsWindowOwner& owner);

// Handles the input that is waiting, for all windows, and calls Idle. If there was no input and `mayBlock` is true,
// then waits for input. Returns false if no window is open.
bool OsWindowPumpStep(bool mayBlock);
void OsWindowRun(const OsWindowOwner& owner);  // repeats OsWindowPumpStep until the owner's window is closed
// Ends all calls of OsWindowRun, and prevents new ones, because the program ends; any thread may call this.
void OsWindowStopRuns();

void OsWindowSetTimer(OsWindowOwner& owner, uint32_t ms);  // the window gets a kTimer every `ms` milliseconds
void OsWindowTimerKill(OsWindowOwner& owner);

// Functions for text, which is UTF-8.
uint32_t OsWindowAddFont(OsWindowOwner& owner, HostFontFamily family, HostFontWeight weight, float size);
int32_t OsWindowFontHeight(const OsWindowOwner& owner, uint32_t font);  // returns the height of a line
float OsWindowTextWidth(const OsWindowOwner& owner, uint32_t font, std::string_view text);
// Returns the font itself, for measuring text in pixels.
HostFont* OsWindowFont(const OsWindowOwner& owner, uint32_t font);

enum OsTextFlags : uint32_t {
    kTextCenter = 1,
    kTextRight = 2,  // stronger than kTextCenter
    kTextMiddle = 4,
    kTextBottom = 8,  // stronger than kTextMiddle
    kTextWrap = 0x10,
    kTextUnderline = 0x40,
};
// Draws one line and returns the rest of the text. Call this only from Draw.
std::string_view OsWindowDrawText(const OsWindowOwner& owner, uint32_t font, uint32_t color, const OsRect& place,
                                  uint32_t flags, std::string_view text);
