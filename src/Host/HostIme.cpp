#include "Host/HostIme.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <utility>

#include "Base/rtl/Assign.h"
#include "Base/rtl/StartOnNewThread.h"
#include "Base/rtl/StrUnicode.h"
#include "Host/HostBus.h"
#include "Host/HostKeyboard.h"
#include "Host/HostPath.h"
#include "Host/HostProcess.h"
#include "Host/HostText.h"
#include "Host/HostVideo.h"

namespace {

constexpr char kService[] = "org.freedesktop.IBus", kRoot[] = "/org/freedesktop/IBus";
constexpr char kAddress[] = "IBUS_ADDRESS";
constexpr char kContext[] = "org.freedesktop.IBus.InputContext";

// What the program tells IBus about itself. The desktop shows whatever the program doesn't.
enum Capabilities : uint32_t {
    kShowsText = 1,
    kShowsHints = 2,
    kShowsCandidates = 4,
    kReportsFocus = 8,
    kShowsState = 16,
    kKnowsText = 32,
};

// Something that an input method has sent. The method may hide it, and show it again later without sending it again.
template <class T>
struct Shown {
    T value{};
    bool isShown = false;
};
struct Preedit {
    std::u16string text;
    int32_t caret = 0, markedLength = 0;
};

struct Connection {
    std::unique_ptr<HostBus> bus;
    std::string context;  // the bus's name for this program's input context
};

struct Ime {
    std::unique_ptr<HostBus> bus;
    std::string context;
    std::future<Connection> attempt;  // connects on another thread
    // Whether this program, and not SDL, talks to the input methods. If the connection is lost, the program connects
    // again when one of its windows gets the focus.
    bool isOurs = false;
    HostImeUiOwner uiOwner = HostImeUiOwner::kDesktop;
    bool isEnabled = true;         // as set by HostImeEnable
    HostWindow* window = nullptr;  // the last window that had the focus
    bool windowHasFocus = false;   // whether `window` still has it
    bool methodHasFocus = false;   // whether the input method was told that it has the focus

