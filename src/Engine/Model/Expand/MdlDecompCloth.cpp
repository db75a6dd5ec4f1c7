// Expands cloth, which is stored as a mesh. Adds the distances between vertices that the cloth keeps while it swings,
// and a coarser mesh for cloth that is far away. The vertices that this mesh lacks are interpolated between its own.
#include <array>
#include <limits>
#include <numeric>
#include <unordered_set>

#include "Base/rtl/Log.h"
#include "Engine/Graphics/GrCloth.h"
#include "Engine/Model/Expand/MdlDecomp.h"
#include "Engine/Model/Expand/MeshReduce.h"
#include "Engine/Model/Format/MdlVertex.h"

namespace {

using Pair = std::array<uint16_t, 2>;

class Edges {  // each edge once, in the order in which they were found
public:
    explicit Edges(std::span<const uint16_t> indices) {
        for (size_t i = 0; i < indices.size(); ++i) Add(indices[i], indices[MeshNextCorner(i)]);
    }
    void Add(uint16_t a, uint16_t b) {
        if (m_known.insert(MeshEdgeKey(a, b)).second) pairs.push_back({std::min(a, b), std::max(a, b)});
    }
    std::vector<Pair> pairs;

private:
    std::unordered_set<uint32_t> m_known;
};

struct Constraints {
    std::vector<Pair> pairs;
    std::vector<float> lengths;
};

class Piece {
public:
    explicit Piece(MsReader& in) : m_in(in), m_source(in.Get<MdlSourceCloth>()), m_pinned(m_source.pinned) {}

    void Expand(MsWriter& out) {
        if (!Read()) return;
        const bool needsCoarse = !(m_source.flags & kMdlClothOneLevel) && m_positions.size() != m_pinned;
        if (needsCoarse && m_in.Require(m_pinned > 0)) MakeCoarse();
        m_fine = MakeConstraints(m_indices);
        if (needsCoarse) m_coarse = MakeConstraints(m_coarseIndices);
        if (!m_in.Ok()) return;
        const bool hasCoarse = needsCoarse && MdlClothValidate(m_coarseCount, m_coarseIndices, m_pinned);
        if (hasCoarse) {
            for (size_t vertex = m_coarseCount; vertex < m_positions.size(); ++vertex)
                FollowCoarseMesh(m_positions[vertex]);
        } else {
            m_coarse = {};
            m_coarseIndices.clear();  // m_coarseCount is still written, but the loader ignores it
        }
        Write(hasCoarse, out);
    }

private:
    bool Read();
    void MakeCoarse();
    Constraints MakeConstraints(std::span<const uint16_t> indices);
    void FollowCoarseMesh(const Vec3& position);
    void Write(bool hasCoarse, MsWriter& out) const;

    MsReader& m_in;
    const MdlSourceCloth m_source;
    const uint32_t m_pinned;
    ByteCursor m_bones, m_colliders;
    // The bone group of each vertex. Without kMdlClothOwnBones, only pinned vertices have one.
    std::vector<uint32_t> m_groups;
    std::vector<Vec3> m_positions;
    std::vector<ByteCursor> m_textures;
    std::vector<float> m_weights;

