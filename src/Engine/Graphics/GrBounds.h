// Spheres and boxes around things, and what the view sees of them. Roots are the fast ones.
#pragma once

#include <span>

#include "Engine/Graphics/GrTypes.h"

GrBounds GrBoundsFromBox(const Vec3& low, const Vec3& high);
GrBounds GrBoundsFromPoints(uint32_t count, const void* first, uint32_t stride);
GrBounds GrBoundsFromSpheres(std::span<const GrSphere> spheres);

bool GrBoundsOverlapsBox(const GrBounds& bounds, const Vec3& low, const Vec3& high);
// A cone whose radius grows by `spread` for each unit along the axis.
bool GrSphereTouchesCone(const GrSphere& sphere, const Vec3& apex, const Vec3& unitAxis, float spread);
float GrSphereRayDepth(const GrSphere& sphere, const Vec3& origin, const Vec3& unitDirection);  // infinity: a miss

// What a camera sees: within four sides and the far plane, and not behind an occluder, which hides what lies inside all
// of its five planes.
struct GrOccluder {
    GrPlane planes[5];
};
struct GrFrustum {
    const GrPlane* planes;  // five; the last is the far one
    float depth;
    std::span<const GrOccluder> occluders;
};
// True when the bounds may be seen; `depth` then tells how far away, from 0 to 1.
bool GrBoundsCullFrustum(const GrBounds& bounds, const GrFrustum& frustum, float& depth);
