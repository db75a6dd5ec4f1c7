// The player's input: the data of the input events, and the state of keys, mouse and window according to the events so
// far. Only for the game thread.
#pragma once

#include "Engine/Event/Evt.h"
#include "Platform/OsInput.h"

enum EvtModifiers : uint32_t { kEvtAlt = 1, kEvtCtrl = 2, kEvtShift = 4 };

// The data of kCharacter, and of kImeCharacter, which an input method sends without a key press.
struct EvtCharacter {
    uint32_t character;  // a UTF-16 code unit
    uint32_t flags;      // OsInputFlags
    uint32_t modifiers;
};
struct EvtKey {  // kKeyDown, kKeyUp
    OsKeyCode key;
    uint32_t flags;
    uint32_t modifiers;
};

enum EvtMouseButton : int32_t { kEvtLeftButton, kEvtMiddleButton, kEvtRightButton };
constexpr int32_t kEvtButtons = 5;  // these three and two extra ones
constexpr int32_t kEvtNoButton = 5;
enum EvtHeldButtons : uint32_t { kEvtLeftHeld = 1, kEvtMiddleHeld = 2, kEvtRightHeld = 4 };

// Positions range from 0 to 1, starting at the window's lower left corner.
struct EvtMouse {    // kMouseMove, kMouseDown, kMouseUp, kMouseWheel, kMouseLook
    int32_t button;  // EvtMouseButton; in kMouseWheel: 120 for each notch, positive away from the player
    uint32_t flags;
    float x, y;            // kMouseLook: the motion. kMouseDown during mouse look: x is infinite
    uint32_t heldButtons;  // EvtHeldButtons
    uint32_t modifiers;
};

struct EvtWindowPlace {  // kWindowMoved
    int32_t x, y;
};
struct EvtWindowSize {  // kWindowSize; 0 while the window is minimized
    uint32_t width, height;
};

// Text from input methods, for the edit box that has the focus. Records with a `size` are followed by that many bytes.
struct EvtImeState {   // kImeState
    uint32_t isKnown;  // 1: `value` comes from the input method itself; 0: it is assumed
    uint32_t value;    // 1: the input method is on
    uint32_t flags;    // ImeLanguage
};
struct EvtImeSelection {  // kImeSelection
    uint32_t caret;       // equals `start` or `end`
    uint32_t start, end;
};
struct EvtComposition {  // kComposition: the box's whole text, including the part that is being composed
    const char16_t* Text() const { return reinterpret_cast<const char16_t*>(this + 1); }
    const ImeRun* Runs() const {
        return reinterpret_cast<const ImeRun*>(reinterpret_cast<const char*>(this + 1) + textBytes);
    }

    uint32_t start, end, caret;
    uint32_t isComposing;
    uint32_t isSingleCharacter;  // a syllable that is still being composed
    uint32_t runCount;
    uint32_t textBytes, runBytes;  // the text ends with one or two zeros
    uint32_t size;                 // textBytes + runBytes
};
struct EvtCandidates {  // kCandidatesOpened, kCandidatesChanged: one page of candidates, each text ending with a 0
    uint32_t isVertical;
    uint32_t total;
    uint32_t firstLabel;
    int32_t selected;  // -1: none
    uint32_t pageStart, pageSize;
    uint32_t count;
    uint32_t size;
};
struct EvtReading {  // kReadingChanged: the characters follow, each with a 0 after it
    uint32_t isHorizontal;
    uint32_t count;
    int32_t firstError;  // -1: none
    uint32_t size;
};

// The state of keys, mouse and window, according to the events so far.
bool EvtOsIsKeyDown(OsKeyCode key);
bool EvtOsIsKeyToggled(OsKeyCode key);  // only for kKeyCapsLock
bool EvtOsIsButtonDown(uint32_t button);
EvtWindowSize EvtOsGetWindowSize();

// The latest state that the input method or the edit box with the focus has reported.
void EvtOsSetImeState(const EvtImeState& state);
uint32_t EvtOsGetImeValue();
uint32_t EvtOsGetImeFlags();

// Starts mouse look: while `button` is held, the cursor is hidden and kMouseLook reports the motion.
void EvtOsCaptureMouse(uint32_t button);
