#include "Engine/Frame/FrKey.h"

#include <algorithm>
#include <numeric>
#include <unordered_map>

#include "Base/rtl/Pool.h"
#include "Engine/Frame/FrIntern.h"

namespace {

constexpr uint32_t kRegistered = 0x40;  // set in the flags of every registration
constexpr uint32_t kHookCode = 0xFFFFFFFF;

using KeyNodes = List<FrKeyNode, &FrKeyNode::ofCode>;
Pool<FrKeyNode> s_pool;
std::unordered_map<uint32_t, KeyNodes> s_registrations;  // by code
KeyNodes s_hooks;

struct HeldKey {
    bool isDown = false;
    KeyNodes receivers;  // the frames that got the press, and will get the release
};
HeldKey s_keys[kKeyCount];

struct Modal {
    HFrame frame;
    HFrame focusBefore;
};
std::vector<Modal> s_modals;
HFrame s_focus = 0;
uint32_t s_imeLanguage = 0;

FrKeyBindings s_bindings = [] {
    FrKeyBindings bindings;
    std::iota(bindings.begin(), bindings.end(), 0);
    return bindings;
}();

bool IsEligible(HFrame frame) {
    const FrameRecord* record = IFrameFind(frame);
    if (!record || !IFrameIsSeen(*record) || !FrameIsEnabledInTree(frame)) return false;
    return frame == s_focus || s_modals.empty() || FrameContains(s_modals.back().frame, frame);
}

// A frame that may get a key, and the code that it gets: the key's own code or a command.
struct Receiver {
    HFrame frame = 0;
    uint32_t code = 0;
    uint32_t flags = 0;
};

bool IsFunctionKey(uint32_t code) { return code >= kKeyF1 && code < kKeyF1 + 12; }

// Whether `candidate` gets the key rather than `current`.
bool IsPreferred(const Receiver& candidate, const Receiver& current, uint32_t key) {
    if (!IsEligible(candidate.frame)) return false;
    if (!IsEligible(current.frame)) return true;
    const uint32_t differing = candidate.flags ^ current.flags;
    // Function keys go to frames that registered for them, even if another frame has the focus.
    if (IsFunctionKey(key) && differing & kRegistered) return candidate.flags & kRegistered;
    if (differing & kFrKeyFirst) return candidate.flags & kFrKeyFirst;
    if (current.frame == s_focus) return false;
    if (candidate.frame == s_focus) return true;
    if (differing & kFrKeyAnyModifiers) return current.flags & kFrKeyAnyModifiers;
    return IFrameCacheGetDrawLevel(IFrameGetRecord(current.frame)) <
           IFrameCacheGetDrawLevel(IFrameGetRecord(candidate.frame));
}

bool FitsModifiers(uint32_t flags, uint32_t code, uint32_t modifiers) {
    if (flags & kFrKeyAnyModifiers) return true;
    uint32_t required = 0;
    if (flags & kFrKeyAlt || code == kKeyAlt) required |= kEvtAlt;
    if (flags & kFrKeyCtrl || code == kKeyCtrl) required |= kEvtCtrl;
    if (flags & kFrKeyShift || code == kKeyShift) required |= kEvtShift;
    return modifiers == required;
}

Receiver FindRegistered(uint32_t code, uint32_t modifiers) {
    Receiver best;
    auto found = s_registrations.find(code);
    if (found == s_registrations.end()) return best;
    for (const FrKeyNode* node : found->second) {
        const Receiver candidate = {node->frame->handle, code, node->flags};
        if (FitsModifiers(node->flags, code, modifiers) && IsPreferred(candidate, best, code)) best = candidate;
    }
    return best;
}

Receiver FindReceiver(const EvtKey& event) {
    Receiver receiver = {s_focus, event.key};  // gets the key if no other frame does, even if it isn't eligible
    auto challenge = [&](uint32_t code) {
        const Receiver registered = FindRegistered(code, event.modifiers);
        if (IsPreferred(registered, receiver, event.key)) receiver = registered;
    };
    challenge(event.key);
    if (s_bindings[event.key] != event.key) challenge(s_bindings[event.key]);
    return receiver;
}

void Send(FrameRecord& frame, uint32_t code, const FrameKeyMsg& msg) { IFrameMsgSend(frame, code, &msg); }

// The only flag of keys and characters is kOsInputRepeat. kFrKeyUp passes it on, too.
bool IsRepeat(uint32_t flags) { return flags != 0; }

void Lift(FrKeyNode* node, bool isRepeat, uint32_t modifiers) {
    FrameRecord& frame = *node->frame;
    const FrameKeyMsg msg = {node->code, isRepeat, modifiers};
    s_pool.Free(node);
    Send(frame, kFrKeyUp, msg);
}

void LiftAllOf(FrameRecord& frame) {
    const HFrame handle = frame.handle;
    while (FrameIsValid(handle) && !frame.heldKeys.IsEmpty()) Lift(frame.heldKeys.First(), false, 0);
}

void SendToFocus(uint32_t code, const void* data) {
    if (IsEligible(s_focus)) IFrameMsgSend(IFrameGetRecord(s_focus), code, data);
}

FrameKeyMsg CharacterOf(const void* data) {
    auto& event = *static_cast<const EvtCharacter*>(data);
    return {event.character & 0xFFFF, IsRepeat(event.flags), event.modifiers};
}

void OnKeyDown(const EvtInfo&, const void* data) { IFrameKeyPress(*static_cast<const EvtKey*>(data)); }
void OnKeyUp(const EvtInfo&, const void* data) { IFrameKeyLift(*static_cast<const EvtKey*>(data)); }

void OnCharacter(const EvtInfo&, const void* data) {
    const FrameKeyMsg msg = CharacterOf(data);
    Receiver hook;
    for (const FrKeyNode* node : s_hooks) {
        const Receiver candidate = {node->frame->handle, kHookCode, node->flags};
        if (IsPreferred(candidate, hook, kHookCode)) hook = candidate;
    }
    if (hook.frame) {
        if (!msg.isRepeat || hook.flags & kFrKeyRepeats) Send(IFrameGetRecord(hook.frame), kFrCharacter, msg);
    } else if (s_focus && !IFrameGetRecord(s_focus).heldKeys.IsEmpty()) {
        SendToFocus(kFrCharacter, &msg);  // only a frame that got a key press gets its character
    }
}

void OnImeCharacter(const EvtInfo&, const void* data) {
    const FrameKeyMsg msg = CharacterOf(data);
    SendToFocus(kFrCharacter, &msg);
}

void OnImeState(const EvtInfo&, const void* data) {
    const uint32_t language = static_cast<const EvtImeState*>(data)->flags;  // an ImeLanguage
    const FrChange change = {s_imeLanguage, language};
    s_imeLanguage = language;
    SendToFocus(kFrImeState, data);
    if (change.now != change.before) FrameBroadcastCode(kFrImeChanged, &change);
}

void OnReading(const EvtInfo&, const void* data) {
    const bool isOpen = static_cast<const EvtReading*>(data)->count != 0;
    SendToFocus(isOpen ? kFrReadingChanged : kFrReadingClosed, data);
}

template <uint32_t Code>
void PassOn(const EvtInfo&, const void* data) {
    SendToFocus(Code, data);
}

template <class Fits>
void RemoveRegistrations(HFrame frame, Fits fits) {
    for (FrKeyNode* node : IFrameGetRecord(frame).keyRegistrations)
        if (fits(*node)) s_pool.Free(node);
}

void AddRegistration(HFrame frame, KeyNodes& list, uint32_t code, uint32_t flags) {
    FrameRecord& record = IFrameGetRecord(frame);
    FrKeyNode* node = s_pool.Alloc(code, flags, &record);
    list.InsertLast(node);
    record.keyRegistrations.InsertLast(node);
}

// Returns the lowest modal frame that keeps `frame` from getting input, or null.
Modal* FindModalOver(HFrame frame) {
    // Search from the top. All modal frames above the one that contains `frame` are in the way.
    auto around = std::ranges::find_if(s_modals.rbegin(), s_modals.rend(),
                                       [&](const Modal& modal) { return FrameContains(modal.frame, frame); });
    if (around == s_modals.rbegin()) return nullptr;
    auto above = std::prev(around);
    return &*above;
}

// Gives the focus back to the frame that had it before the modal frame opened. If another modal frame is above, the
// focus comes back when that one closes, unless another frame will get it then.
void CloseModal(HFrame frame) {
    auto closed = std::ranges::find(s_modals, frame, &Modal::frame);
    if (closed == s_modals.end()) return;
    const HFrame focus = closed->focusBefore;
    auto above = s_modals.erase(closed);
    if (above == s_modals.end())
        FrameSetFocus(focus);
    else if (!above->focusBefore)
        above->focusBefore = focus;
}

}  // namespace

