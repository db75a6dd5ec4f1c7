#include "Engine/Event/EvtOs.h"

#include <bitset>
#include <cstring>
#include <limits>

#include "Engine/Event/EvtContext.h"
#include "Engine/Event/EvtInput.h"

namespace {

using Keys = std::bitset<kKeyCount>;

// The latest input from the windows, from which events are made.
struct {
    Keys keys;
    uint32_t modifiers;
    uint32_t buttons;
    uint32_t lookButtons;  // the buttons held for mouse look
    float x, y;
    EvtWindowSize window;
} s_input;

// The state that the game sees: only what the events dispatched so far have reported.
struct {
    Keys keys;
    uint32_t buttons;
    EvtWindowSize window;
} s_inputSeenByGame;

EvtImeState s_imeState;

// The data of kCapture.
constexpr EvtNumber kLookStarts = {0}, kLookEnds = {1};

void Add(EvtQueue& events, EvtType type) { EvtQueueAdd(events, type); }
template <class T>
void Add(EvtQueue& events, EvtType type, const T& data) {
    EvtQueueAdd(events, type, {&data, sizeof data});
}

template <class T>
T Read(const EvtRecord& event) {
    T data;
    std::memcpy(&data, event.data, sizeof data);
    return data;
}

uint32_t ModifierOf(OsKeyCode key) {
    switch (key) {
        case kKeyAlt: return kEvtAlt;
        case kKeyCtrl: return kEvtCtrl;
        case kKeyShift: return kEvtShift;
        default: return 0;
    }
}

void PressKey(EvtQueue& events, OsKeyCode key, uint32_t flags) {
    s_input.keys.set(key);
    s_input.modifiers |= ModifierOf(key);
    Add(events, EvtType::kKeyDown, EvtKey{key, flags, s_input.modifiers});
}

void ReleaseKey(EvtQueue& events, OsKeyCode key, uint32_t flags) {
    // Desktops may keep the press of Print Screen to themselves, and pass on only its release. So this adds the press.
    if (!s_input.keys[key] && key == kKeyPrintScreen) PressKey(events, key, 0);
    if (!s_input.keys[key]) return;
    s_input.keys.reset(key);
    s_input.modifiers &= ~ModifierOf(key);
    Add(events, EvtType::kKeyUp, EvtKey{key, flags, s_input.modifiers});
}

// Releases the keys when the window loses the focus, because another program will get the real releases.
void ReleaseAllKeys(EvtQueue& events) {
    s_input.modifiers = 0;
    for (uint32_t key = 0; key < kKeyCount; ++key)
        if (s_input.keys[key]) Add(events, EvtType::kKeyUp, EvtKey{OsKeyCode(key), 0, 0});
    s_input.keys.reset();
}

float Fraction(int32_t part, uint32_t whole) { return whole ? float(part) / float(whole) : 0; }

// Returns whether the mouse has moved.
bool SetPlace(const OsInputRecord& record) {
    float x = Fraction(record.x, s_input.window.width);
    float y = s_input.window.height ? 1 - Fraction(record.y, s_input.window.height) : 0;
    bool hasMoved = x != s_input.x || y != s_input.y;
    s_input.x = x;
    s_input.y = y;
    return hasMoved;
}

void AddMouse(EvtQueue& events, EvtType type, int32_t button, uint32_t flags = 0) {
    Add(events, type, EvtMouse{button, flags, s_input.x, s_input.y, s_input.buttons, s_input.modifiers});
}

void PressButton(EvtQueue& events, const OsInputRecord& record) {
    uint32_t button = 1u << record.value;
    if (s_input.buttons & button) return;
    if (s_input.lookButtons)
        s_input.x = std::numeric_limits<float>::infinity();  // tells handlers that the cursor is hidden
    else
        SetPlace(record);
    s_input.buttons |= button;
    AddMouse(events, EvtType::kMouseDown, record.value, record.flags);
}

void StopLooking(EvtQueue& events, uint32_t button) {
    s_input.lookButtons &= ~button;
    if (!s_input.lookButtons) OsInputCursorUnlock();
    Add(events, EvtType::kCapture, kLookEnds);
}

void ReleaseButton(EvtQueue& events, const OsInputRecord& record) {
    uint32_t button = 1u << record.value;
    if (!(s_input.buttons & button)) return;
    if (s_input.lookButtons & button)
        StopLooking(events, button);
    else
        SetPlace(record);
    s_input.buttons &= ~button;
    AddMouse(events, EvtType::kMouseUp, record.value);
}

void ReleaseAllButtons(EvtQueue& events) {
    // Handlers learn that mouse look has ended before they get the first released button.
    uint32_t held = std::exchange(s_input.buttons, 0);
    for (int32_t button = 0; button < kEvtButtons; ++button)
        if (s_input.lookButtons & 1u << button) StopLooking(events, 1u << button);
    for (int32_t button = 0; button < kEvtButtons; ++button)
        if (held & 1u << button) AddMouse(events, EvtType::kMouseUp, button);
}

void MoveMouse(EvtQueue& events, const OsInputRecord& record) {
    if (s_input.lookButtons) {
        float x = Fraction(record.x, s_input.window.width);
        float y = -Fraction(record.y, s_input.window.height);
        Add(events, EvtType::kMouseLook, EvtMouse{kEvtNoButton, 0, x, y, s_input.buttons, s_input.modifiers});
    } else if (SetPlace(record)) {
        AddMouse(events, EvtType::kMouseMove, kEvtNoButton);
    }
}

void TurnWheel(EvtQueue& events, const OsInputRecord& record) {
    if (s_input.lookButtons) return;
    SetPlace(record);
    AddMouse(events, EvtType::kMouseWheel, record.value);
}

void AddComposition(EvtQueue& events) {
    constexpr size_t kLongestText = 32'000;  // fits into one event
    const ImeComposition* composition = ImeGetEnabledEditBox();
    // A longer text was pasted after the composition had ended.
    if (!composition || composition->text.size() > kLongestText) return;
    std::u16string text = composition->text;
    text.resize((text.size() / 2 + 1) * 2);  // ends with one or two zeros, so that the runs after it are aligned
    auto textBytes = uint32_t(text.size() * sizeof(char16_t));
    auto runBytes = uint32_t(composition->runs.size() * sizeof(ImeRun));
    EvtComposition head{.start = composition->start,
                        .end = composition->end,
                        .caret = composition->caret,
                        .isComposing = composition->isComposing,
                        .isSingleCharacter = composition->isSingleCharacter,
                        .runCount = uint32_t(composition->runs.size()),
                        .textBytes = textBytes,
                        .runBytes = runBytes,
                        .size = textBytes + runBytes};
    EvtQueueAdd(events, EvtType::kComposition, {&head, sizeof head},
                {{text.data(), textBytes}, {composition->runs.data(), runBytes}});
}

// Queues the input method's candidates: the head, then their texts, each ending with a 0.
void AddCandidates(EvtQueue& events, EvtType type) {
    const ImeCandidates& candidates = ImeGetCandidates();
    std::u16string texts;
    for (const std::u16string& text : candidates.page) texts.append(text.c_str(), text.size() + 1);
    const EvtCandidates head{.isVertical = candidates.isVertical,
                             .total = candidates.total,
                             .firstLabel = 1,
                             .selected = int32_t(candidates.selected),
                             .pageStart = candidates.pageStart,
                             .pageSize = candidates.pageSize,
                             .count = uint32_t(candidates.page.size()),
                             .size = uint32_t(texts.size() * sizeof(char16_t))};
    EvtQueueAdd(events, type, {&head, sizeof head}, {{texts.data(), head.size}});
}

void AddReading(EvtQueue& events) {
    std::u16string cells;
    for (char16_t character : ImeGetReading()) cells += {character, u'\0'};
    const EvtReading head{.isHorizontal = 1,
                          .count = uint32_t(cells.size() / 2),
                          .firstError = -1,
                          .size = uint32_t(cells.size() * sizeof(char16_t))};
    EvtQueueAdd(events, EvtType::kReadingChanged, {&head, sizeof head}, {{cells.data(), head.size}});
}

}  // namespace

