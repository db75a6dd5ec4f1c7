// Creating and destroying a terrain, its samples, and the preferences.

#include <cmath>

#include "Base/rtl/Assign.h"
#include "Engine/Terrain/TrnTerrain.h"

namespace {

constexpr float kCreatedAltitude = -100;
constexpr uint32_t kMostCells = 4096;  // along each side

int32_t s_reflections = 1, s_detail = 2;

int32_t NearestSample(float distance) { return MathRoundInt(distance / kTrnCellSize); }

}  // namespace

TrnTerrain::TrnTerrain(const MapParams& params, TrnSize cells)
    : hasBasePlane(params.flags & kTrnHasBasePlane), map(cells, {params.rect.x, params.rect.w}), chunks(map.chunks) {
    tex.detail = s_detail;
    tex.isBright = params.flags & kMapBrightMaterials;
}

TrnSize TrnComputeSize(const Vec4& rect) {
    auto cellsOf = [](float length) {
        EdCheck(length >= 0);
        const uint32_t cells = MathRoundUInt(length / kTrnCellSize);
        EdCheck(cells <= kMostCells);
        if (cells == 0) return 2 * kTrnChunkCells;  // a map without a size still gets some ground
        return (cells + kTrnChunkCells - 1) / kTrnChunkCells * kTrnChunkCells;
    };
    return {cellsOf(rect.z - rect.x), cellsOf(rect.w - rect.y)};
}

TrnTerrainPtr TrnCreate(const MapParams& params) {
    TrnTerrainPtr terrain(new TrnTerrain(params, TrnComputeSize(params.rect)));
    TrnMap& map = terrain->map;
    map.heights.Fill(kCreatedAltitude);
    TrnMapComputeChunkBounds(map);
    map.typeLayers = {0};
    map.typeSurfaces = {0};
    // This includes the ambient light, which the intensity of imported terrains leaves out.
    const TrnLight& light = terrain->tex.light;
    const float strength = std::min(light.ambient + light.diffuse * std::sin(light.elevation), 1.0f);
    map.intensity.Fill(uint8_t(MathRoundUInt(255 * strength)));
    std::ranges::fill(map.shadows, TrnChunkShadow{TrnCodecShadowEncode({})});
    TrnTexSetTextures(terrain->tex, {}, map.typeLayers.size());
    terrain->tex.light.shadowColor = TrnTexLimitShadowColor({});  // black
    return terrain;
}

void TrnDestroy(TrnTerrain* terrain) {
    EdCheck(terrain);
    delete terrain;
}

Vec4 TrnGetRect(const TrnTerrain& terrain) { return terrain.map.rect; }
GridRect TrnGetSampleRect(const TrnTerrain& terrain) {
    return {0, 0, terrain.map.size.columns + 1, terrain.map.size.rows + 1};
}
Vec2 TrnGetCellSize(TrnCellKind kind) {
    const float side = kind == TrnCellKind::kChunk ? kTrnChunkSize : kTrnCellSize;
    return {side, side};
}

bool TrnNearestSample(const TrnTerrain& terrain, Vec2 point, TrnSamplePlace& sample) {
    auto isOn = [](float distance, uint32_t cells) {
        return distance >= -kTrnCellSize / 2 && distance < (float(cells) + 0.5f) * kTrnCellSize;
    };
    const Vec2 offset = terrain.map.OffsetFromNorthWest(point);
    if (!isOn(offset.x, terrain.map.size.columns) || !isOn(offset.y, terrain.map.size.rows)) return false;
    sample = {uint32_t(NearestSample(offset.x)), uint32_t(NearestSample(offset.y))};
    return true;
}

