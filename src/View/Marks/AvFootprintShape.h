// The triangles of footprints: cuts a print so that it lies on the terrain, and stores the prints of a square.
#pragma once

#include <deque>
#include <span>
#include <vector>

#include "Base/rtl/RtlMath.h"

struct AvPrintVertex {
    Vec3 position;
    Vec2 uv;
};
struct AvPrintShape {
    std::vector<AvPrintVertex> vertices;
    std::vector<uint16_t> indices;
};
using AvGroundQuery = float (*)(Vec2 place);
// Cuts a flat print wherever it crosses an edge of the terrain's triangles, and lays it just above them.
void AvPrintCut(std::span<const AvPrintVertex, 4> corners, AvGroundQuery groundAt, AvPrintShape& shape);

// A ring buffer for the vertices of footprints. It grows to at most kMostVertices; then new prints replace the oldest.
class AvPrintRing {
public:
    static constexpr uint32_t kMostVertices = 512, kMostVerticesPerPrint = kMostVertices / 2;

    // Returns the index of the print's first vertex. The others follow, modulo VertexCount.
    uint32_t Add(uint32_t vertices, std::span<const uint16_t> indices);
    uint32_t VertexCount() const { return m_vertexCount; }
    std::span<const uint16_t> Indices() const { return m_indices; }

private:
    struct Print {
        uint32_t vertices, indices;
    };
    void MakeRoom(uint32_t vertices);

    std::deque<Print> m_prints;  // the oldest first
    std::vector<uint16_t> m_indices;
    uint32_t m_vertexCount = 0;
    bool m_isFull = false;            // from then on, the next two members are used, and m_vertexCount stays the same
    uint32_t m_next = 0, m_free = 0;  // where the next print begins, and how many vertices are free from there on
};