    Shown<Preedit> preedit;
    Shown<HostCandidates> candidates;
    Shown<std::u16string> hint;
    std::u16string language;
    bool passesLetters = false;  // the input method passes letters on unchanged
    bool isMethodDue = false;    // the bus hasn't said yet which input method is in use
    bool hasChosen = false;      // the player has chosen a candidate since HostImeCloseUnlessChosen was last called
    bool gaveKeyBack = false;    // the input method has returned the key that we sent
};
Ime s_ime;

// Returns the address of a display's IBus daemon, which the daemon has written into a file.
std::string ReadAddress(const std::string& host, const std::string& display) {
    std::ifstream file(HostUserFolder(HostFolder::kSettings) + "/ibus/bus/" + HostBusMachineId() + '-' + host + '-' +
                       display);
    constexpr std::string_view kKey = "IBUS_ADDRESS=";
    for (std::string line; std::getline(file, line);)
        if (line.starts_with(kKey)) return line.substr(kKey.size());
    return {};
}

std::string FindAddress() {
    auto variable = [](const char* name) {
        const char* value = getenv(name);
        return std::string(value ? value : "");
    };
    if (std::string address = variable(kAddress); !address.empty()) return address;
    if (const std::string display = variable("WAYLAND_DISPLAY"); !display.empty())
        if (std::string address = ReadAddress("unix", display); !address.empty()) return address;
    const std::string display = variable("DISPLAY");
    const size_t colon = display.find(':');
    if (colon == display.npos) return {};
    const std::string host = colon == 0 ? "unix" : display.substr(0, colon);
    const std::string numbers = display.substr(colon + 1);  // such as "0.1": the display, and one of its screens
    return ReadAddress(host, numbers.substr(0, numbers.find('.')));
}

// The bus accepts only valid UTF-8, so half surrogate pairs are replaced.
std::string ToBus(std::u16string_view wide) {
    std::string text;
    const std::u16string copy(wide);
    for (const char16_t* at = copy.c_str(); *at;) {
        const char32_t c = StrReadCharacter(at);
        const bool isHalfPair = c >= 0xD800 && c < 0xE000;
        char bytes[4];
        text.append(bytes, StrWriteCharacter(isHalfPair ? U'\uFFFD' : c, bytes));
    }
    return text;
}

// Converts a count of characters, as used on the bus, to the program's UTF-16 units.
uint32_t ToUnits(std::u16string_view text, int64_t characters) {
    uint32_t units = 0;
    for (; characters > 0 && units < text.size(); --characters) units += StrStartsPair(text[units]) ? 2 : 1;
    return std::min(units, uint32_t(text.size()));
}
uint32_t ToCharacters(std::u16string_view text) {
    return uint32_t(text.size()) - uint32_t(std::ranges::count_if(text, StrEndsPair));
}

HostBusCall MakeCall(const char* method, std::vector<HostBusArgument> arguments = {}) {
    return {kService, s_ime.context, kContext, method, std::move(arguments)};
}
void Tell(const char* method, std::vector<HostBusArgument> arguments = {}) {
    if (s_ime.bus) s_ime.bus->SendOrDrop(MakeCall(method, std::move(arguments)));
}

void Put(HostInput input, std::u16string text, const HostCandidates* candidates = nullptr) {
    input.window = s_ime.window;
    if (input.window) HostInputPut(input, std::move(text), candidates);
}
void PutPreedit() {
    const Preedit shown = s_ime.preedit.isShown ? s_ime.preedit.value : Preedit{};
    Put({.kind = HostInputKind::kComposition, .caret = shown.caret, .markedLength = shown.markedLength}, shown.text);
}
void PutCandidates() {
    const bool isShown = s_ime.candidates.isShown && !s_ime.candidates.value.texts.empty();
    Put({.kind = HostInputKind::kCandidates}, {}, isShown ? &s_ime.candidates.value : nullptr);
}
void PutHint() { Put({.kind = HostInputKind::kReading}, s_ime.hint.isShown ? s_ime.hint.value : std::u16string()); }
void PutMethod() { Put({.kind = HostInputKind::kMethod, .value = s_ime.passesLetters ? 0 : 1}, s_ime.language); }

// From here on, the indices are the positions of members and arguments in IBus's objects and messages.

// Reads unfinished text. Input methods mark the part that is being converted with a background colour.
Preedit ReadPreedit(const HostBusValue& text, int64_t caret) {
    constexpr int64_t kBackground = 3;
    Preedit preedit = {TextFromHost(text[2].text)};
    preedit.caret = int32_t(ToUnits(preedit.text, caret));
    const HostBusValue& looks = text[3][2];
    for (const HostBusValue& look : looks.items) {
        const int64_t kind = look[2].number, start = look[4].number, end = look[5].number;
        if (kind != kBackground) continue;
        preedit.caret = int32_t(ToUnits(preedit.text, start));  // the marked part always begins at the caret
        preedit.markedLength = int32_t(ToUnits(preedit.text, end)) - preedit.caret;
        break;
    }
    return preedit;
}

HostCandidates ReadCandidates(const HostBusValue& table) {
    constexpr int64_t kLargestPage = 16;
    const int64_t pageSize = table[2].number, selected = table[3].number;
    HostCandidates candidates;
    for (const HostBusValue& text : table[7].items) candidates.texts.push_back(TextFromHost(text[2].text));
    const int64_t last = std::max<int64_t>(int64_t(candidates.texts.size()) - 1, 0);
    candidates.selected = uint32_t(std::clamp<int64_t>(selected, 0, last));
    candidates.pageSize = uint32_t(std::clamp<int64_t>(pageSize, 1, kLargestPage));
    return candidates;
}

// Reads the symbol that desktops show beside the clock for the input method's mode. A Latin letter means that letters
// are passed on unchanged.
void ReadState(const HostBusValue& property) {
    if (property[2].text != "InputMode") return;
    const std::string &label = property[4][2].text, &ownSymbol = property[11][2].text;
    const std::string& symbol = ownSymbol.empty() ? label : ownSymbol;
    const size_t sign = symbol.find_first_not_of('_');  // "_A" counts as "A"
    const bool passesLetters = sign != symbol.npos && uint8_t(symbol[sign]) < 0x80;
    if (Assign(s_ime.passesLetters, passesLetters)) PutMethod();
}

void AskWhichMethod() {
    const auto method = s_ime.bus->Ask({kService,
                                        kRoot,
                                        "org.freedesktop.DBus.Properties",
                                        "Get",
                                        {std::string(kService), std::string("GlobalEngine")}});
    s_ime.isMethodDue = s_ime.bus->IsAnswerLate();
    if (!method) return;
    s_ime.language = TextFromHost((*method)[0][5].text);
    s_ime.passesLetters = false;  // until the new method sends its state
    PutMethod();
}

void PutText(const std::u16string& text) {
    for (char16_t unit : text) Put({.kind = HostInputKind::kCharacter, .value = unit, .isComposed = true}, {});
}

// Shows or hides what the input method has sent before.
template <auto Part, void (*PutPart)(), bool IsShown>
void Show(const HostBusValue&) {
    (s_ime.*Part).isShown = IsShown;
    PutPart();
}

constexpr struct {
    const char* name;
    void (*act)(const HostBusValue& arguments);
} kSignals[] = {
    {"CommitText", [](const HostBusValue& it) { PutText(TextFromHost(it[0][2].text)); }},
    {"UpdatePreeditText",
     [](const HostBusValue& it) {
         s_ime.preedit = {ReadPreedit(it[0], it[1].number), it[2].number != 0};
         PutPreedit();
     }},
    {"ShowPreeditText", Show<&Ime::preedit, PutPreedit, true>},
    {"HidePreeditText", Show<&Ime::preedit, PutPreedit, false>},
    {"UpdateLookupTable",
     [](const HostBusValue& it) {
         s_ime.candidates = {ReadCandidates(it[0]), it[1].number != 0};
         PutCandidates();
     }},
    {"ShowLookupTable", Show<&Ime::candidates, PutCandidates, true>},
    {"HideLookupTable", Show<&Ime::candidates, PutCandidates, false>},
    {"UpdateAuxiliaryText",
     [](const HostBusValue& it) {
         s_ime.hint = {TextFromHost(it[0][2].text), it[1].number != 0};
         PutHint();
     }},
    {"ShowAuxiliaryText", Show<&Ime::hint, PutHint, true>},
    {"HideAuxiliaryText", Show<&Ime::hint, PutHint, false>},
    {"DeleteSurroundingText",
     [](const HostBusValue& it) {
         Put({.kind = HostInputKind::kErase, .x = int32_t(it[0].number), .value = int32_t(it[1].number)}, {});
     }},
    {"ForwardKeyEvent", [](const HostBusValue&) { s_ime.gaveKeyBack = true; }},
    {"RegisterProperties",
     [](const HostBusValue& it) {
         for (const HostBusValue& property : it[0][2].items) ReadState(property);
     }},
    {"UpdateProperty", [](const HostBusValue& it) { ReadState(it[0]); }},
    {"GlobalEngineChanged", [](const HostBusValue&) { AskWhichMethod(); }},
};

void OnSignal(const HostBusSignal& signal) {
    for (const auto& row : kSignals)
        if (signal.name == row.name) return row.act(signal.arguments);
}

void SetCapabilities() {
    uint32_t capabilities = kShowsText | kReportsFocus;
    if (s_ime.uiOwner != HostImeUiOwner::kDesktop)
        capabilities |= kShowsHints | kShowsCandidates | kShowsState | kKnowsText;
    Tell("SetCapabilities", {capabilities});
}

Connection Open(const std::string& address) {
    Connection connection = {HostBus::Open(address), {}};
    if (!connection.bus) return {};
    const auto context =
        connection.bus->Ask({kService, kRoot, kService, "CreateInputContext", {std::string("Quellmark")}});
    if (!context) return {};
    connection.context = (*context)[0].text;
    return connection;
}

// Connects on another thread, because a daemon that hangs may not even accept a connection.
void Connect() {
    const std::string address = FindAddress();
    if (address.empty() || s_ime.attempt.valid()) return;
    s_ime.attempt = StartOnNewThread([address] { return Open(address); });
}

bool FinishConnecting(std::chrono::milliseconds patience) {
    if (!s_ime.attempt.valid() || s_ime.attempt.wait_for(patience) != std::future_status::ready) return false;
    Connection connection = s_ime.attempt.get();
    if (!connection.bus) return false;
    s_ime.bus = std::move(connection.bus);
    s_ime.context = std::move(connection.context);
    s_ime.bus->Listen(kService);  // the signals of our own context arrive without this
    SetCapabilities();
    return true;
}

// Forgets the unfinished text, the candidates and the hint. Those that were shown disappear.
void Clear() {
    if (std::exchange(s_ime.preedit, {}).isShown) PutPreedit();
    if (std::exchange(s_ime.candidates, {}).isShown) PutCandidates();
    if (std::exchange(s_ime.hint, {}).isShown) PutHint();
}

void UpdateFocus() {
    const bool getsKeys = s_ime.isEnabled && s_ime.windowHasFocus && s_ime.uiOwner != HostImeUiOwner::kImeOff;
    if (getsKeys && s_ime.isOurs && !s_ime.bus) Connect();
    if (!s_ime.bus || !Assign(s_ime.methodHasFocus, getsKeys)) return;
    if (getsKeys) {
        Tell("FocusIn");
        AskWhichMethod();
    } else {
        Tell("FocusOut");
        Clear();
    }
}

// Sends a key to the input method, and returns whether the method has used it.
bool Press(const HostSymbol& key, bool isDown) {
    constexpr uint32_t kIsUp = 1u << 30;
    const uint32_t state = isDown ? key.modifiers : key.modifiers | kIsUp;
    const auto answer = s_ime.bus->Ask(MakeCall("ProcessKeyEvent", {key.symbol, key.code, state}));
    return answer && (*answer)[0].number;
}
// Presses and releases a key for the input method, as if the player had typed it. `digit` replaces the character that
// the key types in the player's layout.
void Type(uint16_t key, std::optional<char> digit = {}) {
    std::optional<HostSymbol> symbol = HostKeyboardSymbol(key, 0);
    if (!symbol || !s_ime.methodHasFocus) return;
    if (digit) symbol->symbol = uint32_t(*digit);
    for (bool isDown : {true, false}) Press(*symbol, isDown);
    HostImePump();  // takes what the method has sent for the key, such as the next candidates
}

// Whether the key has no effect while text is being composed. Input methods would react to these keys by opening
// dictionaries and settings, in windows that are hidden behind the game.
bool IsBlocked(uint16_t key, uint32_t modifiers) {
    constexpr uint32_t kBoth = kHostCtrl | kHostShift;
    // Ctrl with Backspace, 8, Y, Space or Delete; the menu key; and F2 to F12, some of them with Ctrl or Shift.
    constexpr struct {
        uint32_t modifiers;
        uint16_t key;
    } kBlocked[] = {
        {kHostCtrl, 0x0E},  {kHostCtrl, 0x09}, {kHostCtrl, 0x15},  {kHostCtrl, 0x39},  {kHostCtrl, 0x153},
        {0, 0x15D},         {0, 0x3C},         {0, 0x3D},          {0, 0x3E},          {0, 0x3F},
        {kHostShift, 0x40}, {kHostCtrl, 0x41}, {kHostShift, 0x41}, {kHostShift, 0x42}, {kHostCtrl, 0x43},
        {kHostCtrl, 0x44},  {kBoth, 0x44},     {kHostCtrl, 0x57},  {kHostCtrl, 0x58},
    };
    return std::ranges::any_of(kBlocked,
                               [&](const auto& row) { return row.key == key && row.modifiers == (modifiers & kBoth); });
}

}  // namespace

