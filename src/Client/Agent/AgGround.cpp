#include "Client/Agent/AgGround.h"

#include <algorithm>
#include <cmath>

#include "Client/Agent/AgWorld.h"
#include "Engine/Map/Map.h"

namespace {

class MapGround final : public AgGround {
    bool IsInsideMap(Vec2 point) override {
        const Vec4 rect = MapGetRect();
        return point.x >= rect.x && point.x < rect.z && point.y >= rect.y && point.y < rect.w;
    }
    bool IsOnPath(const AgLocation& point) override { return MapIsPointOnPath({point}); }
    bool IsNearPath(const AgLocation& point) override { return MapIsPointInPathMap({point}); }
    float Distance(const AgLocation& from, const AgLocation& to, float limit) override {
        constexpr bool kNotStraight = false;
        return MapGetPathDistance({from}, {to}, limit, kNotStraight);
    }
    AgObstacleHit Sweep(const AgLocation& from, Vec2 velocity, float radius, Vec4 within) override {
        AgObstacleHit hit;
        hit.seconds = MapQueryObstacleHit(from.Place(), velocity, radius, within, hit.obstacle);
        return hit;
    }
    Way FindPath(const AgLocation& from, const AgLocation& to, float limit, Way buffer) override {
        return Fill(buffer, [&](std::span<MapPathPoint> points) { return MapFindPath({from}, {to}, limit, points); });
    }
    Way TraceSliding(const AgLocation& from, Vec2 offset, Way buffer) override {
        return Fill(buffer, [&](std::span<MapPathPoint> points) {
            return MapTracePath({from}, offset, MapTrace::kSliding, points);
        });
    }

    template <class Search>
    static Way Fill(Way buffer, Search search) {
        std::vector<MapPathPoint> points(buffer.size());
        const uint32_t count = search(points);
        std::copy_n(points.begin(), count, buffer.begin());
        return buffer.first(count);
    }
};

AgGround s_openGround;
MapGround s_map;
AgGround* s_ground;

}  // namespace

float AgGround::Distance(const AgLocation& from, const AgLocation& to, float) {
    return std::hypot(to.x - from.x, to.y - from.y);
}

AgGround::Way AgGround::FindPath(const AgLocation&, const AgLocation& to, float, Way buffer) {
    buffer[0] = to;
    return buffer.first(1);
}

AgGround::Way AgGround::TraceSliding(const AgLocation& from, Vec2 offset, Way buffer) {
    buffer[0] = AgLocationAt(AgGetWorld().Clamp(from.Place() + offset), from.plane);
    return buffer.first(1);
}

AgGround& AgGetGround() { return s_ground ? *s_ground : MapIsLoaded() ? s_map : s_openGround; }
void AgSetGround(AgGround* ground) { s_ground = ground; }
