// The samples of a terrain: what its file says about each place. They don't change during the game.
#pragma once

#include "Engine/Terrain/Terrain.h"
#include "Engine/Terrain/TrnCodecShadow.h"

struct TrnChunkPlace {
    uint32_t column, row;
    bool operator==(const TrnChunkPlace&) const = default;

    uint32_t FirstColumn() const { return column * kTrnChunkCells; }  // in samples
    uint32_t FirstRow() const { return row * kTrnChunkCells; }
    GridRect Cells() const {
        return {FirstColumn(), FirstRow(), FirstColumn() + kTrnChunkCells, FirstRow() + kTrnChunkCells};
    }
    GridRect Samples() const {
        return {FirstColumn(), FirstRow(), FirstColumn() + kTrnChunkCells + 1, FirstRow() + kTrnChunkCells + 1};
    }
};

struct TrnChunkBounds {
    float minZ, maxZ;
};
struct TrnChunkShadow {
    std::vector<uint8_t> runs;
    TrnDarkCells darkCells;
};

struct TrnMap {
    TrnMap(TrnSize cells, Vec2 northWest);

    uint32_t ChunkIndex(TrnChunkPlace place) const { return place.row * chunks.columns + place.column; }
    GridRect AllChunks() const { return {0, 0, chunks.columns, chunks.rows}; }
    Vec2 Place(uint32_t column, uint32_t row) const {
        return {rect.x + kTrnCellSize * float(column), rect.w - kTrnCellSize * float(row)};
    }
    Vec3 Point(uint32_t column, uint32_t row) const {
        const Vec2 place = Place(column, row);
        return {place.x, place.y, heights.At(column, row)};
    }
    // Returns how far a point is from the north-west corner, eastward and southward.
    Vec2 OffsetFromNorthWest(Vec2 point) const { return {point.x - rect.x, rect.w - point.y}; }
    Vec4 SquareRect(uint32_t column, uint32_t row, uint32_t side) const {
        const Vec2 low = Place(column, row + side), high = Place(column + side, row);
        return {low.x, low.y, high.x, high.y};
    }
    bool Contains(Vec2 point) const {
        return point.x >= rect.x && point.x < rect.z && point.y >= rect.y && point.y < rect.w;
    }

    // Returns which of the four pictures in the ground texture the cell shows. 0: a random one.
    uint32_t CellVariant(uint32_t column, uint32_t row) const {
        const uint32_t cell = ChunkIndex({column / kTileSide, row / kTileSide}) * kTileArea +
                              row % kTileSide * kTileSide + column % kTileSide;
        return cellVariants[cell / 4] >> 2 * (cell % 4) & 3;
    }

    TrnSize size, chunks;
    Vec4 rect;
    TiledGrid<float> heights;
    TiledGrid<uint8_t> types;
    TiledGrid<uint8_t> intensity;       // the sun's light on the slope, without shadows
    std::vector<uint8_t> cellVariants;  // two bits per cell, tile by tile
    std::vector<TrnChunkBounds> bounds;
    std::vector<TrnChunkShadow> shadows;
    std::vector<uint8_t> typeLayers;  // by type; higher layers are drawn over lower ones
    std::vector<int32_t> typeSurfaces;
};

void TrnMapComputeChunkBounds(TrnMap& map);

// Finds the cells that `rect` covers at least partly. Returns false if there are none, or if `rect` contains a NaN.
bool TrnMapCellsUnder(const TrnMap& map, const Vec4& rect, GridRect& cells);
GridRect TrnChunksOf(const GridRect& cells);

// The heights of a sample and its four neighbours. Beyond the grid's edge, the sample's own height is used.
struct TrnHeightsAround {
    TrnHeightsAround(const TiledGrid<float>& heights, uint32_t column, uint32_t row);
    float here, west, east, north, south;
};
Vec3 TrnLightDirection(float elevation);  // `elevation` in radians; the sun stands in the west
void TrnTexIntensityGrid(const TiledGrid<float>& heights, const GridRect& samples, const Vec3& light,
                         TiledGrid<uint8_t>& intensity);
