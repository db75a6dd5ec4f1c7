// What the player does: the records of the input events, and the state of keys, mouse and window as the events have
// shown it so far. For the game thread.
#pragma once

#include "Engine/Event/Evt.h"
#include "Platform/OsInput.h"

enum EvtModifiers : uint32_t { kEvtAlt = 1, kEvtCtrl = 2, kEvtShift = 4 };

struct EvtCharacter {    // kCharacter; kImeCharacter: it came without a key of its own
    uint32_t character;  // a UTF-16 unit
    uint32_t flags;      // OsInputFlags
    uint32_t modifiers;
};
struct EvtKey {  // kKeyDown, kKeyUp
    OsKeyCode key;
    uint32_t flags;
    uint32_t modifiers;
};

// Places count from 0 to 1, from the window's lower left corner.
constexpr int32_t kEvtNoButton = 5;
constexpr int32_t kEvtButtons = 5;  // left, middle, right and two extra ones
struct EvtMouse {                   // kMouseMove, kMouseDown, kMouseUp, kMouseWheel, kMouseLook
    int32_t button;                 // kMouseWheel: 120 for each notch, positive away from the player
    uint32_t flags;
    float x, y;  // kMouseLook: the motion. Infinite x: pressed while the mouse looks around
    uint32_t heldButtons;
    uint32_t modifiers;
};

struct EvtWindowPlace {  // kWindowMoved
    int32_t x, y;
};
struct EvtWindowSize {  // kWindowSize; 0 while it is minimized
    uint32_t width, height;
};

// Text from input methods, for the edit box that has the focus. Their texts follow these records.
struct EvtImeState {  // kImeState
    uint32_t source;
    uint32_t value;  // it is on
    uint32_t flags;  // ImeLanguage
};
struct EvtImeSelection {  // kImeSelection
    uint32_t activeEnd, start, end;
};
struct EvtComposition {  // kComposition: the box's whole text, with what is being composed in its place
    const char16_t* Text() const { return reinterpret_cast<const char16_t*>(this + 1); }
    const ImeRun* Runs() const {
        return reinterpret_cast<const ImeRun*>(reinterpret_cast<const char*>(this + 1) + textSize);
    }

    uint32_t start, end, caret;
    uint32_t isComposing;
    uint32_t isSingleCharacter;  // a syllable that is still growing
    uint32_t runCount;
    uint32_t textSize, runSize;  // bytes; the text ends with one or two zeros
    uint32_t size;               // of both
};
struct EvtCandidates {  // kCandidatesOpened, kCandidatesChanged: one page of them, each text with its zero
    uint32_t isVertical;
    uint32_t total;
    uint32_t firstLabel;
    int32_t selected;  // -1: none
    uint32_t pageStart, pageSize;
    uint32_t count;
    uint32_t size;
};
struct EvtReading {  // kReadingChanged: characters, each with a zero
    uint32_t isHorizontal;
    uint32_t count;
    int32_t firstError;  // -1: none
    uint32_t size;
};

// As the events have shown it.
bool EvtOsIsKeyDown(OsKeyCode key);
bool EvtOsIsKeyToggled(OsKeyCode key);  // Caps Lock alone can be asked for
bool EvtOsIsButtonDown(uint32_t button);
EvtWindowSize EvtOsGetWindowSize();

// What the edit box with the focus told last, for the windows that show it.
void EvtOsSetImeState(const EvtImeState& state);
uint32_t EvtOsGetImeValue();
uint32_t EvtOsGetImeFlags();

// Looking around: as long as the button is held, the cursor is hidden and kMouseLook tells the motion.
void EvtOsCaptureMouse(uint32_t button);