void EvtPumpWindowMessages(EvtQueue& events) {
    for (OsInputRecord record; OsInputNextRecord(record);) EvtOsInputToEvents(record, events);
}

void EvtOsInputToEvents(const OsInputRecord& record, EvtQueue& events) {
    auto character = [&] { return EvtCharacter{uint32_t(record.value), record.flags, s_input.modifiers}; };
    switch (record.kind) {
        case OsInputKind::kCharacter: return Add(events, EvtType::kCharacter, character());
        case OsInputKind::kImeCharacter: return Add(events, EvtType::kImeCharacter, character());
        case OsInputKind::kImeState:
            s_imeState = {.isKnown = uint32_t(record.x), .value = uint32_t(record.value), .flags = record.flags};
            return Add(events, EvtType::kImeState, s_imeState);
        case OsInputKind::kImeSelection:
            return Add(events, EvtType::kImeSelection,
                       EvtImeSelection{uint32_t(record.x), uint32_t(record.value), record.flags});
        case OsInputKind::kComposition: return AddComposition(events);
        case OsInputKind::kCandidatesOpened: return AddCandidates(events, EvtType::kCandidatesOpened);
        case OsInputKind::kCandidatesChanged: return AddCandidates(events, EvtType::kCandidatesChanged);
        case OsInputKind::kCandidatesClosed: return Add(events, EvtType::kCandidatesClosed);
        case OsInputKind::kReading: return AddReading(events);
        case OsInputKind::kReadingClosed: return Add(events, EvtType::kReadingClosed);
        case OsInputKind::kKeyDown: return PressKey(events, OsKeyCode(record.value), record.flags);
        case OsInputKind::kKeyUp: return ReleaseKey(events, OsKeyCode(record.value), record.flags);
        case OsInputKind::kMouseDown: return PressButton(events, record);
        case OsInputKind::kMouseUp: return ReleaseButton(events, record);
        case OsInputKind::kMouseMove: return MoveMouse(events, record);
        case OsInputKind::kMouseWheel: return TurnWheel(events, record);
        case OsInputKind::kMouseLeave: return Add(events, EvtType::kMouseLeave);
        case OsInputKind::kCaptureLost: return ReleaseAllButtons(events);
        case OsInputKind::kFocusGained:
            Add(events, EvtType::kActivate, EvtNumber{1});
            return Add(events, EvtType::kFocusGained);
        case OsInputKind::kFocusLost:
            ReleaseAllKeys(events);
            Add(events, EvtType::kActivate, EvtNumber{0});
            return Add(events, EvtType::kFocusLost);
        case OsInputKind::kMoved: return Add(events, EvtType::kWindowMoved, EvtWindowPlace{record.x, record.y});
        case OsInputKind::kResized:
            s_input.window = {uint32_t(record.x), uint32_t(record.y)};
            return Add(events, EvtType::kWindowSize, s_input.window);
        case OsInputKind::kClose: return Add(events, EvtType::kQuit);
        case OsInputKind::kDeviceFailed: return Add(events, EvtType::kDeviceFailed);
        case OsInputKind::kDeviceReset: return Add(events, EvtType::kDeviceReset);
        case OsInputKind::kTimer: return;
    }
}

