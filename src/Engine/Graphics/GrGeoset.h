// Geometry that stays the same from frame to frame: vertices, and triangles as 16-bit indices. Geosets can share their
// vertices, as the levels of detail of a mesh do.
#pragma once

#include <span>

#include "Base/rtl/Array.h"
#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrFvf.h"

// Vertices with bones are ordered by group. Each group is moved by 1 to 4 transform slots: `slotCounts` says by how
// many, and `slots` lists them, one group after another.
struct GrGeosetGroups {
    std::span<const uint32_t> slotCounts;
    std::span<const uint32_t> slots;
};

HGrGeoset GrGeosetCreate(GrFvf format, uint32_t vertexCount, const void* vertices, std::span<const uint16_t> indices,
                         const GrGeosetGroups& groups = {});
HGrGeoset GrGeosetCreateShared(HGrGeoset source, std::span<const uint16_t> indices);
// The new indices may refer only to the first `usedVertices` vertices.
void GrGeosetSetIndices(HGrGeoset geoset, std::span<const uint16_t> indices, uint32_t usedVertices);

// Keeps triangles that are looked up repeatedly, such as those under a decal. Without triangles, the geoset is null.
struct GrKeptTriangles {
    Owned<HGrGeoset> geoset;
    uint32_t key = 0;  // a hash of the triangles
};
// Returns whether the triangles have changed.
bool GrKeptTrianglesUpdate(GrKeptTriangles& kept, std::span<const Vec3> corners);

// Hit tests with a cone that widens by `spread` for each unit of depth (0: a ray), and with a cylinder. The geoset
// stands where the current world matrix puts it; back faces can't be hit. If the geoset is hit nearer than `depth`,
// lowers `depth` to that distance and returns true.
bool GrGeosetIntersectCone(HGrGeoset geoset, const Vec3& origin, const Vec3& unitDirection, float spread, float& depth);
bool GrGeosetIntersectCylinder(HGrGeoset geoset, const Vec3& origin, const Vec3& unitDirection, float radius,
                               float& depth);
// Appends the three corners of each triangle that the cylinder touches, in the geoset's own coordinates.
void GrGeosetCollectTriangles(HGrGeoset geoset, const Vec3& origin, const Vec3& unitDirection, float radius,
                              Array<Vec3>& corners);
