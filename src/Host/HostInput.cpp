#include "Host/HostInput.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdlib>
#include <deque>
#include <mutex>
#include <utility>
#include <vector>

#include "Host/HostKeyboard.h"
#include "Host/HostText.h"
#include "Host/HostThread.h"
#include "Host/HostVideo.h"

namespace {

constexpr uint64_t kSettleMs = 100;      // a window that has rested this long has reached its new place
constexpr uint64_t kNewWindowMs = 3000;  // only the desktop maximizes a window this soon after it was shown

struct Record {
    HostInput input;
    std::u16string text;
    std::optional<HostCandidates> candidates;
};

// Variables that all threads share.
std::mutex s_lock;
std::condition_variable s_woken;
bool s_isWoken;
bool s_hasVideo;
std::atomic<bool> s_isWayland;
std::deque<Record> s_posted;

// The scan codes of the keys that SDL numbers 4 to 101, A to the menu key. SDL has two numbers for key 0x2B. Pause is
// 0x45 and Num Lock 0x145, not the other way round.
constexpr uint16_t kFirstKeys[] = {
    0x1E,  0x30,  0x2E, 0x20,  0x12,  0x21,  0x22,  0x23,  0x17,  0x24,  0x25,  0x26,  0x32,   // A to M
    0x31,  0x18,  0x19, 0x10,  0x13,  0x1F,  0x14,  0x16,  0x2F,  0x11,  0x2D,  0x15,  0x2C,   // N to Z
    0x02,  0x03,  0x04, 0x05,  0x06,  0x07,  0x08,  0x09,  0x0A,  0x0B,                        // 1 to 0
    0x1C,  0x01,  0x0E, 0x0F,  0x39,                                                           // Enter to Space
    0x0C,  0x0D,  0x1A, 0x1B,  0x2B,  0x2B,  0x27,  0x28,  0x29,  0x33,  0x34,  0x35,  0x3A,   // minus to Caps Lock
    0x3B,  0x3C,  0x3D, 0x3E,  0x3F,  0x40,  0x41,  0x42,  0x43,  0x44,  0x57,  0x58,          // F1 to F12
    0x137, 0x46,  0x45, 0x152, 0x147, 0x149, 0x153, 0x14F, 0x151, 0x14D, 0x14B, 0x150, 0x148,  // Print to Up
    0x145, 0x135, 0x37, 0x4A,  0x4E,  0x11C,                                                   // Num Lock to Enter
    0x4F,  0x50,  0x51, 0x4B,  0x4C,  0x4D,  0x47,  0x48,  0x49,  0x52,  0x53,                 // keypad 1 to period
    0x56,  0x15D,  // the key between the left Shift and Z, and the menu key
};
constexpr struct {
    SDL_Scancode sdl;
    uint16_t key;
} kOtherKeys[] = {
    {SDL_SCANCODE_LCTRL, 0x1D},          {SDL_SCANCODE_LSHIFT, 0x2A},         {SDL_SCANCODE_LALT, 0x38},
    {SDL_SCANCODE_LGUI, 0x15B},          {SDL_SCANCODE_RCTRL, 0x11D},         {SDL_SCANCODE_RSHIFT, 0x36},
    {SDL_SCANCODE_RALT, 0x138},          {SDL_SCANCODE_RGUI, 0x15C},          {SDL_SCANCODE_INTERNATIONAL1, 0x73},
    {SDL_SCANCODE_INTERNATIONAL2, 0x70}, {SDL_SCANCODE_INTERNATIONAL3, 0x7D}, {SDL_SCANCODE_INTERNATIONAL4, 0x79},
    {SDL_SCANCODE_INTERNATIONAL5, 0x7B}, {SDL_SCANCODE_LANG1, 0xF2},          {SDL_SCANCODE_LANG2, 0xF1},
};
static_assert(std::size(kFirstKeys) == SDL_SCANCODE_APPLICATION - SDL_SCANCODE_A + 1);

std::atomic<bool> s_keysDown[2 * kHostKeyExtended];

// Variables for the thread that owns the windows.
std::deque<Record> s_records;
Record s_taken;        // what HostInputNext has returned last; keeps the text and the candidates alive
bool s_isRepeat;       // the latest key event comes from a key that is held
bool s_isKeyTaken;     // an input method has taken the latest key, so SDL's text for this key is ignored
uint32_t s_modifiers;  // at the latest key event; SDL_GetModState may be ahead

HostWindow* s_captor;               // the window that gets all mouse moves; null: none
std::vector<HostWindow*> s_moving;  // moved or resized by the user or the desktop, and not reported yet
bool s_hasNewScreens;
uint64_t s_lastWindowChange;  // when a window or a screen last changed

uint16_t KeyOf(SDL_Scancode sdl) {
    if (sdl >= SDL_SCANCODE_A && sdl <= SDL_SCANCODE_APPLICATION) return kFirstKeys[sdl - SDL_SCANCODE_A];
    for (const auto& other : kOtherKeys)
        if (other.sdl == sdl) return other.key;
    return 0;
}

void Put(HostInputKind kind, HostWindow* window, int32_t x = 0, int32_t y = 0, int32_t value = 0) {
    s_records.push_back(
        {{.kind = kind, .window = window, .modifiers = s_modifiers, .x = x, .y = y, .value = value}, {}, {}});
}

void PutCharacter(HostWindow* window, char16_t c) {
    Put(HostInputKind::kCharacter, window, 0, 0, c);
    s_records.back().input.isRepeat = s_isRepeat;
}

void PutText(HostWindow* window, const char* text) {
    for (char16_t unit : TextFromHost(text)) PutCharacter(window, unit);
}

void PutComposition(HostWindow* window, const char* text, int caret, int markedLength) {
    Put(HostInputKind::kComposition, window);
    s_records.back().text = TextFromHost(text);
    s_records.back().input.caret = caret;
    s_records.back().input.markedLength = std::max(markedLength, 0);  // SDL may give -1 for none
}

uint32_t FromSdl(int modifiers) {
    constexpr struct {
        int sdlBits;
        uint32_t bit;
    } kModifiers[] = {
        {KMOD_SHIFT, kHostShift},   {KMOD_CTRL, kHostCtrl},   {KMOD_LALT, kHostAlt},
        {KMOD_CAPS, kHostCapsLock}, {KMOD_NUM, kHostNumLock},
    };
    uint32_t bits = 0;
    for (const auto& modifier : kModifiers)
        if (modifiers & modifier.sdlBits) bits |= modifier.bit;
    return bits;
}

void PutKey(HostWindow* window, const SDL_KeyboardEvent& event) {
    s_modifiers = FromSdl(event.keysym.mod);
    const uint16_t physicalKey = KeyOf(event.keysym.scancode);
    if (!physicalKey) return;
    const uint16_t key = HostKeyboardRemappedKey(physicalKey);  // another one if the user has swapped keys
    bool isDown = event.type == SDL_KEYDOWN;
    s_keysDown[key] = isDown;
    s_isRepeat = event.repeat;
    s_isKeyTaken = HostImeTakesKey(physicalKey, s_modifiers, isDown);
    if (s_isKeyTaken) return;
    Put(isDown ? HostInputKind::kKeyDown : HostInputKind::kKeyUp, window, 0, 0, key);
    s_records.back().input.isRepeat = s_isRepeat;
    if (!isDown) return;
    switch (event.keysym.sym) {  // SDL never sends a text for the keys named here
        case SDLK_BACKSPACE:
        case SDLK_TAB:
        case SDLK_RETURN:
        case SDLK_ESCAPE: PutCharacter(window, char16_t(event.keysym.sym)); break;
        case SDLK_KP_ENTER: PutCharacter(window, u'\r'); break;
        default:
            // While SDL's text input is off, SDL sends no text, so this adds the key's own. An edit box may need it:
            // the previous key can open one, although the program hasn't handled that key yet.
            if (!SDL_IsTextInputActive()) PutText(window, HostKeyboardText(physicalKey, s_modifiers).c_str());
    }
}

void PutMouse(HostInputKind kind, HostWindow* window, int x, int y, int32_t value = 0) {
    const auto& [points, picture] = HostGetWindowAndPictureSize(window);
    Put(kind, window, x * picture.x / points.x, y * picture.y / points.y, value);
}

void StartSettling() { s_lastWindowChange = SDL_GetTicks64(); }

void PutButton(HostWindow* window, const SDL_MouseButtonEvent& event) {
    if (event.button > SDL_BUTTON_X2) return;
    bool isDown = event.type == SDL_MOUSEBUTTONDOWN;
    const SDL_Point place = HostMouseClickPlaceIfLocked().value_or(SDL_Point{event.x, event.y});
    const int32_t button = event.button - 1;  // SDL has the same order, but begins at 1
    PutMouse(isDown ? HostInputKind::kMouseDown : HostInputKind::kMouseUp, window, place.x, place.y, button);
    s_records.back().input.isDouble = isDown && event.clicks % 2 == 0;
}

void PutWindowChange(HostWindow* window, const SDL_WindowEvent& event) {
    auto put = [&](HostInputKind kind) { Put(kind, window); };
    switch (event.event) {
        case SDL_WINDOWEVENT_EXPOSED: return put(HostInputKind::kExposed);
        case SDL_WINDOWEVENT_MOVED:
        case SDL_WINDOWEVENT_SIZE_CHANGED:
            std::erase(s_moving, window);
            s_moving.push_back(window);
            HostMouseNoteWindowMove();
            return StartSettling();
        case SDL_WINDOWEVENT_MINIMIZED: return put(HostInputKind::kMinimized);
        case SDL_WINDOWEVENT_MAXIMIZED:
            // Some desktops, such as tiling ones, maximize new windows. This undoes it, as the user didn't ask for it.
            if (SDL_GetTicks64() - window->shownAt < kNewWindowMs) return SDL_RestoreWindow(window->sdl);
            return put(HostInputKind::kMaximized);
        case SDL_WINDOWEVENT_RESTORED: return put(HostInputKind::kRestored);
        case SDL_WINDOWEVENT_LEAVE: return put(HostInputKind::kMouseLeave);
        case SDL_WINDOWEVENT_FOCUS_GAINED:
            s_modifiers = FromSdl(SDL_GetModState());
            HostImeFocusWindow(window);
            return put(HostInputKind::kFocusGained);
        case SDL_WINDOWEVENT_FOCUS_LOST:
            if (s_captor) {
                put(HostInputKind::kCaptureLost);
                HostTellSdlButtonsAreUp(window);
            }
            s_captor = nullptr;
            HostImeFocusWindow(nullptr);
            return put(HostInputKind::kFocusLost);
        case SDL_WINDOWEVENT_CLOSE: return put(HostInputKind::kClose);
    }
}

void NoteNewScreens() {
    s_hasNewScreens = true;
    StartSettling();
}

void PutEvent(const SDL_Event& event) {
    if (event.type == SDL_QUIT)
        std::_Exit(1);  // the desktop has ended; on X, HostExitWhenXDisconnects ends the program
    if (event.type == SDL_DISPLAYEVENT) return NoteNewScreens();
    if (event.type == SDL_KEYMAPCHANGED) return Put(HostInputKind::kLayoutChanged, nullptr);
    if (event.type == SDL_TEXTEDITING_EXT) {
        if (HostWindow* window = HostVideoFindWindow(event.editExt.windowID))
            PutComposition(window, event.editExt.text, event.editExt.start, event.editExt.length);
        return SDL_free(event.editExt.text);
    }
    // All events below have the window's id at the same offset, so one look-up serves them all.
    HostWindow* window = HostVideoFindWindow(event.window.windowID);
    if (!window) return;
    switch (event.type) {
        case SDL_WINDOWEVENT: return PutWindowChange(window, event.window);
        case SDL_KEYDOWN:
        case SDL_KEYUP: return PutKey(window, event.key);
        case SDL_TEXTINPUT:
            if (s_isKeyTaken) return;
            return PutText(window, event.text.text);
        case SDL_TEXTEDITING: return PutComposition(window, event.edit.text, event.edit.start, event.edit.length);
        case SDL_MOUSEMOTION:
            if (!HostMouseClickPlaceIfLocked())
                return PutMouse(HostInputKind::kMouseMove, window, event.motion.x, event.motion.y);
            if (const std::optional<SDL_Point> way = HostMouseMotionInPixels(event.motion))
                Put(HostInputKind::kMouseMove, window, way->x, way->y);
            return;
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP: return PutButton(window, event.button);
        case SDL_MOUSEWHEEL:
            if (!event.wheel.y) return;  // sideways, or a part of a notch, which SDL adds to the next event
            return PutMouse(HostInputKind::kMouseWheel, window, event.wheel.mouseX, event.wheel.mouseY,
                            event.wheel.y * 120);
    }
}

uint64_t MsToSettle() {
    uint64_t sinceChange = SDL_GetTicks64() - s_lastWindowChange;
    return sinceChange < kSettleMs ? kSettleMs - sinceChange : 0;
}

bool HasChangesToReport() { return s_hasNewScreens || !s_moving.empty(); }

// Reports the new places and sizes of windows, and any change of the screens.
void ReportSettledWindowsAndScreens() {
    constexpr HostFrameSize kNoFrame{};
    if (!HasChangesToReport() || MsToSettle()) return;
    for (HostWindow* window : s_moving) {
        const HostRect old = window->place;
        HostRect place = HostWindowGetPlace(window);
        // When a window leaves full screen, the desktop may add the frame only after the window was put in its place.
        // The frame then pushes the inside of the window away, so it is moved back. Later changes of the frame are the
        // user's, such as by tiling the window.
        const bool isFree = !(SDL_GetWindowFlags(window->sdl) & (SDL_WINDOW_FULLSCREEN | SDL_WINDOW_MAXIMIZED));
        const bool hasGotFrame = isFree && window->frameSize == kNoFrame && HostGetFrame(window) != kNoFrame;
        if (hasGotFrame) {
            HostMoveToPlace(window);
            place.x = old.x;
            place.y = old.y;
        }
        window->place = place;
        if (place.x != old.x || place.y != old.y) Put(HostInputKind::kMoved, window, place.x, place.y);
        if (place.width != old.width || place.height != old.height)
            Put(HostInputKind::kResized, window, place.width, place.height);
    }
    s_moving.clear();
    if (std::exchange(s_hasNewScreens, false)) Put(HostInputKind::kScreenChanged, nullptr);
}

void Pump() {
    {
        std::lock_guard hold(s_lock);
        s_isWoken = false;
        s_records.insert(s_records.end(), s_posted.begin(), s_posted.end());
        s_posted.clear();
        if (!s_hasVideo) return;
    }
    SDL_PumpEvents();
    SDL_Event event;
    while (SDL_PeepEvents(&event, 1, SDL_GETEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) > 0) PutEvent(event);
    HostMouseRecenterIfLocked();
    HostImePump();
    if (HostXHasNewScreens()) NoteNewScreens();
    ReportSettledWindowsAndScreens();
}

SDL_Scancode SdlKeyOf(uint16_t key) {
    for (int sdl = SDL_SCANCODE_A; sdl < SDL_NUM_SCANCODES; ++sdl)
        if (KeyOf(SDL_Scancode(sdl)) == key) return SDL_Scancode(sdl);
    return SDL_SCANCODE_UNKNOWN;
}

// Converts letters to upper case, but only those that are printed on keyboards: Latin, Greek and Cyrillic.
char16_t ToUpper(char16_t c) {
    constexpr struct {
        char16_t first, last;
        int distance;  // from a capital to its small letter
    } kLetters[] = {
        {u'a', u'z', 0x20}, {u'à', u'þ', 0x20}, {u'α', u'ω', 0x20}, {u'а', u'я', 0x20}, {u'ѐ', u'џ', 0x50},
    };
    if (c == u'÷' || c == u'ς') return c;  // the only ones here that have no capital at this distance
    for (const auto& letters : kLetters)
        if (c >= letters.first && c <= letters.last) return char16_t(c - letters.distance);
    return c;
}

}  // namespace

