#include "View/Marks/AvFootprintShape.h"

#include <algorithm>
#include <numbers>

namespace {

constexpr float kSampleSpacing = 96, kAboveGround = 1;

using Outline = std::vector<uint16_t>;

struct Line {
    float DistanceTo(const Vec3& point) const { return normal.x * point.x + normal.y * point.y + offset; }

    Vec2 normal;
    float offset;
};

class Cutter {
public:
    Cutter(AvPrintShape& shape, AvGroundQuery groundAt) : m_shape(shape), m_groundAt(groundAt) {}

    uint16_t AddVertex(AvPrintVertex vertex) {
        vertex.position.z = m_groundAt({vertex.position.x, vertex.position.y}) - kAboveGround;
        m_shape.vertices.push_back(vertex);
        return uint16_t(m_shape.vertices.size() - 1);
    }
    void CutAll(const Line& line) {  // Cut adds new pieces at the end, which don't need another cut
        for (size_t piece = 0, count = pieces.size(); piece < count; ++piece) Cut(piece, line);
    }

    std::vector<Outline> pieces;

private:
    void Cut(size_t piece, const Line& line);

    AvPrintShape& m_shape;
    AvGroundQuery m_groundAt;
};

void Cutter::Cut(size_t piece, const Line& line) {
    auto distanceOf = [&](uint16_t vertex) { return line.DistanceTo(m_shape.vertices[vertex].position); };
    auto sideOf = [&](uint16_t vertex) {  // 1 or -1; 0: on the line
        const float distance = distanceOf(vertex);
        return distance > 1e-8f ? 1 : distance < -1e-8f ? -1 : 0;
    };
    const Outline& whole = pieces[piece];
    if (std::ranges::count(whole, 1, sideOf) == 0 || std::ranges::count(whole, -1, sideOf) == 0) return;

    Outline front, back;
    for (size_t i = 0; i < whole.size(); ++i) {
        const uint16_t here = whole[i], next = whole[(i + 1) % whole.size()];
        if (sideOf(here) >= 0) front.push_back(here);
        if (sideOf(here) <= 0) back.push_back(here);
        const bool isCrossed = sideOf(here) * sideOf(next) < 0;
        if (!isCrossed) continue;
        const AvPrintVertex a = m_shape.vertices[here], b = m_shape.vertices[next];
        const float t = distanceOf(here) / (distanceOf(here) - distanceOf(next));
        const uint16_t crossing = AddVertex({a.position + (b.position - a.position) * t, a.uv + (b.uv - a.uv) * t});
        front.push_back(crossing);
        back.push_back(crossing);
    }
    pieces[piece] = std::move(front);
    pieces.push_back(std::move(back));
}

}  // namespace

void AvPrintCut(std::span<const AvPrintVertex, 4> corners, AvGroundQuery groundAt, AvPrintShape& shape) {
    shape.vertices.clear();
    shape.indices.clear();
    Cutter cutter(shape, groundAt);
    Outline& whole = cutter.pieces.emplace_back();
    for (const AvPrintVertex& corner : corners) whole.push_back(cutter.AddVertex(corner));

    const auto xs = std::ranges::minmax(corners, {}, [](const AvPrintVertex& v) { return v.position.x; });
    const auto ys = std::ranges::minmax(corners, {}, [](const AvPrintVertex& v) { return v.position.y; });
    const int32_t x0 = MathFloorInt(xs.min.position.x / kSampleSpacing),
                  x1 = MathCeilInt(xs.max.position.x / kSampleSpacing);
    const int32_t y0 = MathFloorInt(ys.min.position.y / kSampleSpacing),
                  y1 = MathCeilInt(ys.max.position.y / kSampleSpacing);

    constexpr float kSlant = std::numbers::sqrt2_v<float> / 2;
    for (int32_t x = x0 + 1; x < x1; ++x) cutter.CutAll({{1, 0}, float(-x) * kSampleSpacing});
    for (int32_t y = y0 + 1; y < y1; ++y) cutter.CutAll({{0, 1}, float(-y) * kSampleSpacing});
    // The diagonals of the cells: the lines x - y = diagonal * kSampleSpacing.
    for (int32_t diagonal = x0 - y1 + 1; diagonal < x1 - y0; ++diagonal)
        cutter.CutAll({{-kSlant, kSlant}, float(diagonal) * kSampleSpacing * kSlant});

    for (const Outline& piece : cutter.pieces)
        for (size_t i = 2; i < piece.size(); ++i)
            shape.indices.insert(shape.indices.end(), {piece[0], piece[i - 1], piece[i]});
}

void AvPrintRing::MakeRoom(uint32_t vertices) {
    uint32_t indices = 0;
    for (; m_free < vertices; m_prints.pop_front()) {
        m_free += m_prints.front().vertices;
        indices += m_prints.front().indices;
    }
    m_free -= vertices;
    m_indices.erase(m_indices.begin(), m_indices.begin() + indices);
}

uint32_t AvPrintRing::Add(uint32_t vertices, std::span<const uint16_t> indices) {
    EdCheck(vertices <= kMostVerticesPerPrint);  // a full ring has at least this many, so every print fits
    if (m_vertexCount + vertices > kMostVertices) m_isFull = true;
    uint32_t first = m_vertexCount;
    if (m_isFull) {
        MakeRoom(vertices);
        first = m_next;
        m_next = (m_next + vertices) % m_vertexCount;
    } else {
        m_vertexCount += vertices;
    }
    for (uint16_t index : indices) m_indices.push_back(uint16_t((first + index) % m_vertexCount));
    m_prints.push_back({vertices, uint32_t(indices.size())});
    return first;
}
