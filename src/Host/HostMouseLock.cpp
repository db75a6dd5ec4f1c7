// Locks the mouse to a window, so that the player can turn the view with it. The cursor is hidden, and the program gets
// only how far the mouse moves, not where it is.
//
// On Wayland, SDL's relative mode does all this. On X, that mode loses some of a fast mouse's motion. So there, the
// hidden cursor goes on moving, and HostMouseRecenterIfLocked keeps it near the window's middle, away from the screen's
// edges. It does so in leaps, which X reports like the hand's motion, and which WithoutLeaps removes.
#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "Host/HostVideo.h"

namespace {

struct Lock {
    HostWindow* window;
    SDL_Point place;              // where the cursor was on the screen, and appears again after the lock
    SDL_Point placeInWindow;      // `place` within the window; clicks are reported there while the cursor is locked
    SDL_Rect room;                // the part of the window that the cursor can reach
    SDL_Point leap{};             // all leaps are multiples of this; 0: there was none yet
    SDL_Point rest{};             // motion of less than a pixel, which HostMouseMotionInPixels adds to the next one
    bool hasWindowMoved = false;  // the next motion is ignored, as it includes that of the window
};
std::optional<Lock> s_lock;

// Returns the part of the window that is on the screen. The cursor can't leave the screen.
SDL_Rect FindRoom(HostWindow* window) {
    const std::vector<HostScreen> screens = HostScreenList(window);
    const HostRect place = HostWindowGetPlace(window);
    const HostRect& area = screens[HostScreenUnder(screens, place)].area;
    const SDL_Rect inside = {0, 0, place.width, place.height},
                   screen = {area.x - place.x, area.y - place.y, area.width, area.height};
    SDL_Rect room;
    return SDL_IntersectRect(&inside, &screen, &room) ? room : inside;
}

// Removes the leaps of HostMouseRecenterIfLocked from a motion, so that only the hand's part is left. This is right if
// the hand has moved by less than a sixth of the room, which is half of `leap`. Mice report at least 125 times per
// second, and no hand gets that far in between. Where a remote desktop reports only 60 times, a fast hand can.
//
// Remote desktops report positions instead of motion. So after each leap, the cursor leaps back with the next report.
// This removes that leap, too.
int WithoutLeaps(int way, int leap) { return leap ? int(std::remainder(way, leap)) : way; }

void ShowCursor(bool isShown) {
    if (HostIsWayland())
        SDL_SetRelativeMouseMode(SDL_bool(!isShown));
    else
        SDL_ShowCursor(isShown ? SDL_ENABLE : SDL_DISABLE);
}

void Begin(HostWindow* window) {
    Lock& lock = s_lock.emplace(Lock{.window = window, .room = FindRoom(window)});
    HostMouseGetScreenPlace(lock.place.x, lock.place.y);
    SDL_GetMouseState(&lock.placeInWindow.x, &lock.placeInWindow.y);
    ShowCursor(false);
    HostMouseRecenterIfLocked();  // the cursor may be at the screen's edge, where it can't move on
}

void End() {
    if (HostIsWayland())  // the cursor hasn't moved, but SDL 2.26 believes that it has
        SDL_WarpMouseInWindow(s_lock->window->sdl, s_lock->placeInWindow.x, s_lock->placeInWindow.y);
    else
        // Moves the cursor while it is still hidden, because Xwayland doesn't move a visible one.
        HostMouseSetScreenPlace(s_lock->place.x, s_lock->place.y);
    ShowCursor(true);
    s_lock.reset();
}

}  // namespace

std::optional<SDL_Point> HostMouseClickPlaceIfLocked() {
    return s_lock ? std::optional(s_lock->placeInWindow) : std::nullopt;
}

void HostMouseNoteWindowMove() {
    if (!s_lock) return;
    s_lock->hasWindowMoved = true;
    s_lock->room = FindRoom(s_lock->window);
}

std::optional<SDL_Point> HostMouseMotionInPixels(const SDL_MouseMotionEvent& motion) {
    if (std::exchange(s_lock->hasWindowMoved, false)) return {};
    const auto& [points, picture] = HostGetWindowAndPictureSize(s_lock->window);
    SDL_Point& rest = s_lock->rest;
    // `way` and `rest` are in pixels times `points`, so that fractions aren't lost.
    const SDL_Point way = {rest.x + WithoutLeaps(motion.xrel, s_lock->leap.x) * picture.x,
                           rest.y + WithoutLeaps(motion.yrel, s_lock->leap.y) * picture.y};
    rest = {way.x % points.x, way.y % points.y};
    return SDL_Point{way.x / points.x, way.y / points.y};
}

void HostMouseRecenterIfLocked() {
    if (!s_lock || HostIsWayland()) return;
    SDL_Point cursor;
    SDL_GetMouseState(&cursor.x, &cursor.y);
    // Returns how far the cursor has to move to reach the middle third of the room. This is a multiple of a third, so
    // that WithoutLeaps recognises it.
    auto wayBack = [](int place, int start, int size, int& leap) {
        const int third = std::max(size / 3, 1), fromMiddle = place - (start + size / 2);
        const int goal = int(std::remainder(fromMiddle, third));  // within the middle third, seen from the middle
        const int way = goal - fromMiddle;
        if (way) leap = third;
        return way;
    };
    const SDL_Rect& room = s_lock->room;
    const SDL_Point way = {wayBack(cursor.x, room.x, room.w, s_lock->leap.x),
                           wayBack(cursor.y, room.y, room.h, s_lock->leap.y)};
    if (way.x || way.y) HostMoveCursor(s_lock->window, way);
}

void HostMouseLock(HostWindow* window) {
    const bool isLocked = s_lock.has_value(), wantsLock = window != nullptr;
    if (wantsLock == isLocked) return;  // the first window keeps the lock
    if (wantsLock)
        Begin(window);
    else
        End();
    // Drops the moves that still wait: they are positions, and the program now expects distances, or the other way
    // round.
    HostInputDropMoves();
}

void HostMouseForget(HostWindow* window) {
    if (s_lock && s_lock->window == window) HostMouseLock(nullptr);
}

void HostMouseGetScreenPlace(int32_t& x, int32_t& y) { SDL_GetGlobalMouseState(&x, &y); }
void HostMouseSetScreenPlace(int32_t x, int32_t y) { SDL_WarpMouseGlobal(x, y); }