void HostInputDropMoves() {
    std::erase_if(s_records, [](const Record& record) { return record.input.kind == HostInputKind::kMouseMove; });
}

void HostInputPut(const HostInput& input, std::u16string text, const HostCandidates* candidates) {
    s_records.push_back({input, std::move(text), {}});
    s_records.back().input.modifiers = s_modifiers;
    if (candidates) s_records.back().candidates = *candidates;
}

bool HostSdlStart() {
    HostImeConnect();
    const HostImeHiding untilReturn;
    // Called before SDL starts, because SDL goes back to this error handler before it closes its connections to X.
    // Called again below, because SDL sets a handler of its own.
    HostIgnoreXErrors();
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return false;
    const std::string_view driver = SDL_GetCurrentVideoDriver();
    // Without a screen, SDL uses the driver "offscreen". That is only wanted if the driver was chosen by name.
    if (driver == "offscreen" && !SDL_GetHint(SDL_HINT_VIDEODRIVER)) {
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
        return false;
    }
    s_isWayland = driver == "wayland";
    if (driver == "x11") HostXConnect();
    HostIgnoreXErrors();
    HostExitWhenXDisconnects();
    std::lock_guard hold(s_lock);
    s_hasVideo = true;
    return true;
}

void HostSdlStop() {
    for (std::atomic<bool>& isDown : s_keysDown) isDown = false;
    HostImeDisconnect();
    HostWaylandStop();
    HostXDisconnect();
    std::lock_guard hold(s_lock);
    s_hasVideo = false;
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    SDL_TLSCleanup();  // frees what SDL keeps for this thread
}

