// Decides where plants stand. Large plants are part of the paths' checksum, which must match the server's. So the order
// of the random numbers, each rounding, and the divisions that truncate towards zero must stay as they are.
#include <numbers>
#include <set>

#include "Base/rtl/Random.h"
#include "Engine/Map/Zones/ZnLayer.h"
#include "Engine/Map/Zones/ZnNoise.h"
#include "Engine/Model/ModelCollision.h"
#include "Engine/Terrain/Terrain.h"

namespace IZones {
namespace {

// Where each slot's square begins within its cell. The first square reaches into the next cell to the north, the second
// into the next one to the east.
constexpr Vec2 kSlots[] = {{0.6f, 0.8f}, {0.8f, 0.2f}, {0.4f, 0.4f}, {0.0f, 0.6f}, {0.2f, 0.0f}};
constexpr float kSlotSide = 0.4f;
constexpr uint32_t kNorthEdgeSlot = 0, kEastEdgeSlot = 1;

void ReadModelInfo(ModelInfo& model) {
    enum : uint32_t { kWhole = 0, kBody = 1 };  // as for ModelGetBounds; only the body blocks the way
    if (std::exchange(model.isRead, true)) return;
    ModelExtras extras = ModelFileReadExtras(Owned(ModelOpenCollision(model.name.c_str())));
    model.staysOpaque = extras.fileFlags & kModelFileNeverFades;
    for (auto [kind, bounds] : extras.bounds) {
        if (kind == kWhole) {
            if (model.height == 0) model.height = bounds.top;  // the height of kBody has priority
            // At this distance, the model fills 96 thousandths of the view, and looks no better than its picture.
            constexpr float kCotangentOfHalfView = 1.3032253f;  // for a field of view of 75 degrees
            constexpr float kFarthestImpostor = 16000;
            float distance = std::max(2 * bounds.radius, bounds.top) * (500.0f / 96) * kCotangentOfHalfView;
            // Not std::clamp, which would keep the NaN that a damaged file may contain.
            model.impostorDistance =
                distance > kNearestImpostor ? std::min(distance, kFarthestImpostor) : kNearestImpostor;
        } else if (kind == kBody) {
            model.collisionRadius = bounds.radius > 0 && std::isfinite(bounds.radius) ? bounds.radius : 0;
            model.height = bounds.top;
        }
    }
}

// Returns the blocks of a CoverageMap. A block is as large as a cell of level 1.
CellRect BlocksOfCell(uint32_t level, int32_t x, int32_t y) {
    if (level == 0) return {x / 2, y / 2, x / 2 + 1, y / 2 + 1};
    int32_t side = 1 << (level - 1);
    return {x * side, y * side, (x + 1) * side, (y + 1) * side};
}

bool AllowsGround(uint32_t flags, int32_t surface) {
    if (surface & kGroundIsBarren && !(flags & kPlantOnBarrenGround)) return false;
    return surface & kGroundIsLush || !(flags & kPlantOnLushGround);
}

bool AllowsHeight(uint32_t flags, float z, float zoneHeight) {  // a larger z is lower
    if (flags & kPlantAtAnyHeight) return true;
    if (flags & kPlantDeepBelow) return z >= zoneHeight + 120;
    return flags & (kPlantFloats | kPlantBelow) ? z >= zoneHeight : z <= zoneHeight - 16;
}

bool AllowsSlope(uint32_t flags, const Vec3& normal) {
    constexpr float kCotSquared30 = 2.9929f, kCotSquared60 = 0.332929f;  // for slopes of 30° and 60°
    const float upSq = normal.z * normal.z, asideSq = normal.x * normal.x + normal.y * normal.y;
    const bool isAbove30 = upSq < kCotSquared30 * asideSq, isBelow60 = kCotSquared60 * asideSq < upSq;
    return flags & kPlantOnGentleGround ? !isAbove30 : !isBelow60;
}

bool SuitsTerrain(const ZnLayer& layer, const Circle& plant, float zoneHeight, uint32_t flags) {
    auto [west, south, east, north] = layer.params.rect;
    auto [at, radius] = plant;
    if (!(at.x >= west && at.x < east && at.y >= south && at.y < north)) return false;
    // The samples at the corners of the cells that the plant touches.
    GridRect under = {MathFloorUInt((std::max(at.x - radius, west) - west) / kTrnCellSize),
                      MathFloorUInt((north - std::min(at.y + radius, north)) / kTrnCellSize),
                      MathCeilUInt((std::min(at.x + radius + kTrnCellSize, east) - west) / kTrnCellSize),
                      MathCeilUInt((north - std::max(at.y - radius - kTrnCellSize, south)) / kTrnCellSize)};
    if (under.IsEmpty()) return true;

    const TrnTerrain& terrain = *layer.terrain;
    for (uint32_t row = under.row; row < under.endRow; ++row)
        for (uint32_t column = under.column; column < under.endColumn; ++column)
            if (!AllowsGround(flags, TrnGetSampleSurface(terrain, {column, row})) ||
                !AllowsHeight(flags, TrnGetHeights(terrain).At(column, row), zoneHeight))
                return false;
    const bool needsSlope = flags & (kPlantOnGentleGround | kPlantOnCliffs);
    return !needsSlope || AllowsSlope(flags, TrnQueryNormal(terrain, at));
}

ModelOrientation Orient(const TrnTerrain& terrain, Vec2 place, float yaw, uint32_t flags) {
    ModelOrientation upright = {{std::cos(yaw), std::sin(yaw), 0}, kModelUp};
    if (!(flags & (kPlantOnCliffs | kPlantTilts | kPlantTiltsALittle))) return upright;
    Vec3 normal = TrnQueryNormal(terrain, place);
    if (flags & kPlantOnCliffs)
        return normal.x != 0 || normal.y != 0 ? ModelOrientation{Vec3Normalize({normal.x, normal.y, 0}), kModelUp}
                                              : upright;
    // With kPlantTiltsALittle, the plant tilts 35% of the way from upright to the normal.
    if (!(flags & kPlantTilts)) normal = Vec3Normalize({0.35f * normal.x, 0.35f * normal.y, 0.35f * normal.z - 0.65f});
    Vec3 side = Vec3Normalize(Vec3Cross(normal, upright.forward));
    if (side == Vec3{}) return upright;
    Vec3 ahead = Vec3Normalize(Vec3Cross(side, normal));
    // ModelOrientation has the rows of a matrix whose columns are these three axes.
    return {{ahead.y, side.y, normal.y}, {ahead.z, side.z, normal.z}};
}

// Places the plants of one group in one cell. All groups of a zone use the same random numbers there.
class Sowing {
public:
    Sowing(const ZnLayer& layer, const Grids& grids, const Zone& zone, const Group& group, int32_t x, int32_t y)
        : m_layer(layer), m_grids(grids), m_zone(zone), m_group(group), m_x(x), m_y(y) {
        const uint32_t cell = uint32_t(x) << 4 ^ uint32_t(y), cellAndLevel = cell << 8 ^ group.level;
        RandomSeed(m_random, zone.seed ^ (cellAndLevel << 12));
    }

