#include "sample/pack/ModelShape.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <stdexcept>
#include <utility>

#include "Base/rtl/Random.h"
#include "Engine/Model/Format/MdlVertex.h"

namespace {

constexpr float kSmooth = 0.707f;  // the cosine of 45°: edges with a smaller angle are smooth
constexpr float kTurn = 2 * std::numbers::pi_v<float>;
constexpr Vec2 kSquare[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};  // its corners, counter-clockwise

Vec3 Normal(const Vec3& a, const Vec3& b, const Vec3& c) {
    const Vec3 normal = Vec3Cross(b - a, c - a);
    return Vec3DivScalar(normal, std::max(Vec3Length(normal), 1e-6f));
}
Vec3 ToGameAxes(const Vec3& v) { return {v.x, v.y, -v.z}; }  // as in the game, where z counts downwards

// Returns the place of a vertex, unless the game couldn't show it there.
const Vec3& CheckPlace(const Vec3& place) {
    constexpr float kFarthest = 1e6f;
    // The negation also refuses numbers that are NaN.
    if (!(Vec3Length(place) < kFarthest)) throw std::runtime_error("a shape is too large, or too far away");
    return place;
}

}  // namespace

void ModelShape::SetBonesForNextShapes(const std::vector<uint32_t>& bones) {
    const auto known = std::ranges::find(m_groups, bones, &Group::bones);
    m_group = size_t(known - m_groups.begin());
    if (known == m_groups.end()) m_groups.push_back({bones, {}, {}});
}

Vec3 ModelShape::Placement::Turned(const Vec3& v) const {
    return {v.x * std::cos(angle) - v.y * std::sin(angle), v.x * std::sin(angle) + v.y * std::cos(angle), v.z};
}

void ModelShape::AddVertex(const Vertex& vertex) {
    const Vec3 normal = mapping.letsLightThrough ? Vec3{0, 0, 1} : placement.Turned(vertex.normal);
    // The more a face points upwards, the lighter its paint is. Pointing to positive y helps a little, too. The factors
    // are small enough to stay away from the part's edges, where the neighbouring colours would show.
    const Vec2 inPart = mapping.isOneColor ? Vec2{0.5f, 0.5f - 0.36f * normal.z - 0.1f * normal.y} : vertex.texture;
    const Vec4& part = mapping.part;
    CurrentGroup().vertices.push_back({CheckPlace(placement.Placed(vertex.position)),
                                       normal,
                                       {std::lerp(part.x, part.z, inPart.x), std::lerp(part.y, part.w, inPart.y)}});
}

// Adds a triangle, whose front is the side to which the normals point.
void ModelShape::AddTriangle(uint32_t a, uint32_t b, uint32_t c) {
    const std::vector<Vertex>& v = CurrentGroup().vertices;
    const Vec3 normal = Normal(v[a].position, v[b].position, v[c].position);
    if (Vec3Dot(normal, v[a].normal + (v[b].normal + v[c].normal)) < 0) std::swap(b, c);
    CurrentGroup().indices.insert(CurrentGroup().indices.end(), {a, b, c});
}

void ModelShape::AddFace(const std::vector<Vec3>& corners) {
    if (corners.size() < 3 || corners.size() > 4) throw std::runtime_error("a face has three corners, or four");
    constexpr Vec2 kTexture[] = {{0, 1}, {1, 1}, {1, 0}, {0, 0}};
    const Vec3 normal = Normal(corners[0], corners[1], corners[2]);
    const auto first = uint32_t(CurrentGroup().vertices.size());
    const Vec3 right = MathVec3Normalize(corners[1] - corners[0]), down = Vec3Cross(right, normal);
    for (size_t i = 0; i < corners.size(); ++i) {
        const Vec2 along = {Vec3Dot(corners[i], right), Vec3Dot(corners[i], down)};
        AddVertex({corners[i], normal, mapping.tile ? along * (1 / mapping.tile) : kTexture[i]});
    }
    for (uint32_t i = 2; i < corners.size(); ++i) AddTriangle(first, first + i - 1, first + i);
}

