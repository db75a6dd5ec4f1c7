// Numbers the remaining trapezoids and nodes of a plane, and writes the plane.
#include "Base/rtl/Log.h"
#include "Engine/Path/PathBuild.h"

namespace IPath::IBuild {
namespace {

class PlaneWriter {
public:
    PlaneWriter(CBuilder& builder, MsWriter& out) : m_builder(builder), m_out(out) {}

    void Write() {
        if (!m_builder.root) {  // nothing is walkable; the other lists, except the seeds, are already empty
            m_builder.vertices.clear();
            m_builder.portals.clear();
        }
        Number();
        m_out.Record(kTagCounts, [&] {
            m_out.U32(m_builder.seeds.size()).U32(m_builder.vertices.size()).U32(m_trapezoids.size());
            for (const std::vector<Node*>& nodes : m_nodes) m_out.U32(nodes.size());
            m_out.U32(m_builder.portals.size()).U32(m_builder.portalList.size());
        });
        Each(kTagSeeds, m_builder.seeds,
             [&](PathSeed seed) { m_out.F32(float(seed.point.x)).F32(float(seed.point.y)); });
        Each(kTagVertices, m_builder.vertices, [&](Vec2 vertex) { m_out.Put(vertex); });
        Each(kTagTrapezoids, m_trapezoids, [&](const Trapezoid* trapezoid) { m_out.Put(Stored(*trapezoid)); });
        // Without a root, readers ignore its kind, but the checksum includes it.
        m_out.Record(kTagRoot, [&] { m_out.U8(m_builder.root ? m_builder.root->kind : kPointNode); });
        Each(kTagSegmentNodes, m_nodes[kSegmentNode], [&](const Node* node) { WriteNode(*node); });
        Each(kTagPointNodes, m_nodes[kPointNode], [&](const Node* node) { WriteNode(*node); });
        Each(kTagLeaves, m_nodes[kLeafNode], [&](const Node* node) { m_out.U32(node->trapezoid->number); });
        Each(kTagPortalList, m_builder.portalList, [&](const Trapezoid* trapezoid) { m_out.U32(trapezoid->number); });
        Each(kTagPortals, m_builder.portals, [&](const Portal& portal) {
            m_out.Put(StoredPortal{uint16_t(portal.count), uint16_t(portal.first), uint16_t(portal.input.otherPlane),
                                   uint16_t(portal.input.portalId), portal.input.sides});
        });
    }

private:
    void Each(Tag tag, const auto& things, auto write) {
        m_out.Record(tag, [&] { std::ranges::for_each(things, write); });
    }

    void Number() {
        for (Trapezoid& trapezoid : m_builder.trapezoids) {
            if (!trapezoid.isLive) continue;
            trapezoid.number = uint32_t(m_trapezoids.size());
            m_trapezoids.push_back(&trapezoid);
        }
        for (std::vector<Node*> stack = {m_builder.root}; !stack.empty();) {
            Node* node = stack.back();
            stack.pop_back();
            if (!node || node->code != kNone) continue;
            node->code = uint32_t(node->kind) << kNodeKindShift | uint32_t(m_nodes[node->kind].size());
            m_nodes[node->kind].push_back(node);
            stack.insert(stack.end(), {node->children[0], node->children[1]});
        }
    }

    StoredTrapezoid Stored(const Trapezoid& trapezoid) {
        StoredTrapezoid stored = {.portals = {trapezoid.portals[kLeft], trapezoid.portals[kRight]}};
        bool isBounded = true;
        for (TopOrBottom end : {kTop, kBottom}) {
            const HorizontalEdge& edge = trapezoid.edges[end];
            // Rounding may have put the top below the bottom, or the right end left of the left one.
            stored.y[end] = float(end == kTop ? std::max(edge.Y(), trapezoid.Bottom().Y()) : edge.Y());
            stored.x[end][kLeft] = float(edge.x[kLeft]);
            stored.x[end][kRight] = float(std::max(edge.x[kRight], edge.x[kLeft]));
            for (Side side : {kLeft, kRight}) {
                isBounded &= IsInWorld({stored.x[end][side], stored.y[end]});
                const Trapezoid* neighbor = edge.neighborsBeyond[side];
                stored.neighbors[end][side] = neighbor ? neighbor->number : kNone;
                if (neighbor && !neighbor->isLive) m_builder.Fail("Missing neighbor", edge.vertex);
            }
        }
        if (!isBounded) {  // without CBuilder::Fail, because there is no place to log
            LogPrintf(kLogProblem, "Failure: Infinite trapezoid bounds");
            m_builder.hasFailed = true;
        }
        return stored;
    }

    void WriteVertex(Point point) {
        uint32_t index = m_builder.FindVertexIndex(point);
        if (index == kNone) m_builder.Fail("Missing vertex", point);
        m_out.U32(index);
    }
    void WriteNode(const Node& node) {
        WriteVertex(node.upper);
        if (node.kind == kSegmentNode) WriteVertex(node.lower);
        for (const Node* child : node.children) m_out.U32(child ? child->code : kNone);
    }

    CBuilder& m_builder;
    MsWriter& m_out;
    std::vector<const Trapezoid*> m_trapezoids;
    std::vector<Node*> m_nodes[kNodeKinds];
};

}  // namespace

void PathBuildWrite(CBuilder& builder, MsWriter& out) { PlaneWriter(builder, out).Write(); }

}  // namespace IPath::IBuild
