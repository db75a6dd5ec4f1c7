// Who is near: a coarse grid over the world, whose cells list the agents that reach into them.
#pragma once

#include <span>
#include <vector>

#include "Engine/Agent/Agent.h"

constexpr float kAgCellSize = 2048;

// In cells; the maxima lie outside.
struct AgMapCellRect {
    int8_t minX, minY, maxX, maxY;

    Vec4 InWorld() const { return {minX * kAgCellSize, minY * kAgCellSize, maxX * kAgCellSize, maxY * kAgCellSize}; }
    bool operator==(const AgMapCellRect&) const = default;
};
AgMapCellRect AgMapRectOver(Vec4 bounds);
AgMapCellRect AgMapRectAround(Vec2 point, float halfSize);  // with the cells whose edge it only touches

class AgMap {
public:
    void Reset(AgMapCellRect grid);

    // Takes an agent from the cells where it is listed to others, as far as they exist. False: they are the same.
    bool Move(AgentId id, AgMapCellRect& listed, AgMapCellRect wanted);
    std::span<const AgentId> Collect(AgMapCellRect rect);  // ascending. They hold until the next call

private:
    AgMapCellRect Clamp(AgMapCellRect rect) const;
    template <class Visit>
    void ForCells(AgMapCellRect rect, Visit visit) const;

    AgMapCellRect m_grid = {};
    std::vector<std::vector<AgentId>> m_cells;
    std::vector<AgentId> m_collected;
};
