// Creates and destroys the zones layer, and moves its windows with the viewer.
#include <cmath>

#include "Base/rtl/Prop.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Map/Zones/ZnLayer.h"
#include "Engine/Terrain/Terrain.h"

using namespace IZones;

namespace {

constexpr uint32_t kPartitionUnits = 1 << (kLevels - 1);  // the cells of the highest level: see ZnPopulateCell
constexpr int32_t kLongestStep = 32;                      // in cells of level 0; a longer step counts as a jump
constexpr float kLargestShaded = 76.8f;                   // larger plants rise out of any shadow

uint32_t s_distanceMultiplier = 1;

struct CellIndex {
    bool operator==(const CellIndex&) const = default;
    int32_t x, y;
};

// Returns the cell of level 0 under the eye. Limits positions far outside the map, so that the index can't overflow.
CellIndex CellOf(const Vec3& eye) {
    auto cell = [](float at) {
        return MathFloorInt(std::clamp(at, -2 * kMapMaxCoordinate, 2 * kMapMaxCoordinate) / CellSize(0));
    };
    return {cell(eye.x), cell(eye.y)};
}

bool IsSomewhere(const Vec3& eye) { return std::isfinite(eye.x) && std::isfinite(eye.y); }

void MakeModel(const ZnLayer& layer, Instance& plant) {
    const ModelInfo& info = *plant.kind->model;
    // TrnIsPointLit returns true in full shadow, despite its name.
    bool isShaded =
        plant.group->size <= kLargestShaded && TrnIsPointLit(*layer.terrain, {plant.position.x, plant.position.y});
    plant.model.Reset(ModelCreate(info.name.c_str(), plant.position, isShaded ? uint32_t(kModelOnlyPointLights) : 0));
    plant.alpha = ZnInstanceInitialAlpha(layer, plant);
    ModelSetLayer(plant.model, kPlantStatsLayer);
    ModelSetPosition(plant.model, plant.position, plant.forward, plant.up);
    ModelSetScale(plant.model, plant.scale);
    ModelSetImpostorDistance(plant.model, std::min(info.impostorDistance, plant.group->fadeStart));
    ModelSetAlpha(plant.model, uint8_t(MathRoundUInt(plant.alpha * 255)));
}

Cluster MakeCluster(ZnLayer& layer, int32_t blockX, int32_t blockY) {
    CellRect cells = {blockX * kClusterSide, blockY * kClusterSide, (blockX + 1) * kClusterSide,
                      (blockY + 1) * kClusterSide};
    std::vector<ClusterPlant> plants;
    for (int32_t y = cells.y0; y < cells.y1; ++y)
        for (int32_t x = cells.x0; x < cells.x1; ++x)
            for (const Instance& plant : layer.grids[0].At(x, y).instances)
                if (uint32_t slot = plant.kind->model->atlasSlot)
                    plants.push_back({slot, plant.position, plant.forward, plant.up});
    if (plants.empty()) return {};

    CellRect map = layer.MapCells(0);  // these cells are as large as those of the terrain
    TrnSamplePlace sample = {uint32_t(cells.x0 - map.x0), uint32_t(map.y1 - cells.y1)};
    uint32_t ignoredLevel;
    Owned light(TrnTerrainGetLightTexture(*layer.terrain, sample, ignoredLevel));
    Cluster cluster = layer.clusterMaker->Make(plants, light);
    cluster.center = {(float(blockX) + 0.5f) * kClusterSide * CellSize(0),
                      (float(blockY) + 0.5f) * kClusterSide * CellSize(0)};
    cluster.chunkCorner = {layer.params.rect.x + float(sample.column / kTrnChunkCells) * kTrnChunkSize,
                           layer.params.rect.w - float(sample.row / kTrnChunkCells + 1) * kTrnChunkSize};
    return cluster;
}

// Converts cells to clusters. These divisions have no remainder: level 0 moves by whole clusters, and the map's edges
// lie between clusters.
CellRect ClustersOf(const CellRect& cells) {
    return {cells.x0 / kClusterSide, cells.y0 / kClusterSide, cells.x1 / kClusterSide, cells.y1 / kClusterSide};
}

void MoveLevel(ZnLayer& layer, uint32_t level, CellIndex center) {
    int32_t reach = layer.reach.CellsEachWay(level);
    CellRect rect =
        CellRect{center.x - reach, center.y - reach, center.x + reach, center.y + reach}.Within(layer.MapCells(level));
    layer.grids[level].MoveTo(rect, [&](int32_t x, int32_t y) {
        Cell cell = ZnPopulateCell(layer, layer.grids, level, x, y);
        for (Instance& plant : cell.instances)
            if (level > 0) MakeModel(layer, plant);
        return cell;
    });
    if (level > 0) return;
    // A thread whose context isn't interactive mustn't use the graphics device.
    bool isDrawn = GrDeviceExists() && (!PropContextCurrent() || PropIsInteractive());
    if (!isDrawn) return;
    if (!layer.clusterMaker) layer.clusterMaker.emplace(layer.slots, layer.params.flags & kMapBrightMaterials);
    layer.clusters.MoveTo(ClustersOf(rect), [&](int32_t x, int32_t y) { return MakeCluster(layer, x, y); });
}

// Places the large plants first, because the smaller ones keep away from them.
void FollowEye(ZnLayer& layer, const Vec3& eye) {
    bool isJump = ZnIsJump(&layer, eye);
    CellIndex before = CellOf(layer.eye.value_or(eye)), now = CellOf(eye);
    layer.eye = eye;
    for (uint32_t level = kLevels - 1; level > 0; --level) MoveLevel(layer, level, {now.x >> level, now.y >> level});
    // Level 0 moves by whole clusters. A step rounds the cell towards the origin, but a jump rounds it down.
    auto towardsOrigin = [](CellIndex cell) {
        return CellIndex{cell.x / kClusterSide * kClusterSide, cell.y / kClusterSide * kClusterSide};
    };
    auto down = [](CellIndex cell) { return CellIndex{cell.x & -kClusterSide, cell.y & -kClusterSide}; };
    if (isJump)
        MoveLevel(layer, 0, down(now));
    else if (towardsOrigin(before) != towardsOrigin(now))
        MoveLevel(layer, 0, towardsOrigin(now));
}

// Goes through the window's cells from the north-west, and calls `list` for each pass that sees the cell. `map` is the
// map's rectangle in these cells, which have the same size as those of the visibility bits.
template <class T>
void ForVisible(ZnLayer& layer, Window<T>& window, const CellRect& map, const ZnVisibility& visibility,
                uint32_t bitLevel, auto list) {
    const CellRect& rect = window.Rect();
    for (int32_t y = rect.y1 - 1; y >= rect.y0; --y)
        for (int32_t x = rect.x0; x < rect.x1; ++x)
            for (uint32_t pass = 0; pass < 2; ++pass)
                if (visibility.levels[bitLevel].Has(bitLevel, pass, uint32_t(x - map.x0), uint32_t(map.y1 - 1 - y)))
                    list(window.At(x, y), layer.visible[pass]);
}

void ClearVisible(ZnLayer& layer) {
    for (Visible& visible : layer.visible) {
        visible.instances.clear();
        visible.clusters.clear();
    }
}

}  // namespace