void HostImeConnect() {
    constexpr std::chrono::milliseconds kPatience(250);
    Connect();
    s_ime.isOurs = FinishConnecting(kPatience) || s_ime.attempt.valid();  // connected, or still trying
}
void HostImeDisconnect() {
    s_ime.bus.reset();
    s_ime.attempt = {};
    s_ime.methodHasFocus = s_ime.windowHasFocus = s_ime.isOurs = false;
    // Unlike Clear, this adds no input: the last window is closed.
    s_ime.preedit = {};
    s_ime.candidates = {};
    s_ime.hint = {};
}

// SDL looks for the input methods' bus only once, and first in the environment, so a wrong address there is enough.
HostImeHiding::HostImeHiding() {
    if (!s_ime.isOurs) return;
    const char* address = getenv(kAddress);
    if (address) m_realAddress = address;
    HostEnvironmentSet(kAddress, "none");
}
HostImeHiding::~HostImeHiding() {
    if (s_ime.isOurs) HostEnvironmentSet(kAddress, m_realAddress ? m_realAddress->c_str() : nullptr);
}

void HostImePump() {
    if (!s_ime.bus && FinishConnecting(std::chrono::milliseconds(0))) UpdateFocus();
    if (!s_ime.bus) return;
    for (HostBusSignal signal; s_ime.bus->Next(signal);) OnSignal(signal);
    if (s_ime.bus->IsOpen()) return;
    // The connection was lost.
    Clear();
    s_ime.language.clear();
    PutMethod();
    s_ime.bus.reset();
    s_ime.methodHasFocus = false;
}

