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

// A stretch of a line that runs from west to east.
struct Stretch {
    float left, right;
};

struct PathEdge : Stretch {
    Vec2 Corner(Side side) const { return {side == kLeft ? left : right, y}; }
    Stretch SharedWith(const PathEdge& other) const {
        return {std::max(left, other.left), std::min(right, other.right)};
    }

    float y;
    const PathTrapezoid* neighborsBeyond[2];  // from left to right; a single neighbour is the first
};

struct PathPortal {
    uint32_t plane = 0;
    bool isClosed = false;                             // searches can't cross the portal, but traces can
    const PathPortal* partner = nullptr;               // where the portal leads; null: it is a wall
    std::span<const PathTrapezoid* const> trapezoids;  // those beside the portal, from the top
};

struct PathTrapezoid {
    const PathEdge& Top() const { return edges[kTop]; }
    const PathEdge& Bottom() const { return edges[kBottom]; }
    PathPoint At(Vec2 place) const { return {{place.x, place.y, plane}, id + 1}; }

    uint32_t id;  // counted over all planes
    uint32_t plane;
    PathEdge edges[2];             // by TopOrBottom
    const PathPortal* portals[2];  // by Side; null: a wall
};

struct LocationNode {
    NodeKind kind = kLeafNode;
    mutable uint32_t lastSearch = 0;       // the last FindBufferTrapezoid search that visited it
    Vec2 point{}, along{};                 // for segments: the upper end, and the vector to the lower one
    const LocationNode* children[2] = {};  // of a segment by Side, of a point by TopOrBottom
    const PathTrapezoid* trapezoid = nullptr;
};

// The arrays of a plane contain pointers to each other's elements, so they mustn't be resized after loading.
struct PathPlane {
    PathPropPlaneId prop;
    bool isDisabled = false;
    std::vector<PathTrapezoid> trapezoids;
    std::vector<LocationNode> nodes[kNodeKinds];
    const LocationNode* root = nullptr;  // null: nothing is walkable
    std::vector<const PathTrapezoid*> portalList;
    std::vector<PathPortal> portals;
};

// How the current search has reached a trapezoid.
struct PathNode {
    const PathTrapezoid* trapezoid = nullptr;  // null: not reached yet
    bool isDone = false;                       // the search has already gone on to the neighbours
    float cost = 0;                            // from the start to the entry
    Vec2 entry{};
    const PathNode* parent = nullptr;
    PriQNode<PathNode, float> open;  // priority: the cost so far, plus the estimated rest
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
    // The trapezoids behind a portal. None if it leads nowhere, or into a disabled plane.
    std::span<const PathTrapezoid* const> ReachedThrough(const PathPortal* portal) const {
        if (!portal || !portal->partner || planes[portal->partner->plane].isDisabled) return {};
        return portal->partner->trapezoids;
    }

    MapId mapId{};
    uint32_t missionId = 0;
    bool differsFromServer = false;
    std::vector<PathPlane> planes;
    PathObstacleGrid obstacles;
    Owned<HGrModel> debugModel;

    // Memory for the queries, which is kept so that they don't allocate any.
    std::vector<PathNode> nodes;  // by trapezoid id
    PriQ<PathNode, &PathNode::open, std::less<float>> open{64};
    std::vector<PathNode*> reached, done;     // by the current search
    std::vector<const PathTrapezoid*> chain;  // those that the route runs through, from the start to the goal
    std::vector<PathCrossing> crossings;      // the portals on the stretch of the route that PathSmooth looks at
    std::vector<const LocationNode*> stack;   // the nodes to visit next, to find the trapezoid under a point
    uint32_t searchCount = 0;                 // how often FindBufferTrapezoid has searched
};

// Finds the trapezoid under a point. FindBufferTrapezoid also accepts the nearest one within 50 units.
const PathTrapezoid* FindTrapezoid(PathLayer& layer, const MapPoint& point);
const PathTrapezoid* FindBufferTrapezoid(PathLayer& layer, const MapPoint& point);
struct Located {
    Vec2 place;                      // the point, moved onto the trapezoid if it was outside
    const PathTrapezoid* trapezoid;  // null: none is near enough
};
// Finds the trapezoid under a point, or the nearest one within 50 units, onto which it then moves the point.
Located PathLocate(PathLayer& layer, const MapPoint& point);
// Points on the top and bottom edges are outside, but those on the sides are inside.
bool PathPointInTrapezoid(Vec2 point, const PathTrapezoid& trapezoid);
float PathTrapezoidDistanceSq(Vec2 point, const PathTrapezoid& trapezoid);
bool PathIsFinite(Vec2 point);  // also false if the coordinates are too large to compute with

PortalOverlap PathPortalOverlap(const PathTrapezoid& from, Side side, const PathTrapezoid& to);
// Writes the shortest route through `layer.chain`, and returns its number of points.
uint32_t PathSmooth(PathLayer& layer, Vec2 start, Vec2 goal, std::span<PathPoint> points);

}  // namespace IPath
