// Mesh simplification by edge collapse, with quadric error metrics: again and again, the edge whose loss is least
// visible collapses into one of its ends. Borders and texture seams keep their shape longest.
//
//     MeshAdjacency adjacency = MeshBuildAdjacency(mesh);
//     std::vector<uint16_t> coarse = MeshReduceToError(mesh, adjacency, locked, 2);
#pragma once

#include <span>
#include <vector>

#include "Base/rtl/RtlMath.h"

struct MeshTriangles {
    std::span<const Vec3> positions;    // all finite
    std::span<const Vec2> texture;      // coordinates of each vertex; may be empty
    std::span<const uint16_t> indices;  // three valid vertices for each triangle
};

struct MeshAdjacency {
    // For each index, the triangle on the other side of the edge that begins there. `byPosition` matches edges by the
    // positions of their ends, `byIndex` by their vertices.
    static constexpr int32_t kNone = -1;
    std::vector<int32_t> byPosition, byIndex;
    std::vector<std::vector<uint16_t>> seams;  // groups of vertices that have the same position
    bool isUnclean = false;                    // two triangles run along an edge in the same direction
};
MeshAdjacency MeshBuildAdjacency(const MeshTriangles& mesh, float tolerance = 0.1f);

// Locked vertices stay, and so do all others at the same positions. Edges are collapsed only while the error is
// below `maxError`.
std::vector<uint16_t> MeshReduceToError(const MeshTriangles& mesh, const MeshAdjacency& adjacency,
                                        std::span<const uint16_t> locked, float maxError);
// Leaves about this number of triangles, or more if all other vertices are locked.
std::vector<uint16_t> MeshReduceToCount(const MeshTriangles& mesh, const MeshAdjacency& adjacency,
                                        std::span<const uint16_t> locked, uint32_t triangles);

constexpr size_t MeshNextCorner(size_t index) { return index % 3 == 2 ? index - 2 : index + 1; }
constexpr uint32_t MeshEdgeKey(uint32_t a, uint32_t b) { return a < b ? a << 16 | b : b << 16 | a; }
