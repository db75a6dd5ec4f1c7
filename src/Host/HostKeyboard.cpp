#include "Host/HostKeyboard.h"

#include <X11/Xlib.h>

#include <mutex>

namespace {

// The system numbers the keys of the first keyboards by their scan codes, and the display adds 8.
std::optional<uint32_t> KeyCodeOf(uint16_t key) {
    constexpr uint32_t kFirst = 8, kLastPlain = 0x58, kRightCtrl = 0x11D, kRightAlt = 0x138;
    if (key <= kLastPlain) return kFirst + key;
    if (key == kRightCtrl) return kFirst + 97;
    if (key == kRightAlt) return kFirst + 100;
    return std::nullopt;
}

}  // namespace

std::optional<bool> HostAskKeyboard(uint16_t key) {
    static std::mutex s_lock;
    const std::lock_guard hold(s_lock);
    static Display* const s_display = XOpenDisplay(nullptr);
    const std::optional<uint32_t> code = KeyCodeOf(key);
    if (!s_display || !code) return std::nullopt;
    char down[32];
    XQueryKeymap(s_display, down);
    return down[*code / 8] >> *code % 8 & 1;
}