// Returns false for every key release: the program needs them all, because it may have seen the press.
bool HostImeTakesKey(uint16_t key, uint32_t modifiers, bool isDown) {
    if (!s_ime.methodHasFocus) return false;
    if (s_ime.preedit.isShown && IsBlocked(key, modifiers)) return isDown;
    const auto symbol = HostKeyboardSymbol(key, modifiers);
    if (!symbol) return false;
    s_ime.gaveKeyBack = false;
    const bool isTaken = Press(*symbol, isDown);
    if (s_ime.isMethodDue) AskWhichMethod();  // the bus was too slow before; it may be answering again
    // Adds the text that the method has written for this key, and finds out whether the method returns the key.
    HostImePump();
    return isTaken && !s_ime.gaveKeyBack && isDown;
}

void HostImeFocusWindow(HostWindow* window) {
    s_ime.windowHasFocus = window != nullptr;
    if (window) s_ime.window = window;
    UpdateFocus();
}
void HostImeForget(HostWindow* window) {
    if (s_ime.window != window) return;
    HostImeFocusWindow(nullptr);
    s_ime.window = nullptr;
}
void HostImeEnable(bool isOn) {
    s_ime.isEnabled = isOn;
    UpdateFocus();
}
void HostImeReset() { Tell("Reset"); }
void HostImeSetCaret(const HostRect& place) {
    Tell("SetCursorLocation", {place.x, place.y, place.width, place.height});
}

