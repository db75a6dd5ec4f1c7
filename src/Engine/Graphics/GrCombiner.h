// The matrices of a model. Turns its transform slots into one matrix for each group of vertices. A group that several
// slots move gets their average. A group that one slot moves shares the slot's matrix, so the usual case costs nothing.
#pragma once

#include "Engine/Graphics/GrDyn.h"
#include "Engine/Graphics/GrGeosetData.h"

class GrCombiner {
public:
    struct Part {
        CIGrGeoset* geoset;  // null if the part has `dynamic` instead
        CIGrDynGeometry* dynamic;
    };
    // Makes the matrices for these parts. All are zero at first.
    void Build(std::span<const Part> parts);

    uint32_t SlotCount() const { return m_slotMap.Count(); }
    const GrMatrix& Slot(uint32_t slot) const { return m_matrices[m_slotMap[slot]]; }
    void SetSlot(uint32_t slot, const GrMatrix& matrix) {
        m_matrices[m_slotMap[slot]] = matrix;
        m_isDirty = true;
    }

    void Update();  // call this after SetSlot, or after a change of dynamic geometry
    std::span<const GrMatrix> GroupMatrices(uint32_t part) const {
        return {&m_matrices[m_partStart[part]], m_partStart[part + 1] - m_partStart[part]};
    }
    const GrBounds& PartBounds(uint32_t part) const { return m_partBounds[part]; }
    std::span<const GrSphere> VertexGroupSpheres() const { return {m_groupSpheres.Data(), m_groupSpheres.Count()}; }

private:
    struct Blend {
        uint32_t group;
        uint32_t count;
        uint32_t sources[4];  // the indices of `count` matrices; the group gets their average
    };
    struct DynamicPart {
        CIGrDynGeometry* geometry;
        uint32_t part;
    };
    void MapSlotsToMatrices(std::span<const Part> parts, uint32_t slots);
    void FindMatrixBlends(std::span<const Part> parts);
    void CollectGroupBounds(std::span<const Part> parts);
    GrMatrix Average(const Blend& blend) const;

    Array<uint32_t> m_partStart;  // the index of each part's first group, and at the end the number of groups
    Array<uint32_t> m_slotMap;    // the index of each slot's matrix
    Array<GrMatrix> m_matrices;   // the matrices of the groups, then those of the slots that can't share one
    Array<Blend> m_blends;  // applied in this order: a later blend can overwrite a matrix that an earlier one reads
    Array<GrBounds> m_groupBounds;
    Array<GrSphere> m_groupSpheres;  // in world coordinates
    Array<GrBounds> m_partBounds;    // in world coordinates
    Array<DynamicPart> m_dynamicParts;
    bool m_isDirty = true;
};
