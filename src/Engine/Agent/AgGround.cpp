#include "Engine/Agent/AgGround.h"

#include <cmath>

#include "Engine/Agent/AgWorld.h"

namespace {

AgGround s_openPlane;
AgGround* s_ground;

}  // namespace

float AgGround::Distance(const AgLocation& from, const AgLocation& to, float) {
    return std::hypot(to.x - from.x, to.y - from.y);
}

AgGround::Way AgGround::FindPath(const AgLocation&, const AgLocation& to, float, Way room) {
    room[0] = to;
    return room.first(1);
}

AgGround::Way AgGround::Trace(const AgLocation& from, Vec2 offset, Way room) {
    room[0] = AgLocationAt(AgGetWorld().Clamp(Vec2Add(from.Place(), offset)), from.plane);
    return room.first(1);
}

AgGround& AgGetGround() { return s_ground ? *s_ground : s_openPlane; }
void AgSetGround(AgGround* ground) { s_ground = ground; }
