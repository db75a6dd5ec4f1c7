#include "Platform/OsInput.h"

#include <algorithm>
#include <deque>
#include <utility>

#include "Base/rtl/Assign.h"
#include "Host/HostWindow.h"

namespace {

struct Attached {
    HostWindow* window;
    OsInputProc procedure;
    UserWord owner;
};
std::vector<Attached> s_windows;
std::deque<OsInputRecord> s_records;  // the game's queue

HostWindow* s_captor;  // the window in which buttons are held
uint32_t s_heldButtons;
bool s_isAfterKeyPress;  // apart from characters, the latest input was the press of a key

// The scan codes of the keys. Each row of the first table stands for several keys with consecutive codes.
constexpr struct {
    uint16_t scanCode;
    std::string_view keys;
} kCharacterKeys[] = {{0x02, "1234567890"}, {0x10, "QWERTYUIOP"}, {0x1E, "ASDFGHJKL"}, {0x2C, "ZXCVBNM"}};

constexpr struct {
    uint16_t scanCode;
    uint32_t key;
    uint16_t count = 1;  // how many keys with consecutive codes the row stands for
} kOtherKeys[] = {
    // Two keys are kKeyHangul: the Kana key of Japanese keyboards (0x70), and the Hangul key of Korean ones (0xF2).
    {0x01, kKeyEscape},    {0x0C, kKeyMinus},        {0x0D, kKeyEquals},       {0x0E, kKeyBackspace},
    {0x0F, kKeyTab},       {0x1A, kKeyLeftBracket},  {0x1B, kKeyRightBracket}, {0x1C, kKeyEnter},
    {0x1D, kKeyCtrl},      {0x27, kKeySemicolon},    {0x28, kKeyQuote},        {0x29, kKeyBackQuote},
    {0x2A, kKeyShift},     {0x2B, kKeyBackslash},    {0x33, kKeyComma},        {0x34, kKeyPeriod},
    {0x35, kKeySlash},     {0x36, kKeyShift},        {0x37, kKeyPadStar},      {0x38, kKeyAlt},
    {0x39, kKeySpace},     {0x3A, kKeyCapsLock},     {0x3B, kKeyF1, 10},       {0x47, kKeyPad0 + 7, 3},
    {0x4A, kKeyPadMinus},  {0x4B, kKeyPad0 + 4, 3},  {0x4E, kKeyPadPlus},      {0x4F, kKeyPad0 + 1, 3},
    {0x52, kKeyPad0},      {0x53, kKeyPadPeriod},    {0x57, kKeyF1 + 10, 2},   {0x70, kKeyHangul},
    {0xF1, kKeyHanja},     {0xF2, kKeyHangul},       {0x11C, kKeyPadEnter},    {0x11D, kKeyRightCtrl},
    {0x135, kKeyPadSlash}, {0x137, kKeyPrintScreen}, {0x138, kKeyRightAlt},    {0x145, kKeyNumLock},
    {0x147, kKeyHome},     {0x148, kKeyUp},          {0x149, kKeyPageUp},      {0x14B, kKeyLeft},
    {0x14D, kKeyRight},    {0x14F, kKeyEnd},         {0x150, kKeyDown},        {0x151, kKeyPageDown},
    {0x152, kKeyInsert},   {0x153, kKeyDelete},
};

OsKeyCode KeyOf(int32_t scanCode) {
    for (const auto& row : kCharacterKeys) {
        const int32_t index = scanCode - row.scanCode;
        if (index >= 0 && size_t(index) < row.keys.size()) return OsKeyCode(row.keys[size_t(index)]);
    }
    for (const auto& row : kOtherKeys) {
        const int32_t index = scanCode - row.scanCode;
        if (index >= 0 && index < row.count) return OsKeyCode(row.key + uint32_t(index));
    }
    return kKeyUnknown;
}

// Calls `test` with each scan code of a key until it returns true. kHostKeyExtended is the highest bit of these codes.
template <class Test>
bool AnyScanCode(OsKeyCode key, Test test) {
    for (uint16_t scanCode = 1; scanCode < 2 * kHostKeyExtended; ++scanCode)
        if (KeyOf(scanCode) == key && test(scanCode)) return true;
    return false;
}

// Inputs that become records without any changes.
constexpr struct {
    HostInputKind from;
    OsInputKind to;
} kPlainKinds[] = {
    {HostInputKind::kMouseMove, OsInputKind::kMouseMove},   {HostInputKind::kMouseWheel, OsInputKind::kMouseWheel},
    {HostInputKind::kMouseLeave, OsInputKind::kMouseLeave}, {HostInputKind::kFocusGained, OsInputKind::kFocusGained},
    {HostInputKind::kFocusLost, OsInputKind::kFocusLost},   {HostInputKind::kMoved, OsInputKind::kMoved},
    {HostInputKind::kResized, OsInputKind::kResized},       {HostInputKind::kClose, OsInputKind::kClose},
};

bool TranslateKey(const HostInput& input, OsInputRecord& record) {
    record = {.kind = input.kind == HostInputKind::kKeyDown ? OsInputKind::kKeyDown : OsInputKind::kKeyUp,
              .value = int32_t(KeyOf(input.value)),
              .flags = input.isRepeat ? kOsInputRepeat : 0u};
    // Alt+Enter and Alt+F4 are meant for the window, so the game only gets their release.
    bool isForWindow = (input.modifiers & kHostAlt) && (record.value == kKeyEnter || record.value == kKeyF1 + 3);
    return record.kind == OsInputKind::kKeyUp || !isForWindow;
}

bool TranslateCharacter(const HostInput& input, OsInputRecord& record) {
    bool isControl = input.value < 0x20 || input.value == 0x7F;
    const bool isTyped = s_isAfterKeyPress && !input.isComposed;  // the characters of a key follow its press
    // A key pressed with Alt or Ctrl is a command. An input method may still write text while Ctrl is held.
    if (isControl || (input.modifiers & kHostAlt) || (isTyped && input.modifiers & kHostCtrl)) return false;
    auto character = char16_t(input.value);
    if (!isTyped && ImeSkipLate(character)) return false;
    const bool isCommitted = !isTyped && ImeCommitCharacter(character);  // it is in the edit box's text now
    record = {.kind = isTyped       ? OsInputKind::kCharacter
                      : isCommitted ? OsInputKind::kComposition
                                    : OsInputKind::kImeCharacter,
              .value = character,
              .flags = input.isRepeat ? kOsInputRepeat : 0u};
    return true;
}

// While any button is held, the window gets all mouse input, even from outside.
bool TranslateButton(const HostInput& input, OsInputRecord& record) {
    bool isDown = input.kind == HostInputKind::kMouseDown;
    uint32_t button = 1u << input.value;
    uint32_t held = isDown ? s_heldButtons | button : s_heldButtons & ~button;
    const bool isAnyHeld = held != 0, wasAnyHeld = s_heldButtons != 0;
    if (isAnyHeld != wasAnyHeld) {
        s_captor = isAnyHeld ? input.window : nullptr;
        HostMouseCapture(s_captor);
    }
    s_heldButtons = held;
    record = {.kind = isDown ? OsInputKind::kMouseDown : OsInputKind::kMouseUp,
              .x = input.x,
              .y = input.y,
              .value = input.value,
              .flags = input.isDouble ? kOsInputDoubleClick : 0u};
    return true;
}

bool Translate(const HostInput& input, OsInputRecord& record) {
    switch (input.kind) {
        case HostInputKind::kKeyDown:
        case HostInputKind::kKeyUp: return TranslateKey(input, record);
        case HostInputKind::kCharacter: return TranslateCharacter(input, record);
        case HostInputKind::kComposition:
        case HostInputKind::kErase:
        case HostInputKind::kCandidates:
        case HostInputKind::kReading:
        case HostInputKind::kMethod: return ImeTranslate(input, record);
        case HostInputKind::kMouseDown:
        case HostInputKind::kMouseUp: return TranslateButton(input, record);
        case HostInputKind::kCaptureLost:
            record = {.kind = OsInputKind::kCaptureLost};
            s_captor = nullptr;
            return Assign(s_heldButtons, 0);  // true only if buttons were held
        case HostInputKind::kMinimized: record = {.kind = OsInputKind::kResized}; return true;
        case HostInputKind::kRestored: {
            HostRect place = HostWindowGetPlace(input.window);
            record = {.kind = OsInputKind::kResized, .x = place.width, .y = place.height};
            return true;
        }
        default: break;
    }
    for (const auto& plain : kPlainKinds) {
        if (plain.from != input.kind) continue;
        record = {.kind = plain.to, .x = input.x, .y = input.y, .value = input.value};
        return true;
    }
    return false;
}

}  // namespace

