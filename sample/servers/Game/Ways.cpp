#include "sample/servers/Game/Ways.h"

#include <cmath>

#include "Engine/Path/PeApi.h"

namespace {

using Points = std::array<PathPoint, 9>;  // as many as the clients keep

PathPoint ToPoint(Place place) { return {{place.x, place.y, place.plane}}; }

Ways::Corners ToCorners(const Points& points, uint32_t count) {
    Ways::Corners corners;
    for (uint32_t i = 0; i < count; ++i) corners.push_back({points[i].x, points[i].y, points[i].plane});
    return corners;
}

// The ways along a map's paths, if the map has no navigation mesh of its own.
class PathWays final : public Ways {
public:
    explicit PathWays(PathLayer* paths) : m_paths(paths, PathDestroy) {}

    Corners Find(Place from, Place to) const override {
        constexpr float kLongest = 10'000;
        // Lets players who have got outside the paths come back in a straight line.
        if (!PathCanLocate(m_paths.get(), ToPoint(from))) return Ways::Find(from, to);
        Points points;
        uint32_t count = PathTryStraightLine(m_paths.get(), ToPoint(from), ToPoint(to), points);
        if (!count) count = PathFindPath(m_paths.get(), ToPoint(from), ToPoint(to), kLongest, points);
        return ToCorners(points, count);
    }
    Corners Trace(Place from, float dx, float dy) const override {
        const float length = std::hypot(dx, dy);
        // Without a direction, nothing can be traced. Moving::Go ignores places that are infinitely far away.
        if (!(length > 0) || !std::isfinite(length)) return Ways::Trace(from, dx, dy);
        Points points;
        return ToCorners(points, PathTrace(m_paths.get(), ToPoint(from), {dx / length, dy / length}, length,
                                           PathTraceMode::kSliding, points));
    }
    void SetOpen(Place prop, bool isOpen) const override {
        constexpr uint32_t kMostPlanes = 64;  // more than any map of the sample has
        // Each bridge or gate has a plane of its own, so this changes all planes at the prop's place except 0, the open
        // ground.
        for (prop.plane = 1; prop.plane < kMostPlanes; ++prop.plane) {
            if (!PathCanLocate(m_paths.get(), ToPoint(prop))) continue;
            if (isOpen)
                PathEnablePlane(m_paths.get(), prop.plane);
            else
                PathDisablePlane(m_paths.get(), prop.plane);
        }
    }

private:
    const std::shared_ptr<PathLayer> m_paths;
};

// The ways on a map's own navigation mesh. If none leads to a place, such as one on the stands, players go straight
// towards it until a wall stops them.
class NavMeshWays final : public Ways {
public:
    explicit NavMeshWays(std::shared_ptr<PeAdapter> navMesh) : m_navMesh(std::move(navMesh)) {}

    Corners Find(Place from, Place to) const override {
        Points points;
        Corners way = ToCorners(points, PeFindPath(m_navMesh.get(), ToPoint(from), ToPoint(to), points));
        if (way.empty()) return Trace(from, {to.x - from.x, to.y - from.y}, PathTraceMode::kStraight);
        way.pop_front();  // leaves out the start
        return way;
    }
    Corners Trace(Place from, float dx, float dy) const override {
        return Trace(from, {dx, dy}, PathTraceMode::kSliding);
    }

private:
    Corners Trace(Place from, Vec2 move, PathTraceMode mode) const {
        Points points;
        return ToCorners(points, PeTrace(m_navMesh.get(), ToPoint(from), move, mode, points));
    }

    const std::shared_ptr<PeAdapter> m_navMesh;
};

std::shared_ptr<Ways> Make(const MapGround& ground) {
    const std::shared_ptr<PeAdapter> navMesh(PeImport(ground.navMesh), PeDestroy);
    if (navMesh && PeIsLoaded(navMesh.get())) return std::make_shared<NavMeshWays>(navMesh);
    MsProgress progress;
    PathLayer* paths = ground.paths.empty() ? nullptr : PathImport(MapId(), ground.paths, progress);
    if (paths) return std::make_shared<PathWays>(paths);
    return std::make_shared<Ways>();
}

}  // namespace

const Ways& Ways::Of(World& world, uint32_t map) {
    std::shared_ptr<Ways>& ways = world.Shared<ByMap>()[map];
    if (!ways) {
        const uint32_t file = ProfileGetUInt(world.settings, MapSettingsSection(map).c_str(), u"file", 0);
        const MapGround ground = world.expandMap ? world.expandMap(file) : MapGround();
        ways = Make(ground);
        ways->m_depthAt = ground.depthAt;
    }
    return *ways;
}

Ways::Corners Ways::Find(Place, Place to) const { return {to}; }
Ways::Corners Ways::Trace(Place from, float dx, float dy) const { return {{from.x + dx, from.y + dy, from.plane}}; }
void Ways::SetOpen(Place, bool) const {}

float Ways::DepthAt(Place place) const {
    return m_depthAt && place.plane == 0 ? std::max(m_depthAt({place.x, place.y}), 0.f) : 0;
}