void ModelShape::AddBox(const Vec3& foot, const Vec3& size) {
    auto corner = [&](float x, float y, float z) {
        return Vec3{foot.x + x * size.x / 2, foot.y + y * size.y / 2, foot.z + z * size.z};
    };
    std::vector<Vec3> top, bottom;
    for (int i = 0; i < 4; ++i) {
        const Vec2 a = kSquare[i], b = kSquare[(i + 1) % 4];
        AddFace({corner(a.x, a.y, 0), corner(b.x, b.y, 0), corner(b.x, b.y, 1), corner(a.x, a.y, 1)});
        top.push_back(corner(a.x, a.y, 1));
        bottom.insert(bottom.begin(), corner(a.x, a.y, 0));  // in reverse order, so that this face points down
    }
    AddFace(top);
    AddFace(bottom);
}

void ModelShape::AddRod(const Vec3& from, const Vec3& to, float thickness) {
    const Vec3 way = MathVec3Normalize(to - from);
    const bool isUpright = std::abs(way.z) > 0.999f;
    const Vec3 side = isUpright ? Vec3{1, 0, 0} : MathVec3Normalize(Vec3Cross({0, 0, 1}, way));
    const Vec3 up = Vec3Cross(way, side);
    auto corner = [&](const Vec3& end, int i) {
        const Vec2 at = kSquare[i % 4];
        return end + (side * at.x + up * at.y) * (thickness / 2);
    };
    for (int i = 0; i < 4; ++i) AddFace({corner(from, i), corner(from, i + 1), corner(to, i + 1), corner(to, i)});
    AddFace({corner(to, 0), corner(to, 1), corner(to, 2), corner(to, 3)});
    AddFace({corner(from, 3), corner(from, 2), corner(from, 1), corner(from, 0)});
}

// The lump consists of rings of corners. Each ring is turned by half a step against the one below.
void ModelShape::AddLump(const Vec3& middle, const Vec3& radii, uint32_t seed) {
    constexpr uint32_t kSides = 7, kRings = 3;
    RandomPm random;
    // Seeds that are close together would begin with similar numbers, so this spreads them.
    RandomSeed(random, 7919 * (seed + 1));
    auto onSurface = [&](float around, float height) {
        const float unevenness = 0.86f + 0.28f * RandomNextFloat(random);
        const float ringRadius = std::sqrt(1 - height * height);
        return middle + radii * unevenness * Vec3{ringRadius * std::cos(around), ringRadius * std::sin(around), height};
    };
    Vec3 rings[kRings][kSides];
    for (uint32_t ring = 0; ring < kRings; ++ring) {
        // The lump reaches from -1 to 1. The rings lie in between, the middle one slightly above 0.
        const float height = 0.68f * float(ring) - 0.63f;
        for (uint32_t side = 0; side < kSides; ++side) {
            // `seed` also turns the lump, by whole sides.
            const float steps = float(side + seed) + float(ring) / 2 + 0.3f * RandomNextFloat(random);
            rings[ring][side] = onSurface(steps * kTurn / kSides, height);
        }
    }
    const Vec3 bottom = onSurface(0, -1), top = onSurface(0, 1);

    const bool wasOneColor = std::exchange(mapping.isOneColor, true);
    for (uint32_t side = 0; side < kSides; ++side) {
        const uint32_t next = (side + 1) % kSides;
        AddFace({bottom, rings[0][next], rings[0][side]});
        for (uint32_t ring = 0; ring + 1 < kRings; ++ring) {
            AddFace({rings[ring][side], rings[ring][next], rings[ring + 1][side]});
            AddFace({rings[ring][next], rings[ring + 1][next], rings[ring + 1][side]});
        }
        AddFace({rings[kRings - 1][side], rings[kRings - 1][next], top});
    }
    mapping.isOneColor = wasOneColor;
}

