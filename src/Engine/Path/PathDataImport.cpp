// Reads an expanded layer. The file may be damaged, so every index is checked.
#include <memory>
#include <unordered_map>

#include "Engine/Path/PathData.h"

namespace IPath {
namespace {

constexpr size_t kNodeSizes[kNodeKinds] = {16, 12, 4};  // in the file
constexpr size_t kRecordHeader = 5;                     // a tag and a length
// A plane has ten records. Only those of the counts and of the root are never empty.
constexpr size_t kSmallestPlane = 10 * kRecordHeader + sizeof(StoredCounts) + sizeof(NodeKind);
constexpr uint32_t kMostPlanes = 0x10000;

class PlanesReader {
public:
    PlanesReader(MsReader& in, PathLayer& layer) : m_in(in), m_layer(layer) {}

    void Read() {
        m_in.ExpectTag(kTagPlanes);
        uint32_t count = m_in.U32();
        if (!m_in.Require(count > 0 && count <= kMostPlanes) || !m_in.RequireRest(count, kSmallestPlane)) return;
        m_layer.planes.resize(count);
        for (uint32_t index = 0; index < count && m_in.Ok(); ++index) ReadPlane(m_layer.planes[index], index);
        m_layer.nodes.resize(m_trapezoidCount);
    }

private:
    // Returns null, and makes the reader fail, if the index is beyond the array.
    template <class T>
    T* At(std::vector<T>& array, uint32_t index) {
        return m_in.Require(index < array.size()) ? &array[index] : nullptr;
    }

    void ReadPlane(PathPlane& plane, uint32_t index) {
        m_in.ExpectTag(kTagCounts);
        auto counts = m_in.Get<StoredCounts>();
        if (!MakeRoom(plane, counts)) return;
        m_in.ExpectTag(kTagSeeds);
        m_in.Take(uint64_t(counts.seeds) * sizeof(Vec2));  // skipped: only the build needs them
        m_in.ExpectTag(kTagVertices);
        m_vertices = m_in.Many<Vec2>(counts.vertices);
        m_in.Require(std::ranges::all_of(m_vertices, IsInWorld));
        ReadTrapezoids(plane, index);
        ReadGraph(plane);
        m_in.ExpectTag(kTagPortalList);
        for (const PathTrapezoid*& entry : plane.portalList) entry = At(plane.trapezoids, m_in.U32());
        m_in.ExpectTag(kTagPortals);
        for (PathPortal& portal : plane.portals) ReadPortal(plane, index, portal);
    }

    bool MakeRoom(PathPlane& plane, const StoredCounts& counts) {
        uint64_t size = counts.trapezoids * sizeof(StoredTrapezoid) + counts.portals * sizeof(StoredPortal) +
                        counts.portalList * sizeof(uint32_t);
        for (uint32_t kind = 0; kind < kNodeKinds; ++kind) size += counts.nodes[kind] * kNodeSizes[kind];
        if (!m_in.RequireRest(size, 1)) return false;
        plane.trapezoids.resize(counts.trapezoids);
        plane.portals.resize(counts.portals);
        plane.portalList.resize(counts.portalList);
        for (uint32_t kind = 0; kind < kNodeKinds; ++kind)
            plane.nodes[kind].resize(counts.nodes[kind], {NodeKind(kind)});
        return true;
    }

    void ReadTrapezoids(PathPlane& plane, uint32_t index) {
        m_in.ExpectTag(kTagTrapezoids);
        for (PathTrapezoid& trapezoid : plane.trapezoids) {
            auto stored = m_in.Get<StoredTrapezoid>();
            trapezoid.id = m_trapezoidCount++;
            trapezoid.plane = index;
            for (TopOrBottom end : {kTop, kBottom}) {
                PathEdge& edge = trapezoid.edges[end];
                edge = {{stored.x[end][kLeft], stored.x[end][kRight]}, stored.y[end]};
                m_in.Require(IsInWorld(edge.Corner(kLeft)) && IsInWorld(edge.Corner(kRight)) &&
                             edge.left <= edge.right);
                for (int i = 0; i < 2; ++i)
                    if (uint32_t other = stored.neighbors[end][i]; other != kNone)
                        edge.neighborsBeyond[i] = At(plane.trapezoids, other);
            }
            m_in.Require(trapezoid.Top().y >= trapezoid.Bottom().y);
            for (Side side : {kLeft, kRight})
                if (stored.portals[side] != kNoPortal)
                    trapezoid.portals[side] = At(plane.portals, stored.portals[side]);
        }
    }

