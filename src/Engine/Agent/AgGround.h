// What agents ask about the ground under them. The current map answers; without one the world is an open plane.
#pragma once

#include <span>

#include "Engine/Agent/Agent.h"

struct AgObstacleHit {
    float seconds = kAgInfinity;  // 0: it is touched already
    Circle obstacle = {};
};

// The open plane. Other grounds override what they have more of.
class AgGround {
public:
    virtual ~AgGround() = default;

    virtual bool Contains(Vec2 point) { return AgIsInsideWorld(point); }
    virtual bool IsOnPath(const AgLocation&) { return true; }
    virtual bool IsNearPath(const AgLocation&) { return true; }
    virtual float Distance(const AgLocation& from, const AgLocation& to, float limit);  // to walk; or above the limit
    virtual AgObstacleHit Sweep(const AgLocation&, Vec2 /*velocity*/, float /*radius*/, Vec4 /*within*/) { return {}; }

    // The corners of a way, as far as there is room for them; none if there is no way.
    using Way = std::span<AgLocation>;
    virtual Way FindPath(const AgLocation& from, const AgLocation& to, float limit, Way room);
    virtual Way Trace(const AgLocation& from, Vec2 offset, Way room);
};

AgGround& AgGetGround();
void AgSetGround(AgGround* ground);  // for tools and tests; null: the current map again
