// The triangles of footprints: one print cut so that it lies on the terrain, and the store of a square's prints.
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
// A flat shape, cut wherever it crosses an edge of the terrain's triangles and laid just above them.
using AvGroundQuery = float (*)(Vec2 place);
void AvPrintCut(std::span<const AvPrintVertex, 4> corners, AvGroundQuery groundAt, AvPrintShape& shape);

// Gives out the places for vertices. Once they are used up they form a ring, in which the oldest prints make room.
class AvPrintRing {
public:
    static constexpr uint32_t kMostVertices = 512;

    // The place of its first vertex; the others follow, modulo VertexCount. It has up to half of the most.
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
    uint32_t m_vertexCount = 0, m_next = 0, m_free = 0;
    bool m_isFull = false;
};
