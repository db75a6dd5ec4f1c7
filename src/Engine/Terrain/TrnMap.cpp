#include "Engine/Terrain/TrnMap.h"

#include <cmath>

namespace {

uint8_t IntensityOf(const TrnHeightsAround& heights, const Vec3& light) {
    // Here, y counts southward.
    const Vec3 north = {0, -kTrnCellSize, heights.north}, west = {-kTrnCellSize, 0, heights.west},
               here = {0, 0, heights.here}, east = {kTrnCellSize, 0, heights.east},
               south = {0, kTrnCellSize, heights.south};
    // Vec3Normalize uses a fast square root that is slightly off. Normalizing twice removes most of the error.
    auto normal = [](const Vec3& corner, const Vec3& a, const Vec3& b) {
        return Vec3Normalize(Vec3Normalize(Vec3Cross(a - corner, b - corner)));
    };
    Vec3 sum = normal(here, west, north);
    sum += normal(east, here, north);
    sum += normal(here, south, west);
    sum += normal(east, south, here);
    const Vec3 down = Vec3Normalize(sum);
    // The y of `light` is always 0.
    const float shade = 1 - std::clamp(down.z * light.z + down.x * light.x, 0.0f, 1.0f);
    // The fourth power keeps the ground bright until it turns far away from the sun.
    return uint8_t(MathRoundUInt((1 - shade * shade * shade * shade) * 255));
}

}  // namespace

TrnMap::TrnMap(TrnSize cells, Vec2 northWest)
    : size(cells),
      chunks{cells.columns / kTrnChunkCells, cells.rows / kTrnChunkCells},
      rect{northWest.x, northWest.y - kTrnCellSize * float(cells.rows),
           northWest.x + kTrnCellSize * float(cells.columns), northWest.y},
      heights(cells.columns, cells.rows),
      types(cells.columns, cells.rows),
      intensity(cells.columns, cells.rows),
      cellVariants(cells.columns * cells.rows / 4),
      bounds(chunks.columns * chunks.rows),
      shadows(bounds.size()) {}

void TrnMapComputeChunkBounds(TrnMap& map) {
    map.AllChunks().ForEach([&](uint32_t column, uint32_t row) {
        const TrnChunkPlace place = {column, row};
        TrnChunkBounds bounds = {INFINITY, -INFINITY};
        for (TiledGridIter runs(map.heights, place.Samples()); runs.y < runs.rect.endRow; TiledGridIterNextRun(runs))
            for (float z : runs.run) bounds = {std::min(bounds.minZ, z), std::max(bounds.maxZ, z)};
        map.bounds[map.ChunkIndex(place)] = bounds;
    });
}

bool TrnMapCellsUnder(const TrnMap& map, const Vec4& rect, GridRect& cells) {
    // With `rect` as the first argument, std::max and std::min let a NaN through, which then fails the comparison.
    const Vec2 first = map.OffsetFromNorthWest({std::max(rect.x, map.rect.x), std::min(rect.w, map.rect.w)});
    const Vec2 last = map.OffsetFromNorthWest({std::min(rect.z, map.rect.z), std::max(rect.y, map.rect.y)});
    if (!(first.x < last.x && first.y < last.y)) return false;
    cells = {uint32_t(first.x / kTrnCellSize), uint32_t(first.y / kTrnCellSize),
             std::min(MathCeilUInt(last.x / kTrnCellSize), map.size.columns),
             std::min(MathCeilUInt(last.y / kTrnCellSize), map.size.rows)};
    return true;
}

GridRect TrnChunksOf(const GridRect& cells) {
    constexpr uint32_t kSide = kTrnChunkCells;
    return {cells.column / kSide, cells.row / kSide, (cells.endColumn + kSide - 1) / kSide,
            (cells.endRow + kSide - 1) / kSide};
}

TrnHeightsAround::TrnHeightsAround(const TiledGrid<float>& heights, uint32_t column, uint32_t row)
    : here(heights.At(column, row)),
      west(column > 0 ? heights.At(column - 1, row) : here),
      east(column < heights.Width() ? heights.At(column + 1, row) : here),
      north(row > 0 ? heights.At(column, row - 1) : here),
      south(row < heights.Height() ? heights.At(column, row + 1) : here) {}

Vec3 TrnLightDirection(float elevation) { return {std::cos(elevation), 0, std::sin(elevation)}; }

void TrnTexIntensityGrid(const TiledGrid<float>& heights, const GridRect& samples, const Vec3& light,
                         TiledGrid<uint8_t>& intensity) {
    samples.ForEach([&](uint32_t column, uint32_t row) {
        intensity.At(column, row) = IntensityOf({heights, column, row}, light);
    });
}
