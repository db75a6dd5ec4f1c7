#include "Client/Agent/AgMap.h"

#include <algorithm>
#include <cmath>

namespace {

int8_t Cell(float number) { return int8_t(std::clamp(number, -128.0f, 127.0f)); }
int8_t CellAfter(float coordinate) { return Cell(std::floor(coordinate / kAgCellSize) + 1); }

}  // namespace

AgMapCellRect AgMapRectOver(Vec4 bounds) {
    auto first = [](float coordinate) { return Cell(std::floor(coordinate / kAgCellSize)); };
    return {first(bounds.x), first(bounds.y), CellAfter(bounds.z), CellAfter(bounds.w)};
}

AgMapCellRect AgMapRectAround(Vec2 point, float halfSize) {
    auto firstTouched = [](float coordinate) { return Cell(std::ceil(coordinate / kAgCellSize) - 1); };
    return {firstTouched(point.x - halfSize), firstTouched(point.y - halfSize), CellAfter(point.x + halfSize),
            CellAfter(point.y + halfSize)};
}

void AgMap::Reset(AgMapCellRect grid) {
    EdCheck(grid.minX <= grid.endX && grid.minY <= grid.endY);
    m_grid = grid;
    m_cells.assign(size_t((grid.endX - grid.minX) * (grid.endY - grid.minY)), {});
}

AgMapCellRect AgMap::Clamp(AgMapCellRect rect) const {
    auto x = [&](int8_t cell) { return std::clamp(cell, m_grid.minX, m_grid.endX); };
    auto y = [&](int8_t cell) { return std::clamp(cell, m_grid.minY, m_grid.endY); };
    return {x(rect.minX), y(rect.minY), x(rect.endX), y(rect.endY)};
}

template <class Visit>
void AgMap::ForCells(AgMapCellRect rect, Visit visit) const {
    rect = Clamp(rect);
    const int columns = m_grid.endX - m_grid.minX;
    for (int y = rect.minY; y < rect.endY; ++y)
        for (int x = rect.minX; x < rect.endX; ++x) visit(size_t((y - m_grid.minY) * columns + x - m_grid.minX));
}

bool AgMap::Move(AgentId id, AgMapCellRect& listed, AgMapCellRect wanted) {
    wanted = Clamp(wanted);
    if (wanted == listed) return false;
    ForCells(listed, [&](size_t cell) { std::erase(m_cells[cell], id); });
    ForCells(wanted, [&](size_t cell) { m_cells[cell].push_back(id); });
    listed = wanted;
    return true;
}

std::span<const AgentId> AgMap::Collect(AgMapCellRect rect) {
    m_collected.clear();
    ForCells(rect,
             [&](size_t cell) { m_collected.insert(m_collected.end(), m_cells[cell].begin(), m_cells[cell].end()); });
    std::ranges::sort(m_collected);
    m_collected.erase(std::unique(m_collected.begin(), m_collected.end()), m_collected.end());
    return m_collected;
}
