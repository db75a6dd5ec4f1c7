// Geometry that is generated each time it is drawn: particles, ribbons, cloth, and buffers that a caller fills.
#pragma once

#include "Engine/Graphics/GrFvf.h"
#include "Engine/Graphics/GrId.h"

class GrViewSnapshot;

// Where a back-end wants the geometry written. The counts are the results of GetVertexCount and GetIndexCount.
struct GrDynOutput {
    void* vertices;
    GrFvf format;
    uint32_t vertexCount;
    uint16_t* indices;
    uint32_t indexCount;
    const GrMatrix* palette;
    const GrViewSnapshot* view;
    uint32_t materialFlags = 0;  // GrMaterialFlags
};

class CIGrDynGeometry : public GrIdObject {
public:
    CIGrDynGeometry() : GrIdObject(GrIdType::kDynGeometry) {}

    virtual GrFvf GetFormat() const = 0;
    virtual uint32_t GetVertexCount() const = 0;
    virtual uint32_t GetIndexCount() const { return 0; }
    // Writes the vertices. Returns whether they are already transformed by `out.palette`.
    virtual bool OutputVertices(const GrDynOutput& out) = 0;

    void ClearBounds() { bounds = {}; }
    // Clears the bounds if the box is empty, or reaches beyond a million units.
    void SetBoundsFromBox(const Vec3& min, const Vec3& max);

    GrBounds bounds{};
    // The geometry's groups: how many of the model's transform slots move each, and which.
    Array<uint32_t> groupSlotCounts;
    Array<uint32_t> groupSlots;
    uint32_t slotEnd = 0;  // one more than the highest slot in use

protected:
    // Makes a single group of all vertices, which this transform slot moves. Call it once, in the constructor.
    void SetOnlySlot(uint32_t transformSlot) {
        groupSlotCounts.Add(1u);
        groupSlots.Add(transformSlot);
        slotEnd = transformSlot + 1;
    }
};
