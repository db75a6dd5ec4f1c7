#include "Engine/Graphics/GrGeoset.h"

#include <algorithm>
#include <cstring>
#include <numeric>
#include <utility>

#include "Base/rtl/Hash.h"
#include "Base/rtl/Prop.h"
#include "Engine/Graphics/GrBounds.h"
#include "Engine/Graphics/GrGeosetData.h"

namespace {

HGrGeoset Wrap(CIGrGeoset* geoset) {
    EdCheck(PropIsInteractive());
    return HandleCreate<HGrGeoset>(geoset, "HGrGeoset", HandleKey("grgm"));
}

}  // namespace

CIGrGeoset::CIGrGeoset(GrRef<GrVertexBuffer> buffer, uint32_t count)
    : GrIdObject(GrIdType::kGeoset), vertices(std::move(buffer)), vertexCount(count) {}

void CIGrGeoset::SetGroupSlots(const GrGeosetGroups& groups) {
    GrFvf format = vertices->format;
    groupCount = std::max<uint32_t>(1, uint32_t(groups.slotCounts.size()));
    EdCheck(format & kGrFvfPosition && (groupCount == 1 || format & kGrFvfBone));

    groupVertexCounts.SetCount(groupCount);
    if (format & kGrFvfBone) {
        uint32_t size = GetFvfVertexSize(format);
        for (uint32_t i = 0; i < vertexCount; ++i) {
            uint32_t group;
            std::memcpy(&group, &vertices->bytes[i * size + kGrFvfBoneOffset], sizeof group);
            ++groupVertexCounts[group];
        }
    } else {
        groupVertexCounts[0] = vertexCount;
    }

    // By default, slot 0 moves all vertices.
    for (uint32_t i = 0; i < groupCount; ++i)
        groupSlotCounts.Add(i < groups.slotCounts.size() ? groups.slotCounts[i] : 1u);
    groupSlots.Append(groups.slots.data(), uint32_t(groups.slots.size()));
    if (groupSlots.Count() < groupCount) groupSlots.SetCount(groupCount);  // adds zeros
    slotEnd = *std::max_element(groupSlots.begin(), groupSlots.end()) + 1;
}

HGrGeoset GrGeosetCreate(GrFvf format, uint32_t vertexCount, const void* vertices, std::span<const uint16_t> indices,
                         const GrGeosetGroups& groups) {
    GrRef buffer(new GrVertexBuffer(format, vertexCount));
    MemCopy(buffer->bytes.Data(), vertices, buffer->bytes.Count());
    auto* geoset = new CIGrGeoset(buffer, vertexCount);
    geoset->SetGroupSlots(groups);
    geoset->indices.Append(indices);
    return Wrap(geoset);
}

HGrGeoset GrGeosetCreateShared(HGrGeoset sourceHandle, std::span<const uint16_t> indices) {
    const CIGrGeoset& source = GrGeosetGet(sourceHandle);
    auto* geoset = new CIGrGeoset(source.vertices, source.vertexCount);
    geoset->groupCount = source.groupCount;
    geoset->groupVertexCounts = source.groupVertexCounts;
    geoset->groupSlotCounts = source.groupSlotCounts;
    geoset->groupSlots = source.groupSlots;
    geoset->slotEnd = source.slotEnd;
    geoset->indices.Append(indices);
    return Wrap(geoset);
}

void GrGeosetSetIndices(HGrGeoset handle, std::span<const uint16_t> indices, uint32_t usedVertices) {
    CIGrGeoset& geoset = GrGeosetGet(handle);
    geoset.indices.Clear();
    geoset.indices.Append(indices);
    geoset.vertexCount = usedVertices;
    uint32_t start = 0;
    geoset.groupCount = 0;
    for (uint32_t count : geoset.groupVertexCounts) {
        if (start > usedVertices) break;  // a group that starts right behind the vertices counts, too
        ++geoset.groupCount;
        start += count;
    }
    GrIdInvalidate(GrIdType::kGeoset, geoset.Id());
}

bool GrKeptTrianglesUpdate(GrKeptTriangles& kept, std::span<const Vec3> corners) {
    if (corners.empty()) {
        kept = {};
        return true;
    }
    const auto count = uint32_t(corners.size());
    const uint32_t key = count ^ HashComputeBytes(corners.data(), corners.size_bytes());
    if (kept.geoset && key == kept.key) return false;
    kept.key = key;
    static std::vector<uint16_t> s_indices;
    s_indices.resize(count);
    std::iota(s_indices.begin(), s_indices.end(), uint16_t(0));
    if (!kept.geoset) {
        kept.geoset.Reset(GrGeosetCreate(kGrFvfPosition, count, corners.data(), s_indices));
        return true;
    }
    CIGrGeoset& geoset = GrGeosetGet(kept.geoset);
    GrVertexBuffer& buffer = *geoset.vertices;
    EdCheck(geoset.groupCount == 1 && buffer.references == 1);
    buffer.count = geoset.vertexCount = geoset.groupVertexCounts[0] = count;
    buffer.bytes.SetCount(count * GetFvfVertexSize(buffer.format));
    MemCopy(buffer.bytes.Data(), corners.data(), buffer.bytes.Count());
    geoset.indices.Clear();
    geoset.indices.Append(s_indices);
    GrIdInvalidate(GrIdType::kVertices, buffer.Id());
    GrIdInvalidate(GrIdType::kGeoset, geoset.Id());
    return true;
}

CIGrGeoset& GrGeosetGet(HGrGeoset geoset) { return GrObject<CIGrGeoset>(GrIdType::kGeoset, geoset); }

GrBounds IGrGeosetGroupBounds(const CIGrGeoset& geoset, uint32_t group) {
    uint32_t size = GetFvfVertexSize(geoset.vertices->format), first = 0;
    for (uint32_t i = 0; i < group; ++i) first += geoset.groupVertexCounts[i];
    return GrBoundsFromPoints(geoset.groupVertexCounts[group], geoset.vertices->bytes.Data() + size_t(first) * size,
                              size);
}
