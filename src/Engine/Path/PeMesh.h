// The simplest kind of navigation mesh: one flat floor with holes, in integer coordinates.
//
//     "QmNv", f32 height, u32 loops; each loop: u32 corners, then i32 x and y of each
//
// The floor lies on the left of every loop: its outline runs counter-clockwise, the holes clockwise.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "Base/rtl/Array.h"
#include "Base/rtl/ByteCursor.h"

struct PePosition {
    bool operator==(const PePosition&) const = default;
    int32_t x, y;
};
using PeLoop = std::vector<PePosition>;

struct PeEdge {
    int64_t LeftOf(PePosition point) const {  // above 0: the point is on the left
        return int64_t(to.x - from.x) * (point.y - from.y) - int64_t(to.y - from.y) * (point.x - from.x);
    }
    PePosition from, to;
};

class PeMesh {
public:
    static bool IsMesh(ByteCursor data);
    static void Write(float floorHeight, std::span<const PeLoop> loops, Array<uint8_t>& out);
    // Loads a mesh for agents of one shape, which is convex, clockwise and centred on (0, 0). Returns nothing if the
    // data is damaged.
    static std::optional<PeMesh> Load(ByteCursor data, std::span<const PePosition> agentShape);

    bool Contains(PePosition position) const;
    float FloorHeight() const { return m_floorHeight; }  // counted upwards, unlike z
    std::optional<PeEdge> FirstCollision(PePosition from, PePosition to) const;
    std::vector<PePosition> FindPath(PePosition from, PePosition to) const;  // with both ends; empty: there is none

private:
    void AddWalls(const PeLoop& loop, std::span<const PePosition> agentShape);

    float m_floorHeight = 0;
    std::vector<PeEdge> m_rim;  // the edges of the floor, as stored
    // The rim, and the lines on which an agent's centre is while its shape touches the rim.
    std::vector<PeEdge> m_walls;
    std::vector<PePosition> m_corners;  // where routes can turn: one unit off the walls
};
