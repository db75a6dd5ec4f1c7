// The vertices of model files. Files describe a vertex format with these bits:
//
//     0 position, 1 group of bones, 2 normal, 4 to 11 texture coordinates, 12 tangent, 13 binormal
#pragma once

#include <span>
#include <vector>

#include "Engine/Graphics/GrFvf.h"

GrFvf MdlVertexFormat(uint32_t fileFormat);

struct MdlVertexFields {  // the vertices of a mesh, field by field; empty lists are left out
    std::span<const Vec3> positions, normals, tangents, binormals;
    std::vector<std::span<const Vec2>> textures;
    // The number of vertices in each group of bones. The vertices are sorted by group.
    std::span<const uint32_t> groups;
    bool hasGroups = false;  // stores groups even if there is only one
};
uint32_t MdlVertexFileFormat(const MdlVertexFields& fields);
std::vector<uint8_t> MdlVertexInterleave(const MdlVertexFields& fields);

// Whether two vertices have the same texture coordinates, or nearly.
bool MdlVertexHasSameTexture(GrFvf format, const void* a, const void* b);

// Whether the indices form whole triangles, whose vertices all exist.
bool MdlAreTriangles(std::span<const uint16_t> indices, uint32_t vertices);
