#include "Engine/Map/MapDebug.h"

#include "Base/rtl/Log.h"
#include "Engine/Map/Map.h"
#include "Engine/Map/MapObject.h"

namespace {

// Returns the cell where a texel begins, and how much of the texel lies in that cell. Texels are no wider than cells,
// so the rest is in the next cell.
std::pair<uint32_t, float> Overlap(uint32_t texel, uint32_t texels, uint32_t cells) {
    const uint32_t cell = texel * cells / texels;
    // In a unit that divides both: a cell is `texels` units wide, and a texel `cells` units.
    const uint32_t cellEnd = (cell + 1) * texels, texelStart = texel * cells;
    return {cell, std::min(float(cellEnd - texelStart) / float(cells), 1.0f)};
}

HGrTexture PaintCoverage(const PathBlockedGrid& grid) {
    const uint32_t height = std::bit_ceil(grid.rows);
    const uint32_t width = std::max(std::bit_ceil(grid.columns), height);  // the texture is never higher than wide
    auto blocked = [&](uint32_t column, uint32_t row) {
        const size_t cell = std::min(row, grid.rows - 1) * grid.columns + std::min(column, grid.columns - 1);
        return grid.cells[cell] ? 1.0f : 0.0f;
    };
    ImgPicture picture(kImgRgb565, {width, height}, 1);
    auto* texel = reinterpret_cast<uint16_t*>(picture.levels[0]);
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x) {
            const auto [column, left] = Overlap(x, width, grid.columns);
            const auto [row, top] = Overlap(y, height, grid.rows);
            const float lower = std::lerp(blocked(column + 1, row + 1), blocked(column, row + 1), left);
            const float upper = std::lerp(blocked(column + 1, row), blocked(column, row), left);
            const float mean = std::lerp(lower, upper, top);
            constexpr uint32_t kMostRed = 15;  // half of full red
            const uint32_t meanIn256ths = MathRoundUInt(256 * mean), red = (kMostRed * meanIn256ths + 128) / 256;
            *texel++ = uint16_t(red << 11);
        }
    return GrTextureCreate(std::move(picture), kGrTextureHasOneLevel);
}

}  // namespace

void MapToggleTerrainChunkOutlines() { TrnToggleChunkOutlines(*MapCurrent().terrain); }
void MapCyclePropsDebugMode() { PropsCycleDebugMode(*MapCurrent().props); }
void MapToggleOcclusionPlanes() {
    LogPrintf(kLogTrace, "Occlusion plane rendering is only enabled for Dev. build versions.");
}
void MapToggleVisData() { MapCurrent().vis.ToggleVisDataUse(); }

void MapTogglePathOverlay() {
    MapObject& map = MapCurrent();
    map.showsPathOverlay = !map.showsPathOverlay;
    if (map.showsPathOverlay)
        TrnSetOverviewTexture(*map.terrain, Owned(PaintCoverage(PathGetCoverageGrid(map.path.get(), map.params.rect))));
    TrnSetTextureMode(*map.terrain, map.showsPathOverlay ? TrnTextureMode::kOverview : TrnTextureMode::kNormal);
}

void MapTogglePathDebugModel(GrArgb color) {
    MapObject& map = MapCurrent();
    map.showsPathModel = !map.showsPathModel;
    PathSetDebugView(map.path.get(), map.showsPathModel, color, [](Vec2 place) {
        constexpr float kRadius = 10;
        return MapGetAltitude({place.x, place.y}, kRadius);
    });
}
