// Keyboard, mouse and text input. What the windows receive is converted to the game's own records. Keys are named by
// their position on a US keyboard, whatever the user's layout prints on them. Unless noted otherwise, functions must be
// called on the thread of the windows.
#pragma once

#include "Host/HostInput.h"
#include "Platform/ImeInput.h"

// Keys with letters and digits have their ASCII codes: 'A', '0'.
enum OsKeyCode : uint32_t {
    kKeyAlt = 0x00,    // the left one
    kKeyCtrl = 0x01,   // the left one
    kKeyShift = 0x02,  // either Shift key
    kKeyQuote = 0x03,
    kKeyBackslash = 0x04,
    kKeyCapsLock = 0x05,
    kKeyComma = 0x06,
    kKeyMinus = 0x07,
    kKeyEquals = 0x08,
    kKeyEscape = 0x09,
    kKeyLeftBracket = 0x0A,
    kKeyNumLock = 0x0B,
    kKeyPeriod = 0x0C,
    kKeyRightBracket = 0x0D,
    kKeySemicolon = 0x0E,
    kKeySlash = 0x0F,
    kKeyPrintScreen = 0x10,
    kKeyBackQuote = 0x11,
    kKeyBackspace = 0x12,
    kKeyDelete = 0x13,
    kKeyEnter = 0x14,
    kKeySpace = 0x15,
    kKeyTab = 0x16,
    kKeyEnd = 0x17,
    kKeyHome = 0x18,
    kKeyInsert = 0x19,
    kKeyPageDown = 0x1A,
    kKeyPageUp = 0x1B,
    kKeyDown = 0x1C,
    kKeyLeft = 0x1D,
    kKeyRight = 0x1E,
    kKeyUp = 0x1F,
    kKeyF1 = 0x20,  // F2 to F12 follow
    kKeyPadPlus = 0x5B,
    kKeyPadPeriod = 0x5C,
    kKeyPadSlash = 0x5D,
    kKeyPadStar = 0x5E,
    kKeyPad0 = 0x5F,  // 1 to 9 follow; the same with Num Lock on or off
    kKeyPadEnter = 0x69,
    kKeyPadMinus = 0x6A,
    kKeyMouse0 = 0x6B,  // 1 to 4 follow: the mouse buttons, which can be bound like keys
    kKeyHangul = 0x70,
    kKeyHanja = 0x71,
    kKeyRightAlt = 0x72,
    kKeyRightCtrl = 0x73,
    kKeyUnknown = 0x74,
    kKeyCount = 0x75,
};

// The comment on each kind names the members of OsInputRecord that it uses.
enum class OsInputKind : uint32_t {
    kCharacter,          // value: a UTF-16 unit, never a control character; flags: OsInputFlags
    kImeCharacter,       // like kCharacter, but from an input method: there is no kKeyDown for it
    kImeState,           // value: whether the method is open; x: 0 if this is only assumed; flags: ImeLanguage
    kImeSelection,       // the method has selected text. x: the caret; value: the start; flags: the end
    kComposition,        // get it from ImeGetEnabledEditBox
    kCandidatesOpened,   // get them from ImeGetCandidates
    kCandidatesChanged,  // get them from ImeGetCandidates
    kCandidatesClosed,
    kReading,  // get it from ImeGetReading
    kReadingClosed,
    kKeyDown,    // value: OsKeyCode; flags: OsInputFlags
    kKeyUp,      // like kKeyDown
    kMouseDown,  // x, y in the window; value: 0 left, 1 middle, 2 right, 3 and 4 the extra buttons; flags: OsInputFlags
    kMouseUp,    // x, y and value like kMouseDown
    kMouseMove,  // x, y; while the cursor is locked, only the distance moved
    kMouseWheel,  // x, y; value: 120 for each notch, positive away from the user
    kMouseLeave,
    kCaptureLost,  // buttons were held, but no kMouseUp will follow
    kFocusGained,
    kFocusLost,
    kMoved,         // x, y: the window's position
    kResized,       // x, y: the window's size; 0 while it is minimized
    kClose,         // the user wants to close the window
    kDeviceFailed,  // the window's graphics device must be restarted
    kDeviceReset,   // the graphics device has been restarted
    kTimer,         // for dialogs (OsWindowSetTimer)
};

enum OsInputFlags : uint32_t { kOsInputDoubleClick = 1, kOsInputRepeat = 0x4000 };

struct OsInputRecord {
    OsInputKind kind;
    int32_t x, y;
    int32_t value;
    uint32_t flags;
};

// A window's procedure gets its input before the game does. It returns true to keep the input from the game.
using OsInputProc = bool (*)(const HostInput& input, UserWord owner);
void OsInputAttach(HostWindow* window, OsInputProc procedure, UserWord owner);
void OsInputDetach(HostWindow* window);

// Passes one input from the system to its window's procedure, and then to the game's queue. Returns false if none was
// waiting. Every loop that shows a window calls this, so that the other windows keep responding.
bool OsInputPumpOne();
// Takes the game's next record. Calls OsInputPumpOne first if there is none.
bool OsInputNextRecord(OsInputRecord& record);

// Adds a record to the game's queue. The code that owns the game's window uses this to report what it does itself, such
// as a new size or a lost device.
void OsInputPost(const OsInputRecord& record);

// Converts an input to a record for the game. Returns false if the game doesn't get this input.
bool OsInputTranslate(const HostInput& input, OsInputRecord& record);

// The current state of the keys. OsInputIsKeyDownAsync works on any thread.
bool OsInputIsKeyDownAsync(OsKeyCode key);
bool OsInputIsShiftDown();
bool OsInputIsCapsLockOn();
char16_t OsInputKeyChar(OsKeyCode key);  // the character on this key in the user's layout; 0: none

// Hides the cursor and keeps it in the window where a button is held, so that the mouse can turn the camera. Returns
// false if no button is held.
bool OsInputCursorLock();
void OsInputCursorUnlock();
