#include "Engine/Model/Expand/MeshReduce.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <numbers>
#include <unordered_set>

#include "Base/rtl/PriQ.h"

namespace {

constexpr float kNever = std::numeric_limits<float>::infinity();
constexpr float kBorderWeight = 100, kSeamWeight = 100;

// Vec3Length is more precise, but the resulting meshes would differ.
float Length(const Vec3& v) { return MathFastSqrt(Vec3LengthSquared(v)); }

// The quadric error of a vertex: sums over the planes and texture coordinates of all vertices that collapsed into it.
struct Error {
    static Error OfPlane(const Vec3& n, const Vec3& point, float area, float factor = 1) {
        const double a = n.x, b = n.y, c = n.z, d = -(a * point.x + b * point.y + c * point.z);
        Error error = {{a * a, a * b, a * c, a * d, b * b, b * c, b * d, c * c, c * d, d * d}, area};
        for (double& product : error.quadric) product *= area * factor;
        return error;
    }
    Error& operator+=(const Error& other) {
        for (size_t i = 0; i < quadric.size(); ++i) quadric[i] += other.quadric[i];
        weight += other.weight;
        textureWeight += other.textureWeight;
        texture += other.texture;
        textureSquares += other.textureSquares;
        return *this;
    }

    // Returns the typical distance of the point from the planes, times their weight.
    float AtPosition(const Vec3& p) const {
        const auto [aa, ab, ac, ad, bb, bc, bd, cc, cd, dd] = quadric;
        const double squares = p.x * (aa * p.x + 2 * (ab * p.y + ac * p.z + ad)) +
                               p.y * (bb * p.y + 2 * (bc * p.z + bd)) + p.z * (cc * p.z + 2 * cd) + dd;
        return MathFastSqrt(float(std::abs(squares)) / weight) * weight;
    }
    // Grows with the typical distance from the texture coordinates, and with their weight.
    float AtTexture(Vec2 t) const {
        // Weighs errors of the texture against those of the position.
        constexpr float kSpread = std::numbers::sqrt2_v<float> / (2 * std::numbers::pi_v<float>);
        const float squares = Vec2Dot(t, t) * textureWeight - 2 * Vec2Dot(t, texture) + textureSquares;
        return MathFastSqrt(MathFastSqrt(std::abs(squares) / textureWeight) * textureWeight * kSpread) * textureWeight;
    }

    // The sums are doubles because the terms nearly cancel: with floats, even a flat wall would have an error.
    std::array<double, 10> quadric = {};
    float weight = 0;
    float textureWeight = 0;
    Vec2 texture = {};
    float textureSquares = 0;
};

using Face = std::array<uint16_t, 3>;
bool Has(const Face& face, uint16_t vertex) { return face[0] == vertex || face[1] == vertex || face[2] == vertex; }
bool IsWhole(const Face& face) { return face[0] != face[1] && face[1] != face[2] && face[2] != face[0]; }
Face Replaced(Face face, uint16_t removed, uint16_t kept) {
    std::ranges::replace(face, removed, kept);
    return face;
}

struct Edge {
    uint16_t Other(uint16_t end) const { return end == removed ? kept : removed; }

    uint16_t removed, kept;  // the vertices that a collapse removes and keeps
    bool isBorder = false, isSeam = false;
    float cost = 0;
    PriQNode<Edge, float> queued = {};
};

struct Vertex {
    Error error;
    bool isLocked = false;
    uint16_t number;
    std::span<const uint16_t> twins;  // all vertices at the same position, including this one
    std::vector<uint32_t> faces;
    std::vector<Edge*> edges;
};

struct Move {
    uint16_t removed, kept;
};

class Reducer {
public:
    Reducer(const MeshTriangles& mesh, const MeshAdjacency& adjacency, std::span<const uint16_t> locked)
        : m_mesh(mesh), m_vertices(mesh.positions.size()) {
        for (size_t i = 0; i < m_vertices.size(); ++i) {
            m_vertices[i].number = uint16_t(i);
            m_vertices[i].twins = {&m_vertices[i].number, 1};
        }
        m_edges.reserve(mesh.indices.size());  // pointers to edges must stay valid
        for (size_t first = 0; first < mesh.indices.size(); first += 3) AddFace(first, adjacency);
        if (!mesh.texture.empty()) AddTextures();
        for (const Edge& edge : m_edges) AddFence(edge);
        for (const std::vector<uint16_t>& seam : adjacency.seams) JoinTwins(seam);
        for (uint16_t vertex : locked)
            for (uint16_t twin : m_vertices[vertex].twins) m_vertices[twin].isLocked = true;
        for (Edge& edge : m_edges) Rate(edge);
    }

