// The geoset behind the handle, for the modules that build on it.
#pragma once

#include "Engine/Graphics/GrDdi.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrId.h"

class GrVertexBuffer : public GrIdObject {
public:
    GrVertexBuffer(GrFvf fvf, uint32_t vertexCount) : GrIdObject(GrIdType::kVertices), format(fvf), count(vertexCount) {
        bytes.SetCount(vertexCount * GetFvfVertexSize(fvf));
    }

    GrFvf format;
    uint32_t count;
    Array<uint8_t> bytes = Array<uint8_t>(256);  // 256: the step by which it grows
};

class CIGrGeoset : public GrIdObject {
public:
    // The caller fills the vertices, and then calls SetGroupSlots, which reads them.
    CIGrGeoset(GrRef<GrVertexBuffer> buffer, uint32_t vertexCount);
    void SetGroupSlots(const GrGeosetGroups& groups);

    GrRef<GrVertexBuffer> vertices;
    uint32_t vertexCount;  // how many of the buffer's vertices are in use
    Array<uint16_t> indices = Array<uint16_t>(128);
    uint32_t groupCount = 1;
    Array<uint32_t> groupVertexCounts;  // how many vertices each group has
    Array<uint32_t> groupSlotCounts;    // how many slots move each group
    Array<uint32_t> groupSlots;
    uint32_t slotEnd = 0;  // one more than the highest slot in use
};

CIGrGeoset& GrGeosetGet(HGrGeoset geoset);
GrBounds IGrGeosetGroupBounds(const CIGrGeoset& geoset, uint32_t group);
// Like GrGeosetIntersectCone, but with a matrix for each group instead of the current world matrix.
bool IGrGeosetIntersectCone(const CIGrGeoset& geoset, std::span<const GrMatrix> groupMatrices, const Vec3& origin,
                            const Vec3& unitDirection, float spread, float& depth);
