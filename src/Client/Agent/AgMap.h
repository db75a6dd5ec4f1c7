// Finds the agents near a place: a coarse grid over the world, whose cells list the agents that reach into them.
#pragma once

#include <span>
#include <vector>

#include "Client/Agent/Agent.h"

constexpr float kAgCellSize = 2048;

// A rectangle of cells. endX and endY are exclusive.
struct AgMapCellRect {
    int8_t minX, minY, endX, endY;

    Vec4 InWorld() const { return {minX * kAgCellSize, minY * kAgCellSize, endX * kAgCellSize, endY * kAgCellSize}; }
    bool operator==(const AgMapCellRect&) const = default;
};
AgMapCellRect AgMapRectOver(Vec4 bounds);
AgMapCellRect AgMapRectAround(Vec2 point, float halfSize);  // includes cells that the square only touches

class AgMap {
public:
    void Reset(AgMapCellRect grid);

    // Moves an agent from the cells `listed` to those of `wanted` that exist. Returns false if the cells stay the same.
    bool Move(AgentId id, AgMapCellRect& listed, AgMapCellRect wanted);
    std::span<const AgentId> Collect(AgMapCellRect rect);  // sorted; valid until the next call

private:
    AgMapCellRect Clamp(AgMapCellRect rect) const;
    template <class Visit>
    void ForCells(AgMapCellRect rect, Visit visit) const;

    AgMapCellRect m_grid = {};
    std::vector<std::vector<AgentId>> m_cells;
    std::vector<AgentId> m_collected;
};
