// Where one can walk in a map, by the same paths that the clients have. A map whose file the servers lack is an open
// plane.
#pragma once

#include <deque>

#include "Engine/Path/PathApi.h"
#include "sample/servers/Common/World.h"

class Ways {
public:
    using Corners = std::deque<Place>;  // without the start; none: there is no way

    static const Ways& Of(World& world, uint32_t map);  // the first time, this takes a moment

    Corners Find(Place from, Place to) const;
    Corners Trace(Place from, float dx, float dy) const;  // along the walls that it meets
    void Open(Place prop, bool isOpen) const;             // a bridge or a gate, for all who are in the map
    float DepthAt(Place place) const;                     // of the water; none on bridges

private:
    std::shared_ptr<PathLayer> m_paths;
    std::function<float(Vec2 place)> m_depthAt;
};
