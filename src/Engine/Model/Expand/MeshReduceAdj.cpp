// Finds neighbouring triangles and seams for the simplification of meshes.
#include <algorithm>
#include <numeric>
#include <optional>
#include <unordered_map>

#include "Engine/Model/Expand/MeshReduce.h"

namespace {

// Gives vertices the same number if they lie within the tolerance of one another.
class Welder {
public:
    explicit Welder(float tolerance) : m_tolerance(tolerance) {}

    uint16_t Weld(const Vec3& position) {
        const int64_t bin = Step(position.z + position.y + position.x);
        if (const std::optional<uint16_t> known = Find(position, bin)) return *known;
        const auto index = uint16_t(m_places.size());
        m_places.push_back({position, bin});
        m_cells.emplace(Cell(Step(position.x), Step(position.y), Step(position.z)), index);
        return index;
    }

private:
    struct Place {
        Vec3 position;
        int64_t bin;  // the sum of the coordinates, in steps of ten tolerances
    };

    int64_t Step(float length) const { return int64_t(std::clamp(length / (10 * m_tolerance), -1e15f, 1e15f)); }
    // Returns a hash: other cells may have the same one.
    static uint64_t Cell(int64_t x, int64_t y, int64_t z) {
        return uint64_t(x) * 73856093 + uint64_t(y) * 19349663 + uint64_t(z) * 83492791;
    }

    // Finds a known place within the tolerance, in the bin of the new position or one of the next two. The place with
    // the lowest bin wins. `m_cells` only speeds up the search.
    std::optional<uint16_t> Find(const Vec3& position, int64_t bin) const {
        const Vec3 low = position - Vec3Splat(m_tolerance), high = position + Vec3Splat(m_tolerance);
        std::optional<std::pair<int64_t, uint16_t>> best;
        for (int64_t x = Step(low.x); x <= Step(high.x); ++x)
            for (int64_t y = Step(low.y); y <= Step(high.y); ++y)
                for (int64_t z = Step(low.z); z <= Step(high.z); ++z)
                    for (auto [at, end] = m_cells.equal_range(Cell(x, y, z)); at != end; ++at) {
                        const Place& place = m_places[at->second];
                        const bool isNear = Vec3LengthSquared(place.position - position) <= m_tolerance * m_tolerance;
                        const std::pair candidate(place.bin, at->second);
                        if (isNear && place.bin >= bin && place.bin <= bin + 2 && (!best || candidate < *best))
                            best = candidate;
                    }
        return best ? std::optional(best->second) : std::nullopt;
    }

    const float m_tolerance;
    std::vector<Place> m_places;
    std::unordered_multimap<uint64_t, uint16_t> m_cells;
};

// For each edge, finds the triangle on its other side. `names` says which vertices are the same. Returns false if two
// triangles use an edge in the same direction.
bool FindNeighbors(std::span<const uint16_t> indices, std::span<const uint16_t> names, std::vector<int32_t>& found) {
    auto key = [&](size_t from, size_t to) { return uint32_t(names[indices[from]]) << 16 | names[indices[to]]; };
    std::unordered_map<uint32_t, int32_t> triangles(indices.size());
    for (size_t i = 0; i < indices.size(); ++i) triangles.try_emplace(key(i, MeshNextCorner(i)), int32_t(i / 3));
    for (size_t i = 0; i < indices.size(); ++i) {
        const auto neighbor = triangles.find(key(MeshNextCorner(i), i));
        found.push_back(neighbor == triangles.end() ? MeshAdjacency::kNone : neighbor->second);
    }
    return triangles.size() == indices.size();
}

}  // namespace

MeshAdjacency MeshBuildAdjacency(const MeshTriangles& mesh, float tolerance) {
    EdCheck(mesh.positions.size() <= 65536 && mesh.indices.size() % 3 == 0);
    MeshAdjacency adjacency;
    Welder welder(tolerance);
    std::vector<uint16_t> places, numbers(mesh.positions.size());
    for (const Vec3& position : mesh.positions) places.push_back(welder.Weld(position));
    std::iota(numbers.begin(), numbers.end(), uint16_t(0));
    adjacency.isUnclean = !FindNeighbors(mesh.indices, places, adjacency.byPosition);
    FindNeighbors(mesh.indices, numbers, adjacency.byIndex);

    // Later vertices come first. The simplification visits them in this order, which affects its results.
    adjacency.seams.resize(places.size());
    for (size_t vertex = places.size(); vertex--;) adjacency.seams[places[vertex]].push_back(uint16_t(vertex));
    std::erase_if(adjacency.seams, [](const std::vector<uint16_t>& seam) { return seam.size() < 2; });
    return adjacency;
}
