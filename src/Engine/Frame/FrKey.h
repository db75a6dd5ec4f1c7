// Keys in frames: the focus, and frames that hear of keys without having it.
//
// A key goes to one frame: the one with the focus, or one that registered for the key or for the command that the
// player has put on it. Its release goes to the same frame. While a modal frame is open, only it and what stands in it
// get keys.
#pragma once

#include <array>

#include "Engine/Event/EvtInput.h"  // EvtOsIsKeyDown, EvtOsIsKeyToggled
#include "Engine/Frame/FrTypes.h"

struct FrameKeyMsg {
    uint32_t code;  // an OsKeyCode or, from kKeyCount on, a command; kFrChar: a UTF-16 unit
    bool isRepeat;
    uint32_t modifiers;  // EvtModifiers
};

bool FrameSetFocus(HFrame frame);  // 0: nobody has it. False: the frame can't be seen
HFrame FrameGetFocus();
// The same for frames that modal ones may lie over: the focus is theirs when those have gone.
bool FrameOfferFocus(HFrame frame);
bool FrameHoldsFocus(HFrame frame);  // or one that stands in it does

enum FrKeyFlags : uint32_t {
    kFrKeyFirst = 0x1,  // before the frame that has the focus
    kFrKeyAlt = 0x2,    // these three: only together with them, and without any other
    kFrKeyCtrl = 0x8,
    kFrKeyShift = 0x20,
    kFrKeyAnyModifiers = 0x4,
    kFrKeyRepeats = 0x10,  // also while it is held
};
void FrameKeyRegister(HFrame frame, uint32_t code, uint32_t flags = 0);
void FrameKeyUnregister(HFrame frame, uint32_t code, uint32_t flags = 0);  // with the same flags
void FrameKeyUnregisterAll(HFrame frame);

// All characters that are typed come to this frame, and to no other.
void FrameKeyHookSet(HFrame frame, uint32_t flags = 0);
void FrameKeyHookRemove(HFrame frame);

// Which command each key gives; at first its own code.
using FrKeyBindings = std::array<uint32_t, kKeyCount>;
void FrameKeySetBindings(const FrKeyBindings& bindings);
const FrKeyBindings& FrameKeyGetBindings();
// One key after another that gives the command; `iterator` starts at 0. False: no more.
bool FrameKeyFindBinding(uint32_t command, uint32_t& iterator, OsKeyCode& key);
