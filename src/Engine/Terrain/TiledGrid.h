// Samples at the corners of a grid's cells, stored in tiles of 32 x 32, so that neighbours on the map are close in
// memory.
//
//     for (TiledGridIter<float> runs(heights, rect); runs.y < rect.endRow; TiledGridIterNextRun(runs))
//         for (float height : runs.run) ...
#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Types.h"

// A rectangle of samples, cells or chunks. endColumn and endRow are exclusive.
struct GridRect {
    uint32_t column = 0, row = 0, endColumn = 0, endRow = 0;

    bool operator==(const GridRect&) const = default;
    bool IsEmpty() const { return column >= endColumn || row >= endRow; }
    bool Contains(uint32_t x, uint32_t y) const { return x >= column && x < endColumn && y >= row && y < endRow; }
    GridRect Intersection(const GridRect& other) const {
        return {std::max(column, other.column), std::max(row, other.row), std::min(endColumn, other.endColumn),
                std::min(endRow, other.endRow)};
    }
    // Calls `visit(column, row)` for each place, row by row.
    template <class Visit>
    void ForEach(Visit visit) const {
        for (uint32_t y = row; y < endRow; ++y)
            for (uint32_t x = column; x < endColumn; ++x) visit(x, y);
    }
};

constexpr uint32_t kTileSide = 32, kTileArea = kTileSide * kTileSide;

template <class T>
class TiledGrid {
public:
    // `width` and `height` are in cells, and multiples of 32. There is one more column and row of samples than of
    // cells. A tile in this last column or row has only 32 samples, so 32 such tiles share the memory of a full one.
    TiledGrid(uint32_t width, uint32_t height)
        : m_width(width), m_height(height), m_tilesAcross(width / kTileSide + 1) {
        EdCheck(width > 0 && height > 0 && width % kTileSide == 0 && height % kTileSide == 0);
        // Where the samples of the last column and of the last row begin: after those of the full tiles.
        const uint32_t fullAcross = width / kTileSide, fullDown = height / kTileSide, lastColumnAt = width * height;
        const uint32_t lastRowAt = lastColumnAt + (fullDown + kTileSide - 1) / kTileSide * kTileArea;
        for (uint32_t row = 0; row < fullDown; ++row) {
            for (uint32_t i = 0; i < fullAcross; ++i) m_tileStarts.push_back((row * fullAcross + i) * kTileArea);
            // In the last column, the samples of a tile are 32 apart, and those of 31 other tiles lie between them.
            m_tileStarts.push_back(lastColumnAt + row / kTileSide * kTileArea + row % kTileSide);
        }
        for (uint32_t i = 0; i < m_tilesAcross; ++i) m_tileStarts.push_back(lastRowAt + i * kTileSide);
        m_samples.resize(lastRowAt + m_tilesAcross * kTileSide);
    }

    uint32_t Width() const { return m_width; }
    uint32_t Height() const { return m_height; }
    const T& At(uint32_t column, uint32_t row) const { return m_samples[Place(column, row)]; }
    T& At(uint32_t column, uint32_t row) { return m_samples[Place(column, row)]; }

    // All samples except the last column and row, tile by tile, as files store them.
    std::span<T> FileSamples() { return {m_samples.data(), size_t(m_width) * m_height}; }
    void FillLastColumnAndRow() {
        for (uint32_t row = 0; row < m_height; ++row) At(m_width, row) = At(m_width - 1, row);
        for (uint32_t column = 0; column <= m_width; ++column) At(column, m_height) = At(column, m_height - 1);
    }
    void Fill(T value) { std::ranges::fill(m_samples, value); }

private:
    uint32_t Place(uint32_t column, uint32_t row) const {
        EdCheck(column <= m_width && row <= m_height);
        const uint32_t tile = row / kTileSide * m_tilesAcross + column / kTileSide;
        return m_tileStarts[tile] + row % kTileSide * kTileSide + column % kTileSide;
    }

    uint32_t m_width, m_height;
    uint32_t m_tilesAcross;              // with the tile of the last column
    std::vector<uint32_t> m_tileStarts;  // the index of each tile's first sample
    std::vector<T> m_samples;
};

// Walks a rectangle run by run. A run is the part of a row that lies in one tile. The walk doesn't stop by itself: the
// caller has to compare `y` with the end. Beyond the grid's last row, all runs are empty.
template <class T>
struct TiledGridIter {
    TiledGridIter(const TiledGrid<T>& samples, const GridRect& area) : grid(&samples), rect(area) {
        EdCheck(rect.column <= rect.endColumn && rect.endColumn <= grid->Width() + 1);
        EdCheck(rect.row <= rect.endRow && rect.endRow <= grid->Height() + 1);
        TiledGridIterSeek(*this, rect.column, rect.row);
    }

    const TiledGrid<T>* grid;
    GridRect rect;
    uint32_t x = 0, y = 0;  // the place of the run's first sample
    std::span<const T> run;
};

template <class T>
void TiledGridIterSeek(TiledGridIter<T>& iter, uint32_t x, uint32_t y) {
    iter.x = x;
    iter.y = y;
    iter.run = {};
    if (x < iter.rect.endColumn && y <= iter.grid->Height())
        iter.run = {&iter.grid->At(x, y), std::min(iter.rect.endColumn - x, kTileSide - x % kTileSide)};
}

template <class T>
void TiledGridIterNextRun(TiledGridIter<T>& iter) {
    const uint32_t next = iter.x + uint32_t(iter.run.size());
    if (!iter.run.empty() && next < iter.rect.endColumn)
        TiledGridIterSeek(iter, next, iter.y);
    else
        TiledGridIterSeek(iter, iter.rect.column, iter.y + 1);
}
