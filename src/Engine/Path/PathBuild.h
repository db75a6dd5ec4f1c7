// Builds one plane. Its walls cut the infinite plane into trapezoids. Those that no seed reaches are dropped, the
// others are assigned to the portals beside them, and the result is written.
//
// The walls come from a delivered map, and may be so tangled that the build loses its way. Then it logs that and fails.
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
    uint8_t sides;  // PortalSides: the sides from which the portal can be entered
};
enum PortalSides : uint8_t { kOpenFromLeft = 1, kOpenFromRight = 2 };

struct PathSeed {
    Point point;
    int16_t plane;
};

// The stretch of a portal where the ground is walkable. PathPortalTable has these stretches for all planes built so
// far, by plane and portal id.
struct PathPortalLink {
    Point ends[2];  // by TopOrBottom
};
using PathPortalTable = std::map<std::pair<int16_t, int16_t>, PathPortalLink>;

namespace IBuild {

constexpr double kTolerance = 0.01;  // coordinates that differ by no more than this count as equal

struct Node;
struct Trapezoid;

struct HorizontalEdge {
    double Y() const { return vertex.y; }
    void Replace(const Trapezoid* neighbor, Trapezoid* with);  // `with` can be null, or be the other neighbour already

    Point vertex{};                      // the vertex through which the edge was drawn
    double x[2] = {};                    // by Side
    Trapezoid* neighborsBeyond[2] = {};  // from left to right; a single neighbour is the first
};

struct Trapezoid {
    const HorizontalEdge& Top() const { return edges[kTop]; }
    const HorizontalEdge& Bottom() const { return edges[kBottom]; }
    int32_t PortalAt(Side side) const { return sides[side] ? sides[side]->portal : PathSegment::kWall; }

    HorizontalEdge edges[2];           // by TopOrBottom
    const PathSegment* sides[2] = {};  // by Side; null: the trapezoid is unlimited on that side
    Node* leaf = nullptr;
    bool isLive = true;  // false: cut up, merged or removed
    bool isReached = false;
    uint16_t portals[2] = {kNoPortal, kNoPortal};  // by Side; indices in CBuilder::portals
    uint32_t number = 0;                           // its index in the file
};

// A node of the graph that finds the trapezoid under a point. Each trapezoid has a leaf. When the trapezoid is cut, its
// leaf becomes the node that decides between the parts.
struct Node {
    NodeKind kind = kLeafNode;
    Point upper{}, lower{};  // a point node only uses `upper`
    Node* children[2] = {};  // of a segment node by Side, of a point node by TopOrBottom
    Trapezoid* trapezoid = nullptr;
    bool isUseless = false;  // no trapezoid is left below it
    uint32_t code = kNone;   // the node's kind and index in the file
};

struct Portal {
    PathPortalInput input;
    std::vector<Trapezoid*> beside[2];  // the trapezoids on the left and on the right of the portal
    size_t first = 0, count = 0;        // where the file's portal list has its trapezoids
};

// The data of one build. Nothing is deleted before the end, so that even a failed build leaves no dangling pointers.
// Vertices and trapezoids are written in the order in which they were made.
struct CBuilder {
    void Fail(const char* why, Point where);
    void AddVertexIfNew(Point point);
    uint32_t FindVertexIndex(Point point) const;  // kNone: unknown

    int16_t plane;
    std::span<const PathSeed> seeds;
    bool hasFailed = false;

    std::deque<Trapezoid> trapezoids;
    std::deque<Node> nodes;  // every inner node comes before its inner children
    Node* root = nullptr;
    std::deque<PathSegment> pieces;  // of walls; the sides of the trapezoids
    std::vector<Vec2> vertices;
    std::map<std::pair<int32_t, int32_t>, uint32_t> vertexIndices;  // by x and y in hundredths
    std::vector<Portal> portals;
    std::vector<Trapezoid*> portalList;  // the trapezoids beside all portals, portal by portal
};

// The four steps of a build, in order.
void PathBuildDecompose(CBuilder& builder, std::span<const PathSegment> segments, MsProgress& progress);
void PathBuildPrune(CBuilder& builder);
void PathBuildPortals(CBuilder& builder, std::span<const PathPortalInput> inputs, PathPortalTable& links);
void PathBuildWrite(CBuilder& builder, MsWriter& out);

Trapezoid* PathBuildLocate(const CBuilder& builder, Point point);

struct UpperAndLower {
    Trapezoid* parts[2];  // by TopOrBottom
};
// Cuts the trapezoid along the horizontal line through `point`.
UpperAndLower PathBuildSplit(CBuilder& builder, Trapezoid& trapezoid, Point point);

}  // namespace IBuild
}  // namespace IPath