    void Fill(Cell& cell, Coverage coverage) {
        for (uint32_t slot = 0; slot < std::size(kSlots); ++slot) {
            if (cell.IsSlotFilled(slot) || !Sprouts()) continue;
            Circle plant = {PlaceIn(kSlots[slot]), m_group.size};
            if ((coverage != kInside && !m_zone.shape.ContainsCircle(plant)) || IsCrowded(plant)) continue;
            const PlantKind& kind = Choose();
            if (!SuitsTerrain(m_layer, plant, m_zone.height, kind.flags)) continue;
            cell.instances.push_back(Grow(kind, plant.center));
            cell.filledSlots |= uint8_t(1 << slot);
        }
    }

private:
    float Next() { return RandomNextFloat(m_random); }

    float Fertility() {  // above 1: nothing grows there
        int32_t x = int32_t(m_zone.seed) ^ m_x, y = int32_t(m_zone.seed) ^ m_y;
        switch (m_group.distribution) {
            case Distribution::kRandom: return Next();
            case Distribution::kMottled: return Noise(x, y, 0.5f) + Noise(x, y, 0.125f);
            case Distribution::kPatches: return 2 * Noise(x, y, 0.5f);
            case Distribution::kSmallPatches: return 2.5f * Noise(x, y, 0.5f);
            case Distribution::kRows: break;
        }
        return 1;
    }
    bool Sprouts() {
        float fertility = Fertility();
        return fertility <= 1 && Next() <= fertility * m_group.density;
    }

