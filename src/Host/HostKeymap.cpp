// The keyboard's layout on Wayland, which tells it to each program alone. SDL keeps it to itself, so this listens
// beside it.
#include <SDL_syswm.h>
#include <sys/mman.h>
#include <unistd.h>
#include <wayland-client.h>
#include <xkbcommon/xkbcommon.h>

#include <cstring>
#include <memory>

#include "Host/HostVideo.h"

namespace {

template <auto Destroy>
struct Deleter {
    void operator()(auto* object) const { Destroy(object); }
};
template <class T, auto Destroy>
using Owner = std::unique_ptr<T, Deleter<Destroy>>;

struct Keymap {
    Owner<wl_registry, wl_registry_destroy> registry;
    Owner<wl_seat, wl_seat_destroy> seat;
    Owner<wl_keyboard, wl_keyboard_destroy> keyboard;
    Owner<xkb_state, xkb_state_unref> state;
    uint32_t modifiers = 0;
    uint32_t group = 0;  // of several layouts, the one in use
};
Keymap s_keymap;

// Version 1 of the keyboard sends these and no more.
constexpr wl_keyboard_listener kKeyboardListener = {
    .keymap =
        [](void*, wl_keyboard*, uint32_t format, int32_t file, uint32_t size) {
            void* text = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file, 0);
            close(file);
            if (text == MAP_FAILED) return;
            const Owner<xkb_context, xkb_context_unref> context(xkb_context_new(XKB_CONTEXT_NO_FLAGS));
            const Owner<xkb_keymap, xkb_keymap_unref> keymap(
                format == WL_KEYBOARD_KEYMAP_FORMAT_XKB_V1
                    ? xkb_keymap_new_from_buffer(context.get(), static_cast<const char*>(text),
                                                 strnlen(static_cast<const char*>(text), size),
                                                 XKB_KEYMAP_FORMAT_TEXT_V1, XKB_KEYMAP_COMPILE_NO_FLAGS)
                    : nullptr);
            munmap(text, size);
            s_keymap.state.reset(keymap ? xkb_state_new(keymap.get()) : nullptr);
        },
    .enter = [](void*, wl_keyboard*, uint32_t, wl_surface*, wl_array*) {},
    .leave = [](void*, wl_keyboard*, uint32_t, wl_surface*) {},
    .key = [](void*, wl_keyboard*, uint32_t, uint32_t, uint32_t, uint32_t) {},
    .modifiers =
        [](void*, wl_keyboard*, uint32_t, uint32_t held, uint32_t latched, uint32_t locked, uint32_t group) {
            s_keymap.modifiers = held | latched | locked;
            s_keymap.group = group;
        },
    .repeat_info = nullptr,
};

constexpr wl_seat_listener kSeatListener = {
    .capabilities =
        [](void*, wl_seat* seat, uint32_t capabilities) {
            if (s_keymap.keyboard || !(capabilities & WL_SEAT_CAPABILITY_KEYBOARD)) return;
            s_keymap.keyboard.reset(wl_seat_get_keyboard(seat));
            wl_keyboard_add_listener(s_keymap.keyboard.get(), &kKeyboardListener, nullptr);
        },
    .name = nullptr,
};

constexpr wl_registry_listener kRegistryListener = {
    .global =
        [](void*, wl_registry* registry, uint32_t name, const char* interface, uint32_t) {
            if (s_keymap.seat || std::strcmp(interface, wl_seat_interface.name) != 0) return;
            s_keymap.seat.reset(static_cast<wl_seat*>(wl_registry_bind(registry, name, &wl_seat_interface, 1)));
            wl_seat_add_listener(s_keymap.seat.get(), &kSeatListener, nullptr);
        },
    .global_remove = [](void*, wl_registry*, uint32_t) {},
};

}  // namespace

void HostKeymapStart(HostWindow* window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (s_keymap.registry || !SDL_GetWindowWMInfo(window->sdl, &info) || info.subsystem != SDL_SYSWM_WAYLAND) return;
    s_keymap.registry.reset(wl_display_get_registry(info.info.wl.display));
    wl_registry_add_listener(s_keymap.registry.get(), &kRegistryListener, nullptr);
}
void HostKeymapStop() { s_keymap = {}; }

bool HostKeymapLookUp(uint32_t code, uint32_t& modifiers, uint32_t& symbol) {
    constexpr uint32_t kFirstCode = 8, kAltGr = 0x80;
    if (!s_keymap.state) return false;
    modifiers |= s_keymap.modifiers & kAltGr;
    xkb_state_update_mask(s_keymap.state.get(), modifiers, 0, 0, 0, 0, s_keymap.group);
    symbol = xkb_state_key_get_one_sym(s_keymap.state.get(), kFirstCode + code);
    return true;
}
