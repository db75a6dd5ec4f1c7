// Removes the trapezoids on which nobody can stand: those without height, and those that no seed reaches.
#include "Engine/Path/PathBuild.h"

namespace IPath::IBuild {
namespace {

// A trapezoid without height is still needed if it has two neighbours above or below it, or lies beside a portal.
bool IsRemovable(const Trapezoid& trapezoid) {
    return trapezoid.Top().Y() == trapezoid.Bottom().Y() && !trapezoid.Top().neighborsBeyond[1] &&
           !trapezoid.Bottom().neighborsBeyond[1] && trapezoid.PortalAt(kLeft) == PathSegment::kWall &&
           trapezoid.PortalAt(kRight) == PathSegment::kWall;
}

Node* FirstLeafThatStays(const CBuilder& builder, const Trapezoid* trapezoid, TopOrBottom towards) {
    for (size_t steps = 0; trapezoid && trapezoid->isLive && steps <= builder.trapezoids.size(); ++steps) {
        if (!IsRemovable(*trapezoid)) return trapezoid->leaf;
        trapezoid = trapezoid->edges[towards].neighborsBeyond[0];
    }
    return nullptr;
}

bool RemoveFlat(CBuilder& builder) {
    for (Node& node : builder.nodes) {
        for (TopOrBottom end : {kTop, kBottom}) {  // for a segment node, these are its left and its right child
            Node*& child = node.children[end];
            if (!child || child->kind != kLeafNode || !IsRemovable(*child->trapezoid)) continue;
            // Above or below a point, the leaf on the other side takes over. Beside a segment, nothing does.
            child = node.kind == kPointNode ? FirstLeafThatStays(builder, child->trapezoid, Opposite(end)) : nullptr;
        }
    }
    std::vector<Trapezoid*> flat;
    for (Trapezoid& trapezoid : builder.trapezoids)
        if (trapezoid.isLive && IsRemovable(trapezoid)) flat.push_back(&trapezoid);
    for (Trapezoid* trapezoid : flat) {
        Trapezoid *above = trapezoid->Top().neighborsBeyond[0], *below = trapezoid->Bottom().neighborsBeyond[0];
        if (above) above->edges[kBottom].Replace(trapezoid, below);
        if (below) below->edges[kTop].Replace(trapezoid, above);
        trapezoid->isLive = false;
    }
    return !flat.empty();
}

// Finds the trapezoid of a seed. If the seed is level with a corner, its trapezoid may have had no height, and was
// removed. So this also looks just below and above the seed.
Trapezoid* LocateSeed(const CBuilder& builder, Point seed) {
    for (double shift : {0.0, -kTolerance, kTolerance})
        if (Trapezoid* found = PathBuildLocate(builder, {seed.x, seed.y + shift})) return found;
    return nullptr;
}

void MarkReached(Trapezoid* first) {
    for (std::vector<Trapezoid*> toVisit = {first}; !toVisit.empty();) {
        Trapezoid* trapezoid = toVisit.back();
        toVisit.pop_back();
        if (!trapezoid || std::exchange(trapezoid->isReached, true)) continue;
        for (const HorizontalEdge& edge : trapezoid->edges)
            toVisit.insert(toVisit.end(), {edge.neighborsBeyond[0], edge.neighborsBeyond[1]});
    }
}

void RemoveUnreached(CBuilder& builder) {
    for (const PathSeed& seed : builder.seeds) MarkReached(LocateSeed(builder, seed.point));
    for (Trapezoid& trapezoid : builder.trapezoids)
        if (!trapezoid.isReached) trapezoid.isLive = false;

    auto dropIfUseless = [](Node*& node) {
        if (!node) return;
        const bool isUseless = node->kind == kLeafNode ? !node->trapezoid->isLive : node->isUseless;
        if (isUseless) node = nullptr;
    };
    for (size_t i = builder.nodes.size(); i-- > 0;) {  // backwards, because children come after their parents
        Node& node = builder.nodes[i];
        for (Node*& child : node.children) dropIfUseless(child);
        node.isUseless = !node.children[0] && !node.children[1];
    }
    dropIfUseless(builder.root);
}

}  // namespace

void PathBuildPrune(CBuilder& builder) {
    while (RemoveFlat(builder)) {  // a removal can make the neighbours removable
    }
    RemoveUnreached(builder);
}

}  // namespace IPath::IBuild
