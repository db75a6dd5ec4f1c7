// Calls to Wayland that SDL doesn't make. SDL gives no access to the keyboard's layout, and shows no pictures without
// OpenGL.
#include <SDL_syswm.h>
#include <poll.h>
#include <sys/mman.h>
#include <unistd.h>
#include <wayland-client.h>
#include <xkbcommon/xkbcommon.h>

#include <cstring>
#include <memory>
#include <optional>
#include <thread>
#include <utility>

#include "Host/HostSocket.h"
#include "Host/HostVideo.h"

namespace {

template <auto Destroy>
struct Deleter {
    void operator()(auto* object) const { Destroy(object); }
};
template <class T, auto Destroy>
using Owner = std::unique_ptr<T, Deleter<Destroy>>;

struct Wayland {
    Owner<wl_registry, wl_registry_destroy> registry;
    Owner<wl_shm, wl_shm_destroy> memory;  // for memory that the desktop can read, too
    Owner<wl_seat, wl_seat_destroy> seat;
    Owner<wl_keyboard, wl_keyboard_destroy> keyboard;
    Owner<xkb_state, xkb_state_unref> state;
    uint32_t modifiers = 0;
    uint32_t group = 0;  // which of several layouts is in use
};
Wayland s_wayland;

// Ends the program when the desktop has ended, as HostExitWhenXDisconnects does on X. Otherwise, SDL and OpenGL would
// keep asking the desktop, and never return.
class Watch {
public:
    explicit Watch(wl_display* display)
        : m_thread([this, screen = wl_display_get_fd(display)] {
              pollfd files[] = {{screen, 0, 0}, {m_end, POLLIN, 0}};  // 0: only the end of the connection counts
              while (poll(files, std::size(files), -1) < 0) continue;
              if (files[0].revents) _exit(1);
          }) {}
    ~Watch() {
        HostWakeSignal(m_end);
        m_thread.join();
        close(m_end);
    }

private:
    const int m_end = HostWakeCreate();  // declared before the thread, which uses it from the start
    std::thread m_thread;
};
std::optional<Watch> s_disconnectWatch;

// We use version 1 of the keyboard's protocol, which has only these events.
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
            s_wayland.state.reset(keymap ? xkb_state_new(keymap.get()) : nullptr);
        },
    .enter = [](void*, wl_keyboard*, uint32_t, wl_surface*, wl_array*) {},
    .leave = [](void*, wl_keyboard*, uint32_t, wl_surface*) {},
    .key = [](void*, wl_keyboard*, uint32_t, uint32_t, uint32_t, uint32_t) {},
    .modifiers =
        [](void*, wl_keyboard*, uint32_t, uint32_t held, uint32_t latched, uint32_t locked, uint32_t group) {
            s_wayland.modifiers = held | latched | locked;
            s_wayland.group = group;
        },
    .repeat_info = nullptr,
};

constexpr wl_seat_listener kSeatListener = {
    .capabilities =
        [](void*, wl_seat* seat, uint32_t capabilities) {
            if (!(capabilities & WL_SEAT_CAPABILITY_KEYBOARD)) return s_wayland.keyboard.reset();
            if (s_wayland.keyboard) return;
            s_wayland.keyboard.reset(wl_seat_get_keyboard(seat));
            wl_keyboard_add_listener(s_wayland.keyboard.get(), &kKeyboardListener, nullptr);
        },
    .name = nullptr,
};

constexpr wl_registry_listener kRegistryListener = {
    .global =
        [](void*, wl_registry* registry, uint32_t name, const char* interface, uint32_t) {
            if (std::strcmp(interface, wl_shm_interface.name) == 0)
                s_wayland.memory.reset(static_cast<wl_shm*>(wl_registry_bind(registry, name, &wl_shm_interface, 1)));
            // A seat is one user's keyboard and mouse. We use the first one.
            if (s_wayland.seat || std::strcmp(interface, wl_seat_interface.name) != 0) return;
            s_wayland.seat.reset(static_cast<wl_seat*>(wl_registry_bind(registry, name, &wl_seat_interface, 1)));
            wl_seat_add_listener(s_wayland.seat.get(), &kSeatListener, nullptr);
        },
    .global_remove = [](void*, wl_registry*, uint32_t) {},
};

constexpr wl_buffer_listener kBufferListener = {.release = [](void*, wl_buffer* buffer) { wl_buffer_destroy(buffer); }};

