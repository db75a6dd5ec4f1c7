// Geometry that stays: vertices, and triangles as 16-bit indices. Geosets can share their vertices, as the levels of
// detail of one mesh do.
#pragma once

#include <span>

#include "Base/rtl/Array.h"
#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrFvf.h"

// Vertices with bones are ordered by group. Each group names how many transform slots move it, 1 to 4, and which: the
// slots of all groups follow one another in `slots`.
struct GrGeosetGroups {
    std::span<const uint32_t> slotCounts;
    std::span<const uint32_t> slots;
};

HGrGeoset GrGeosetCreate(GrFvf format, uint32_t vertexCount, const void* vertices, std::span<const uint16_t> indices,
                         const GrGeosetGroups& groups = {});
HGrGeoset GrGeosetCreateShared(HGrGeoset source, std::span<const uint16_t> indices);
void GrGeosetSetIndices(HGrGeoset geoset, std::span<const uint16_t> indices, uint32_t usedVertices);

// Triangles that are looked up again and again, as those under a decal. The geoset is null while there are none.
struct GrGeosetSlot {
    Owned<HGrGeoset> geoset;
    uint32_t key = 0;  // of what it holds
};
bool GrGeosetSetTriangles(GrGeosetSlot& slot, std::span<const Vec3> corners);  // false: they are the same as before

// What a ray meets first, or a cone that widens by `spread` for each unit of depth, or a cylinder. The geoset stands
// where the current world matrix puts it, and shows only its front. `depth` is the best so far; true: it was lowered.
bool GrGeosetIntersectCone(HGrGeoset geoset, const Vec3& origin, const Vec3& unitDirection, float spread, float& depth);
bool GrGeosetIntersectCylinder(HGrGeoset geoset, const Vec3& origin, const Vec3& unitDirection, float radius,
                               float& depth);
// Appends the three corners of each triangle that the cylinder touches, as the geoset holds them.
void GrGeosetCollectTriangles(HGrGeoset geoset, const Vec3& origin, const Vec3& unitDirection, float radius,
                              Array<Vec3>& corners);