void EvtOsTrack(const EvtRecord& event) {
    switch (event.type) {
        case EvtType::kKeyDown:
        case EvtType::kKeyUp:
            if (auto key = Read<EvtKey>(event).key; key < kKeyCount)  // a recording may hold anything
                s_inputSeenByGame.keys.set(key, event.type == EvtType::kKeyDown);
            break;
        case EvtType::kMouseDown:
        case EvtType::kMouseUp:
        case EvtType::kMouseMove:
        case EvtType::kMouseWheel: s_inputSeenByGame.buttons = Read<EvtMouse>(event).heldButtons; break;
        case EvtType::kWindowSize: s_inputSeenByGame.window = Read<EvtWindowSize>(event); break;
        default: break;
    }
}

bool EvtOsIsKeyDown(OsKeyCode key) {
    EdCheck(key < kKeyCount);
    return s_inputSeenByGame.keys[key];
}
bool EvtOsIsKeyToggled(OsKeyCode key) {
    EdCheck(key == kKeyCapsLock);
    return OsInputIsCapsLockOn();
}
bool EvtOsIsButtonDown(uint32_t button) {
    EdCheck(button < kEvtButtons);
    return s_inputSeenByGame.buttons >> button & 1;
}
EvtWindowSize EvtOsGetWindowSize() { return s_inputSeenByGame.window; }

void EvtOsSetImeState(const EvtImeState& state) { s_imeState = state; }
uint32_t EvtOsGetImeValue() { return s_imeState.value; }
uint32_t EvtOsGetImeFlags() { return s_imeState.flags; }

void EvtOsCaptureMouse(uint32_t button) {
    EvtContext* context = EvtGetContext();
    if (context->isPlayback) return;
    EdCheck(EvtOsIsButtonDown(button));
    uint32_t bit = 1u << button;
    bool isStillHeld = s_input.buttons & bit, isLooking = s_input.lookButtons & bit;
    if (!isStillHeld || isLooking) return;
    bool isLocked = OsInputCursorLock();
    if (!isLocked) return;
    s_input.lookButtons |= bit;
    Add(context->events, EvtType::kCapture, kLookStarts);
}