    Vec2 PlaceIn(Vec2 slot) {
        float cellSize = CellSize(m_group.level), room = kSlotSide * cellSize - 2 * m_group.size;
        auto along = [&](int32_t cell, float start) {
            float inset = m_group.size + (m_group.distribution == Distribution::kRows ? room : Next() * room);
            return float(cell) * cellSize + cellSize * start + inset;
        };
        return {along(m_x, slot.x), along(m_y, slot.y)};
    }

    // Whether a larger plant is too near. It may be in one of the larger cells around this plant, or reach into them
    // from a neighbouring cell.
    bool IsCrowded(const Circle& plant) const {
        auto isTooNear = [&](const Instance& other) {
            Vec2 away = plant.center - Vec2{other.position.x, other.position.y};
            float least = plant.radius + other.group->clearance;
            return least * least > Vec2Dot(away, away);
        };
        int32_t x = m_x, y = m_y;
        for (uint32_t level = m_group.level + 1; level < kLevels; ++level, x /= 2, y /= 2) {
            const Window<Cell>& grid = m_grids[level];
            const Cell* parent = grid.Find(x / 2, y / 2);
            if (parent && std::ranges::any_of(parent->instances, isTooNear)) return true;
            // Two squares of other cells reach into the larger cell: one from the southern neighbour into the
            // south-eastern quarter, and one from the western neighbour into the south-western quarter.
            bool isNorthern = y & 1, isEastern = x & 1;
            if (isNorthern) continue;
            uint32_t slot = isEastern ? kNorthEdgeSlot : kEastEdgeSlot;
            const Cell* beside = isEastern ? grid.Find(x / 2, y / 2 - 1) : grid.Find(x / 2 - 1, y / 2);
            if (!beside || !beside->IsSlotFilled(slot)) continue;
            // Relies on slot 0 being filled before slot 1.
            bool isSecondPlant = slot == kEastEdgeSlot && beside->IsSlotFilled(kNorthEdgeSlot);
            if (isTooNear(beside->instances[isSecondPlant ? 1 : 0])) return true;
        }
        return false;
    }

    const PlantKind& Choose() {
        float chosen = Next();
        auto found =
            std::ranges::find_if(m_group.plantKinds, [&](const PlantKind& kind) { return kind.threshold >= chosen; });
        return found == m_group.plantKinds.end() ? m_group.plantKinds.back() : *found;
    }

    Instance Grow(const PlantKind& kind, Vec2 place) {
        float z = m_zone.height, scale = 1;
        if (!(kind.flags & kPlantFloats)) TrnQueryAltitude(*m_layer.terrain, {place, 0}, z);
        ModelOrientation turn = Orient(*m_layer.terrain, place, 2 * std::numbers::pi_v<float> * Next(), kind.flags);
        if (m_group.level > 0) {
            ReadModelInfo(*kind.model);
            if (m_group.scaleVariation != 0) {
                float change = (kind.flags & kPlantOnlyShrinks ? Next() : 2 * Next()) - 1;
                scale = MathRound((change * m_group.scaleVariation + 1) * 250) * 0.004f;  // in steps of 0.004
            }
        }
        return {&m_group, &kind, {place.x, place.y, z}, turn.forward, turn.up, scale};
    }