// Keeps SDL's data about unplugged monitors in memory. SDL 2.26 frees the data when a monitor is unplugged, but still
// reads them when a window later moves away from another monitor. The scale that SDL finds there can be 0. The desktop
// then closes the connection, which ends the program. The data are the first memory that SDL frees after it has
// reported the loss of a monitor.
thread_local bool s_keepsNext;
void KeepLostMonitors() {
    static SDL_free_func s_free;
    SDL_malloc_func allocate;
    SDL_calloc_func allocateClear;
    SDL_realloc_func reallocate;
    SDL_GetOriginalMemoryFunctions(&allocate, &allocateClear, &reallocate, &s_free);
    SDL_SetMemoryFunctions(allocate, allocateClear, reallocate, [](void* memory) {
        if (!std::exchange(s_keepsNext, false)) s_free(memory);
    });
    auto noteLoss = [](void*, SDL_Event* event) {
        if (event->type == SDL_DISPLAYEVENT && event->display.event == SDL_DISPLAYEVENT_DISCONNECTED)
            s_keepsNext = true;
        return 0;
    };
    SDL_AddEventWatch(noteLoss, nullptr);
}

SDL_SysWMinfo GetInfo(HostWindow* window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    SDL_GetWindowWMInfo(window->sdl, &info);
    return info;
}

}  // namespace

void HostWaylandStart(HostWindow* anyWindow) {
    if (s_wayland.registry || !HostIsWayland()) return;
    KeepLostMonitors();
    wl_display* display = GetInfo(anyWindow).info.wl.display;
    s_disconnectWatch.emplace(display);
    s_wayland.registry.reset(wl_display_get_registry(display));
    wl_registry_add_listener(s_wayland.registry.get(), &kRegistryListener, nullptr);
}
void HostWaylandStop() {
    s_disconnectWatch.reset();
    s_wayland = {};
}

// SDL 2.26 doesn't destroy the frame of a closed window, and crashes when the next message for it arrives. So these
// messages go to a queue that nobody reads.
void HostWaylandIgnoreMessages(HostWindow* window) {
    if (!HostIsWayland()) return;
    SDL_PumpEvents();  // handles the messages that have already arrived, while their window still exists
    const SDL_SysWMinfo info = GetInfo(window);
    wl_event_queue* unread = wl_display_create_queue(info.info.wl.display);
    for (void* part : {static_cast<void*>(info.info.wl.xdg_surface), static_cast<void*>(info.info.wl.xdg_toplevel)})
        if (part) wl_proxy_set_queue(static_cast<wl_proxy*>(part), unread);
}

// Each picture has its own memory, which is freed when the desktop no longer needs it.
void HostWaylandPresent(HostWindow* window, const HostSurface& picture) {
    // On Wayland, it is an error if a window has a picture before it is shown.
    if (!s_wayland.memory || SDL_GetWindowFlags(window->sdl) & SDL_WINDOW_HIDDEN) return;
    const int32_t stride = picture.stride * 4, size = stride * picture.height;
    const int file = memfd_create("picture", MFD_CLOEXEC);
    if (write(file, picture.pixels, size_t(size)) == size) {
        wl_shm_pool* pool = wl_shm_create_pool(s_wayland.memory.get(), file, size);
        wl_buffer* buffer =
            wl_shm_pool_create_buffer(pool, 0, picture.width, picture.height, stride, WL_SHM_FORMAT_XRGB8888);
        wl_shm_pool_destroy(pool);
        wl_buffer_add_listener(buffer, &kBufferListener, nullptr);
        const SDL_SysWMinfo info = GetInfo(window);
        wl_surface_attach(info.info.wl.surface, buffer, 0, 0);
        wl_surface_damage(info.info.wl.surface, 0, 0, INT32_MAX, INT32_MAX);
        wl_surface_commit(info.info.wl.surface);
        wl_display_flush(info.info.wl.display);
    }
    close(file);
}

std::optional<HostSymbol> HostWaylandFindSymbol(uint32_t code, uint32_t modifiers, uint32_t alsoIfHeld) {
    if (!s_wayland.state) return std::nullopt;
    modifiers |= s_wayland.modifiers & alsoIfHeld;
    xkb_state_update_mask(s_wayland.state.get(), modifiers, 0, 0, 0, 0, s_wayland.group);
    const uint32_t symbol = xkb_state_key_get_one_sym(s_wayland.state.get(), kHostKeyCodeOffset + code);
    return HostSymbol{symbol, code, modifiers};
}
