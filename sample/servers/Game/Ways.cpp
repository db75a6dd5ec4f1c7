#include "sample/servers/Game/Ways.h"

#include <cmath>

namespace {

using Points = std::array<PathPoint, 32>;

PathPoint ToPoint(Place place) { return {{place.x, place.y, place.plane}}; }

Ways::Corners ToCorners(const Points& points, uint32_t count) {
    Ways::Corners corners;
    for (uint32_t i = 0; i < count; ++i) corners.push_back({points[i].x, points[i].y, points[i].plane});
    return corners;
}

}  // namespace

const Ways& Ways::Of(World& world, uint32_t map) {
    const auto [entry, isNew] = world.Shared<std::map<uint32_t, Ways>>().try_emplace(map);
    if (isNew && world.expandMap) {
        const uint32_t file = ProfileGetUInt(world.settings, MapSection(map).c_str(), u"file", 0);
        MsProgress progress;
        const MapGround ground = world.expandMap(file);
        entry->second.m_depthAt = ground.depthAt;
        if (PathLayer* layer = ground.paths.empty() ? nullptr : PathImport(MapId(), ground.paths, progress))
            entry->second.m_paths.reset(layer, PathDestroy);
    }
    return entry->second;
}

Ways::Corners Ways::Find(Place from, Place to) const {
    constexpr float kLongest = 10'000;
    if (!m_paths || !PathCanLocate(m_paths.get(), ToPoint(from))) return {to};
    Points points;
    return ToCorners(points, PathFindPath(m_paths.get(), ToPoint(from), ToPoint(to), kLongest, points));
}

Ways::Corners Ways::Trace(Place from, float dx, float dy) const {
    const float length = std::hypot(dx, dy);
    if (!m_paths || !(length > 0) || !std::isfinite(length)) return {{from.x + dx, from.y + dy, from.plane}};
    Points points;
    return ToCorners(points, PathTrace(m_paths.get(), ToPoint(from), {dx / length, dy / length}, length,
                                       PathTraceMode::kSliding, points));
}

float Ways::DepthAt(Place place) const {
    return m_depthAt && place.plane == 0 ? std::max(m_depthAt({place.x, place.y}), 0.f) : 0;
}

void Ways::Open(Place prop, bool isOpen) const {
    constexpr uint32_t kMostPlanes = 64;  // of the sample's maps
    for (prop.plane = 1; m_paths && prop.plane < kMostPlanes; ++prop.plane)
        if (PathCanLocate(m_paths.get(), ToPoint(prop)))
            (isOpen ? PathEnablePlane : PathDisablePlane)(m_paths.get(), prop.plane);
}
