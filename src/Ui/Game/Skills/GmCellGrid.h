// Arranges square cells in the rows and columns that suit a bar's shape best. The number of cells is a power of two.
#pragma once

#include <algorithm>
#include <cmath>

#include "Base/rtl/RtlMath.h"

class GmCellGrid {
public:
    // `step` is the distance between neighbours, in cells. If it is below 1, they overlap.
    GmCellGrid(uint32_t count, Vec2 room, float step, bool isOneRow) : m_columns(count), m_step(step), m_top(room.y) {
        // Compares the bar's shape with columns / rows. There are count / columns rows.
        auto misfit = [&](uint32_t columns) {
            return std::abs(room.x / room.y - float(columns * columns) / float(count));
        };
        if (room.y > 0 && !isOneRow)
            for (uint32_t columns = count; columns; columns /= 2)
                if (misfit(columns) <= misfit(m_columns)) m_columns = columns;
        m_sizeInCells = {1 + float(m_columns - 1) * step, 1 + float(count / m_columns - 1) * step};
        m_cell = std::min(room.x / m_sizeInCells.x, room.y / m_sizeInCells.y);
    }

    uint32_t Columns() const { return m_columns; }
    Vec2 Cell() const { return {m_cell, m_cell}; }
    Vec2 Size() const { return m_sizeInCells * m_cell; }
    Vec2 Place(uint32_t index) const {
        return {float(index % m_columns) * m_step * m_cell, m_top - (1 + float(index / m_columns) * m_step) * m_cell};
    }

private:
    uint32_t m_columns;
    float m_step, m_top, m_cell;
    Vec2 m_sizeInCells;
};