std::span<const FrEventHandler> IFrameKeyGetHandlers() {
    static constexpr FrEventHandler kHandlers[] = {
        {EvtType::kKeyDown, OnKeyDown},
        {EvtType::kKeyUp, OnKeyUp},
        {EvtType::kCharacter, OnCharacter},
        {EvtType::kImeCharacter, OnImeCharacter},
        {EvtType::kImeState, OnImeState},
        {EvtType::kReadingChanged, OnReading},
        {EvtType::kReadingClosed, PassOn<kFrReadingClosed>},
        {EvtType::kCandidatesOpened, PassOn<kFrCandidatesOpened>},
        {EvtType::kCandidatesChanged, PassOn<kFrCandidatesChanged>},
        {EvtType::kCandidatesClosed, PassOn<kFrCandidatesClosed>},
        {EvtType::kImeSelection, PassOn<kFrImeSelection>},
        {EvtType::kComposition, PassOn<kFrComposition>},
    };
    return kHandlers;
}

void IFrameKeyPress(const EvtKey& event) {
    EdCheck(event.key < kKeyCount);
    if (event.key == kKeyEscape && IFrameMouseCancelDragOrPopup()) return;
    HeldKey& held = s_keys[event.key];
    const bool isRepeat = IsRepeat(event.flags);
    if (!isRepeat && std::exchange(held.isDown, true)) return;

    const Receiver receiver = FindReceiver(event);
    if (!receiver.frame) return;
    if (isRepeat && receiver.frame != s_focus && !(receiver.flags & kFrKeyRepeats)) return;
    FrameRecord& frame = IFrameGetRecord(receiver.frame);
    if (!isRepeat) {
        FrKeyNode* node = s_pool.Alloc(receiver.code, receiver.flags, &frame);
        held.receivers.InsertLast(node);
        frame.heldKeys.InsertLast(node);
    }
    Send(frame, kFrKeyDown, {receiver.code, isRepeat, event.modifiers});
}

