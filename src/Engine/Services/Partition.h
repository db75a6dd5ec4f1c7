// A grid over the world's ground that finds what is near without looking at everything.
//
//     struct Lamp { PartitionEntry place; };
//     Partition<Lamp, &Lamp::place> lamps(rect, 4);
//     lamps.Insert(lamp, {x, y}, radius);
//     lamps.Visit({x, y}, radius, [](Lamp* lamp) { ... });
#pragma once

#include <algorithm>
#include <bit>
#include <vector>

#include "Base/rtl/RtlMath.h"

constexpr float kWorldUnit = 96;

// Where an object stands, in cells; the end is not part of it.
struct PartitionEntry {
    uint8_t left = 0, top = 0, right = 0, bottom = 0;
    uint32_t visit = 0;  // the last visit that met it
};

template <class T, PartitionEntry T::*Place>
class Partition {
public:
    // Cells are `units` world units wide: a power of two below 64. The grid has up to 255 of them a side.
    Partition(const Vec4& rect, uint32_t units) : m_rect(rect), m_cellSize(float(units) * kWorldUnit) {
        EdCheck(units >= 2 && units < 64 && std::has_single_bit(units));
        m_width = CellsOf(rect.z - rect.x);
        m_height = CellsOf(rect.w - rect.y);
        m_cells.resize(m_width * m_height);
    }

    void Insert(T* object, Vec2 center, float radius) {
        Remove(object);
        PartitionEntry& place = object->*Place;
        place = Covered(center, radius);
        ForCells(place, [&](std::vector<T*>& cell) { cell.push_back(object); });
    }
    void Remove(T* object) {
        PartitionEntry& place = object->*Place;
        ForCells(place, [&](std::vector<T*>& cell) { std::erase(cell, object); });
        place = {};
    }
    // Each object in the cells around a place, once.
    template <class Visitor>
    void Visit(Vec2 center, float radius, Visitor visitor) {
        ++m_visits;
        ForCells(Covered(center, radius), [&](std::vector<T*>& cell) {
            for (T* object : cell)
                if (std::exchange((object->*Place).visit, m_visits) != m_visits) visitor(object);
        });
    }

private:
    uint32_t CellsOf(float length) const {
        uint32_t cells = std::max(1u, MathCeilUInt(length / m_cellSize));
        EdCheck(cells <= 255);
        return cells;
    }
    PartitionEntry Covered(Vec2 center, float radius) const {
        auto cell = [&](float at, float start, uint32_t count) {
            return uint8_t(std::clamp(std::floor((at - start) / m_cellSize), 0.0f, float(count)));
        };
        PartitionEntry covered = {cell(center.x - radius, m_rect.x, m_width),
                                  cell(center.y - radius, m_rect.y, m_height),
                                  cell(center.x + radius + m_cellSize, m_rect.x, m_width),
                                  cell(center.y + radius + m_cellSize, m_rect.y, m_height)};
        bool isEmpty = covered.left >= covered.right || covered.top >= covered.bottom;
        return isEmpty ? PartitionEntry{} : covered;
    }
    template <class Action>
    void ForCells(PartitionEntry range, Action action) {
        for (uint32_t y = range.top; y < range.bottom; ++y)
            for (uint32_t x = range.left; x < range.right; ++x) action(m_cells[y * m_width + x]);
    }

    Vec4 m_rect;
    float m_cellSize;
    uint32_t m_width, m_height;
    std::vector<std::vector<T*>> m_cells;
    uint32_t m_visits = 0;
};
