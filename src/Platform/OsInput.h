// Keyboard, mouse and text input: what a window receives becomes the game's own records. A key is named by its place on
// a US keyboard, whatever the user's layout prints on it. Everything here belongs to the thread of the windows.
#pragma once

#include "Host/HostInput.h"
#include "Platform/ImeInput.h"

// Letters and digits are their own codes: 'A', '0'.
enum OsKeyCode : uint32_t {
    kKeyAlt = 0x00,
    kKeyCtrl = 0x01,
    kKeyShift = 0x02,  // either one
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
    kKeyF1 = 0x20,  // to F12
    kKeyPadPlus = 0x5B,
    kKeyPadPeriod = 0x5C,
    kKeyPadSlash = 0x5D,
    kKeyPadStar = 0x5E,
    kKeyPad0 = 0x5F,  // to 9, with Num Lock on or off
    kKeyPadEnter = 0x69,
    kKeyPadMinus = 0x6A,
    kKeyMouse0 = 0x6B,  // to 4: the mouse buttons, where they can be bound like keys
    kKeyHangul = 0x70,
    kKeyHanja = 0x71,
    kKeyRightAlt = 0x72,
    kKeyRightCtrl = 0x73,
    kKeyUnknown = 0x74,
    kKeyCount = 0x75,
};

enum class OsInputKind : uint32_t {
    kCharacter,          // value: a UTF-16 unit, never a control character; flags
    kImeCharacter,       // the same from an input method: no key of its own comes with it
    kImeState,           // x: it tells this itself; value: it is open; flags: ImeLanguage
    kImeSelection,       // the method has selected text. x: the caret; value: the start; flags: the end
    kComposition,        // ImeGetComposition has changed
    kCandidatesOpened,   // ImeGetCandidates has changed
    kCandidatesChanged,  // likewise
    kCandidatesClosed,
    kReading,  // ImeGetReading has changed
    kReadingClosed,
    kKeyDown,     // value: OsKeyCode; flags
    kKeyUp,       // value; flags
    kMouseDown,   // x, y in the window; value: 0 left, 1 middle, 2 right, 3 and 4 the extra ones; flags
    kMouseUp,     // x, y, value
    kMouseMove,   // x, y; the motion alone while the cursor is locked
    kMouseWheel,  // x, y; value: 120 for each notch, positive away from the user
    kMouseLeave,
    kCaptureLost,  // while buttons were held: their releases won't come
    kFocusGained,
    kFocusLost,
    kMoved,         // x, y
    kResized,       // x, y; 0 while it is minimized
    kClose,         // the user wants it closed
    kDeviceFailed,  // the window's graphics device must start again
    kDeviceReset,   // it did
    kTimer,         // of a dialog
};

enum OsInputFlags : uint32_t { kOsInputDoubleClick = 1, kOsInputRepeat = 0x4000 };

struct OsInputRecord {
    OsInputKind kind;
    int32_t x, y;
    int32_t value;
    uint32_t flags;
};

// A window's procedure sees its input first. True: nothing is left for the game.
using OsInputProc = bool (*)(const HostInput& input, UserWord owner);
void OsInputAttach(HostWindow* window, OsInputProc procedure, UserWord owner);
void OsInputDetach(HostWindow* window);

// Takes one thing from the windows, to its window's procedure and then to the game's queue. False: nothing was waiting.
// Every loop that shows a window calls this, so that the others don't stand still.
bool OsInputPump();
bool OsInputNextRecord(OsInputRecord& record);  // the game's next one; pumps when it has none

// What the owner of the game's window does by itself, the game hears from here: a new size, a lost device.
void OsInputPost(const OsInputRecord& record);

bool OsInputTranslate(const HostInput& input, OsInputRecord& record);  // false: nothing that a record tells

// Keys, right now. Any thread may ask whether one is held.
bool OsInputIsKeyDownAsync(OsKeyCode key);
bool OsInputIsShiftDown();
bool OsInputIsCapsLockOn();
char16_t OsInputKeyChar(OsKeyCode key);  // what the user's layout prints on it; 0: nothing

// For looking around: hides the cursor and holds it in the window where a button is down. False: none is.
bool OsInputCursorLock();
void OsInputCursorUnlock();
