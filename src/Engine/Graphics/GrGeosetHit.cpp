// Hit tests of geosets with rays, cones and cylinders. Positions are converted to the query's own space: the query
// starts at the origin and looks along z, so that depth is z.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <vector>

#include "Engine/Graphics/GrGeosetData.h"
#include "Engine/Graphics/GrTrans.h"

namespace {

constexpr float kInfinite = std::numeric_limits<float>::infinity();

// A volume around the z axis. Its radius at a depth is `radius + spread * z`. A cylinder has only `radius`, a cone only
// `spread`, and a ray neither.
struct Volume {
    float radius, spread;

    bool IsRay() const { return radius == 0 && spread == 0; }
    float RadiusAt(float z) const { return radius + spread * z; }
    bool Holds(const Vec3& p) const {
        float r = RadiusAt(p.z);
        return p.x * p.x + p.y * p.y <= r * r;
    }
};

constexpr uint32_t kLeft = 1, kRight = 2, kBelow = 4, kAbove = 8, kBefore = 16, kBeyond = 32, kAllSides = 63;

// Returns a bit for each side of the volume that the point lies beyond. A triangle can't be hit if all its corners
// share a bit.
uint32_t SidesOf(const Vec3& p, const Volume& volume, float farthest) {
    const uint32_t ends = p.z < 0 ? kBefore : p.z > farthest ? kBeyond : 0;
    if (volume.IsRay()) return ends | (p.x >= 0 ? kRight : kLeft) | (p.y >= 0 ? kAbove : kBelow);
    const bool isBeforeApex = volume.spread && p.z <= 0;  // where a cone has no width
    if (isBeforeApex) return kBefore | (p.x < 0 ? kLeft : kRight) | (p.y < 0 ? kBelow : kAbove);
    const float r = volume.RadiusAt(p.z);
    return ends | (p.x < -r ? kLeft : p.x > r ? kRight : 0) | (p.y < -r ? kBelow : p.y > r ? kAbove : 0);
}

float CrossZ(const Vec3& a, const Vec3& b) { return a.x * b.y - a.y * b.x; }
float SmallestZ(const Vec3& a, const Vec3& b, const Vec3& c) { return std::min({a.z, b.z, c.z}); }

float RayDepth(const Vec3& a, const Vec3& b, const Vec3& c) {
    if (CrossZ(a, b) > 0 || CrossZ(b, c) > 0 || CrossZ(c, a) > 0) return kInfinite;
    Vec3 normal = GrTransTriangleNormal(a, b, c);
    float low = SmallestZ(a, b, c), high = std::max({a.z, b.z, c.z});
    // Clamped to the depths of the corners, because rounding could put the result slightly outside.
    return normal.z == 0 ? low : std::clamp(Vec3Dot(normal, a) / normal.z, low, high);
}

// Finds the point where the triangle's plane first touches the volume. Returns false if the plane is parallel to the
// volume's axis. The plane's points are those with normal * point + offset = 0.
bool FirstContact(const Volume& volume, const Vec3& normal, float offset, Vec3& contact) {
    if (normal.z == 0) return false;
    float across = std::sqrt(normal.x * normal.x + normal.y * normal.y);
    float onAxis = -offset / normal.z;
    contact = {0, 0, onAxis};
    if (across == 0) return true;
    float slope = across / normal.z;
    // The volume's radius at the contact. There, z = slope * radius + onAxis, and a cone has radius = spread * z.
    // Solved for the radius, this gives the formula for cones.
    float radius = volume.spread ? onAxis * volume.spread / (1 - volume.spread * slope) : volume.radius;
    contact = {-normal.x * radius / across, -normal.y * radius / across, slope * radius + onAxis};
    return true;
}

// The depth at which the segment from `p` to `end` enters the volume. Infinity: the segment misses the volume.
float DepthWhereSegmentEnters(const Volume& volume, const Vec3& p, const Vec3& end) {
    Vec3 d = end - p;
    // The point p + t * d is on the volume's surface where a * t * t + b * t + c = 0. For a cone, this also holds on
    // its mirror image, behind the apex.
    float s2 = volume.spread * volume.spread, r2 = volume.radius * volume.radius;
    float a = d.x * d.x + d.y * d.y - s2 * d.z * d.z;
    float b = 2 * (p.x * d.x + p.y * d.y - s2 * p.z * d.z);
    float c = p.x * p.x + p.y * p.y - s2 * p.z * p.z - r2;
    float discriminant = b * b - 4 * a * c;
    if (discriminant < 0) return kInfinite;
    float t0, t1;
    if (a != 0) {
        float root = std::sqrt(discriminant);
        t0 = (-b - root) / (2 * a);
        t1 = (-b + root) / (2 * a);
        if (t0 > t1) std::swap(t0, t1);
    } else if (b == 0 && volume.spread == 0) {  // parallel to a cylinder's axis
        return c <= 0 ? std::min(p.z, end.z) : kInfinite;
    } else {
        t0 = t1 = -c / b;
    }
    // Which of the two crossings are on the segment.
    const bool hasFirst = t0 >= 0 && t0 <= 1, hasSecond = t1 >= 0 && t1 <= 1;
    // Without crossings, the segment misses the volume or lies inside. If it lies inside, the triangle's other edges
    // give the depth.
    if (!hasFirst && !hasSecond) return kInfinite;
    // The segment counts as inside between its two crossings, or up to its own end if one is missing. For a segment
    // that is steeper than the cone, this is only approximate, because one crossing is on the mirror image.
    if (d.z >= 0) return hasFirst ? p.z + t0 * d.z : p.z;
    return hasSecond ? p.z + t1 * d.z : end.z;
}

float VolumeDepth(const Volume& volume, const Vec3& a, const Vec3& b, const Vec3& c, float best) {
    float low = SmallestZ(a, b, c);
    if (low >= best) return kInfinite;
    if (volume.Holds(a) && volume.Holds(b) && volume.Holds(c)) return low;

    Vec3 normal = GrTransTriangleNormal(a, b, c), contact;
    if (FirstContact(volume, normal, -Vec3Dot(normal, a), contact)) {
        if (contact.z >= best) return kInfinite;
        auto isInner = [&](const Vec3& from, const Vec3& to) { return CrossZ(to - from, contact - from) <= 0; };
        if (isInner(a, b) && isInner(b, c) && isInner(c, a)) return std::max(contact.z, low);
    }
    return std::min({DepthWhereSegmentEnters(volume, a, b), DepthWhereSegmentEnters(volume, b, c),
                     DepthWhereSegmentEnters(volume, c, a)});
}

// Calls `hit` for each triangle that is hit nearer than `limit`, with the position of its first index, and the depth.
// `hit` returns the limit for the triangles that follow.
template <class Hit>
void ForHits(const CIGrGeoset& geoset, std::span<const GrMatrix> groupMatrices, const Vec3& origin,
             const Vec3& direction, const Volume& volume, float limit, Hit hit) {
    static std::vector<Vec3> s_points;
    static std::vector<uint8_t> s_sides;
    s_points.resize(geoset.vertexCount);
    s_sides.resize(geoset.vertexCount);

    GrMatrix query, toQuery;
    const bool isAlongY = std::abs(direction.y) > std::abs(direction.x);
    const Vec3 across = isAlongY ? Vec3{1, 0, 0} : Vec3{0, 1, 0};  // never parallel to the direction
    GrMatrixFromPlane(query, origin, direction, across);
    const uint32_t size = GetFvfVertexSize(geoset.vertices->format);
    uint32_t vertex = 0, commonSides = kAllSides;
    for (uint32_t group = 0; group < geoset.groupCount; ++group) {
        const bool hasCommonMatrix = groupMatrices.size() == 1;
        const GrMatrix& toWorld = groupMatrices[hasCommonMatrix ? 0 : group];
        GrMatrixMultiply(toQuery, query, toWorld);
        uint32_t end = std::min(geoset.vertexCount, vertex + geoset.groupVertexCounts[group]);
        for (; vertex < end; ++vertex) {
            Vec3 point;
            std::memcpy(&point, &geoset.vertices->bytes[vertex * size], sizeof point);
            s_points[vertex] = GrTransForwardPoint(toQuery, point);
            s_sides[vertex] = uint8_t(SidesOf(s_points[vertex], volume, limit));
            commonSides &= s_sides[vertex];
        }
    }
    if (commonSides != 0) return;

    const Array<uint16_t>& indices = geoset.indices;
    for (uint32_t i = 0; i + 2 < indices.Count(); i += 3) {
        uint16_t ia = indices[i], ib = indices[i + 1], ic = indices[i + 2];
        if (s_sides[ia] & s_sides[ib] & s_sides[ic]) continue;
        const Vec3 &a = s_points[ia], &b = s_points[ib], &c = s_points[ic];
        if (CrossZ(c - b, a - b) > 0) continue;  // a back face
        float depth = volume.IsRay() ? RayDepth(a, b, c) : VolumeDepth(volume, a, b, c, limit);
        if (depth < limit) limit = hit(i, depth);
    }
}

bool Intersect(const CIGrGeoset& geoset, std::span<const GrMatrix> groupMatrices, const Vec3& origin,
               const Vec3& direction, const Volume& volume, float& depth) {
    float before = depth;
    ForHits(geoset, groupMatrices, origin, direction, volume, depth,
            [&](uint32_t, float found) { return depth = found; });
    return depth != before;
}

std::span<const GrMatrix> World() { return {&GrTransGetCurrent(kGrStackWorld), 1}; }

}  // namespace