bool TrnWorldRectToSamples(const TrnTerrain& terrain, const Vec4& rect, uint32_t alignment, GridRect& samples,
                           TrnSamplePlace* center, TrnSize* span) {
    EdCheck(rect.z >= rect.x && rect.w >= rect.y && std::has_single_bit(alignment));
    const TrnMap& map = terrain.map;
    const Vec2 half = {(rect.z - rect.x) / 2, (rect.w - rect.y) / 2};
    // Rounds to multiples of a cell in the world, wherever the terrain begins.
    const Vec2 middle = {kTrnCellSize * float(NearestSample(rect.x + half.x)),
                         kTrnCellSize * float(NearestSample(rect.y + half.y))};
    const Vec2 low = middle - half, high = middle + half;
    if (span)
        *span = {uint32_t(NearestSample(high.x) - NearestSample(low.x) + 1),
                 uint32_t(NearestSample(high.y) - NearestSample(low.y) + 1)};
    if (center) {
        const Vec2 offset = map.OffsetFromNorthWest(middle);
        *center = {uint32_t(std::max(NearestSample(offset.x), 0)), uint32_t(std::max(NearestSample(offset.y), 0))};
    }

    const Vec2 first = map.OffsetFromNorthWest({std::max(low.x, map.rect.x), std::min(high.y, map.rect.w)});
    const Vec2 last = map.OffsetFromNorthWest({std::min(high.x, map.rect.z), std::max(low.y, map.rect.y)});
    auto endOf = [](float distance) { return uint32_t(std::max(NearestSample(distance) + 1, 0)); };
    samples = {uint32_t(NearestSample(first.x)), uint32_t(NearestSample(first.y)), endOf(last.x), endOf(last.y)};
    if (alignment > 1) {  // without the terrain's last column and row, which would begin new blocks
        const uint32_t lowBits = alignment - 1;
        samples = {samples.column & ~lowBits, samples.row & ~lowBits,
                   std::min((samples.endColumn + lowBits) & ~lowBits, map.size.columns),
                   std::min((samples.endRow + lowBits) & ~lowBits, map.size.rows)};
    }
    return !samples.IsEmpty();
}

const TiledGrid<float>& TrnGetHeights(const TrnTerrain& terrain) { return terrain.map.heights; }
const TiledGrid<uint8_t>& TrnGetSampleTypes(const TrnTerrain& terrain) { return terrain.map.types; }
TiledGridIter<float> TrnMapCursorInit(const TrnTerrain& terrain, const GridRect& samples) {
    return {terrain.map.heights, samples};
}
TiledGridIter<uint8_t> TrnMapByteCursorInit(const TrnTerrain& terrain, const GridRect& samples) {
    return {terrain.map.types, samples};
}

std::vector<float> TrnCopyHeights(const TrnTerrain& terrain, TrnSize& size) {
    size = terrain.map.size;
    std::vector<float> heights;
    heights.reserve(size_t(size.columns) * size.rows);
    for (auto runs = TrnMapCursorInit(terrain, {0, 0, size.columns, size.rows}); runs.y < size.rows;
         TiledGridIterNextRun(runs))
        heights.insert(heights.end(), runs.run.begin(), runs.run.end());
    return heights;
}

std::span<const int32_t> TrnGetTypeSurfaces(const TrnTerrain& terrain) { return terrain.map.typeSurfaces; }
std::span<const uint16_t> TrnGetAverageColors(const TrnTerrain& terrain) { return terrain.tex.averageColors; }
int32_t TrnGetSampleSurface(const TrnTerrain& terrain, TrnSamplePlace sample) {
    return terrain.map.typeSurfaces[terrain.map.types.At(sample.column, sample.row)];
}

void TrnToggleChunkOutlines(TrnTerrain& terrain) { terrain.showsOutlines = !terrain.showsOutlines; }

int32_t TrnGetPref(TrnPref pref) { return pref == TrnPref::kDetail ? s_detail : s_reflections; }

void TrnSetPref(TrnPref pref, int32_t value) {
    EdCheck(value >= 0 && value <= (pref == TrnPref::kDetail ? 4 : 3));
    if (pref == TrnPref::kDetail)
        s_detail = value;
    else
        s_reflections = value;
}

void TrnApplyPrefs(TrnTerrain& terrain) {
    if (!Assign(terrain.tex.detail, s_detail)) return;
    TrnUpdateRebuild(terrain);
    TrnUpdateFlush(terrain);
}