    std::vector<uint16_t> m_indices, m_coarseIndices;
    uint32_t m_coarseCount = 0;
    Constraints m_fine, m_coarse;
    std::vector<Vec3> m_followWeights;
    std::vector<uint16_t> m_followedTriangles;
};

bool Piece::Read() {
    const uint32_t count = m_source.vertices;
    m_bones = m_in.Take((uint64_t(m_source.groups) + m_source.transformSlots) * sizeof(uint32_t));
    m_groups = m_in.Many<uint32_t>(m_source.flags & kMdlClothOwnBones ? count : m_pinned);
    while (m_positions.size() < count && m_in.Ok()) {
        m_positions.push_back(m_in.Point3());
        m_textures.push_back(m_in.Take(m_source.textureSets * sizeof(Vec2)));
    }
    m_indices = m_in.Many<uint16_t>(m_source.indices);
    m_colliders = m_in.Take(m_source.colliders * sizeof(GrClothCollider));
    m_weights.resize(count);
    for (const MdlSourceClothWeight& record : m_in.Many<MdlSourceClothWeight>(m_source.boneWeights))
        if (m_in.Require(record.vertex >= m_pinned && record.vertex < count))
            m_weights[record.vertex] = float(record.weight) / 255;
    constexpr uint32_t kMostTextureSets = 8;  // in a vertex; the loader refuses cloth with more than 4
    if (!m_in.Require(m_pinned <= count && m_source.textureSets <= kMostTextureSets &&
                      MdlAreTriangles(m_indices, count)))
        return false;

    // Each vertex that isn't pinned has to belong to a triangle.
    std::vector<bool> isUsed(count);
    for (uint16_t index : m_indices) isUsed[index] = true;
    return m_in.Require(std::count(isUsed.begin() + m_pinned, isUsed.end(), false) == 0);
}

// Makes the coarse mesh, with half the triangles. Then sorts all vertices: the pinned ones come first, and then the
// others that the coarse mesh uses.
void Piece::MakeCoarse() {
    std::vector<uint16_t> order(m_pinned);
    std::iota(order.begin(), order.end(), uint16_t(0));
    std::vector<Vec2> texture(m_source.textureSets ? m_positions.size() : 0);
    for (size_t i = 0; i < texture.size(); ++i) std::memcpy(&texture[i], m_textures[i].data(), sizeof(Vec2));
    const MeshTriangles mesh = {m_positions, texture, m_indices};
    m_coarseIndices = MeshReduceToCount(mesh, MeshBuildAdjacency(mesh), order, m_source.indices / 3 / 2);

    constexpr uint16_t kNew = 0xFFFF;
    std::vector<uint16_t> numbers = order;
    numbers.resize(m_positions.size(), kNew);
    for (std::vector<uint16_t>* list : {&m_coarseIndices, &m_indices})
        for (uint16_t& index : *list) {
            if (numbers[index] == kNew) {
                numbers[index] = uint16_t(order.size());
                order.push_back(index);
            }
            index = numbers[index];
        }
    auto reorder = [&](auto& values) {
        const auto old = values;
        for (size_t i = 0; i < values.size(); ++i) values[i] = old[order[i]];
    };
    reorder(m_groups);
    reorder(m_positions);
    reorder(m_textures);
    reorder(m_weights);
    for (uint16_t index : m_coarseIndices) m_coarseCount = std::max(m_coarseCount, index + 1u);
}

// Cloth that resists bending also keeps the distance between the two corners opposite an edge.
Constraints Piece::MakeConstraints(std::span<const uint16_t> indices) {
    constexpr float kShortest = 0.001f;
    Edges edges(indices);
    const MeshAdjacency adjacency =
        m_source.resistsBending ? MeshBuildAdjacency({m_positions, {}, indices}) : MeshAdjacency();
    for (size_t i = 0; i < adjacency.byIndex.size(); ++i) {
        if (adjacency.byIndex[i] == MeshAdjacency::kNone) continue;
        // The edge goes from `start` to `end`. Both triangles at the edge have one more corner.
        const size_t next = MeshNextCorner(i);
        const uint16_t start = indices[i], end = indices[next], opposite = indices[MeshNextCorner(next)];
        for (uint16_t corner : indices.subspan(3 * size_t(adjacency.byIndex[i]), 3))
            if (corner != start && corner != end && corner != opposite) edges.Add(opposite, corner);
    }
    Constraints constraints;
    for (const Pair& pair : edges.pairs) {
        if (pair[1] < m_pinned) continue;  // both are pinned, because pair[0] is lower
        const float length = Vec3Length(m_positions[pair[0]] - m_positions[pair[1]]);
        m_in.Require(length > kShortest && constraints.pairs.size() < 65535);
        constraints.pairs.push_back(pair);
        constraints.lengths.push_back(length);
    }
    return constraints;
}

// Finds the coarse triangle whose barycentric coordinates give the vertex its position most precisely.
void Piece::FollowCoarseMesh(const Vec3& position) {
    float least = std::numeric_limits<float>::infinity();
    Vec3 bestWeights = {1, 0, 0};
    const uint16_t* best = m_coarseIndices.data();
    for (size_t first = 0; first < m_coarseIndices.size(); first += 3) {
        auto corner = [&](size_t i) { return m_positions[m_coarseIndices[first + i]] - position; };
        const Vec3 a = corner(0), b = corner(1), c = corner(2);
        const Vec3 areas = {Vec3Length(Vec3Cross(b, c)), Vec3Length(Vec3Cross(c, a)), Vec3Length(Vec3Cross(a, b))};
        const Vec3 w = Vec3DivScalar(areas, areas.x + areas.y + areas.z);
        const float miss = Vec3LengthSquared(a * w.x + b * w.y + c * w.z);
        if (!(miss < least)) continue;  // skips NaN, too, which a triangle without area can give
        least = miss;
        bestWeights = w;
        best = &m_coarseIndices[first];
    }
    m_followWeights.push_back(bestWeights);
    m_followedTriangles.insert(m_followedTriangles.end(), best, best + 3);
}

void Piece::Write(bool hasCoarse, MsWriter& out) const {
    std::span<const float> weights;
    if (m_source.boneWeights) weights = std::span(m_weights).subspan(m_pinned);
    out.Put(MdlClothRecord{.groups = m_source.groups,
                           .transformSlots = m_source.transformSlots,
                           .material = m_source.material,
                           .flags = uint8_t(m_source.flags | (hasCoarse ? 0 : kMdlClothOneLevel)),
                           .mass = m_source.mass,
                           .iterations = m_source.iterations,
                           .resistsBending = m_source.resistsBending,
                           .textureSets = m_source.textureSets,
                           .vertices = m_source.vertices,
                           .indices = m_source.indices,
                           .pinned = m_pinned,
                           .colliders = m_source.colliders,
                           .boneWeights = uint16_t(weights.size()),
                           .constraints = uint16_t(m_fine.pairs.size()),
                           .coarseConstraints = uint16_t(m_coarse.pairs.size()),
                           .coarseVertices = uint16_t(m_coarseCount),
                           .coarseIndices = uint32_t(m_coarseIndices.size())});
    out.Bytes(m_bones).PutEach(m_groups);
    for (size_t i = 0; i < m_positions.size(); ++i) out.Put(m_positions[i]).Bytes(m_textures[i]);
    out.PutEach(m_indices).Bytes(m_colliders).PutEach(weights);
    out.PutEach(m_fine.pairs).PutEach(m_fine.lengths).PutEach(m_coarse.pairs).PutEach(m_coarse.lengths);
    out.PutEach(m_coarseIndices).PutEach(m_followWeights).PutEach(m_followedTriangles);
}

}  // namespace