    std::vector<uint16_t> Reduce(float maxError, size_t mostCollapses) {
        while (mostCollapses && !m_queue.IsEmpty() && m_queue.First()->cost < maxError) {
            const bool hasCollapsed = TryCollapse(*m_queue.RemoveFirst());
            if (hasCollapsed) --mostCollapses;
        }
        return Triangles();
    }

private:
    const Vec3& Position(uint16_t vertex) const { return m_mesh.positions[vertex]; }
    Vec3 Normal(const Face& f) const {  // its length is twice the area
        return Vec3Cross(Position(f[1]) - Position(f[0]), Position(f[2]) - Position(f[0]));
    }
    float TextureArea(const Face& f) const {
        const std::span<const Vec2> t = m_mesh.texture;
        return std::abs(Vec2Cross(t[f[1]] - t[f[0]], t[f[2]] - t[f[0]])) / 2;
    }
    // Twins share one list of all twins.
    bool AreTwins(uint16_t a, uint16_t b) const { return m_vertices[a].twins.data() == m_vertices[b].twins.data(); }
    Edge* FindEdge(uint16_t a, uint16_t b) const {
        if (m_vertices[a].edges.size() > m_vertices[b].edges.size()) std::swap(a, b);
        for (Edge* edge : m_vertices[a].edges)
            if (edge->Other(a) == b) return edge;
        return nullptr;
    }

    void AddFace(size_t first, const MeshAdjacency& adjacency);
    void AddTextures();
    void AddFence(const Edge& edge);
    void JoinTwins(std::span<const uint16_t> seam);

    float CostOfKeeping(const Error& both, uint16_t kept, uint16_t removed) const;
    bool KeepsFronts(Move move) const;
    bool KeepsTexture(Move move) const;
    void Rate(Edge& edge);

    uint16_t NearestTwin(uint16_t of, uint16_t to) const;
    bool TryCollapse(Edge& edge);
    void Collapse(Move move);
    void Drop(Edge* edge);
    std::vector<uint16_t> Triangles() const;

