// Looking around with the mouse: the cursor is hidden and locked, and its window gets only its motion.
#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "Host/HostVideo.h"

namespace {

struct Lock {
    HostWindow* window;
    SDL_Point place;              // where the cursor appears again, on the screen
    SDL_Point placeInWindow;      // meanwhile, clicks count as if they were made here
    SDL_Rect room;                // the part of the window that the cursor can reach
    SDL_Point leap{};             // each time that the cursor is put back, it moves by a multiple of this; 0: not yet
    SDL_Point rest{};             // motion of less than a pixel of the picture
    bool hasWindowMoved = false;  // the next motion includes that of the window
};
std::optional<Lock> s_lock;

// The screen's edge stops the cursor, so that motion beyond it would be lost.
SDL_Rect FindRoom(HostWindow* window) {
    const std::vector<HostScreen> screens = HostScreensGet(window);
    const HostRect place = HostWindowGetPlace(window), &area = screens[HostScreenUnder(screens, place)].area;
    const SDL_Rect inside = {0, 0, place.width, place.height},
                   screen = {area.x - place.x, area.y - place.y, area.width, area.height};
    SDL_Rect room;
    return SDL_IntersectRect(&inside, &screen, &room) ? room : inside;
}

// Tells the hand's motion from the leaps of HostMousePutBack. After one of these, pointers that report places, such as
// those of remote desktops, leap again, to where they would be without it. A motion is exact up to half a leap, which
// is a sixth of the room. Mice report at least 125 times per second, and no hand gets that far in between. Where a
// remote desktop reports only 60 times, a fast one can.
int WithoutLeaps(int way, int leap) { return leap ? int(std::remainder(way, leap)) : way; }

void ShowCursor(bool isShown) {
    if (HostIsWayland())
        SDL_SetRelativeMouseMode(SDL_bool(!isShown));
    else
        SDL_ShowCursor(isShown ? SDL_ENABLE : SDL_DISABLE);
}

void Begin(HostWindow* window) {
    Lock& lock = s_lock.emplace(Lock{.window = window, .room = FindRoom(window)});
    HostMouseGetPlace(lock.place.x, lock.place.y);
    SDL_GetMouseState(&lock.placeInWindow.x, &lock.placeInWindow.y);
    ShowCursor(false);
    HostMousePutBack();  // the player may begin at the screen's edge
}

void End() {
    if (HostIsWayland())  // the desktop has held the cursor, but SDL 2.26 has added the motion to its place
        SDL_WarpMouseInWindow(s_lock->window->sdl, s_lock->placeInWindow.x, s_lock->placeInWindow.y);
    else
        HostMouseSetPlace(s_lock->place.x, s_lock->place.y);  // first, since Xwayland only moves hidden cursors
    ShowCursor(true);
    s_lock.reset();
}

}  // namespace

std::optional<SDL_Point> HostMouseGetLockedPlace() {
    return s_lock ? std::optional(s_lock->placeInWindow) : std::nullopt;
}

void HostMouseSkipWindowMove() {
    if (s_lock) s_lock->hasWindowMoved = true;
}

std::optional<SDL_Point> HostMouseMeasure(const SDL_MouseMotionEvent& motion) {
    if (std::exchange(s_lock->hasWindowMoved, false)) return {};
    const auto& [points, picture] = HostGetView(s_lock->window);
    SDL_Point& rest = s_lock->rest;
    const SDL_Point way = {rest.x + WithoutLeaps(motion.xrel, s_lock->leap.x) * picture.x,
                           rest.y + WithoutLeaps(motion.yrel, s_lock->leap.y) * picture.y};
    rest = {way.x % points.x, way.y % points.y};
    return SDL_Point{way.x / points.x, way.y / points.y};
}

void HostMousePutBack() {
    if (!s_lock || HostIsWayland()) return;
    SDL_Point cursor;
    SDL_GetMouseState(&cursor.x, &cursor.y);
    auto wayBack = [](int place, int start, int size, int& leap) {
        const int third = std::max(size / 3, 1), fromMiddle = place - (start + size / 2);
        const int way = WithoutLeaps(fromMiddle, third) - fromMiddle;
        if (way) leap = third;
        return way;
    };
    const SDL_Rect& room = s_lock->room;
    const SDL_Point way = {wayBack(cursor.x, room.x, room.w, s_lock->leap.x),
                           wayBack(cursor.y, room.y, room.h, s_lock->leap.y)};
    if (way.x || way.y) HostMoveCursor(s_lock->window, way);
}

void HostMouseLock(HostWindow* window) {
    if (!window == !s_lock) return;
    window ? Begin(window) : End();
    HostInputDropMoves();  // the program would take places for motion, or motion for places
}

void HostMouseForget(HostWindow* window) {
    if (s_lock && s_lock->window == window) HostMouseLock(nullptr);
}

void HostMouseGetPlace(int32_t& x, int32_t& y) { SDL_GetGlobalMouseState(&x, &y); }
void HostMouseSetPlace(int32_t x, int32_t y) { SDL_WarpMouseGlobal(x, y); }
