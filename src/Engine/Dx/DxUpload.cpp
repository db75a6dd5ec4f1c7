// The part of DxBuffer.h that uploads an item's geometry to the device.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

#include "Engine/Dx/DxDev.h"
#include "Engine/Graphics/GrPerf.h"

namespace {

constexpr bool kPerFrame = true, kKept = false;  // how long the uploaded geometry is valid

// Returns the format in which vertices are uploaded: the fields of `source`, and others that the material needs. The
// packed field kGrFvfFrame replaces the separate normal, tangent and binormal. Only Direct3D 9 uses tangents.
GrFvf FormatFor(const DxDevice& device, GrFvf source, uint32_t descFlags) {
    constexpr uint32_t kTangents = kGrFvfTangent | kGrFvfBinormal, kDirections = kGrFvfNormal | kTangents;
    const bool hasTangents = device.backEnd.version == 9;
    GrFvf format = hasTangents ? source : source & ~(kTangents | kGrFvfFrame);
    if ((descFlags & kGrDescLit && !(source & kGrFvfColor)) || descFlags & kGrDescGeneratedCoords)
        format |= kGrFvfNormal;
    if (hasTangents && descFlags & kGrDescNeedsFrame) format |= kGrFvfFrame;
    return format & kGrFvfFrame ? format & ~kDirections : format;
}

// Whether the vertices have more bones than the device has registers for, and must be transformed in software. The last
// vertex uses the bone with the highest index.
bool NeedsSoftware(const DxDevice& device, const GrVertices& vertices) {
    if (!(vertices.format & kGrFvfBone) || vertices.count == 0) return false;
    if (device.adapter.quirks & kDxSkinInSoftware) return true;
    uint32_t size = GetFvfVertexSize(vertices.format), bone;
    const auto* last = static_cast<const uint8_t*>(vertices.data) + size_t(size) * (vertices.count - 1);
    std::memcpy(&bone, last + sizeof(Vec3), sizeof bone);  // the bone's index follows the position
    return bone >= device.boneMatrices;
}

void UploadVertices(DxDevice& device, uint32_t descFlags, const GrCmdBatchDrawGeoset& command, uint32_t usedVertices,
                    DxGeometry& geometry) {
    DxBuffers::Vertices& entry = DxFindOrAddEntry(device, device.buffers.vertices, command.vertices);
    if (!entry.sourceFormat) entry.sourceFormat = device.layer.geosetGetVertices(command.vertices).format;
    GrFvf format = FormatFor(device, entry.sourceFormat, descFlags);
    geometry.format = DxFvfFromGrFvf(format);
    for (uint32_t i = 0; i < entry.copies.Count(); ++i) {
        const auto [copyFormat, alloc] = entry.copies[i];
        if (copyFormat != format) continue;
        if (alloc->owner) {
            geometry.vertices = alloc;
            return;
        }
        // The copy's content is lost, so a new one replaces it below.
        DxBufferReleaseAfterFrame(device, *alloc);
        entry.copies.RemoveAt(i);
        break;
    }

    const GrVertices source = device.layer.geosetGetVertices(command.vertices);
    uint32_t count = source.count;
    const GrMatrix* palette = nullptr;
    // Vertices that are transformed here are valid for this frame only, so their copy isn't kept.
    const bool isPerFrame = NeedsSoftware(device, source);
    if (isPerFrame) {
        format &= ~uint32_t(kGrFvfBone);
        geometry.format = DxFvfFromGrFvf(format);
        geometry.isInWorldSpace = true;
        palette = device.layer.modelGetTransforms(command.draw.model, command.draw.part).data();
        count = std::min(count, usedVertices);  // other copies also serve geosets that use more of the vertices
    }
    DxBufferAlloc* alloc = DxBufferAllocVertices(device, geometry.format, GetFvfVertexSize(format), count, isPerFrame);
    if (!alloc) return;
    void* bytes = DxBufferLock(device, *alloc);
    if (bytes) {
        device.layer.fvfConvert(bytes, format, source.data, source.format, count, palette);
        DxBufferUnlock(*alloc);
        geometry.vertices = alloc;
    }
    if (isPerFrame) return;
    if (!bytes) return DxBufferReleaseAfterFrame(device, *alloc);
    entry.copies.Add(format, alloc);
}

// Sorts triangles for drawing, the farthest first. The material decides whether their distance is that of the nearest
// corner, the centre or the farthest corner.
std::span<const uint16_t> SortTriangles(DxDevice& device, const GrCmdBatchDrawGeoset& command,
                                        std::span<const uint16_t> indices, uint32_t vertexCount) {
    struct Triangle {
        float depth;
        uint16_t corners[3];
    };
    static Array<float> s_depths(64);
    static Array<Triangle> s_triangles(64);
    static Array<uint16_t> s_sorted(64);
    const GrDraw& draw = command.draw;
    const GrVertices vertices = device.layer.geosetGetVertices(command.vertices);
    s_depths.SetCount(vertexCount);
    device.layer.fvfPlaneDistances(s_depths.Data(), vertices.data, vertices.format, vertexCount,
                                   device.layer.modelGetDepthRows(draw.view, draw.model, draw.part).data());

    s_triangles.Clear();
    for (size_t i = 0; i + 2 < indices.size(); i += 3) {
        const float a = s_depths[indices[i]], b = s_depths[indices[i + 1]], c = s_depths[indices[i + 2]];
        // The sum is three times the centre's distance, which gives the same order.
        float depth = draw.materialFlags & kGrMaterialSortsByNearest  ? std::min({a, b, c})
                      : draw.materialFlags & kGrMaterialSortsByMiddle ? a + b + c
                                                                      : std::max({a, b, c});
        if (std::isnan(a + b + c)) depth = std::numeric_limits<float>::lowest();  // NaN can't be sorted
        s_triangles.Add(Triangle{depth, {indices[i], indices[i + 1], indices[i + 2]}});
    }
    std::ranges::sort(s_triangles, [](const Triangle& a, const Triangle& b) {
        if (a.depth != b.depth) return a.depth > b.depth;
        return std::ranges::lexicographical_compare(a.corners, b.corners);
    });
    s_sorted.Clear();
    for (const Triangle& triangle : s_triangles) s_sorted.Append(triangle.corners, 3);
    return {s_sorted.Data(), s_sorted.Count()};
}

void WriteIndices(DxDevice& device, std::span<const uint16_t> indices, bool isPerFrame, DxGeometry& geometry) {
    DxBufferAlloc* alloc = DxBufferAllocIndices(device, uint32_t(indices.size()), isPerFrame);
    if (!alloc) return;
    if (void* bytes = DxBufferLock(device, *alloc)) {
        std::memcpy(bytes, indices.data(), indices.size_bytes());
        DxBufferUnlock(*alloc);
        geometry.indices = alloc;
    } else if (!isPerFrame) {
        DxBufferReleaseAfterFrame(device, *alloc);
    }
}

void UploadIndices(DxDevice& device, const GrCmdBatchDrawGeoset& command, DxGeometry& geometry) {
    DxBuffers::Indices& entry = DxFindOrAddEntry(device, device.buffers.indices, command.geoset);
    if (command.draw.materialFlags & kGrMaterialSorts) {
        const auto indices = device.layer.geosetGetIndices(command.geoset, geometry.vertexCount);  // sets vertexCount
        return WriteIndices(device, SortTriangles(device, command, indices, geometry.vertexCount), kPerFrame, geometry);
    }
    if (entry.alloc && entry.alloc->owner) {
        geometry.indices = entry.alloc;
        geometry.vertexCount = entry.vertexCount;
        return;
    }
    if (entry.alloc) DxBufferReleaseAfterFrame(device, *std::exchange(entry.alloc, nullptr));
    const auto indices = device.layer.geosetGetIndices(command.geoset, geometry.vertexCount);  // sets vertexCount
    WriteIndices(device, indices, kKept, geometry);
    if (!geometry.indices) return;
    entry = {geometry.indices, geometry.vertexCount};
}

}  // namespace

