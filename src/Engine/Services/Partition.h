// A grid over the ground that finds nearby objects without looking at all of them.
//
//     struct Lamp { PartitionRecord place; };
//     Partition<Lamp, &Lamp::place> lamps(rect, 4);
//     lamps.UpdateCircle(lamp, {x, y}, radius);
//     lamps.VisitNear(PartitionSquare({x, y}, radius), [](Lamp* lamp) { ... });
//
// Rectangles are (x0, y0, x1, y1). Columns count from the west, rows from the north, where y is largest. A partition
// doesn't own its objects: remove them before you destroy them.
#pragma once

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

#include "Base/rtl/Assign.h"
#include "Base/rtl/RtlMath.h"

constexpr Vec4 PartitionSquare(Vec2 center, float radius) {
    return {center.x - radius, center.y - radius, center.x + radius, center.y + radius};
}

// A rectangle of cells. `right` and `bottom` are exclusive.
struct PartitionCellRect {
    bool operator==(const PartitionCellRect&) const = default;
    bool IsEmpty() const { return left >= right || top >= bottom; }
    bool Contains(uint32_t column, uint32_t row) const {
        return column >= left && column < right && row >= top && row < bottom;
    }

    uint8_t left = 0, top = 0, right = 0, bottom = 0;
};

// What a partition stores in each of its objects.
struct PartitionRecord {
    PartitionCellRect cells;
    uint32_t visits[2] = {};  // the number of the last visit that found the object, for each set of visible cells
};

// The cells that the camera sees, from the map's visibility cache. There are two sets: set 0 has the cells in sight,
// and set 1 those that the water mirrors. Each has a bit for each cell of a square window around the camera. At level
// 0, a cell is two world units wide, and each level doubles that.
constexpr uint32_t kPartitionWindowCells = 400;  // per side, at level 0
struct PartitionVisibleBits {
    // `column` and `row` are counted from the corner of the whole map, not of the window.
    bool Has(uint32_t level, uint32_t cellSet, uint32_t column, uint32_t row) const;

    std::span<const uint32_t> sets[2];  // at the partition's VisibilityLevel(); each row begins with a new word
    int32_t originColumn, originRow;    // where the window begins, in world units from the map's north-west corner
};

// The part of a partition that doesn't depend on the type of its objects.
class PartitionGrid {
public:
    // Cells are `units` world units wide: a power of two from 2 to 32. The grid has up to 255 of them per side.
    PartitionGrid(const Vec4& rect, uint32_t units);

    PartitionCellRect ClipRect(const Vec4& rect) const;   // all 0 if `rect` is outside or has no area
    uint32_t VisibilityLevel() const { return m_level; }  // the level whose cells are as large as these

protected:
    PartitionCellRect CellsInView(Vec2 camera, float viewDistance) const;

    Vec4 m_rect;
    float m_cellsPerLength;
    uint32_t m_level, m_columns, m_rows;
};

template <class T, PartitionRecord T::*Record>
class Partition : public PartitionGrid {
public:
    Partition(const Vec4& rect, uint32_t units) : PartitionGrid(rect, units), m_cells(m_columns * m_rows) {}

    // Adds an object or moves it. Outside the grid, an object is in no cell.
    void Update(T* object, const Vec4& rect) {
        PartitionCellRect now = ClipRect(rect);
        PartitionCellRect before = std::exchange((object->*Record).cells, now);
        if (now == before) return;
        // An object that gains cells and loses none moves to the end of each cell, as if it were new.
        const bool losesNone = !before.IsEmpty() && now.Contains(before.left, before.top) &&
                               now.Contains(before.right - 1u, before.bottom - 1u);
        if (losesNone) {
            Leave(object, before, {});
            before = {};
        }
        Leave(object, before, now);
        ForCells(now, [&](uint32_t column, uint32_t row, Cell& cell) {
            if (!before.Contains(column, row)) cell.push_back(object);
        });
    }
    void UpdateCircle(T* object, Vec2 center, float radius) { Update(object, PartitionSquare(center, radius)); }
    void Remove(T* object) { Leave(object, std::exchange(object->*Record, {}).cells, {}); }
    void Clear() {
        for (Cell& cell : m_cells) {
            for (T* object : cell) object->*Record = {};
            cell.clear();
        }
    }

    // Visits each object in these cells once: row by row from the north, and within a cell in the order in which they
    // were added.
    template <class Visitor>
    void VisitObjectsInCells(PartitionCellRect cells, Visitor visitor) {
        ++m_visits;
        ForCells(cells, [&](uint32_t, uint32_t, Cell& cell) { VisitUnvisitedInCell(cell, 0, visitor); });
    }
    // Visits all objects in the cells that `rect` touches, including objects that lie beside `rect`.
    template <class Visitor>
    void VisitNear(const Vec4& rect, Visitor visitor) {
        VisitObjectsInCells(ClipRect(rect), visitor);
    }

    // Appends the objects in the visible cells around the camera. An object can be both in sight and mirrored.
    void GatherVisible(Vec2 camera, float viewDistance, const PartitionVisibleBits& bits, std::vector<T*>& inSight,
                       std::vector<T*>& mirrored) {
        ++m_visits;
        std::vector<T*>* lists[] = {&inSight, &mirrored};
        ForCells(CellsInView(camera, viewDistance), [&](uint32_t column, uint32_t row, Cell& cell) {
            for (uint32_t cellSet = 0; cellSet < 2 && !cell.empty(); ++cellSet)
                if (bits.Has(m_level, cellSet, column, row))
                    VisitUnvisitedInCell(cell, cellSet, [&](T* object) { lists[cellSet]->push_back(object); });
        });
    }
    // Whether the last GatherVisible listed the object for this set of cells. Only valid until the next visit.
    bool WasGathered(const T* object, uint32_t cellSet) const {
        const bool hasVisited = m_visits > 0;  // before the first visit, all numbers are 0
        return hasVisited && (object->*Record).visits[cellSet] == m_visits;
    }

private:
    using Cell = std::vector<T*>;

    template <class Action>
    void ForCells(PartitionCellRect cells, Action action) {
        for (uint32_t row = cells.top; row < std::min<uint32_t>(cells.bottom, m_rows); ++row)
            for (uint32_t column = cells.left; column < std::min<uint32_t>(cells.right, m_columns); ++column)
                action(column, row, m_cells[row * m_columns + column]);
    }
    // Visits only the objects that this visit hasn't found in an earlier cell.
    template <class Visitor>
    void VisitUnvisitedInCell(const Cell& cell, uint32_t cellSet, Visitor&& visitor) {
        for (T* object : cell)
            if (Assign((object->*Record).visits[cellSet], m_visits)) visitor(object);
    }
    // Removes the object from these cells, except from those in `kept`.
    void Leave(T* object, PartitionCellRect cells, PartitionCellRect kept) {
        ForCells(cells, [&](uint32_t column, uint32_t row, Cell& cell) {
            if (!kept.Contains(column, row)) std::erase(cell, object);
        });
    }

    std::vector<Cell> m_cells;
    uint32_t m_visits = 0;
};