    const ZnLayer& m_layer;
    const Grids& m_grids;
    const Zone& m_zone;
    const Group& m_group;
    int32_t m_x, m_y;
    RandomPm m_random;
};

// Returns the cells of `level` in a window, and for each higher level the cells in which IsCrowded may look for larger
// plants.
using CellRects = std::array<CellRect, kLevels>;
CellRects WithLargerCells(const ZnLayer& layer, uint32_t level, const CellRect& window) {
    CellRects rects;
    rects[level] = window.Within(layer.MapCells(level));
    while (++level < kLevels) {
        auto [x0, y0, x1, y1] = rects[level - 1];
        rects[level] =
            CellRect{(x0 >> 1) - 1, (y0 >> 1) - 1, (x1 + 1) >> 1, (y1 + 1) >> 1}.Within(layer.MapCells(level));
    }
    return rects;
}

void Report(const Cell& cell, bool skipPassable, std::vector<ZnPlacement>& placements) {
    for (const Instance& plant : cell.instances) {
        const ModelInfo& model = *plant.kind->model;
        float radius = plant.scale * model.collisionRadius;
        if (plant.kind->flags & kPlantNeverBlocks || (skipPassable && radius == 0)) continue;
        placements.push_back({model.name.c_str(), plant.position, plant.forward, plant.up, radius, plant.scale});
    }
}

}  // namespace

Cell ZnPopulateCell(ZnLayer& layer, const Grids& grids, uint32_t level, int32_t x, int32_t y) {
    Cell cell;
    if (!layer.terrain) return cell;
    // The partition lists the zones by cells of the highest level. This finds the one that contains our cell.
    CellRect map = layer.MapCells(level);
    uint32_t shift = kLevels - 1 - level;
    auto column = uint8_t((x - map.x0) >> shift), row = uint8_t((map.y1 - 1 - y) >> shift);
    layer.partition.VisitObjectsInCells({column, row, uint8_t(column + 1), uint8_t(row + 1)}, [&](const Zone* zone) {
        Coverage coverage = zone->coverage.Of(BlocksOfCell(level, x, y), layer.coverage);
        for (const Group& group : zone->definition->groups)
            if (coverage != kOutside && group.level == level && !group.plantKinds.empty())
                Sowing(layer, grids, *zone, group, x, y).Fill(cell, coverage);
    });
    return cell;
}

}  // namespace IZones

// Places the plants window by window. The windows always have the size for detail level 1, because the order of the
// result depends on it.
std::vector<ZnPlacement> ZnCollectPlacements(ZnLayer* layer, uint32_t minLevel, bool skipPassable) {
    using namespace IZones;
    EdCheck(minLevel < kLevels);
    std::vector<ZnPlacement> placements;
    if (layer->zones.empty()) return placements;

    constexpr Reach kReach = {.distanceMultiplier = 1};
    Grids grids = MakeEmptyGrids(kReach);
    // Windows share cells of larger plants. These are reported only once.
    std::set<std::tuple<uint32_t, int32_t, int32_t>> reported;
    CellRect map = layer->MapCells(minLevel);
    int32_t side = 2 * kReach.CellsEachWay(minLevel);
    for (int32_t south = map.y0; south < map.y1; south += side) {
        for (int32_t west = map.x0; west < map.x1; west += side) {
            const CellRects rects = WithLargerCells(*layer, minLevel, {west, south, west + side, south + side});
            for (uint32_t level = kLevels; level-- > minLevel;) {
                grids[level].Clear();
                grids[level].MoveTo(rects[level], [&](int32_t x, int32_t y) {
                    Cell cell = ZnPopulateCell(*layer, grids, level, x, y);
                    if (level == minLevel || reported.insert({level, x, y}).second)
                        Report(cell, skipPassable, placements);
                    return cell;
                });
            }
        }
    }
    return placements;
}
