// The vertices of model files. Their format is written with bits of its own:
//
//     0 position, 1 group of bones, 2 normal, 4 to 11 texture coordinates, 12 tangent, 13 binormal
#pragma once

#include <span>
#include <vector>

#include "Engine/Graphics/GrFvf.h"

GrFvf MdlVertexFormat(uint32_t fileFormat);

struct MdlVertexFields {  // what a mesh has; lists that are empty are left out
    std::span<const Vec3> positions, normals, tangents, binormals;
    std::vector<std::span<const Vec2>> textures;
    std::span<const uint32_t> groups;  // how many vertices each group of bones has, one group after the other
    bool hasGroups = false;            // even when there is only one
};
uint32_t MdlVertexFileFormat(const MdlVertexFields& fields);
std::vector<uint8_t> MdlVertexInterleave(const MdlVertexFields& fields);

// Whether two vertices show the same place of their textures, or nearly.
bool MdlVertexHasSameTexture(GrFvf format, const void* a, const void* b);

// Triangles whose corners exist.
bool MdlAreTriangles(std::span<const uint16_t> indices, uint32_t vertices);