Grids IZones::MakeEmptyGrids(Reach reach) {
    Grids grids;
    for (uint32_t level = 0; level < kLevels; ++level) grids[level] = Window<Cell>(2 * reach.CellsEachWay(level));
    return grids;
}

ZnLayer::ZnLayer(const MapParams& map)
    : params(map),
      reach{s_distanceMultiplier},
      partition(map.rect, kPartitionUnits),
      grids(MakeEmptyGrids(reach)),
      clusters(2 * reach.CellsEachWay(0) / kClusterSide) {}

CellRect ZnLayer::MapCells(uint32_t level) const {
    auto cell = [&](float at) { return MathRoundInt(at / CellSize(level)); };
    return {cell(params.rect.x), cell(params.rect.y), cell(params.rect.z), cell(params.rect.w)};
}

ZnLayer* ZnCreate(const MapParams& params) { return new ZnLayer(params); }

void ZnDestroy(ZnLayer* layer) {
    EdCheck(layer);
    delete layer;
}

void ZnSetTerrain(ZnLayer* layer, TrnTerrain* terrain) {
    layer->terrain = terrain;
    layer->eye.reset();
    ClearVisible(*layer);
    for (Window<Cell>& grid : layer->grids) grid.Clear();
    layer->clusters.Clear();
}

void ZnSetDetailLevel(uint32_t level) { s_distanceMultiplier = std::max(level, 1u); }
void ZnSetUpdateMode(ZnLayer* layer, ZnCameraMode mode) { layer->mode = mode; }

bool ZnIsJump(const ZnLayer* layer, const Vec3& eye) {
    if (!layer->eye || !IsSomewhere(eye)) return true;
    CellIndex before = CellOf(*layer->eye), now = CellOf(eye);
    return std::abs(now.x - before.x) > kLongestStep || std::abs(now.y - before.y) > kLongestStep;
}

// Makes the lists of visible plants again each time, because the visible cells also change when the camera only turns
// or zooms.
void ZnUpdate(ZnLayer* layer, const Vec3& eye, const Vec3& target, const ZnVisibility& visibility) {
    ClearVisible(*layer);
    if (layer->zones.empty() || !IsSomewhere(eye)) return;
    FollowEye(*layer, eye);
    layer->target = target;

    for (uint32_t level = 1; level < kLevels; ++level) {
        ForVisible(*layer, layer->grids[level], layer->MapCells(level), visibility, level - 1,
                   [](Cell& cell, Visible& visible) {
                       for (Instance& plant : cell.instances) visible.instances.push_back(&plant);
                   });
    }
    // Clusters are as large as the cells of level 2, so they use the same bits.
    ForVisible(*layer, layer->clusters, ClustersOf(layer->MapCells(0)), visibility, 1,
               [](Cluster& cluster, Visible& visible) {
                   if (cluster.model) visible.clusters.push_back(&cluster);
               });
}
