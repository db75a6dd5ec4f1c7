// Keys in frames: the focus, and how frames get keys without it.
//
// A key press goes to one frame: the one with the focus, or one that registered for the key or for the command that the
// player has assigned to it. The release goes to the same frame. While a modal frame is open, only it and the frames
// inside it get keys.
#pragma once

#include <array>

#include "Engine/Event/EvtInput.h"  // EvtOsIsKeyDown, EvtOsIsKeyToggled
#include "Engine/Frame/FrTypes.h"

struct FrameKeyMsg {
    uint32_t code;  // an OsKeyCode or, from kKeyCount on, a command; kFrCharacter: a UTF-16 unit
    bool isRepeat;
    uint32_t modifiers;  // EvtModifiers
};

bool FrameSetFocus(HFrame frame);  // frame 0: no frame gets the focus; false: the frame isn't visible
HFrame FrameGetFocus();
// Returns false only if the frame isn't visible. Unlike with FrameSetFocus, a frame below a modal one gets the focus
// when the modal one closes.
bool FrameSetFocusNowOrAfterModal(HFrame frame);
// Whether the focus is on this frame or inside it, or will be once the modal frames above it have closed.
bool FrameHoldsFocusNowOrAfterModal(HFrame frame);

enum FrKeyFlags : uint32_t {
    kFrKeyFirst = 0x1,  // gets the key before the frame with the focus does
    // These modifiers have to be held, and no others. Such a frame gets the key before one with kFrKeyAnyModifiers.
    kFrKeyAlt = 0x2,
    kFrKeyCtrl = 0x8,
    kFrKeyShift = 0x20,
    kFrKeyAnyModifiers = 0x4,
    kFrKeyRepeats = 0x10,  // also gets the key's repeats while it is held
};
void FrameKeyRegister(HFrame frame, uint32_t code, uint32_t flags = 0);
void FrameKeyUnregister(HFrame frame, uint32_t code, uint32_t flags = 0);  // with the flags of the registration
void FrameKeyUnregisterAll(HFrame frame);

// Sends all typed characters to this frame, wherever the focus is. `flags` can be kFrKeyFirst and kFrKeyRepeats.
void FrameKeyHookSet(HFrame frame, uint32_t flags = 0);
void FrameKeyHookRemove(HFrame frame);

// The command of each key. By default, this is the key's own code.
using FrKeyBindings = std::array<uint32_t, kKeyCount>;
void FrameKeySetBindings(const FrKeyBindings& bindings);
const FrKeyBindings& FrameKeyGetBindings();
// Finds the keys that give `command`, one with each call. `iterator` starts at 0. Returns false when there are no more.
bool FrameKeyFindBinding(uint32_t command, uint32_t& iterator, OsKeyCode& key);