    Vec2 ReadVertex() {
        const Vec2* vertex = At(m_vertices, m_in.U32());
        return vertex ? *vertex : Vec2{};
    }
    void ReadChildren(PathPlane& plane, LocationNode& node) {
        for (const LocationNode*& child : node.children) {
            uint32_t code = m_in.U32(), kind = code >> kNodeKindShift;
            if (code != kNone && m_in.Require(kind < kNodeKinds))
                child = At(plane.nodes[kind], code - (kind << kNodeKindShift));
        }
    }
    void ReadGraph(PathPlane& plane) {
        m_in.ExpectTag(kTagRoot);
        uint8_t rootKind = m_in.U8();
        if (m_in.Require(rootKind < kNodeKinds) && !plane.trapezoids.empty()) plane.root = At(plane.nodes[rootKind], 0);
        m_in.ExpectTag(kTagSegmentNodes);
        for (LocationNode& node : plane.nodes[kSegmentNode]) {
            node.point = ReadVertex();
            node.along = ReadVertex() - node.point;
            ReadChildren(plane, node);
        }
        m_in.ExpectTag(kTagPointNodes);
        for (LocationNode& node : plane.nodes[kPointNode]) {
            node.point = ReadVertex();
            ReadChildren(plane, node);
        }
        m_in.ExpectTag(kTagLeaves);
        for (LocationNode& node : plane.nodes[kLeafNode]) node.trapezoid = At(plane.trapezoids, m_in.U32());
    }

    void ReadPortal(PathPlane& plane, uint32_t index, PathPortal& portal) {
        auto stored = m_in.Get<StoredPortal>();
        if (!m_in.Require(size_t(stored.first) + stored.count <= plane.portalList.size())) return;
        portal = {index, bool(stored.sides & kPortalClosed), nullptr,
                  std::span(plane.portalList).subspan(stored.first, stored.count)};
        // Portals come in pairs. The one that is read second finds the first.
        auto found = m_portals.find(uint32_t(stored.otherPlane) << 16 | stored.portalId);
        if (found != m_portals.end() && m_in.Require(!found->second->partner)) {
            portal.partner = found->second;
            found->second->partner = &portal;
        }
        // Both portals of a pair within one plane have the same key. The first one keeps it.
        m_portals.try_emplace(index << 16 | stored.portalId, &portal);
    }

    MsReader& m_in;
    PathLayer& m_layer;
    uint32_t m_trapezoidCount = 0;
    std::vector<Vec2> m_vertices;                         // those of the plane that is being read
    std::unordered_map<uint32_t, PathPortal*> m_portals;  // by plane and portal id
};

void ReadProps(MsReader& in, std::vector<PathPlane>& planes) {
    in.ExpectTag(kTagProps);
    auto props = in.Many<uint16_t>(in.U16());
    if (!in.Require(props.size() <= planes.size())) return;
    // The first entry stands for the ground, which belongs to no prop.
    for (size_t plane = 1; plane < props.size(); ++plane) {
        PathPropPlaneId before = planes[plane - 1].prop;
        bool isSameProp = before.index == props[plane];
        planes[plane].prop = {props[plane], isSameProp ? before.subPlane + 1 : 0};
    }
}

}  // namespace
}  // namespace IPath

PathLayer* PathImport(const MapId& mapId, ByteCursor expanded, MsProgress& progress) {
    using namespace IPath;
    std::unique_ptr<PathLayer> layer(PathCreate(mapId));
    MsReader in(expanded, MsForm::kBloated);
    const uint32_t magic = in.U32(), version = in.U32(), buildValue = in.U32();
    in.Require(magic == kMagic && version == kVersion && buildValue != kNone);
    in.U8();  // skips the ground's seeds, which aren't needed; their tag isn't checked
    in.Take(in.U32());
    {
        MsProgressShare share(progress, 0.9f);
        PlanesReader(in, *layer).Read();
    }
    MsProgressShare share(progress, 0.1f);
    ReadProps(in, layer->planes);
    in.ExpectTag(kTagObstacles);
    PathObstacleRead(in, layer->obstacles);
    in.ExpectTag(kTagChecksum);
    in.U32();
    layer->differsFromServer = in.U8();
    return in.ExpectTag(kMsTagEnd) ? layer.release() : nullptr;
}