void HostInputForget(HostWindow* window) {
    if (s_captor == window) HostMouseCapture(nullptr);
    HostMouseForget(window);
    std::erase(s_moving, window);
    HostImeForget(window);
    auto isOfWindow = [&](const Record& record) { return record.input.window == window; };
    std::erase_if(s_records, isOfWindow);
    std::lock_guard hold(s_lock);
    std::erase_if(s_posted, isOfWindow);
}

bool HostInputNext(HostInput& input) {
    if (s_records.empty()) Pump();
    if (s_records.empty()) return false;
    s_taken = std::move(s_records.front());
    s_records.pop_front();
    input = s_taken.input;
    input.text = s_taken.text.c_str();
    input.candidates = s_taken.candidates ? &*s_taken.candidates : nullptr;
    return true;
}

void HostInputWait(uint32_t ms) {
    if (!s_records.empty()) return;
    std::unique_lock hold(s_lock);
    if (s_isWoken || !s_posted.empty()) return;
    if (!s_hasVideo) {
        auto isWoken = [] { return s_isWoken; };
        if (ms == kHostNoLimit)
            s_woken.wait(hold, isWoken);
        else
            s_woken.wait_for(hold, std::chrono::milliseconds(ms), isWoken);
        return;
    }
    hold.unlock();
    uint64_t limit = HasChangesToReport() ? std::min<uint64_t>(ms, MsToSettle()) : ms;
    SDL_WaitEventTimeout(nullptr, limit >= INT32_MAX ? -1 : int(limit));  // -1: no limit
}

