// Where one can walk in a map, on the same ground that the clients have.
#pragma once

#include <deque>

#include "sample/servers/Common/World.h"

// An open plane, as a map is whose file the servers lack. Ways.cpp has the other grounds.
class Ways {
public:
    using Corners = std::deque<Place>;  // without the start; none: there is no way
    using ByMap = std::map<uint32_t, std::shared_ptr<Ways>>;

    static const Ways& Of(World& world, uint32_t map);  // the first time, this takes a moment

    virtual ~Ways() = default;
    virtual Corners Find(Place from, Place to) const;
    virtual Corners Trace(Place from, float dx, float dy) const;  // along the walls that it meets
    virtual void Open(Place prop, bool isOpen) const;             // a bridge or a gate, for all who are in the map
    float DepthAt(Place place) const;                             // of the water; none on bridges

private:
    std::function<float(Vec2 place)> m_depthAt;
};
