// Assigns to each portal the trapezoids beside it. A prop's portal is first shortened to the stretch where the plane
// behind it is walkable, so that both ends of a passage agree.
#include "Engine/Path/PathBuild.h"

namespace IPath::IBuild {
namespace {

// The format allows this many trapezoids beside one portal, and beside all of them together.
constexpr size_t kMostBesidePortal = 1023, kMostInList = 65535;

void WallUp(CBuilder& builder, Trapezoid& trapezoid, Side side) {
    PathSegment& wall = builder.pieces.emplace_back(*trapezoid.sides[side]);
    wall.portal = PathSegment::kWall;
    trapezoid.sides[side] = &wall;
}

// Turns the parts of a portal that `link` doesn't cover into walls. Returns the part of the trapezoid that still has
// the portal, or the whole trapezoid if no part does.
Trapezoid* Clip(CBuilder& builder, Trapezoid* trapezoid, Side side, const PathPortalLink& link) {
    double sharedTop = std::min(link.ends[kTop].y, trapezoid->Top().Y());
    double sharedBottom = std::max(link.ends[kBottom].y, trapezoid->Bottom().Y());
    if (sharedTop < sharedBottom) {  // nothing is shared
        WallUp(builder, *trapezoid, side);
        return trapezoid;
    }
    for (TopOrBottom end : {kTop, kBottom}) {
        double y = link.ends[end].y;
        bool coversEnd = end == kTop ? y >= trapezoid->Top().Y() : y <= trapezoid->Bottom().Y();
        if (coversEnd) continue;
        builder.AddVertexIfNew(link.ends[end]);
        UpperAndLower halves = PathBuildSplit(builder, *trapezoid, link.ends[end]);
        WallUp(builder, *halves.parts[end], side);
        trapezoid = halves.parts[Opposite(end)];
    }
    return trapezoid;
}

void ClipAll(CBuilder& builder, const PathPortalTable& links) {
    for (size_t i = 0; i < builder.trapezoids.size(); ++i) {  // also visits the new parts, which are added at the end
        Trapezoid* trapezoid = &builder.trapezoids[i];
        for (Side side : {kLeft, kRight}) {
            int32_t portal = trapezoid->PortalAt(side);
            if (!trapezoid->isLive || portal == PathSegment::kWall) continue;
            const PathPortalInput& input = builder.portals[size_t(portal)].input;
            if (auto link = links.find({input.otherPlane, input.portalId}); link != links.end())
                trapezoid = Clip(builder, trapezoid, side, link->second);
        }
    }
}

void AssignPortals(CBuilder& builder) {
    for (Trapezoid& trapezoid : builder.trapezoids) {
        for (Side side : {kLeft, kRight}) {
            int32_t portal = trapezoid.PortalAt(side);
            if (!trapezoid.isLive || portal == PathSegment::kWall) continue;
            trapezoid.portals[side] = uint16_t(portal);
            // A portal on the trapezoid's left has the trapezoid on its right, and the other way round.
            builder.portals[size_t(portal)].beside[Opposite(side)].push_back(&trapezoid);
        }
    }
}

// A portal within one plane becomes a pair, one for each side. One that can't be entered from its side is closed.
void MakePair(CBuilder& builder, size_t index) {
    Portal& left = builder.portals[index];
    Portal right = {left.input};
    std::swap(right.beside[kRight], left.beside[kRight]);
    if (left.input.sides == kOpenFromLeft) right.input.sides = kPortalClosed;
    if (left.input.sides == kOpenFromRight) left.input.sides = kPortalClosed;
    for (Trapezoid* trapezoid : right.beside[kRight]) trapezoid->portals[kLeft] = uint16_t(builder.portals.size());
    builder.portals.push_back(std::move(right));
}

// Lists the trapezoids beside a portal from the top down, as far as the first gap.
void ListTrapezoidsBeside(CBuilder& builder, Portal& portal, PathPortalTable& links) {
    Side side = portal.beside[kLeft].empty() ? kRight : kLeft;
    std::vector<Trapezoid*>& run = portal.beside[side];
    if (run.empty()) return;
    std::ranges::reverse(run);  // of trapezoids with the same top, the newest comes first
    std::ranges::stable_sort(run, IsAbove, [](const Trapezoid* trapezoid) { return trapezoid->Top().vertex; });
    auto lastBeforeGap = std::ranges::adjacent_find(run, [](const Trapezoid* above, const Trapezoid* below) {
        return std::abs(below->Top().Y() - above->Bottom().Y()) > kTolerance;
    });
    if (lastBeforeGap != run.end()) run.erase(lastBeforeGap + 1, run.end());

    portal.first = builder.portalList.size();
    portal.count = run.size();
    builder.portalList.insert(builder.portalList.end(), run.begin(), run.end());
    auto corner = [&](const HorizontalEdge& edge) { return Point{edge.x[Opposite(side)], edge.Y()}; };
    PathPortalLink link = {{corner(run.front()->Top()), corner(run.back()->Bottom())}};
    if (portal.count > kMostBesidePortal || builder.portalList.size() > kMostInList ||
        builder.portals.size() >= kNoPortal)
        builder.Fail("Too many trapezoids on portals", link.ends[kTop]);
    if (portal.input.otherPlane != builder.plane) links.try_emplace({builder.plane, portal.input.portalId}, link);
}

}  // namespace

void PathBuildPortals(CBuilder& builder, std::span<const PathPortalInput> inputs, PathPortalTable& links) {
    for (const PathPortalInput& input : inputs) builder.portals.push_back({input});
    if (builder.plane != 0) ClipAll(builder, links);
    AssignPortals(builder);
    for (size_t i = 0; i < builder.portals.size() && !builder.hasFailed; ++i) {  // also visits those that MakePair adds
        const Portal& portal = builder.portals[i];
        if (!portal.beside[kLeft].empty() && !portal.beside[kRight].empty()) {
            const HorizontalEdge& top = portal.beside[kRight].back()->Top();
            if (portal.input.otherPlane != builder.plane)
                return builder.Fail("Dual-sided portal singleton", {top.x[kLeft], top.Y()});
            MakePair(builder, i);
        }
        ListTrapezoidsBeside(builder, builder.portals[i], links);
    }
}

}  // namespace IPath::IBuild