    const MeshTriangles& m_mesh;
    std::vector<Vertex> m_vertices;
    std::vector<Face> m_faces;
    std::vector<Edge> m_edges;
    PriQ<Edge, &Edge::queued, std::less<float>> m_queue{4096};  // grows in steps of 4096
    std::vector<Move> m_moves;                                  // of the current collapse
};

// Building.

void Reducer::AddFace(size_t first, const MeshAdjacency& adjacency) {
    const Face face = {m_mesh.indices[first], m_mesh.indices[first + 1], m_mesh.indices[first + 2]};
    if (!IsWhole(face)) return;
    const Vec3 normal = Normal(face);
    const Error plane = Error::OfPlane(MathVec3Normalize(normal), Position(face[0]), Length(normal) / 2);
    for (size_t corner = 0; corner < 3; ++corner) {
        const uint16_t a = face[corner], b = face[MeshNextCorner(corner)];
        Edge* edge = FindEdge(a, b);
        if (!edge) {
            edge = &m_edges.emplace_back(Edge{a, b});
            for (uint16_t end : {a, b}) m_vertices[end].edges.push_back(edge);
        }
        edge->isBorder |= adjacency.byPosition[first + corner] == MeshAdjacency::kNone;
        edge->isSeam |= adjacency.byPosition[first + corner] != adjacency.byIndex[first + corner];
        m_vertices[a].error += plane;
        m_vertices[a].faces.push_back(uint32_t(m_faces.size()));
    }
    m_faces.push_back(face);
}

void Reducer::AddTextures() {
    for (Vertex& vertex : m_vertices) {
        Error& error = vertex.error;
        const Vec2 t = m_mesh.texture[vertex.number];
        error.textureWeight = error.weight;  // differs later, because fences only count for positions
        error.texture = t * error.weight;
        error.textureSquares = Vec2Dot(t, t) * error.weight;
    }
}

// Borders and seams get planes at a right angle to the surface, so that moving a vertex away from them costs more.
void Reducer::AddFence(const Edge& edge) {
    const float factor = (edge.isBorder ? kBorderWeight : 0) + (edge.isSeam ? kSeamWeight : 0);
    if (factor == 0) return;
    const Vec3 &start = Position(edge.removed), along = Position(edge.kept) - start;
    for (uint32_t face : m_vertices[edge.removed].faces) {
        if (!Has(m_faces[face], edge.kept)) continue;
        const Vec3 normal = Normal(m_faces[face]);
        const Error fence =
            Error::OfPlane(MathVec3Normalize(Vec3Cross(along, normal)), start, Length(normal) / 2, factor);
        for (uint16_t end : {edge.removed, edge.kept}) m_vertices[end].error += fence;
    }
}

void Reducer::JoinTwins(std::span<const uint16_t> seam) {
    Error sum;
    for (uint16_t twin : seam) sum += m_vertices[twin].error;
    for (uint16_t twin : seam) {
        m_vertices[twin].error = sum;
        m_vertices[twin].twins = seam;
    }
}

// Costs.

float Reducer::CostOfKeeping(const Error& both, uint16_t kept, uint16_t removed) const {
    if (m_vertices[removed].isLocked || AreTwins(removed, kept)) return kNever;
    const float texture = m_mesh.texture.empty() ? 0 : both.AtTexture(m_mesh.texture[kept]);
    const float cost = (texture + both.AtPosition(Position(kept))) / (both.textureWeight + both.weight);
    return cost >= 0 ? cost : kNever;  // without any area, the cost is NaN
}

// Whether none of the remaining faces turns over or loses its area.
bool Reducer::KeepsFronts(Move move) const {
    constexpr float kLeast = 0.001f;
    float area = 0;  // twice the area of the faces so far
    for (uint32_t number : m_vertices[move.removed].faces) {
        const Face& face = m_faces[number];
        const Vec3 before = Normal(face);
        area += Length(before);
        if (Has(face, move.kept)) continue;  // the collapse removes this face
        const Vec3 after = Normal(Replaced(face, move.removed, move.kept));
        const bool losesArea = Length(after) < kLeast && area >= kLeast, turnsOver = Vec3Dot(after, before) < kLeast;
        if (losesArea || turnsOver) return false;
    }
    return true;
}

bool Reducer::KeepsTexture(Move move) const {
    constexpr float kLeast = 0.6f;  // the part of the texture area that has to remain
    if (m_mesh.texture.empty()) return true;
    float before = 0, after = 0;
    for (uint32_t face : m_vertices[move.removed].faces) {
        before += TextureArea(m_faces[face]);
        after += TextureArea(Replaced(m_faces[face], move.removed, move.kept));
    }
    return kLeast * before <= after;
}

void Reducer::Rate(Edge& edge) {
    constexpr float kPenalty = 4;
    // If both vertices cost the same, the one with the lower number is kept.
    const auto [low, high] = std::minmax({edge.removed, edge.kept});
    Error both = m_vertices[low].error;
    both += m_vertices[high].error;
    const float costOfKeepingHigh = CostOfKeeping(both, high, low), costOfKeepingLow = CostOfKeeping(both, low, high);
    edge.kept = low;
    edge.removed = high;
    if (costOfKeepingHigh < costOfKeepingLow) std::swap(edge.kept, edge.removed);
    edge.cost = std::min(costOfKeepingHigh, costOfKeepingLow);
    auto isGentle = [&](uint16_t twin) { return KeepsFronts({twin, edge.kept}) && KeepsTexture({twin, edge.kept}); };
    if (!std::ranges::all_of(m_vertices[edge.removed].twins, isGentle)) edge.cost *= kPenalty;
    if (edge.queued.IsQueued()) m_queue.Remove(&edge);
    m_queue.Insert(&edge, edge.cost);
}

// Collapsing.

// Returns the vertex at the position of `of` whose texture coordinates are nearest to those of `to`.
uint16_t Reducer::NearestTwin(uint16_t of, uint16_t to) const {
    if (m_mesh.texture.empty()) return of;
    auto distance = [&](uint16_t vertex) {
        const Vec2 way = m_mesh.texture[vertex] - m_mesh.texture[to];
        return Vec2Dot(way, way);
    };
    uint16_t nearest = of;
    for (uint16_t twin : m_vertices[of].twins)
        if (distance(twin) < distance(nearest)) nearest = twin;
    return nearest;
}

// Collapses an edge. All twins of the removed vertex move together, each along its own edge if it has one, so that no
// seam opens.
bool Reducer::TryCollapse(Edge& edge) {
    const Move first = {edge.removed, edge.kept};
    const std::span<const uint16_t> twins = m_vertices[first.removed].twins, keptTwins = m_vertices[first.kept].twins;
    float highestCost = edge.cost;  // among the edges along which the twins move
    m_moves.clear();
    for (uint16_t twin : twins) {
        Move move = twin == first.removed ? first : Move{twin, NearestTwin(first.kept, twin)};
        for (const Edge* duplicate : m_vertices[twin].edges) {
            if (!AreTwins(duplicate->Other(twin), first.kept)) continue;
            highestCost = std::max(highestCost, duplicate->cost);
            if (twin != first.removed) move.kept = duplicate->Other(twin);
        }
        m_moves.push_back(move);
    }
    if (highestCost > edge.cost) {  // waits until this cost is the lowest
        edge.cost = highestCost;
        m_queue.Insert(&edge, edge.cost);
        return false;
    }
    // The faces around the edge may have changed since it was rated. If one of them would turn over now, the edge stays
    // until a change next to it puts it back into the queue.
    if (!std::ranges::all_of(m_moves, [&](Move move) { return KeepsFronts(move); })) return false;

    // On seams, the error of a vertex that moves along an edge counts twice.
    for (Move move : m_moves) {
        const Error& error = m_vertices[move.removed].error;
        if (FindEdge(move.removed, move.kept)) m_vertices[move.kept].error += error;
        if (twins.size() > 1) m_vertices[NearestTwin(first.kept, move.removed)].error += error;
        Collapse(move);
    }
    for (uint16_t twin : keptTwins)
        for (Edge* around : m_vertices[twin].edges) Rate(*around);
    return true;
}

void Reducer::Collapse(Move move) {
    Vertex &removed = m_vertices[move.removed], &kept = m_vertices[move.kept];
    for (uint32_t number : std::exchange(removed.faces, {})) {
        Face& face = m_faces[number];
        face = Replaced(face, move.removed, move.kept);
        if (IsWhole(face))
            kept.faces.push_back(number);
        else
            for (uint16_t corner : face) std::erase(m_vertices[corner].faces, number);
    }
    while (!removed.edges.empty()) {
        Edge* edge = removed.edges.back();
        const uint16_t other = edge->Other(move.removed);
        if (other == move.kept || FindEdge(other, move.kept)) {
            Drop(edge);
            continue;
        }
        removed.edges.pop_back();
        edge->removed = other;
        edge->kept = move.kept;
        kept.edges.push_back(edge);
    }
    // Drops edges that belong to no face any more.
    for (size_t i = kept.edges.size(); i--;) {
        auto isOnEdge = [&](uint32_t face) { return Has(m_faces[face], move.kept); };
        if (std::ranges::none_of(m_vertices[kept.edges[i]->Other(move.kept)].faces, isOnEdge)) Drop(kept.edges[i]);
    }
}

void Reducer::Drop(Edge* edge) {
    for (uint16_t end : {edge->removed, edge->kept}) std::erase(m_vertices[end].edges, edge);
    if (edge->queued.IsQueued()) m_queue.Remove(edge);
}

// Several faces may end up in the same place. Only one of them is kept, unless they face opposite ways.
std::vector<uint16_t> Reducer::Triangles() const {
    std::vector<uint16_t> indices;
    std::unordered_set<uint64_t> known;
    for (const Face& face : m_faces) {
        if (!IsWhole(face)) continue;
        Face turned = face;  // begins with the lowest vertex
        std::rotate(turned.begin(), std::ranges::min_element(turned), turned.end());
        const uint64_t key = uint64_t(turned[0]) << 32 | uint64_t(turned[1]) << 16 | turned[2];
        const bool isNew = known.insert(key).second;
        if (isNew) indices.insert(indices.end(), face.begin(), face.end());
    }
    return indices;
}

}  // namespace

std::vector<uint16_t> MeshReduceToError(const MeshTriangles& mesh, const MeshAdjacency& adjacency,
                                        std::span<const uint16_t> locked, float maxError) {
    const size_t all = mesh.indices.size();  // more collapses than there can be
    return Reducer(mesh, adjacency, locked).Reduce(maxError, all);
}

std::vector<uint16_t> MeshReduceToCount(const MeshTriangles& mesh, const MeshAdjacency& adjacency,
                                        std::span<const uint16_t> locked, uint32_t triangles) {
    const size_t now = mesh.indices.size() / 3, excess = now > triangles ? now - triangles : 0;
    return Reducer(mesh, adjacency, locked).Reduce(kNever, excess / 2);  // a collapse usually removes two triangles
}
