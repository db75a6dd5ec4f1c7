#include "Host/HostKeyboard.h"

#include <X11/XKBlib.h>
#include <X11/Xlib.h>
#include <linux/input-event-codes.h>
#include <xkbcommon/xkbcommon.h>

#include <mutex>
#include <string_view>

#include "Host/HostVideo.h"

namespace {

constexpr uint32_t kAltGr = Mod5Mask;

std::mutex s_lock;  // hold it while you use the display
Display* GetDisplay() {
    static Display* const s_display = XOpenDisplay(nullptr);
    return s_display;
}

// Returns the key's number in Linux. For most keys of the first PC keyboards, that is the scan code.
std::optional<uint32_t> CodeOf(uint16_t key) {
    constexpr uint32_t kLastPlain = KEY_F12;
    constexpr struct {
        uint16_t key;
        uint8_t code;
    } kOtherKeys[] = {
        {0x73, KEY_RO},       {0x79, KEY_HENKAN},    {0x70, KEY_KATAKANAHIRAGANA},
        {0x7B, KEY_MUHENKAN}, {0x11C, KEY_KPENTER},  {0x11D, KEY_RIGHTCTRL},
        {0x135, KEY_KPSLASH}, {0x137, KEY_SYSRQ},    {0x138, KEY_RIGHTALT},
        {0x147, KEY_HOME},    {0x148, KEY_UP},       {0x149, KEY_PAGEUP},
        {0x14B, KEY_LEFT},    {0x14D, KEY_RIGHT},    {0x14F, KEY_END},
        {0x150, KEY_DOWN},    {0x151, KEY_PAGEDOWN}, {0x152, KEY_INSERT},
        {0x153, KEY_DELETE},  {0xF2, KEY_HANGEUL},   {0xF1, KEY_HANJA},
        {0x7D, KEY_YEN},      {0x15B, KEY_LEFTMETA}, {0x15C, KEY_RIGHTMETA},
        {0x15D, KEY_COMPOSE}, {0x45, KEY_PAUSE},     {0x145, KEY_NUMLOCK},
    };
    for (const auto& other : kOtherKeys)
        if (other.key == key) return other.code;
    return key <= kLastPlain ? std::optional<uint32_t>(key) : std::nullopt;
}

// Looks up what a key types together with `modifiers` (HostModifiers). `alsoIfHeld` names others, such as kAltGr, by
// the bits that X uses for them. These count only if their keys are down at this moment.
std::optional<HostSymbol> LookUp(uint16_t key, uint32_t modifiers, uint32_t alsoIfHeld) {
    constexpr struct {
        uint32_t from, to;
    } kModifiers[] = {
        {kHostShift, ShiftMask}, {kHostCapsLock, LockMask}, {kHostCtrl, ControlMask},
        {kHostAlt, Mod1Mask},    {kHostNumLock, Mod2Mask},
    };
    const std::optional<uint32_t> code = CodeOf(key);
    if (!code) return std::nullopt;
    uint32_t mask = 0;
    for (const auto& modifier : kModifiers)
        if (modifiers & modifier.from) mask |= modifier.to;
    if (const std::optional<HostSymbol> found = HostWaylandFindSymbol(*code, mask, alsoIfHeld))
        return found->symbol == XKB_KEY_NoSymbol ? std::nullopt : found;

    const std::lock_guard hold(s_lock);
    XkbStateRec state;
    if (!GetDisplay() || XkbGetState(GetDisplay(), XkbUseCoreKbd, &state) != Success) return std::nullopt;
    mask |= state.mods & alsoIfHeld;
    KeySym symbol = NoSymbol;
    unsigned int ignored;
    XkbLookupKeySym(GetDisplay(), KeyCode(kHostKeyCodeOffset + *code), XkbBuildCoreState(mask, state.group), &ignored,
                    &symbol);
    if (symbol == NoSymbol) return std::nullopt;
    return HostSymbol{uint32_t(symbol), *code, mask};
}

}  // namespace

std::optional<bool> HostKeyboardAskIfDown(uint16_t key) {
    char down[32];
    {
        const std::lock_guard hold(s_lock);
        if (!GetDisplay() || !CodeOf(key)) return std::nullopt;
        XQueryKeymap(GetDisplay(), down);
    }
    auto isDown = [&](uint32_t code) {
        const uint32_t bit = kHostKeyCodeOffset + code;
        return (down[bit / 8] >> bit % 8 & 1) != 0;
    };
    // Looks at all keys, because users can give a key's function to another one.
    constexpr uint16_t kKeyLimit = 2 * kHostKeyExtended;  // plain and extended keys
    for (uint16_t physicalKey = 0; physicalKey < kKeyLimit; ++physicalKey)
        if (const auto code = CodeOf(physicalKey); code && isDown(*code) && HostKeyboardRemappedKey(physicalKey) == key)
            return true;
    return false;
}

std::optional<HostSymbol> HostKeyboardSymbol(uint16_t key, uint32_t modifiers) {
    return LookUp(key, modifiers, kAltGr);
}

uint16_t HostKeyboardRemappedKey(uint16_t key) {
    constexpr struct {
        uint32_t symbol;
        uint16_t key;
    } kExchanged[] = {
        {XKB_KEY_Alt_L, 0x38},     {XKB_KEY_Control_L, 0x1D}, {XKB_KEY_Control_R, 0x11D}, {XKB_KEY_Escape, 0x01},
        {XKB_KEY_BackSpace, 0x0E}, {XKB_KEY_Caps_Lock, 0x3A}, {XKB_KEY_Super_L, 0x15B},
    };
    const std::optional<HostSymbol> symbol = LookUp(key, 0, 0);
    if (!symbol) return key;
    for (const auto& row : kExchanged)
        if (symbol->symbol == row.symbol) return row.key;
    return key;
}

std::optional<char32_t> HostKeyboardFindLabel(uint16_t key) {
    constexpr uint16_t kFirstDigit = 0x02, kLastDigit = 0x0B;
    constexpr std::u32string_view kAccents = U"`´^~¯˘˙¨°˝ˇ¸˛";  // in the order of X's dead keys
    const std::optional<HostSymbol> plain = LookUp(key, 0, 0);
    if (!plain) return std::nullopt;
    // On French keyboards, digits need Shift. Such a key still counts as its digit.
    if (key >= kFirstDigit && key <= kLastDigit) {
        const std::optional<HostSymbol> shifted = LookUp(key, kHostShift, 0);
        const bool isDigit = shifted && shifted->symbol >= XKB_KEY_0 && shifted->symbol <= XKB_KEY_9;
        if (isDigit) return shifted->symbol;  // a digit's symbol is its character
    }
    if (plain->symbol >= XKB_KEY_dead_grave && plain->symbol < XKB_KEY_dead_grave + kAccents.size())
        return kAccents[plain->symbol - XKB_KEY_dead_grave];
    return xkb_keysym_to_utf32(plain->symbol);
}

std::string HostKeyboardText(uint16_t key, uint32_t modifiers) {
    const std::optional<HostSymbol> symbol = HostKeyboardSymbol(key, modifiers);
    char text[8];
    if (!symbol || modifiers & kHostCtrl) return {};  // with Ctrl, keys are commands
    if (xkb_keysym_to_utf8(symbol->symbol, text, sizeof text) <= 0) return {};
    const bool isControl = uint8_t(text[0]) < 0x20 || text[0] == 0x7F;  // such as Enter
    return isControl ? std::string() : text;
}
