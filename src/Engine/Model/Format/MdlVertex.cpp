#include "Engine/Model/Format/MdlVertex.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "Base/rtl/EdAssert.h"

// Files have the bits of the tangent and the binormal after those of the texture coordinates, GrFvf before them.
GrFvf MdlVertexFormat(uint32_t fileFormat) {
    return (fileFormat & 0xF) | (fileFormat & 0xFF0) << 4 | (fileFormat & 0x3000) >> 8;
}

uint32_t MdlVertexFileFormat(const MdlVertexFields& fields) {
    EdCheck(fields.textures.size() <= 8);
    uint32_t format = 0x1 | ((1u << fields.textures.size()) - 1) << 4;
    if (fields.hasGroups || fields.groups.size() > 1) format |= 0x2;
    if (!fields.normals.empty()) format |= 0x4;
    if (!fields.tangents.empty()) format |= 0x1000;
    if (!fields.binormals.empty()) format |= 0x2000;
    return format;
}

std::vector<uint8_t> MdlVertexInterleave(const MdlVertexFields& fields) {
    const GrFvf format = MdlVertexFormat(MdlVertexFileFormat(fields));
    const size_t count = fields.positions.size(), size = GetFvfVertexSize(format);
    std::vector<uint8_t> vertices(count * size);
    auto write = [&](uint32_t bit, auto values) {
        if (!(format & bit)) return;
        EdCheck(values.size() == count);
        const GrFvf fieldsBefore = format & (bit - 1);
        uint8_t* to = vertices.data() + GetFvfVertexSize(fieldsBefore);
        for (const auto& value : values) {
            std::memcpy(to, &value, sizeof value);
            to += size;
        }
    };
    std::vector<uint32_t> groupOf;
    for (uint32_t group = 0; group < fields.groups.size(); ++group)
        groupOf.insert(groupOf.end(), fields.groups[group], group);
    if (fields.groups.empty()) groupOf.resize(count);  // all in group 0

    write(kGrFvfPosition, fields.positions);
    write(kGrFvfBone, std::span<const uint32_t>(groupOf));
    write(kGrFvfNormal, fields.normals);
    write(kGrFvfTangent, fields.tangents);
    write(kGrFvfBinormal, fields.binormals);
    for (size_t set = 0; set < fields.textures.size(); ++set) write(kGrFvfTexture0 << set, fields.textures[set]);
    return vertices;
}

bool MdlVertexHasSameTexture(GrFvf format, const void* a, const void* b) {
    EdCheck(format & kGrFvfTextures);
    constexpr float kNearly = 1.0f / 256;
    const size_t first = GetFvfVertexSize(format & ~uint32_t(kGrFvfTextures));
    for (size_t at = first; at < GetFvfVertexSize(format); at += sizeof(float)) {
        float inA, inB;
        std::memcpy(&inA, static_cast<const uint8_t*>(a) + at, sizeof(float));
        std::memcpy(&inB, static_cast<const uint8_t*>(b) + at, sizeof(float));
        if (!(std::abs(inA - inB) <= kNearly)) return false;
    }
    return true;
}

bool MdlAreTriangles(std::span<const uint16_t> indices, uint32_t vertices) {
    return indices.size() % 3 == 0 && std::ranges::all_of(indices, [&](uint16_t index) { return index < vertices; });
}
