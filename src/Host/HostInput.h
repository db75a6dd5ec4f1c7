// The user's input, as a stream of records for the thread that owns the windows.
#pragma once

#include "Base/rtl/Types.h"

struct HostCandidates;
struct HostWindow;

enum class HostInputKind : uint32_t {
    kKeyDown,
    kKeyUp,
    kCharacter,  // follows its kKeyDown; Enter, Tab, Escape and Backspace send a character, too
    // From input methods (HostIme.h). They send finished text as kCharacter. All but kComposition need IBus.
    kComposition,  // the unfinished text; empty when there is none any more
    kErase,        // text to delete. x: its start, relative to the caret; value: its length
    kCandidates,   // the candidates to choose from; null: none any more
    kReading,      // text: how to read the unfinished text, or another hint; empty: hide it
    kMethod,       // text: the method's language, or empty; value: 0 if it passes letters on unchanged
    kMouseMove,    // x, y: the position in the window; while the mouse is locked, how far it moved
    kMouseDown,    // value: 0 left, 1 middle, 2 right, 3 and 4 the extra buttons
    kMouseUp,
    kMouseWheel,  // value: 120 for each notch, positive away from the user
    kMouseLeave,
    kCaptureLost,  // the mouse capture was taken away, not released
    kFocusGained,  // if the program has only one window, this also means that the program was activated
    kFocusLost,
    kMoved,    // x, y: the new position. Moves by the program itself aren't reported
    kResized,  // x, y: the new size, reported when it has stopped changing
    kMinimized,
    kRestored,
    kMaximized,
    kExposed,  // paint the window again
    kClose,    // the user wants to close the window; it stays until HostWindowClose
    kScreenChanged,
    kLayoutChanged,  // the keyboard's layout
};

enum HostModifiers : uint32_t {
    kHostShift = 1,
    kHostCtrl = 2,
    kHostAlt = 4,  // the left one; the right one types letters on many keyboards
    kHostCapsLock = 8,
    kHostNumLock = 16,
};

// Keys are identified by their position: the scan code of a PC keyboard, plus this bit for keys that were added later
// (the arrows, the right Ctrl, the keypad's Enter).
constexpr uint16_t kHostKeyExtended = 0x100;

struct HostInput {
    HostInputKind kind;
    HostWindow* window;
    uint32_t modifiers;
    int32_t x, y;
    int32_t value;         // a key, a character (one UTF-16 unit), a button or the wheel
    bool isRepeat;         // the key is held down; also set for its characters
    bool isDouble;         // kMouseDown: the second press of a double click
    bool isComposed;       // the character certainly comes from an input method
    const char16_t* text;  // valid until the next HostInputNext, like the candidates
    const HostCandidates* candidates;
    int32_t caret;         // index in `text`
    int32_t markedLength;  // how many characters from the caret on are being converted
};

bool HostInputNext(HostInput& input);  // false: nothing is waiting
void HostInputWait(uint32_t ms);       // until there is input, HostInputWake is called, or the time is up
void HostInputWake();                  // any thread may call this
// Adds a record as if the user had caused it. It can't have a text. Any thread may call this.
void HostInputPost(const HostInput& input);

bool HostKeyIsDown(uint16_t key);     // at this moment; any thread may call this
uint32_t HostInputLastModifiers();    // as of the latest record from HostInputNext
char16_t HostKeyLabel(uint16_t key);  // what the key has printed on it in the user's layout; 0: nothing

void HostMouseCapture(HostWindow* window);  // the window gets all mouse moves until this is called with null
// Hides the cursor and holds it in place, so that the player can turn the view with the mouse. Null: releases the
// cursor.
void HostMouseLock(HostWindow* window);
void HostMouseGetScreenPlace(int32_t& x, int32_t& y);
void HostMouseSetScreenPlace(int32_t x, int32_t y);

// Input methods show their windows beside this rectangle, given in coordinates of the focused window's picture.
void HostInputSetCaretInWindow(int32_t x, int32_t y, int32_t width, int32_t height);
// Turns input methods on or off. At first, they are on. While they are off, keys type their own characters.
void HostInputEnableIme(bool isOn);
void HostInputResetIme();  // the input method discards unfinished text