bool IGrGeosetIntersectCone(const CIGrGeoset& geoset, std::span<const GrMatrix> groupMatrices, const Vec3& origin,
                            const Vec3& unitDirection, float spread, float& depth) {
    return Intersect(geoset, groupMatrices, origin, unitDirection, {0, spread}, depth);
}

bool GrGeosetIntersectCone(HGrGeoset geoset, const Vec3& origin, const Vec3& unitDirection, float spread,
                           float& depth) {
    return Intersect(GrGeosetGet(geoset), World(), origin, unitDirection, {0, spread}, depth);
}

bool GrGeosetIntersectCylinder(HGrGeoset geoset, const Vec3& origin, const Vec3& unitDirection, float radius,
                               float& depth) {
    return Intersect(GrGeosetGet(geoset), World(), origin, unitDirection, {radius, 0}, depth);
}

void GrGeosetCollectTriangles(HGrGeoset handle, const Vec3& origin, const Vec3& unitDirection, float radius,
                              Array<Vec3>& corners) {
    const CIGrGeoset& geoset = GrGeosetGet(handle);
    uint32_t size = GetFvfVertexSize(geoset.vertices->format);
    ForHits(geoset, World(), origin, unitDirection, {radius, 0}, kInfinite, [&](uint32_t first, float) {
        for (uint32_t i = first; i < first + 3; ++i)
            std::memcpy(&corners.Add(), &geoset.vertices->bytes[geoset.indices[i] * size], sizeof(Vec3));
        return kInfinite;
    });
}