void IFrameKeyLift(const EvtKey& event) {
    EdCheck(event.key < kKeyCount);
    HeldKey& held = s_keys[event.key];
    held.isDown = false;
    while (FrKeyNode* node = held.receivers.First()) Lift(node, IsRepeat(event.flags), event.modifiers);
}

void IFrameKeyModalInitFromStyle(FrameRecord& frame) {
    if (!(frame.style & kFrModal)) return;
    s_modals.push_back({frame.handle, s_focus});
    FrameSetFocus(0);
}

void IFrameKeyOnFrameState(FrameRecord& frame, uint32_t oldState) {
    const HFrame handle = frame.handle;
    if (IFrameSeenChanged(oldState, frame.state) && s_focus && !IFrameIsSeen(IFrameGetRecord(s_focus)))
        FrameSetFocus(0);
    const bool isNewlyDisabled = FrameIsValid(handle) && frame.state & ~oldState & kFrIsDisabled;
    if (isNewlyDisabled) LiftAllOf(frame);
}

void IFrameKeyForget(FrameRecord& frame) {
    const HFrame handle = frame.handle;
    for (Modal& modal : s_modals)
        if (modal.focusBefore == handle) modal.focusBefore = 0;
    if (frame.style & kFrModal) CloseModal(handle);
    if (s_focus == handle) FrameSetFocus(0);
    if (!FrameIsValid(handle)) return;
    FrameKeyUnregisterAll(handle);
    LiftAllOf(frame);
}

bool FrameSetFocus(HFrame frame) {
    if (frame == s_focus) return true;
    if (frame && !IFrameIsSeen(IFrameGetRecord(frame))) return false;
    IFrameMoveMark(s_focus, frame, kFrHasFocus, kFrFocusChanged);
    return true;
}

HFrame FrameGetFocus() { return s_focus; }

bool FrameSetFocusNowOrAfterModal(HFrame frame) {
    Modal* over = FindModalOver(frame);
    if (!over) return FrameSetFocus(frame);
    if (!IFrameIsSeen(IFrameGetRecord(frame))) return false;
    over->focusBefore = frame;
    return true;
}

bool FrameHoldsFocusNowOrAfterModal(HFrame frame) {
    const Modal* over = FindModalOver(frame);
    return FrameContains(frame, over ? over->focusBefore : s_focus);
}

void FrameKeyRegister(HFrame frame, uint32_t code, uint32_t flags) {
    flags |= kRegistered;
    for (const FrKeyNode* node : IFrameGetRecord(frame).keyRegistrations)
        if (node->code == code && (node->flags == flags || node->flags & kFrKeyAnyModifiers)) return;
    if (flags & kFrKeyAnyModifiers)
        RemoveRegistrations(frame, [&](const FrKeyNode& node) { return node.code == code; });
    AddRegistration(frame, s_registrations[code], code, flags);
}

void FrameKeyUnregister(HFrame frame, uint32_t code, uint32_t flags) {
    RemoveRegistrations(
        frame, [&](const FrKeyNode& node) { return node.code == code && (node.flags & ~kRegistered) == flags; });
}

void FrameKeyUnregisterAll(HFrame frame) {
    RemoveRegistrations(frame, [](const FrKeyNode&) { return true; });
}

void FrameKeyHookSet(HFrame frame, uint32_t flags) {
    FrameKeyHookRemove(frame);
    AddRegistration(frame, s_hooks, kHookCode, flags);
}

void FrameKeyHookRemove(HFrame frame) {
    RemoveRegistrations(frame, [](const FrKeyNode& node) { return node.code == kHookCode; });
}

void FrameKeySetBindings(const FrKeyBindings& bindings) {
    s_bindings = bindings;
    FrameBroadcastCode(kFrKeysChanged);
}

const FrKeyBindings& FrameKeyGetBindings() { return s_bindings; }

bool FrameKeyFindBinding(uint32_t command, uint32_t& iterator, OsKeyCode& key) {
    while (iterator < kKeyCount) {
        key = OsKeyCode(iterator++);
        if (s_bindings[key] == command) return true;
    }
    return false;
}