void MdlExpandCloth(MsReader& in, MsWriter& out) {
    const uint32_t size = in.U32(), count = in.U32();
    MsReader section(in.Take(size));
    Array<uint8_t> expanded;
    MsWriter pieces(expanded);
    for (uint32_t i = 0; i < count && section.Ok(); ++i) Piece(section).Expand(pieces);
    in.Require(count && section.Ok());
    out.U32(expanded.Count()).U32(count).Bytes(expanded);
}

bool MdlClothValidate(uint32_t vertices, std::span<const uint16_t> indices, uint32_t pinned) {
    if (indices.empty() || !MdlAreTriangles(indices, vertices) || pinned == 0 || pinned > vertices) return false;
    const Edges edges(indices);
    std::vector<std::vector<uint16_t>> neighbors(vertices);
    for (const auto& [a, b] : edges.pairs) {
        neighbors[a].push_back(b);
        neighbors[b].push_back(a);
    }
    std::vector<uint16_t> reached;
    for (uint16_t vertex = 0; vertex < pinned; ++vertex) {
        if (neighbors[vertex].empty()) return false;
        reached.push_back(vertex);
    }
    // Follows the edges from the pinned vertices. Each visited vertex loses its list of neighbours.
    for (size_t i = 0; i < reached.size(); ++i)
        for (uint16_t next : std::exchange(neighbors[reached[i]], {})) reached.push_back(next);
    for (const auto& [a, b] : edges.pairs)
        if (!neighbors[a].empty()) {
            LogPrintf(kLogProblem, "Cloth edge (%u, %u) is not connected to a locked vertex.", a, b);
            return false;
        }
    return true;
}
