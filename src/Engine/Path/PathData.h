// A loaded path layer, and the searches over it.
#pragma once

#include <algorithm>
#include <functional>

#include "Base/rtl/Owned.h"
#include "Base/rtl/PriQ.h"
#include "Engine/Path/PathApi.h"
#include "Engine/Path/PathFormat.h"
#include "Engine/Path/PathObstacle.h"

namespace IPath {

struct PathTrapezoid;

// A stretch of a level line.
struct Stretch {
    float left, right;
};

struct PathEdge : Stretch {
    Vec2 Corner(Side side) const { return {side == kLeft ? left : right, y}; }
    Stretch SharedWith(const PathEdge& other) const {
        return {std::max(left, other.left), std::min(right, other.right)};
    }

    float y;
    const PathTrapezoid* neighbors[2];  // from the left; the second only with a first
};

struct PathPortal {
    uint32_t plane = 0;
    bool isClosed = false;                             // to searches; traces cross it
    const PathPortal* partner = nullptr;               // without one it is a wall
    std::span<const PathTrapezoid* const> trapezoids;  // along it, from the top
};

struct PathTrapezoid {
    const PathEdge& Top() const { return edges[kTop]; }
    const PathEdge& Bottom() const { return edges[kBottom]; }
    PathPoint At(Vec2 place) const { return {{place.x, place.y, plane}, id + 1}; }

    uint32_t id;  // among those of all planes
    uint32_t plane;
    PathEdge edges[2];             // by End
    const PathPortal* portals[2];  // by Side; null: a wall
};

struct LocationNode {
    NodeKind kind = kLeafNode;
    mutable uint32_t visit = 0;  // the last buffered descent that met it
    Vec2 point{}, along{};       // of a segment: its upper end, and the way to its lower one
    const LocationNode* children[2] = {};
    const PathTrapezoid* trapezoid = nullptr;
};

// Its arrays point into one another: they keep their size once read.
struct PathPlane {
    PathProp prop;
    bool isDisabled = false;
    std::vector<PathTrapezoid> trapezoids;
    std::vector<LocationNode> nodes[kNodeKinds];
    const LocationNode* root = nullptr;  // null: nothing is walkable
    std::vector<const PathTrapezoid*> portalList;
    std::vector<PathPortal> portals;
};

// How the current search has reached a trapezoid.
struct PathNode {
    const PathTrapezoid* trapezoid = nullptr;  // null: it hasn't
    bool isClosed = false;
    float cost = 0;  // from the start to the entry
    Vec2 entry{};
    const PathNode* parent = nullptr;
    PriQNode<PathNode, float> open;  // by cost and estimate
};

// The stretch of a portal that two trapezoids share.
struct PortalOverlap {
    Vec2 top, bottom;
};
struct PathCrossing {
    PortalOverlap overlap;
    const PathTrapezoid* entered;
};

struct PathLayer {
    // Those behind a portal; none if it leads nowhere, or into a disabled plane.
    std::span<const PathTrapezoid* const> Behind(const PathPortal* portal) const {
        if (!portal || !portal->partner || planes[portal->partner->plane].isDisabled) return {};
        return portal->partner->trapezoids;
    }

    MapId mapId{};
    uint32_t missionId = 0;
    bool isStale = false;
    std::vector<PathPlane> planes;
    PathObstacleGrid obstacles;
    Owned<HGrModel> debugModel;

    // Room for the queries, so that they allocate nothing.
    std::vector<PathNode> nodes;  // by trapezoid id
    PriQ<PathNode, &PathNode::open, std::less<float>> open{64};
    std::vector<PathNode*> reached, closed;
    std::vector<const PathTrapezoid*> chain;
    std::vector<PathCrossing> crossings;
    std::vector<const LocationNode*> stack;
    uint32_t descents = 0;
};

// Finding points. The buffered search also takes the nearest trapezoid within 50 units.
const PathTrapezoid* FindTrapezoid(PathLayer& layer, const MapPoint& point);
const PathTrapezoid* FindBufferTrapezoid(PathLayer& layer, const MapPoint& point);
struct Located {
    Vec2 place;  // moved onto the trapezoid, if it lay beside it
    const PathTrapezoid* trapezoid;
};
Located PathLocate(PathLayer& layer, const MapPoint& point);
bool PathPointInTrapezoid(Vec2 point, const PathTrapezoid& trapezoid);  // its top and bottom edges are outside
float PathTrapezoidDistanceSq(Vec2 point, const PathTrapezoid& trapezoid);
bool PathIsSomewhere(Vec2 point);  // near enough to compute with

PortalOverlap PathPortalOverlap(const PathTrapezoid& from, Side side, const PathTrapezoid& to);
// The shortest way through the layer's chain of trapezoids.
uint32_t PathSmooth(PathLayer& layer, Vec2 start, Vec2 goal, std::span<PathPoint> points);

}  // namespace IPath