DxGeometry DxBufferUploadGeoset(DxDevice& device, uint32_t descFlags, const GrCmdBatchDrawGeoset& command) {
    DxGeometry geometry;
    UploadIndices(device, command, geometry);
    if (!geometry.indices) return {};
    UploadVertices(device, descFlags, command, geometry.vertexCount, geometry);
    if (geometry.vertices)
        device.layer.perfAddCount(geometry.isInWorldSpace ? kGrPerfSoftwareVertices : kGrPerfHardwareVertices,
                                  DxBufferGetRange(*geometry.vertices).count);
    return geometry;
}

DxGeometry DxBufferUploadDynamic(DxDevice& device, const GrCmdBatchDrawDynamic& command) {
    const GrDdiCallbacks& layer = device.layer;
    const GrFvf format = layer.geometryGetFormat(command.geometry);
    const uint32_t vertexCount = layer.geometryGetVertexCount(command.geometry);
    const uint32_t indexCount = layer.geometryGetIndexCount(command.geometry);
    if (!vertexCount) return {};

    DxGeometry geometry = {.vertexCount = vertexCount, .format = DxFvfFromGrFvf(format)};
    DxBufferAlloc* vertices =
        DxBufferAllocVertices(device, geometry.format, GetFvfVertexSize(format), vertexCount, kPerFrame);
    if (!vertices) return {};
    DxBufferAlloc* indices = nullptr;
    if (indexCount) {
        indices = DxBufferAllocIndices(device, indexCount, kPerFrame);
        if (!indices) return {};
    }
    void* vertexBytes = DxBufferLock(device, *vertices);
    void* indexBytes = indices ? DxBufferLock(device, *indices) : nullptr;
    bool isLocked = vertexBytes && (indexBytes || !indices);
    if (isLocked)
        geometry.isInWorldSpace =
            layer.geometryOutput(command.geometry, command.draw.view,
                                 {.vertices = vertexBytes,
                                  .format = format,
                                  .vertexCount = vertexCount,
                                  .indices = static_cast<uint16_t*>(indexBytes),
                                  .indexCount = indexCount,
                                  .palette = layer.modelGetTransforms(command.draw.model, command.draw.part).data(),
                                  .view = nullptr,
                                  .materialFlags = command.draw.materialFlags});
    if (indexBytes) DxBufferUnlock(*indices);
    if (vertexBytes) DxBufferUnlock(*vertices);
    if (!isLocked) return {};
    geometry.vertices = vertices;
    geometry.indices = indices;
    return geometry;
}

void DxBufferReleaseIndices(DxDevice& device, uint32_t geosetId) {
    auto& entries = device.buffers.indices;
    if (geosetId >= entries.Count()) return;
    if (DxBufferAlloc* alloc = std::exchange(entries[geosetId], {}).alloc) DxBufferReleaseAfterFrame(device, *alloc);
}

void DxBufferReleaseVertices(DxDevice& device, uint32_t verticesId) {
    auto& entries = device.buffers.vertices;
    if (verticesId >= entries.Count()) return;
    for (const auto& copy : std::exchange(entries[verticesId], {}).copies)
        DxBufferReleaseAfterFrame(device, *copy.alloc);
}
