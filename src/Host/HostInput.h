// The user's input, as a stream of records for the thread that owns the windows.
#pragma once

#include "Base/rtl/Types.h"

struct HostCandidates;
struct HostWindow;

enum class HostInputKind : uint32_t {
    kKeyDown,
    kKeyUp,
    kCharacter,  // follows its kKeyDown; Enter, Tab, Escape and Backspace send a character, too
    // The next kinds come from input methods, which send finished text as kCharacter. All of them but kComposition need
    // IBus (HostIme.h).
    kComposition,  // the unfinished text; empty when no text is unfinished any more
    kErase,        // text to delete. x: the start of this text, relative to the caret; value: its length
    kCandidates,   // the candidates to choose from; null: there are none any more
    kReading,      // text: how to read the unfinished text, or another hint; empty: no hint any more
    kMethod,       // text: the language of the method, or empty; value: 0 if the method passes letters on unchanged
    kMouseMove,    // x, y: the position in the window or, while the mouse is locked, the distance that it has moved
    kMouseDown,    // value: 0 left, 1 middle, 2 right, 3 and 4 the extra buttons
    kMouseUp,
    kMouseWheel,  // value: 120 for each notch, positive away from the user
    kMouseLeave,
    kCaptureLost,  // the window has lost the mouse capture, but not by HostMouseCapture
    kFocusGained,  // if the program has only one window, this also means that the program was activated
    kFocusLost,
    kMoved,    // x, y: the new position; not sent when the program itself has moved the window
    kResized,  // x, y: the new size; sent when the size has stopped changing
    kMinimized,
    kRestored,
    kMaximized,
    kExposed,  // the window has to be painted again
    kClose,    // the user wants to close the window, which stays open until HostWindowClose
    kScreenChanged,
    kLayoutChanged,  // the user has changed the layout of the keyboard
};

enum HostModifiers : uint32_t {
    kHostShift = 1,
    kHostCtrl = 2,
    kHostAlt = 4,  // the left Alt key; on many keyboards, the right one types letters
    kHostCapsLock = 8,
    kHostNumLock = 16,
};

// Keys are identified by their position. The number of a key is the scan code of a PC keyboard, plus this bit for keys
// that were added later (the arrows, the right Ctrl, the keypad's Enter).
constexpr uint16_t kHostKeyExtended = 0x100;

struct HostInput {
    HostInputKind kind;
    HostWindow* window;
    uint32_t modifiers;
    int32_t x, y;
    int32_t value;         // a key, a character (one UTF-16 unit), a mouse button or the movement of the wheel
    bool isRepeat;         // the key is held down; also set for the characters of this key
    bool isDouble;         // kMouseDown: the second press of a double click
    bool isComposed;       // the character certainly comes from an input method
    const char16_t* text;  // the text is valid until the next HostInputNext, and so are the candidates
    const HostCandidates* candidates;
    int32_t caret;   // the index of the caret in `text`
    int32_t marked;  // the number of characters that are being converted, from the caret on
};

bool HostInputNext(HostInput& input);  // returns false if no input is waiting
void HostInputWait(uint32_t ms);       // waits until there is input, somebody calls HostInputWake, or the time is up
void HostInputWake();                  // any thread may call this
// Adds a record as if the user had caused it. The record can't have a text. Any thread may call this.
void HostInputPost(const HostInput& input);

bool HostKeyIsDown(uint16_t key);  // returns the current state; any thread may call this
uint32_t HostKeyModifiers();       // returns the HostModifiers at the time of the latest record from HostInputNext
// Returns the character that is printed on the key in the user's layout. 0: the key has none.
char16_t HostKeyCharacter(uint16_t key);

void HostMouseCapture(HostWindow* window);  // the window gets all mouse moves, until the next call with null
// Hides the cursor and holds it in place, until the next call with null. In between, the player can turn the view with
// the mouse.
void HostMouseLock(HostWindow* window);
void HostMouseGetPlace(int32_t& x, int32_t& y);  // returns screen coordinates
void HostMouseSetPlace(int32_t x, int32_t y);

// Sets the rectangle beside which input methods show their windows. It is given in coordinates of the focused window's
// picture.
void HostInputSetCaret(int32_t x, int32_t y, int32_t width, int32_t height);
// Switches text input on or off. It is on at first. While it is off, input methods aren't used, and keys type their own
// characters.
void HostInputEnableText(bool isOn);
void HostInputResetText();  // the input method discards unfinished text