void OsInputAttach(HostWindow* window, OsInputProc procedure, UserWord owner) {
    s_windows.push_back({window, procedure, owner});
}
void OsInputDetach(HostWindow* window) {
    std::erase_if(s_windows, [&](const Attached& attached) { return attached.window == window; });
    if (window != s_captor) return;
    // The window can't report the release of the buttons any more. Its mouse capture ends when it is closed.
    s_captor = nullptr;
    s_heldButtons = 0;
}

bool OsInputPumpOne() {
    HostInput input;
    if (s_windows.empty() || !HostInputNext(input)) return false;
    // An input without a window, such as a change of the screens, goes to all windows. This loops over a copy, as a
    // procedure may detach its window.
    for (const Attached& attached : std::vector(s_windows)) {
        if (input.window && input.window != attached.window) continue;
        OsInputRecord record{};
        if (!attached.procedure(input, attached.owner) && OsInputTranslate(input, record)) OsInputPost(record);
    }
    return true;
}

bool OsInputNextRecord(OsInputRecord& record) {
    while (s_records.empty())
        if (!OsInputPumpOne()) return false;
    record = std::move(s_records.front());
    s_records.pop_front();
    return true;
}

void OsInputPost(const OsInputRecord& record) { s_records.push_back(record); }

bool OsInputTranslate(const HostInput& input, OsInputRecord& record) {
    bool isTranslated = Translate(input, record);
    if (input.kind != HostInputKind::kCharacter) s_isAfterKeyPress = input.kind == HostInputKind::kKeyDown;
    return isTranslated;
}

bool OsInputIsKeyDownAsync(OsKeyCode key) { return AnyScanCode(key, HostKeyIsDown); }
bool OsInputIsShiftDown() { return HostInputLastModifiers() & kHostShift; }
bool OsInputIsCapsLockOn() { return HostInputLastModifiers() & kHostCapsLock; }

char16_t OsInputKeyChar(OsKeyCode key) {
    char16_t character = 0;
    AnyScanCode(key, [&](uint16_t scanCode) {
        character = HostKeyLabel(scanCode);
        return character != 0;
    });
    // A key that shows a letter of a different script also shows the Latin letter, so this returns the Latin one.
    constexpr char16_t kLastLatin = 0x24F;
    const bool isLetterKey = key >= 'A' && key <= 'Z';
    return isLetterKey && character > kLastLatin ? char16_t(key) : character;
}

bool OsInputCursorLock() {
    if (!s_captor) return false;
    HostMouseLock(s_captor);
    return true;
}
void OsInputCursorUnlock() { HostMouseLock(nullptr); }
