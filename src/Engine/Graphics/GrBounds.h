// Bounding spheres and boxes, and whether the camera sees them. Lengths are approximate, because they come from the
// fast square root.
#pragma once

#include <span>

#include "Engine/Graphics/GrTypes.h"

GrBounds GrBoundsFromBox(const Vec3& low, const Vec3& high);
GrBounds GrBoundsFromPoints(uint32_t count, const void* first, uint32_t stride);
GrBounds GrBoundsFromSpheres(std::span<const GrSphere> spheres);

bool GrBoundsOverlapsBox(const GrBounds& bounds, const Vec3& low, const Vec3& high);
// The cone's radius grows by `spread` for each unit along the axis.
bool GrSphereTouchesCone(const GrSphere& sphere, const Vec3& apex, const Vec3& unitAxis, float spread);
float GrSphereRayDepth(const GrSphere& sphere, const Vec3& origin, const Vec3& unitDirection);  // infinity: a miss

// What a camera sees: everything inside its four sides and the far plane, except what an occluder hides. An occluder
// hides whatever lies inside all five of its planes.
struct GrOccluder {
    GrPlane planes[5];
};
struct GrFrustum {
    const GrPlane* planes;  // five: the sides, in order around the view, then the far plane
    float depth;            // from the near plane to the far one
    std::span<const GrOccluder> occluders;
};
// Returns whether the bounds may be visible. If so, `depth` receives the distance of their nearest point: 1 is the far
// plane.
bool GrBoundsCullFrustum(const GrBounds& bounds, const GrFrustum& frustum, float& depth);
