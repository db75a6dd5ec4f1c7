// Geometry that is made anew for each drawing: particles, ribbons, cloth, and buffers that a caller fills.
#pragma once

#include "Engine/Graphics/GrFvf.h"
#include "Engine/Graphics/GrId.h"

class GrViewSnapshot;

// Where a back-end wants the geometry. The counts are those that the geometry named.
struct GrDynOutput {
    void* vertices;
    GrFvf format;
    uint32_t vertexCount;
    uint16_t* indices;
    uint32_t indexCount;
    const GrMatrix* palette;
    const GrViewSnapshot* view;
    uint32_t createFlags = 0;  // of the draw
};

class CIGrDynGeometry : public GrIdObject {
public:
    CIGrDynGeometry() : GrIdObject(GrIdType::kDynGeometry) {}

    virtual GrFvf GetFormat() const = 0;
    virtual uint32_t GetVertexCount() const = 0;
    virtual uint32_t GetIndexCount() const { return 0; }
    // True when the vertices already went through the model's matrix.
    virtual bool OutputVertices(const GrDynOutput& out) = 0;

    void ClearBounds() { bounds = {}; }
    void SetBoundsFromBox(const Vec3& min, const Vec3& max);  // an empty box clears them, as one beyond a million units

    GrBounds bounds{};
    // The geometry's parts: how many of the model's transform slots each uses, and which.
    Array<uint32_t> partCounts;
    Array<uint32_t> partSlots;
    uint32_t slotCount = 0;
};
