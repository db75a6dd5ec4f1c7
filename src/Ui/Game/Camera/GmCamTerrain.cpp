// Keeps the camera's eye above the ground.
#include <algorithm>
#include <cmath>

#include "Engine/Map/Map.h"
#include "Engine/Map/MapTerrain.h"
#include "Ui/Game/Camera/GmCamState.h"

namespace {

bool IsInside(const Vec4& rect, Vec2 point) {
    return point.x >= rect.x && point.y >= rect.y && point.x < rect.z && point.y < rect.w;
}

// A profile of the ground from the look-at point towards the eye, plus a margin that grows with the distance.
class Profile {
public:
    Profile(const Vec3& lookAt, Vec2 outward, float distance) : m_lookAt(lookAt), m_distance(distance) {
        const Vec4 map = MapGetRect();
        const Vec2 start = GmFlat(lookAt);
        if (!IsInside(map, start)) return;

        // Ends the profile just before the edge of the map.
        const float edgeX = outward.x > 0 ? map.z : map.x, edgeY = outward.y > 0 ? map.w : map.y;
        float length = distance;
        if (outward.x) length = std::min(length, (edgeX - start.x) / outward.x - 1);
        if (outward.y) length = std::min(length, (edgeY - start.y) / outward.y - 1);
        if (length >= 1) m_inward = MapQueryTerrainLine(start + outward * length, start);
    }

    size_t Size() const { return m_inward.size(); }
    Vec2 operator[](size_t index) const {  // x: distance from the look-at point, y: z relative to it
        constexpr float kMargin = 40;
        const Vec3& point = m_inward[m_inward.size() - 1 - index];
        const float way = std::hypot(point.x - m_lookAt.x, point.y - m_lookAt.y);
        return {way, point.z - way * kMargin / m_distance - m_lookAt.z};
    }

private:
    const Vec3 m_lookAt;
    const float m_distance;
    std::span<const Vec3> m_inward;  // from the outer end to the look-at point
};

// `from` and `to` are neighbouring points of the profile. The eye is `distance` away from the look-at point, and
// `slope` is its relative z for each unit of horizontal distance. If the eye would be below the ground between the two
// points, returns the slope that lifts it onto the ground. Otherwise returns `slope`.
float RestOn(Vec2 from, Vec2 to, float slope, float distance) {
    if (to.x <= from.x || to.y >= slope * to.x) return slope;
    const float rise = (to.y - from.y) / (to.x - from.x), base = to.y - rise * to.x;
    const float crossing = rise == slope ? to.x : base / (slope - rise);
    if (std::hypot(crossing, slope * crossing) >= distance) return slope;

    // Finds the point of the ground that is `distance` away. It exists, because the crossing is nearer.
    const float a = rise * rise + 1, halfB = rise * base, c = base * base - distance * distance;
    const float way = (-halfB + std::sqrt(halfB * halfB - a * c)) / a;
    return way > 0 ? (rise * way + base) / way : slope;
}

float ClampSlope(const Profile& profile, float slope, float distance) {
    constexpr float kNearestObstacle = 25;
    for (size_t i = 1; i < profile.Size(); ++i) {
        const Vec2 point = profile[i], before = profile[i - 1];
        const float higher = std::min(slope * point.x, point.y);  // the line of sight, or ground that is above it
        const bool isBeyondEye = std::hypot(point.x, higher) >= distance;
        if (isBeyondEye) {
            // Skips points that have the same distance from the look-at point: the ground has no slope between them.
            while (i < profile.Size() && profile[i].x == before.x) ++i;
            return i < profile.Size() ? RestOn(before, profile[i], slope, distance) : slope;
        }
        if (point.x >= kNearestObstacle) slope = std::min(slope, point.y / point.x);
    }
    return slope;
}

// Drops a ball onto a triangle, and returns the z of the ball's centre where it comes to rest. Infinite: the ball
// misses the triangle.
float DropBall(Vec2 place, float radius, const std::array<Vec3, 3>& corners) {
    Vec3 up = MathVec3Normalize(Vec3Cross(corners[1] - corners[0], corners[2] - corners[0]));
    if (up.z > 0) up = -up;
    Vec3 contact = {place.x - radius * up.x, place.y - radius * up.y, 0};
    contact.z = corners[0].z - Vec2Dot(GmFlat(up), GmFlat(contact - corners[0])) / up.z;

    uint32_t edgesWithContactOnLeft = 0;
    Vec3 nearest = corners[0];
    for (size_t i = 0; i < 3; ++i) {
        const Vec3 &from = corners[i], &to = corners[(i + 1) % 3];
        if (Vec2Cross(GmFlat(to - from), GmFlat(contact - from)) >= 0) ++edgesWithContactOnLeft;
        const Vec3 point = MathClosestPointOnSegment3d(contact, from, to);
        if (Vec3LengthSquared(point - contact) < Vec3LengthSquared(nearest - contact)) nearest = point;
    }
    // Inside the triangle, all edges agree. Which side that is depends on the order of the corners.
    const bool isOnTriangle = edgesWithContactOnLeft == 0 || edgesWithContactOnLeft == 3;
    if (isOnTriangle) return contact.z + radius * up.z;

    const Vec2 aside = GmFlat(nearest) - place;
    const float room = radius * radius - Vec2Dot(aside, aside);
    return room >= 0 ? nearest.z - std::sqrt(room) : kAgInfinity;
}

}  // namespace

float GmCamPitchToSeeOverGround(const Vec3& lookAt, Vec2 direction, float pitch, float distance) {
    const float slope = -std::tan(pitch);
    const float clamped = ClampSlope({lookAt, -direction, distance}, slope, distance);
    return clamped == slope ? pitch : -std::atan(clamped);
}

Vec3 GmCamClearTerrain(const Vec3& eye, float radius) {
    const Vec4 map = MapGetRect();
    if (!IsInside(map, GmFlat(eye))) return eye;
    const Vec2 cell = MapGetTerrainCellSize(TrnCellKind::kSample);
    const TiledGrid<float>& heights = *MapTerrainCursorInit(MapGetTerrainSampleRect()).grid;
    const auto corner = [&](uint32_t column, uint32_t row) {
        return Vec3{map.x + float(column) * cell.x, map.w - float(row) * cell.y, heights.At(column, row)};
    };
    const auto first = [&](float way, float size) { return uint32_t(std::max(way - radius, 0.0f) / size); };
    const auto end = [&](float way, float size) { return uint32_t(std::ceil((way + radius) / size)); };
    const Vec2 way = {eye.x - map.x, map.w - eye.y};
    const GridRect cells = {first(way.x, cell.x), first(way.y, cell.y), end(way.x, cell.x), end(way.y, cell.y)};

    Vec3 lifted = eye;
    cells.Intersection({0, 0, heights.Width(), heights.Height()}).ForEach([&](uint32_t x, uint32_t y) {
        // A cell is two triangles, which share a diagonal. The last cells have corners, too: there is one more column
        // and row of heights than of cells.
        for (const Vec3& third : {corner(x, y), corner(x + 1, y + 1)})
            lifted.z = std::min(lifted.z, DropBall(GmFlat(eye), radius, {corner(x + 1, y), corner(x, y + 1), third}));
    });
    return lifted;
}