void ModelShape::AddLathe(const Vec3& foot, uint32_t sides, const std::vector<Ring>& rings) {
    if (sides < 3 || sides > 64 || rings.size() < 2) throw std::runtime_error("it needs 3 to 64 sides and two rings");
    std::vector<Vec2> normals;       // of each band between two rings: outwards and upwards
    std::vector<float> along = {0};  // the length of the outline up to each ring
    for (size_t i = 1; i < rings.size(); ++i) {
        const Vec2 way = {rings[i].radius - rings[i - 1].radius, rings[i].height - rings[i - 1].height};
        const float size = std::hypot(way.x, way.y);
        if (size == 0) throw std::runtime_error("two rings are the same");
        normals.push_back({way.y / size, -way.x / size});
        along.push_back(along.back() + size);
    }
    const float length = along.back();
    const float widest = std::ranges::max(rings, {}, &Ring::radius).radius;
    // Around the axis, only whole repeats of the texture meet without a seam.
    const Vec2 repeats =
        mapping.tile ? Vec2{std::ceil(widest * kTurn / mapping.tile), length / mapping.tile} : Vec2{1, 1};
    auto isSmoothAbove = [&](size_t band) {
        return band + 1 < normals.size() && Vec2Dot(normals[band], normals[band + 1]) > kSmooth;
    };
    auto addRing = [&](size_t ring, Vec2 normal) {
        const float size = std::hypot(normal.x, normal.y);
        for (uint32_t side = 0; side <= sides; ++side) {
            const float u = float(side) / float(sides), x = std::cos(u * kTurn), y = std::sin(u * kTurn);
            const float radius = rings[ring].radius;
            AddVertex({foot + Vec3{radius * x, radius * y, rings[ring].height},
                       Vec3DivScalar({normal.x * x, normal.x * y, normal.y}, size),
                       Vec2{u, 1 - along[ring] / length} * repeats});
        }
    };
    for (size_t band = 0; band < normals.size(); ++band) {
        // If the edge to the band below is smooth, both bands share its vertices, which are the latest ones.
        const bool sharesLowerRing = band > 0 && isSmoothAbove(band - 1);
        auto first = uint32_t(CurrentGroup().vertices.size());
        if (sharesLowerRing) first -= sides + 1;
        if (!sharesLowerRing) addRing(band, normals[band]);
        addRing(band + 1, isSmoothAbove(band) ? normals[band] + normals[band + 1] : normals[band]);
        for (uint32_t side = first; side < first + sides; ++side) {
            const uint32_t above = side + sides + 1;
            // A ring without a radius is a tip: one of the two triangles has no area there.
            if (rings[band].radius > 0) AddTriangle(side, side + 1, above);
            if (rings[band + 1].radius > 0) AddTriangle(side + 1, above + 1, above);
        }
    }
}

void ModelShape::AddNet(const std::vector<NetVertex>& net, const std::vector<uint32_t>& indices) {
    std::vector<std::pair<size_t, size_t>> corners;
    for (const NetVertex& vertex : net) {
        SetBonesForNextShapes(vertex.bones);
        corners.emplace_back(m_group, CurrentGroup().vertices.size());
        CurrentGroup().vertices.push_back({CheckPlace(vertex.position), vertex.normal, vertex.texture});
    }
    for (uint32_t index : indices) m_netCorners.push_back(corners[index]);
}

std::vector<Vec3> ModelShape::Positions() const {
    std::vector<Vec3> positions;
    for (const Group& group : m_groups)
        for (const Vertex& vertex : group.vertices) positions.push_back(vertex.position);
    return positions;
}

