#include "Engine/Graphics/GrCombiner.h"

#include <algorithm>
#include <vector>

#include "Engine/Graphics/GrBounds.h"
#include "Engine/Graphics/GrMatrix.h"

namespace {

constexpr uint32_t kNone = 0xFFFFFFFF;
constexpr uint32_t kRotatesOrScales = kGrMatrixRotate | kGrMatrixScale;

struct Groups {
    const Array<uint32_t>& slotCounts;  // how many slots move each group
    const Array<uint32_t>& slots;       // these slots, one group after another
    uint32_t count;
    uint32_t slotEnd;  // one more than the highest slot in use
};
Groups GroupsOf(const GrCombiner::Part& part) {
    if (const CIGrGeoset* geoset = part.geoset)
        return {geoset->groupSlotCounts, geoset->groupSlots, geoset->groupCount, geoset->slotEnd};
    const CIGrDynGeometry& dynamic = *part.dynamic;
    return {dynamic.groupSlotCounts, dynamic.groupSlots, dynamic.groupSlotCounts.Count(), dynamic.slotEnd};
}

// Calls `visit` with the index of each group, the number of slots that move it, and these slots.
template <class Visitor>
void ForGroups(std::span<const GrCombiner::Part> parts, Visitor visit) {
    uint32_t group = 0;
    for (const GrCombiner::Part& part : parts) {
        const Groups groups = GroupsOf(part);
        uint32_t firstSlot = 0;
        for (uint32_t i = 0; i < groups.count; ++i) {
            visit(group, groups.slotCounts[i], &groups.slots[firstSlot]);
            firstSlot += groups.slotCounts[i];
            ++group;
        }
    }
}

}  // namespace

void GrCombiner::Build(std::span<const Part> parts) {
    uint32_t slots = 0;
    m_partStart.Clear();
    m_partStart.Reserve(uint32_t(parts.size()) + 1);
    m_partStart.Add(0u);
    for (const Part& part : parts) {
        const Groups groups = GroupsOf(part);
        slots = std::max(slots, groups.slotEnd);
        m_partStart.Add(m_partStart.Last() + groups.count);
    }
    EdCheck(m_partStart.Last() > 0);
    MapSlotsToMatrices(parts, slots);
    FindMatrixBlends(parts);
    CollectGroupBounds(parts);
    m_isDirty = true;
}

void GrCombiner::MapSlotsToMatrices(std::span<const Part> parts, uint32_t slots) {
    // A slot can share the matrix of a group that it moves. This finds the best group for each slot, its home: the one
    // that the fewest slots move or, on a tie, the one with the highest index.
    struct Home {
        uint32_t influences = 5;  // how many slots move the group; a real one has at most 4
        uint32_t group = kNone;
    };
    static std::vector<Home> s_homes;
    s_homes.assign(slots, {});
    ForGroups(parts, [&](uint32_t group, uint32_t count, const uint32_t* groupSlots) {
        EdCheck(count >= 1 && count <= 4);
        for (uint32_t i = 0; i < count; ++i) {
            Home& home = s_homes[groupSlots[i]];
            if (count <= home.influences) home = {count, group};
        }
    });

    // A slot gets a matrix of its own if it has no home group, or if a slot with a lower number has the same one.
    m_slotMap.Clear();
    m_slotMap.Reserve(slots);
    for (const Home& home : s_homes) m_slotMap.Add(home.group);
    uint32_t next = m_partStart.Last();
    for (uint32_t slot = slots; slot--;) {
        const auto lowerSlotsEnd = m_slotMap.begin() + slot;
        const bool isShared = std::find(m_slotMap.begin(), lowerSlotsEnd, m_slotMap[slot]) != lowerSlotsEnd;
        if (m_slotMap[slot] == kNone || isShared) m_slotMap[slot] = next++;
    }
    m_matrices.Clear();
    m_matrices.SetCount(next);
}

