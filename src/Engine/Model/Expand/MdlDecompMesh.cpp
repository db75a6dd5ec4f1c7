// Expands meshes, and makes their coarser levels of detail.
#include <cmath>
#include <numeric>

#include "Engine/Model/Expand/MdlDecomp.h"
#include "Engine/Model/Expand/MeshReduce.h"
#include "Engine/Model/Format/MdlFileGeometry.h"
#include "Engine/Model/Format/MdlVertex.h"

namespace {

constexpr uint32_t kMostVertices = 65536, kMostTextureSets = 8;

std::vector<Vec3> TakeVectors(MsReader& in, uint32_t count) {
    std::vector<Vec3> vectors;
    for (const MdlPackedVector& packed : in.Many<MdlPackedVector>(count)) {
        const float x = float(packed.x) * (2.0f / 65535) - 1, y = float(packed.y & 0x7FFF) * (2.0f / 32767) - 1;
        const float z = std::sqrt(1 - std::min(x * x + y * y, 1.0f));
        vectors.push_back({x, y, packed.y & 0x8000 ? -z : z});
    }
    return vectors;
}

// A texture coordinate is stored as an integer and a fraction. Neighbours often share the integer, so it is stored
// once, with the number of coordinates that have it.
class Runs {
public:
    Runs(MsReader& in, std::vector<uint16_t> lengths)
        : m_in(in), m_lengths(std::move(lengths)), m_values(in.Many<int16_t>(m_lengths.size())) {}

    float Next(uint16_t fraction) {
        while (m_run < m_values.size() && !m_lengths[m_run]) ++m_run;
        if (!m_in.Require(m_run < m_values.size())) return 0;
        --m_lengths[m_run];
        return float(m_values[m_run]) + float(fraction) * (1.0f / 65535);
    }

private:
    MsReader& m_in;
    std::vector<uint16_t> m_lengths;
    std::vector<int16_t> m_values;
    size_t m_run = 0;
};

std::vector<Vec2> TakeTextures(MsReader& in, uint32_t count) {
    const uint16_t uRuns = in.U16(), vRuns = in.U16();
    std::vector<uint16_t> uLengths = in.Many<uint16_t>(uRuns), vLengths = in.Many<uint16_t>(vRuns);
    Runs u(in, std::move(uLengths)), v(in, std::move(vLengths));
    std::vector<Vec2> textures;
    while (textures.size() < count && in.Ok()) textures.push_back({u.Next(in.U16()), v.Next(in.U16())});
    return textures;
}

template <class T>
std::vector<uint32_t> TakeWidened(MsReader& in, uint32_t count) {
    const std::vector<T> narrow = in.Many<T>(count);
    return {narrow.begin(), narrow.end()};
}

// Makes the three levels of detail. A coarser level that saves less than a tenth of the whole mesh is replaced by the
// level before it. So is a level whose threshold is 0.
std::array<std::vector<uint16_t>, 3> MakeLevels(const MeshTriangles& mesh, std::span<const MdlSeam> seams,
                                                std::array<float, 2> thresholds) {
    constexpr size_t kMostIndices = 65534;  // the format's limit for the coarser levels
    std::array<std::vector<uint16_t>, 3> levels = {{{mesh.indices.begin(), mesh.indices.end()}}};
    const MeshAdjacency adjacency = thresholds[0] > 0 || thresholds[1] > 0 ? MeshBuildAdjacency(mesh) : MeshAdjacency();
    std::vector<uint16_t> locked;
    for (const MdlSeam& seam : seams) locked.push_back(uint16_t(seam.vertex));
    for (size_t level = 1; level < 3; ++level) {
        levels[level] = levels[level - 1];
        if (!(thresholds[level - 1] > 0)) continue;
        std::vector<uint16_t> reduced = MeshReduceToError(mesh, adjacency, locked, thresholds[level - 1]);
        if (reduced.size() * 10 < mesh.indices.size() * 9 && reduced.size() <= kMostIndices)
            levels[level] = std::move(reduced);
    }
    return levels;
}

}  // namespace

void MdlExpandMesh(MsReader& in, const MdlGeometryHeader& header, MsWriter& out) {
    const auto mesh = in.Get<MdlSourceMesh>();
    const uint32_t count = mesh.vertices;
    if (!in.Require(mesh.indices && count && count <= kMostVertices && mesh.textureSets <= kMostTextureSets)) return;
    const std::vector<uint16_t> indices = in.Many<uint16_t>(mesh.indices);
    std::vector<Vec3> positions;
    while (positions.size() < count && in.Ok()) positions.push_back(in.Point3());
    const std::vector<Vec3> normals = TakeVectors(in, count);
    const std::vector<Vec3> tangents = TakeVectors(in, mesh.flags & kMdlMeshHasTangents ? count : 0);
    const std::vector<Vec3> binormals = TakeVectors(in, mesh.flags & kMdlMeshHasBinormals ? count : 0);
    const std::vector<Vec2> textures = TakeTextures(in, count * mesh.textureSets);
    const std::vector<uint32_t> groups = TakeWidened<uint16_t>(in, mesh.groups);
    const std::vector<uint32_t> slotCounts = TakeWidened<uint8_t>(in, mesh.groups);
    const std::vector<uint32_t> slots = TakeWidened<uint8_t>(in, mesh.transformSlots);
    const std::vector<MdlSeam> seams = in.Many<MdlSeam>(mesh.seams);
    // Of a seam's vertex, only the lower half is checked here. The loader checks all of it.
    if (!in.Require(MdlAreTriangles(indices, count) &&
                    std::accumulate(groups.begin(), groups.end(), uint64_t(0)) == count &&
                    std::ranges::all_of(seams, [&](const MdlSeam& seam) { return uint16_t(seam.vertex) < count; })))
        return;

    MdlVertexFields fields = {.positions = positions,
                              .normals = normals,
                              .tangents = tangents,
                              .binormals = binormals,
                              .textures = {},
                              .groups = groups,
                              .hasGroups = bool(header.sections & kMdlAlwaysGroups)};
    for (size_t set = 0; set < mesh.textureSets; ++set) fields.textures.emplace_back(&textures[set * count], count);
    const auto firstSet = std::span(textures).first(textures.empty() ? 0 : count);
    const std::array<float, 2> thresholds = {mesh.flags & kMdlMeshUnreducedAtLevel1 ? 0 : header.reduction[0],
                                             mesh.flags & kMdlMeshUnreducedAtLevel2 ? 0 : header.reduction[1]};
    const auto levels = MakeLevels({positions, firstSet, indices}, seams, thresholds);
    out.Put(MdlMeshRecord{.material = mesh.material,
                          .isDetail = (mesh.flags & kMdlMeshIsDetail) != 0,
                          .indices = {mesh.indices, uint32_t(levels[1].size()), uint32_t(levels[2].size())},
                          .vertices = count,
                          .format = MdlVertexFileFormat(fields),
                          .groups = mesh.groups,
                          .transformSlots = mesh.transformSlots,
                          .seams = mesh.seams});
    for (size_t level = 0; level < 3; ++level)
        if (level == 0 || levels[level].size() != levels[level - 1].size()) out.PutEach(levels[level]);
    out.Bytes(MdlVertexInterleave(fields)).PutEach(slotCounts).PutEach(slots).PutEach(seams);
}
