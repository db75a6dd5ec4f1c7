// Builds one plane: its walls cut the whole endless plane into trapezoids, what its seeds don't reach is dropped, the
// portals learn their trapezoids, and the rest is written.
//
// The walls come from a delivered map. Where they tie the build in a knot, it is logged and fails.
#pragma once

#include <deque>
#include <map>

#include "Engine/Path/PathFormat.h"
#include "Engine/Path/PathSegment.h"
#include "Engine/Services/MsChunk.h"
#include "Engine/Services/MsProgress.h"

namespace IPath {

struct PathPortalInput {
    int16_t plane, otherPlane, portalId;
    uint8_t sides;  // from which it is open
};
enum PortalSides : uint8_t { kOpenFromLeft = 1, kOpenFromRight = 2 };

struct PathSeed {
    Point point;
    int16_t plane;
};

// Where the portals of the planes built so far have walkable ground, by plane and portal id.
struct PathPortalLink {
    Point ends[2];  // by End
};
using PathPortalTable = std::map<std::pair<int16_t, int16_t>, PathPortalLink>;

namespace IBuild {

constexpr double kNear = 0.01;

struct Node;
struct Trapezoid;

struct Edge {
    double Y() const { return vertex.y; }
    void Replace(const Trapezoid* neighbor, Trapezoid* with);

    Point vertex{};                // the one that it was drawn through
    double x[2] = {};              // by Side
    Trapezoid* neighbors[2] = {};  // from the left; the second only with a first
};

struct Trapezoid {
    const Edge& Top() const { return edges[kTop]; }
    const Edge& Bottom() const { return edges[kBottom]; }
    int32_t PortalAt(Side side) const { return sides[side] ? sides[side]->portal : PathSegment::kWall; }

    Edge edges[2];                     // by End
    const PathSegment* sides[2] = {};  // null: it has no end there
    Node* leaf = nullptr;
    bool isLive = true;
    bool isReached = false;
    uint16_t portals[2] = {kNoPortal, kNoPortal};
    uint32_t number = 0;  // as written
};

// Every trapezoid begins as a leaf, which turns into the question that tells its parts apart when it is cut.
struct Node {
    NodeKind kind = kLeafNode;
    Point upper{}, lower{};  // a point node has only the first
    Node* children[2] = {};
    Trapezoid* trapezoid = nullptr;
    bool isUseless = false;
    uint32_t code = kNone;  // as written
};

struct Portal {
    PathPortalInput input;
    std::vector<Trapezoid*> beside[2];  // by the Side of the portal that they lie on
    size_t first = 0, count = 0;        // its run in the portal list
};

// Nothing is freed before the builder goes: the order in which things were made is the order in which they are written,
// and a link that a knot has left behind still points at something.
struct CBuilder {
    void Fail(const char* why, Point where);
    void AddVertex(Point point);
    uint32_t FindVertex(Point point) const;  // or kNone

    int16_t plane;
    std::span<const PathSeed> seeds;
    bool hasFailed = false;

    std::deque<Trapezoid> trapezoids;
    std::deque<Node> nodes;  // a node that is no leaf stands before all such children of it
    Node* root = nullptr;
    std::deque<PathSegment> pieces;
    std::vector<Vec2> vertices;
    std::map<std::pair<int32_t, int32_t>, uint32_t> vertexNumbers;
    std::vector<Portal> portals;
    std::vector<Trapezoid*> portalList;
};

// The four steps, in order.
void PathBuildDecompose(CBuilder& builder, std::span<const PathSegment> segments, MsProgress& progress);
void PathBuildPrune(CBuilder& builder);
void PathBuildPortals(CBuilder& builder, std::span<const PathPortalInput> inputs, PathPortalTable& links);
void PathBuildWrite(CBuilder& builder, MsWriter& out);

Trapezoid* PathBuildLocate(const CBuilder& builder, Point point);
struct Halves {
    Trapezoid* parts[2];  // by End
};
Halves PathBuildSplit(CBuilder& builder, Trapezoid& trapezoid, Point point);  // along a level line

}  // namespace IBuild
}  // namespace IPath
