// Where players can walk in a map. The clients have the same ground.
#pragma once

#include <deque>

#include "sample/servers/Common/World.h"

// In the base class, players can walk everywhere. It is for maps whose file the servers lack. Ways.cpp has the other
// kinds of ground.
class Ways {
public:
    using Corners = std::deque<Place>;  // without the start; empty: there is no way
    using ByMap = std::map<uint32_t, std::shared_ptr<Ways>>;

    static const Ways& Of(World& world, uint32_t map);  // takes a moment on the first call for a map

    virtual ~Ways() = default;
    virtual Corners Find(Place from, Place to) const;
    virtual Corners Trace(Place from, float dx, float dy) const;  // goes straight, and slides along walls
    virtual void SetOpen(Place prop, bool isOpen) const;          // of a bridge or a gate, for everybody in the map
    float DepthAt(Place place) const;                             // the depth of the water; 0 on land and on bridges

private:
    std::function<float(Vec2 place)> m_depthAt;
};
