#include "Engine/Services/Partition.h"

#include <bit>
#include <cmath>

#include "Engine/Services/MapParams.h"

namespace {

constexpr uint32_t kMostCells = 255;

// Clamps a number to the range from 0 to `limit`. NaN becomes 0.
uint8_t Limit(float cell, uint32_t limit) { return cell > 0 ? uint8_t(std::min(cell, float(limit))) : 0; }

}  // namespace

PartitionGrid::PartitionGrid(const Vec4& rect, uint32_t units)
    : m_rect(rect), m_cellsPerLength(1 / (float(units) * kTrnCellSize)), m_level(MathLog2Floor(units) - 1) {
    EdCheck(units >= 2 && units < 64 && std::has_single_bit(units));
    // Divides, because a product with m_cellsPerLength could be slightly too large, and add a cell.
    auto cellsOf = [&](float length) { return std::max(1u, MathCeilUInt(length / (float(units) * kTrnCellSize))); };
    m_columns = cellsOf(rect.z - rect.x);
    m_rows = cellsOf(rect.w - rect.y);
    EdCheck(m_columns <= kMostCells && m_rows <= kMostCells);
}

PartitionCellRect PartitionGrid::ClipRect(const Vec4& rect) const {
    float west = std::max(rect.x, m_rect.x), south = std::max(rect.y, m_rect.y);
    float east = std::min(rect.z, m_rect.z), north = std::min(rect.w, m_rect.w);
    const bool hasArea = west < east && south < north;  // false for NaN
    if (!hasArea) return {};
    return {Limit(std::floor((west - m_rect.x) * m_cellsPerLength), m_columns),
            Limit(std::floor((m_rect.w - north) * m_cellsPerLength), m_rows),
            Limit(std::ceil((east - m_rect.x) * m_cellsPerLength), m_columns),
            Limit(std::ceil((m_rect.w - south) * m_cellsPerLength), m_rows)};
}

PartitionCellRect PartitionGrid::CellsInView(Vec2 camera, float viewDistance) const {
    float column = Limit((camera.x - m_rect.x) * m_cellsPerLength, m_columns - 1);
    float row = Limit((m_rect.w - camera.y) * m_cellsPerLength, m_rows - 1);
    float radius = std::ceil(viewDistance * m_cellsPerLength);
    // Because the right and the bottom are exclusive, the view reaches one cell less far there.
    return {Limit(column - radius, m_columns), Limit(row - radius, m_rows), Limit(column + radius, m_columns),
            Limit(row + radius, m_rows)};
}

bool PartitionVisibleBits::Has(uint32_t level, uint32_t cellSet, uint32_t column, uint32_t row) const {
    uint32_t side = kPartitionWindowCells >> level;
    // The place in the window, whose origin is in world units: a cell is 2 << level units wide. A cell west or north of
    // the window wraps around to a huge number.
    uint32_t x = column - uint32_t(originColumn >> (level + 1));
    uint32_t y = row - uint32_t(originRow >> (level + 1));
    if (x >= side || y >= side) return false;
    const uint32_t wordsPerRow = (side + 31) / 32;
    return sets[cellSet][y * wordsPerRow + x / 32] >> x % 32 & 1;
}
