// A loaded zones layer: what may grow where, and the plants around the viewer.
#pragma once

#include <deque>
#include <map>
#include <optional>

#include "Base/rtl/Owned.h"
#include "Engine/Map/Zones/ZnCluster.h"
#include "Engine/Map/Zones/ZnFormat.h"
#include "Engine/Map/Zones/ZnShape.h"
#include "Engine/Map/Zones/Zones.h"
#include "Engine/Model/Model.h"

namespace IZones {

// How far away plants are visible, by their level.
struct Reach {
    uint32_t Distance(uint32_t level) const {
        constexpr uint32_t kLengths[kLevels] = {1920, 4416, 7296, 12288, 15360};
        const uint32_t length = distanceMultiplier * kLengths[level];
        // A multiplier of at least 2 counts twice for the smallest plants.
        return level == 0 && distanceMultiplier >= 2 ? 2 * length : length;
    }
    // Returns the number of cells on each side of the viewer.
    int32_t CellsEachWay(uint32_t level) const {
        const int32_t step = level == 0 ? kClusterSide : 1;  // by which the window moves
        return int32_t(Distance(level)) / int32_t(CellSize(level)) + step;
    }
    // Returns the distance at which plants have faded away: a cell less than the window reaches, because the viewer can
    // be anywhere in the middle cell. This is one cell even at level 0, where the window moves by several.
    float FadeEndDistance(uint32_t level) const { return float(CellsEachWay(level) - 1) * CellSize(level); }

    uint32_t distanceMultiplier;
};

constexpr float kNearestImpostor = 3000;

// A plant's model. Most of this is read from its file when the first such plant is placed.
struct ModelInfo {
    std::u16string name;
    uint32_t atlasSlot = 0;  // counted from 1; 0: clusters leave the model out
    bool isRead = false;
    float collisionRadius = 0;
    float height = 0;
    float impostorDistance = kNearestImpostor;
    bool staysOpaque = false;  // even if it hides the camera's target
};

// A group of plants chooses among several kinds at random.
struct PlantKind {
    float threshold;  // a random number chooses the first kind whose threshold is at least as large
    uint32_t flags;   // PlantFlags
    ModelInfo* model = nullptr;
};

// Plants of one size.
struct Group {
    uint32_t fadeClass;  // 0 to 2: the plants fade over 500, 1000 or 2000 units
    float size;          // the plants' radius
    float clearance;     // the distance that smaller plants keep from these
    float density;
    float scaleVariation;
    Distribution distribution;
    std::vector<PlantKind> plantKinds;
    uint32_t level = 0;
    float fadeStart = 0;
};

struct Definition {
    std::vector<Group> groups;
    bool isUsed = false;
};

struct Zone {
    const Definition* definition;
    uint32_t seed;
    float height;
    ZoneShape shape;
    CoverageMap coverage;
    PartitionRecord place{};
};

constexpr float kFadeDelaySeconds = 1.5f;  // a plant may hide the camera's target for this long before it fades

struct Instance {
    const Group* group;
    const PlantKind* kind;
    Vec3 position, forward, up;
    float scale;

    Owned<HModel> model;  // null at level 0, whose plants are drawn in clusters
    float alpha = 1;
    float fadeDelay = kFadeDelaySeconds;
    std::optional<uint32_t> drawnIn;  // the last frame that drew the plant
};

// A cell has five slots, with one plant each.
struct Cell {
    bool IsSlotFilled(uint32_t slot) const { return filledSlots >> slot & 1; }

    uint8_t filledSlots = 0;
    std::vector<Instance> instances;  // in the order in which they were placed
};

// A window that moves over an endless grid of cells. Those that enter on one side reuse the memory of those that leave
// on the other.
template <class T>
class Window {
public:
    explicit Window(int32_t side = 0) : m_side(side), m_cells(size_t(side * side)) {}

    const CellRect& Rect() const { return m_rect; }
    T& At(int32_t x, int32_t y) { return m_cells[IndexOf(x, y)]; }
    const T* Find(int32_t x, int32_t y) const { return m_rect.Contains(x, y) ? &m_cells[IndexOf(x, y)] : nullptr; }

    // `make` returns the contents of each cell that enters, row by row from the south.
    template <class Make>
    void MoveTo(const CellRect& rect, Make make) {
        EdCheck(rect.x1 - rect.x0 <= m_side && rect.y1 - rect.y0 <= m_side);
        if (rect == m_rect) return;
        CellRect before = std::exchange(m_rect, rect);
        // First empties all cells that leave: those that enter reuse their memory, but may be fewer.
        ForOnlyIn(before, rect, [&](int32_t x, int32_t y) { At(x, y) = {}; });
        ForOnlyIn(rect, before, [&](int32_t x, int32_t y) { At(x, y) = make(x, y); });
    }
    void Clear() {
        MoveTo({}, [](int32_t, int32_t) { return T{}; });
    }

private:
    size_t IndexOf(int32_t x, int32_t y) const {
        auto wrap = [&](int32_t at) { return (at % m_side + m_side) % m_side; };
        return size_t(wrap(y) * m_side + wrap(x));
    }
    static void ForOnlyIn(const CellRect& rect, const CellRect& notIn, auto visit) {
        for (int32_t y = rect.y0; y < rect.y1; ++y)
            for (int32_t x = rect.x0; x < rect.x1; ++x)
                if (!notIn.Contains(x, y)) visit(x, y);
    }

    int32_t m_side;
    CellRect m_rect;
    std::vector<T> m_cells;
};

using Grids = std::array<Window<Cell>, kLevels>;
Grids MakeEmptyGrids(Reach reach);

// What a pass draws.
struct Visible {
    std::vector<Instance*> instances;
    std::vector<Cluster*> clusters;
};

}  // namespace IZones

struct ZnLayer {
    explicit ZnLayer(const MapParams& map);
    IZones::CellRect MapCells(uint32_t level) const;

    MapParams params;
    IZones::Reach reach;
    TrnTerrain* terrain = nullptr;

    // What the map's file says about the zones.
    std::map<std::u16string, IZones::ModelInfo> models;
    std::vector<IZones::ModelSlot> slots;
    std::map<uint32_t, IZones::Definition> definitions;  // by id
    std::deque<IZones::Zone> zones;
    std::vector<uint8_t> coverage;
    Partition<IZones::Zone, &IZones::Zone::place> partition;

    // The viewer's position, and the plants around it.
    std::optional<Vec3> eye;
    Vec3 target{};
    IZones::Grids grids;
    std::optional<IZones::ClusterMaker> clusterMaker;  // made when there is a graphics device
    IZones::Window<IZones::Cluster> clusters;
    IZones::Visible visible[2];  // by ZnPass
    ZnCameraMode mode = ZnCameraMode::kNormal;
    float swayPhase = 0;
    std::optional<uint32_t> swayedIn;  // the last frame in which the wind moved the clusters
};

namespace IZones {

// Places the plants of a cell, without their models. `grids` must already have the larger plants around it.
Cell ZnPopulateCell(ZnLayer& layer, const Grids& grids, uint32_t level, int32_t x, int32_t y);

float ZnInstanceInitialAlpha(const ZnLayer& layer, const Instance& instance);
void ZnFadeForView(Instance& instance, bool hidesTarget, float seconds);

}  // namespace IZones
