#include "Engine/Graphics/GrBounds.h"

#include <algorithm>
#include <cstring>
#include <limits>

namespace {

Vec3 Min(const Vec3& a, const Vec3& b) { return {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)}; }
Vec3 Max(const Vec3& a, const Vec3& b) { return {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)}; }

GrBounds Around(const Vec3& low, const Vec3& high) {
    Vec3 half = (high - low) * 0.5f;
    return {{(low + high) * 0.5f, MathFastSqrt(Vec3LengthSquared(half))}, half};
}

// A rough check for damaged geometry. Returns false if the sphere is smaller than the box in all three directions. The
// tolerance is for the approximate square roots. Corners with NaN pass, too.
bool IsPlausible(const GrBounds& bounds) {
    const float reach = bounds.sphere.radius + 1;
    return !(reach < bounds.half.x && reach < bounds.half.y && reach < bounds.half.z);
}

float Distance(const GrPlane& plane, const Vec3& point) {
    return plane.a * point.x + plane.b * point.y + plane.c * point.z + plane.d;
}

// Whether the whole box lies outside the plane. Its innermost corner decides.
bool IsBoxOutside(const GrBounds& bounds, const GrPlane& plane) {
    const Vec3 &center = bounds.sphere.center, &half = bounds.half;
    const Vec3 innermost = {center.x + (plane.a > 0 ? -half.x : half.x), center.y + (plane.b > 0 ? -half.y : half.y),
                            center.z + (plane.c > 0 ? -half.z : half.z)};
    return Distance(plane, innermost) > 0;
}

// Returns how far the point lies along the axis of a cone or ray, at least 0. `offset` receives the vector from that
// place on the axis to the point.
float AlongAxis(const Vec3& point, const Vec3& start, const Vec3& axis, Vec3& offset) {
    offset = point - start;
    float along = Vec3Dot(offset, axis);
    if (along <= 0) return 0;
    offset -= axis * along;
    return along;
}

}  // namespace

GrBounds GrBoundsFromBox(const Vec3& low, const Vec3& high) {
    GrBounds bounds = Around(low, high);
    EdCheck(IsPlausible(bounds));
    return bounds;
}

GrBounds GrBoundsFromPoints(uint32_t count, const void* first, uint32_t stride) {
    if (!count) return {};
    auto pointAt = [&](uint32_t index) {
        Vec3 point;
        std::memcpy(&point, static_cast<const uint8_t*>(first) + size_t(index) * stride, sizeof point);
        return point;
    };
    Vec3 low = pointAt(0), high = low;
    for (uint32_t i = 1; i < count; ++i) {
        low = Min(low, pointAt(i));
        high = Max(high, pointAt(i));
    }
    GrBounds bounds = Around(low, high);
    float farthest = 0;
    for (uint32_t i = 0; i < count; ++i)
        farthest = std::max(farthest, Vec3LengthSquared(pointAt(i) - bounds.sphere.center));
    bounds.sphere.radius = farthest > 0 ? MathFastSqrt(farthest) : 0;
    return IsPlausible(bounds) ? bounds : GrBounds{};  // a damaged file can have points that are too far apart
}

GrBounds GrBoundsFromSpheres(std::span<const GrSphere> spheres) {
    EdCheck(!spheres.empty());
    Vec3 low = Vec3Splat(std::numeric_limits<float>::infinity()), high = -low;
    for (const GrSphere& sphere : spheres) {
        low = Min(low, sphere.center - Vec3Splat(sphere.radius));
        high = Max(high, sphere.center + Vec3Splat(sphere.radius));
    }
    GrBounds bounds = Around(low, high);
    return IsPlausible(bounds) ? bounds : GrBounds{};
}

bool GrBoundsOverlapsBox(const GrBounds& bounds, const Vec3& low, const Vec3& high) {
    const Vec3 from = bounds.sphere.center - bounds.half, to = bounds.sphere.center + bounds.half;
    return from.x < high.x && from.y < high.y && from.z < high.z && to.x > low.x && to.y > low.y && to.z > low.z;
}

bool GrSphereTouchesCone(const GrSphere& sphere, const Vec3& apex, const Vec3& unitAxis, float spread) {
    Vec3 offset;
    float along = AlongAxis(sphere.center, apex, unitAxis, offset);
    return along * spread + sphere.radius >= MathFastSqrt(Vec3LengthSquared(offset));
}

float GrSphereRayDepth(const GrSphere& sphere, const Vec3& origin, const Vec3& unitDirection) {
    Vec3 offset;
    float along = AlongAxis(sphere.center, origin, unitDirection, offset);
    float inside = sphere.radius * sphere.radius - Vec3LengthSquared(offset);
    if (inside < 0) return std::numeric_limits<float>::infinity();
    return std::max(0.0f, along - MathFastSqrt(inside));
}

bool GrBoundsCullFrustum(const GrBounds& bounds, const GrFrustum& frustum, float& depth) {
    const GrSphere& sphere = bounds.sphere;
    // The largest sphere inside the box.
    const float innerRadius = std::min({bounds.half.x, bounds.half.y, bounds.half.z});
    EdCheck(IsPlausible(bounds));

    // If a plane cuts through the sphere, the box may still be wholly outside, so the box is tested, too. Of two
    // opposite planes, the second is tested only if the sphere lies wholly inside the first: a sphere that crosses the
    // first plane is hardly ever outside the second.
    uint32_t boxTests = 0;  // a bit for each plane that the box may be outside of, even if the sphere isn't
    auto isOutside = [&](uint32_t plane, float distance) {
        if (distance > innerRadius) boxTests |= 1u << plane;
        return distance > sphere.radius;
    };
    constexpr uint32_t kFarPlane = 4;
    const float fromFarPlane = Distance(frustum.planes[kFarPlane], sphere.center);  // negative on the camera's side
    if (isOutside(kFarPlane, fromFarPlane)) return false;
    const bool isBeforeNearPlane = fromFarPlane < -frustum.depth - sphere.radius;
    if (isBeforeNearPlane) return false;
    for (uint32_t side : {0u, 1u}) {
        const uint32_t opposite = side + 2;
        const float distance = Distance(frustum.planes[side], sphere.center);
        if (isOutside(side, distance)) return false;
        const bool isWhollyInside = distance < -sphere.radius;
        if (isWhollyInside && isOutside(opposite, Distance(frustum.planes[opposite], sphere.center))) return false;
    }
    for (uint32_t plane = 0; plane <= kFarPlane; ++plane)
        if (boxTests >> plane & 1 && IsBoxOutside(bounds, frustum.planes[plane])) return false;

    for (const GrOccluder& occluder : frustum.occluders)
        if (std::ranges::all_of(occluder.planes,
                                [&](const GrPlane& plane) { return Distance(plane, sphere.center) <= -sphere.radius; }))
            return false;

    // From 1/1024 at the near plane to 1 at the far one, like the camera's depths in GrTrans.h.
    depth = (fromFarPlane + frustum.depth - sphere.radius) * (1023.0f / 1024) / frustum.depth + 1.0f / 1024;
    return true;
}