void HostImeSetUiOwner(HostImeUiOwner owner) {
    if (!Assign(s_ime.uiOwner, owner)) return;
    SetCapabilities();
    UpdateFocus();
}

void HostImeSetText(std::u16string_view text, uint32_t caret, uint32_t anchor) {
    if (s_ime.methodHasFocus)
        Tell("SetSurroundingText",
             {HostBusImeText{ToBus(text)}, ToCharacters(text.substr(0, caret)), ToCharacters(text.substr(0, anchor))});
}

void HostImeTurnPage(bool isForward) {
    constexpr uint16_t kPageUp = 0x149, kPageDown = 0x151;
    Type(isForward ? kPageDown : kPageUp);
}

void HostImeShowPageOf(uint32_t candidate) {
    const HostCandidates& all = s_ime.candidates.value;
    if (!s_ime.candidates.isShown || candidate >= all.texts.size()) return;
    const int64_t page = candidate / all.pageSize, shownPage = all.selected / all.pageSize;
    int64_t turns = page - shownPage;
    for (; turns > 0; --turns) HostImeTurnPage(true);
    for (; turns < 0; ++turns) HostImeTurnPage(false);
}

void HostImeChoose(uint32_t candidate) {
    constexpr uint16_t kOne = 0x02;
    constexpr std::string_view kDigits = "1234567890";  // in the order of their keys
    HostImeShowPageOf(candidate);
    s_ime.hasChosen = s_ime.candidates.isShown;
    // Candidates after the tenth have no key. Their list stays open, and players reach them with the arrow keys.
    const uint32_t row = candidate % s_ime.candidates.value.pageSize;
    // Input methods want a digit, even if its key types that only with Shift, as on French keyboards.
    if (s_ime.hasChosen && row < kDigits.size()) Type(uint16_t(kOne + row), kDigits[row]);
}

// After a choice, the input method itself closes the candidates, or offers new ones for the rest of the text.
void HostImeCloseUnlessChosen() {
    constexpr uint16_t kEscape = 0x01;
    const bool hasChosen = std::exchange(s_ime.hasChosen, false);
    if (!hasChosen && s_ime.candidates.isShown) Type(kEscape);
}
