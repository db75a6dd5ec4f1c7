// What the user does, as a stream of records for the thread that owns the windows.
#pragma once

#include "Base/rtl/Types.h"

struct HostCandidates;
struct HostWindow;

enum class HostInputKind : uint32_t {
    kKeyDown,
    kKeyUp,
    kCharacter,  // follows its kKeyDown; Enter, Tab, Escape and Backspace type one too
    // From input methods. They send finished text as characters; the last four need HostIme.h.
    kComposition,  // unfinished text; empty when it ended
    kErase,        // x: where it begins, seen from the caret; value: so many characters
    kCandidates,   // null when they are closed
    kReading,      // text: how the unfinished one is read, or another hint; empty when it is hidden
    kMethod,       // text: the language of the one in use, or nothing; value: it is open, and not just typing letters
    kMouseMove,    // x, y: the place in the window; the motion alone while the mouse is locked
    kMouseDown,    // buttons: 0 left, 1 middle, 2 right, 3 and 4 the extra ones
    kMouseUp,
    kMouseWheel,  // value: 120 for each notch, positive away from the user
    kMouseLeave,
    kCaptureLost,  // taken away, not released
    kFocusGained,  // of the program's only window this is also its activation
    kFocusLost,
    kMoved,    // x, y: the new place. What the program sets by itself isn't reported
    kResized,  // x, y: the new size, once it has rested for a moment
    kMinimized,
    kRestored,
    kMaximized,
    kExposed,  // paint the window again
    kClose,    // the user wants it closed; it stays until HostWindowClose
    kScreenChanged,
    kLayoutChanged,  // of the keyboard
};

enum HostModifiers : uint32_t {
    kHostShift = 1,
    kHostCtrl = 2,
    kHostAlt = 4,  // the left one; the right one types letters on many keyboards
    kHostCapsLock = 8,
    kHostNumLock = 16,
};

// A key is known by its place: the scan code of a PC keyboard, plus this bit for those that came later (the arrows, the
// right Ctrl, the keypad's Enter).
constexpr uint16_t kHostKeyExtended = 0x100;

struct HostInput {
    HostInputKind kind;
    HostWindow* window;
    uint32_t modifiers;
    int32_t x, y;
    int32_t value;         // a key, a character (one UTF-16 unit), a button or the wheel
    bool isRepeat;         // a key that is held, and its character
    bool isDouble;         // of kMouseDown: the second press of a double click
    bool isComposed;       // a character that an input method certainly wrote
    const char16_t* text;  // lives until the next HostInputNext, as do the candidates
    const HostCandidates* candidates;
    int32_t caret;   // in that text
    int32_t marked;  // so many characters from there on are being converted
};

bool HostInputNext(HostInput& input);        // false: nothing is waiting
void HostInputWait(uint32_t ms);             // until there is input, or HostInputWake was called, or the time is over
void HostInputWake();                        // any thread
void HostInputPost(const HostInput& input);  // any thread: as if the user had done it. No text

bool HostKeyIsDown(uint16_t key);         // right now; any thread
uint32_t HostKeyModifiers();              // with the latest record that was taken
char16_t HostKeyCharacter(uint16_t key);  // what the user's layout prints on it; 0: nothing

void HostMouseCapture(HostWindow* window);  // it gets all moves until this is called with null
// For looking around: hides the cursor and holds it in its place until called with null.
void HostMouseLock(HostWindow* window);
void HostMouseGetPlace(int32_t& x, int32_t& y);  // on the screen
void HostMouseSetPlace(int32_t x, int32_t y);

// Where an input method shows its window: beside this rectangle in the focused window's picture.
void HostInputSetCaret(int32_t x, int32_t y, int32_t width, int32_t height);
void HostInputEnableText(bool isOn);  // on at first; off, no input method, and characters as the keys have them
void HostInputResetText();            // the input method gives up what isn't finished