void HostInputWake() {
    std::lock_guard hold(s_lock);
    s_isWoken = true;
    s_woken.notify_one();
    SDL_Event event{.type = SDL_USEREVENT};
    if (s_hasVideo) SDL_PushEvent(&event);
}

void HostInputPost(const HostInput& input) {
    {
        std::lock_guard hold(s_lock);
        s_posted.push_back({input, {}, {}});
    }
    HostInputWake();
}

bool HostIsWayland() { return s_isWayland; }

// On Wayland, only the events count: there may be an X display, too, but that doesn't get all keys.
bool HostKeyIsDown(uint16_t key) {
    const bool wasDown = key < std::size(s_keysDown) && s_keysDown[key];
    return s_isWayland ? wasDown : HostKeyboardAskIfDown(key).value_or(wasDown);
}

uint32_t HostInputLastModifiers() { return s_taken.input.modifiers; }

// SDL only knows the keyboard layout from the program's start, so its answer only counts if the display gives none.
char16_t HostKeyLabel(uint16_t key) {
    const auto sdlCode = uint32_t(SDL_GetKeyFromScancode(SdlKeyOf(key)));
    const uint32_t character = HostKeyboardFindLabel(key).value_or(sdlCode);
    return character < 0x10000 ? ToUpper(char16_t(character)) : u'\0';
}

void HostMouseCapture(HostWindow* window) {
    s_captor = window;
    SDL_CaptureMouse(SDL_bool(window != nullptr));
}

void HostInputSetCaretInWindow(int32_t x, int32_t y, int32_t width, int32_t height) {
    SDL_Window* focus = SDL_GetKeyboardFocus();
    HostWindow* window = focus ? HostVideoFindWindow(SDL_GetWindowID(focus)) : nullptr;
    if (!window) return;
    const auto& [points, picture] = HostGetWindowAndPictureSize(window);
    const SDL_Rect rect = {x * points.x / picture.x, y * points.y / picture.y, width * points.x / picture.x,
                           height * points.y / picture.y};
    SDL_SetTextInputRect(&rect);
    const HostRect place = HostWindowGetPlace(window);
    HostImeSetCaret({place.x + rect.x, place.y + rect.y, rect.w, rect.h});
}

void HostInputEnableIme(bool isOn) {
    if (isOn)
        SDL_StartTextInput();
    else
        SDL_StopTextInput();
    HostImeEnable(isOn);
}

void HostInputResetIme() {
    if (!SDL_IsTextInputActive()) return;
    SDL_StopTextInput();
    SDL_StartTextInput();
    HostImeReset();
}
