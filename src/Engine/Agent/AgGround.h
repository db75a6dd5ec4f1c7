// The ground under the agents. It is the current map's; without a map, the world is an open plane.
#pragma once

#include <span>

#include "Engine/Agent/Agent.h"

struct AgObstacleHit {
    float seconds = kAgInfinity;  // until the agent touches the obstacle; 0: it does already
    Circle obstacle = {};
};

// The open plane. Other grounds override what is different on them.
class AgGround {
public:
    virtual ~AgGround() = default;

    virtual bool Contains(Vec2 point) { return AgIsInsideWorld(point); }
    virtual bool IsOnPath(const AgLocation&) { return true; }
    virtual bool IsNearPath(const AgLocation&) { return true; }
    // Returns the walking distance. A result above `limit` means that it is farther, or that there is no way.
    virtual float Distance(const AgLocation& from, const AgLocation& to, float limit);
    virtual AgObstacleHit Sweep(const AgLocation&, Vec2 /*velocity*/, float /*radius*/, Vec4 /*within*/) { return {}; }

    // FindPath and Trace write the corners of a way into `room`, as many as fit, and return these. They return nothing
    // if there is no way.
    using Way = std::span<AgLocation>;
    virtual Way FindPath(const AgLocation& from, const AgLocation& to, float limit, Way room);
    virtual Way Trace(const AgLocation& from, Vec2 offset, Way room);
};

AgGround& AgGetGround();
void AgSetGround(AgGround* ground);  // for tools and tests; null: the current map again
