// The ground on which agents walk: that of the current map, or open ground while no map is loaded.
#pragma once

#include <span>

#include "Client/Agent/Agent.h"

struct AgObstacleHit {
    float seconds = kAgInfinity;  // until the agent touches the obstacle; 0: it does already
    Circle obstacle = {};
};

// Open ground without paths or obstacles. Other grounds override what is different on them.
class AgGround {
public:
    virtual ~AgGround() = default;

    virtual bool IsInsideMap(Vec2 point) { return AgIsInsideWorld(point); }
    virtual bool IsOnPath(const AgLocation&) { return true; }    // agents can stand exactly there
    virtual bool IsNearPath(const AgLocation&) { return true; }  // agents can stand there or close by
    // Returns the walking distance. Any result above `limit` means that the way is longer, or that there is none.
    virtual float Distance(const AgLocation& from, const AgLocation& to, float limit);
    // Finds the first obstacle in the rectangle `within` that a moving agent touches.
    virtual AgObstacleHit Sweep(const AgLocation&, Vec2 /*velocity*/, float /*radius*/, Vec4 /*within*/) { return {}; }

    // FindPath and TraceSliding write the corners of a way into `buffer`, as many as fit, and return the part of
    // `buffer` that they filled. If there is no way, the result is empty. TraceSliding goes straight, and slides along
    // walls.
    using Way = std::span<AgLocation>;
    virtual Way FindPath(const AgLocation& from, const AgLocation& to, float limit, Way buffer);
    virtual Way TraceSliding(const AgLocation& from, Vec2 offset, Way buffer);
};

AgGround& AgGetGround();
void AgSetGround(AgGround* ground);  // for tools and tests; null: the current map again