void ModelShape::FillMesh(MdlMemory& memory, MdlMesh& mesh, bool alwaysListsGroups) const {
    std::vector<Vec3> positions, normals;
    std::vector<Vec2> texture;
    std::vector<uint16_t> indices;
    std::vector<uint32_t> vertexCounts, slotCounts, slots;  // by group, by group, and of all groups
    std::vector<size_t> firsts;
    for (const Group& group : m_groups) {
        const size_t first = positions.size();
        firsts.push_back(first);
        if (group.vertices.empty()) continue;
        for (const Vertex& vertex : group.vertices) {
            positions.push_back(ToGameAxes(vertex.position));
            normals.push_back(ToGameAxes(vertex.normal));
            texture.push_back(vertex.texture);
        }
        // Turning heights upside down mirrors the triangles, so two corners are swapped.
        for (size_t i = 0; i < group.indices.size(); i += 3)
            for (size_t corner : {i, i + 2, i + 1}) indices.push_back(uint16_t(first + group.indices[corner]));
        vertexCounts.push_back(uint32_t(group.vertices.size()));
        slotCounts.push_back(uint32_t(group.bones.size()));
        slots.insert(slots.end(), group.bones.begin(), group.bones.end());
    }
    // Reading the corners backwards mirrors these triangles, too.
    for (auto corner = m_netCorners.rbegin(); corner != m_netCorners.rend(); ++corner)
        indices.push_back(uint16_t(firsts[corner->first] + corner->second));
    if (positions.size() > 65536) throw std::runtime_error("one material can't have more than 65536 vertices");
    const MdlVertexFields fields = {.positions = positions,
                                    .normals = normals,
                                    .textures = {texture},
                                    .groups = vertexCounts,
                                    .hasGroups = alwaysListsGroups};
    mesh.format = MdlVertexFormat(MdlVertexFileFormat(fields));
    mesh.vertexCount = uint32_t(positions.size());
    mesh.vertices = memory.Copy(MdlVertexInterleave(fields));
    mesh.levels[0] = mesh.levels[1] = mesh.levels[2] = memory.Copy(indices);
    mesh.groups = {memory.Copy(slotCounts), memory.Copy(slots)};
}

// The edges and one diagonal of each square of the cloth keep their lengths.
MdlCloth ModelMakeCloth(MdlMemory& memory, const Vec3& edge, float width, float height, uint32_t columns,
                        uint32_t rows) {
    if (!columns || !rows || columns > 100 || rows > 100)
        throw std::runtime_error("cloth has 1 to 100 squares in each direction");
    struct Particle {
        Vec3 position;
        Vec2 texture;
    };
    std::vector<Particle> particles;
    std::vector<uint16_t> indices, pairs;
    std::vector<float> lengths;
    for (uint32_t row = 0; row <= rows; ++row)
        for (uint32_t column = 0; column <= columns; ++column) {
            const float u = float(column) / float(columns), v = float(row) / float(rows);
            const Vec3 place = {edge.x + (u - 0.5f) * width, edge.y, edge.z - v * height};
            particles.push_back({ToGameAxes(CheckPlace(place)), {u, v}});
        }
    auto tie = [&](uint32_t a, uint32_t b) {
        if (b <= columns) return;  // both ends are in the upper row, which doesn't move
        constexpr float kShortest = 0.001f;
        const float length = Vec3Length(particles[a].position - particles[b].position);
        if (length <= kShortest) throw std::runtime_error("cloth needs a width and a height");
        pairs.insert(pairs.end(), {uint16_t(a), uint16_t(b)});
        lengths.push_back(length);
    };
    for (uint32_t i = 0; i < particles.size(); ++i) {
        const uint32_t column = i % (columns + 1), row = i / (columns + 1), below = i + columns + 1;
        const bool hasRight = column < columns, hasBelow = row < rows;
        if (hasRight) tie(i, i + 1);
        if (hasBelow) tie(i, below);
        if (!hasRight || !hasBelow) continue;
        tie(i, below + 1);
        for (uint32_t corner : {i, i + 1, below, i + 1, below + 1, below}) indices.push_back(uint16_t(corner));
    }

    MdlCloth cloth = {};
    cloth.mass = 1;
    cloth.iterations = 4;
    cloth.textureSets = 1;
    cloth.particleCount = uint32_t(particles.size());
    cloth.particles = memory.Copy(particles).data();
    cloth.indices = memory.Copy(indices);
    cloth.pinnedCount = columns + 1;
    cloth.particleGroups = memory.Make<uint32_t>(columns + 1);  // all zeros: the whole edge follows one group of bones
    cloth.flags = kGrClothTwoSided;
    cloth.constraints = {memory.Copy(pairs), memory.Copy(lengths)};
    return cloth;
}