void GrCombiner::FindMatrixBlends(std::span<const Part> parts) {
    m_blends.Clear();
    m_blends.Reserve(m_partStart.Last());
    // A blend overwrites its group's matrix, which may also be the matrix of a slot. The slot's other groups have to be
    // blended before that. They are, because they have more slots or, on a tie, a lower index (see MapSlotsToMatrices).
    for (uint32_t influences = 4; influences >= 1; --influences)
        ForGroups(parts, [&](uint32_t group, uint32_t count, const uint32_t* groupSlots) {
            if (count != influences) return;
            const bool sharesSlotMatrix = count == 1 && m_slotMap[groupSlots[0]] == group;
            if (sharesSlotMatrix) return;
            Blend blend = {group, count, {}};
            for (uint32_t i = 0; i < count; ++i) blend.sources[i] = m_slotMap[groupSlots[i]];
            m_blends.Add(blend);
        });
}

void GrCombiner::CollectGroupBounds(std::span<const Part> parts) {
    const uint32_t groupCount = m_partStart.Last();
    m_groupBounds.Clear();
    m_groupBounds.Reserve(groupCount);
    m_dynamicParts.Clear();
    for (uint32_t i = 0; i < parts.size(); ++i) {
        if (parts[i].dynamic) m_dynamicParts.Add(DynamicPart{parts[i].dynamic, i});
        for (uint32_t group = 0; group < m_partStart[i + 1] - m_partStart[i]; ++group)
            m_groupBounds.Add(parts[i].geoset ? IGrGeosetGroupBounds(*parts[i].geoset, group)
                                              : parts[i].dynamic->bounds);
    }
    m_groupSpheres.Clear();
    m_groupSpheres.SetCount(groupCount);
    m_partBounds.Clear();
    m_partBounds.SetCount(uint32_t(parts.size()));
}

GrMatrix GrCombiner::Average(const Blend& blend) const {
    GrMatrix sum = m_matrices[blend.sources[0]];
    if (blend.count == 1) return sum;
    for (uint32_t i = 1; i < blend.count; ++i) {
        const GrMatrix& source = m_matrices[blend.sources[i]];
        for (int r = 0; r < 3; ++r)
            for (int c = 0; c < 4; ++c) sum.m[r][c] += source.m[r][c];
        sum.flags |= source.flags;
    }
    const float weight = 1 / float(blend.count);
    for (auto& row : sum.m)
        for (float& value : row) value *= weight;
    return sum;
}

void GrCombiner::Update() {
    if (!m_isDirty && m_dynamicParts.IsEmpty()) return;
    if (std::exchange(m_isDirty, false))
        for (const Blend& blend : m_blends) m_matrices[blend.group] = Average(blend);
    for (const DynamicPart& dynamic : m_dynamicParts)
        for (uint32_t group = m_partStart[dynamic.part]; group < m_partStart[dynamic.part + 1]; ++group)
            m_groupBounds[group] = dynamic.geometry->bounds;

    for (uint32_t group = 0; group < m_groupSpheres.Count(); ++group) {
        const GrMatrix& matrix = m_matrices[group];
        const GrSphere& sphere = m_groupBounds[group].sphere;
        m_groupSpheres[group] = {GrTransForwardPoint(matrix, sphere.center), sphere.radius * GrMatrixMaxScale(matrix)};
    }
    for (uint32_t part = 0; part < m_partBounds.Count(); ++part) {
        uint32_t first = m_partStart[part], count = m_partStart[part + 1] - first;
        m_partBounds[part] = GrBoundsFromSpheres({&m_groupSpheres[first], count});
        // If the group is only shifted, its own box still fits, and more tightly than one around the sphere.
        if (count == 1 && !(m_matrices[first].flags & kRotatesOrScales)) {
            m_partBounds[part] = m_groupBounds[first];
            m_partBounds[part].sphere.center = m_groupSpheres[first].center;
        }
    }
}
