// The file formats of a map's path layer. The server builds the same bytes and sends their checksum. So the order of
// all steps and every rounding are part of the format.
//
//     delivered:  magic, version (1 byte), build value; seeds, checksum, end
//     expanded:   magic, version (4 bytes), build value; seeds, planes, props, obstacles, checksum, end
//     a plane:    counts, seeds, vertices, trapezoids, root, segment nodes, point nodes, leaves, portal list, portals
#pragma once

#include <cmath>

#include "Engine/Services/MapParams.h"

namespace IPath {

constexpr uint32_t kMagic = 0xEEFE704C;
constexpr uint32_t kVersion = 12;

enum Tag : uint8_t {
    kTagCounts = 0,
    kTagVertices = 1,
    kTagTrapezoids = 2,
    kTagRoot = 3,  // the kind of the root, which is the first node in the list of its kind
    kTagSegmentNodes = 4,
    kTagPointNodes = 5,
    kTagLeaves = 6,
    kTagGroundSeeds = 7,
    kTagPlanes = 8,
    kTagPortals = 9,
    kTagPortalList = 10,
    kTagSeeds = 11,
    kTagProps = 12,
    kTagObstacles = 13,
    kTagChecksum = 14,
};

constexpr uint32_t kNone = 0xFFFFFFFF;
constexpr uint16_t kNoPortal = 0xFFFF;
constexpr uint8_t kPortalClosed = 4;  // a bit of StoredPortal::sides

// Whether a point is within the limits for paths. Props may reach beyond their map, but not farther than this. False
// for a NaN.
inline bool IsInWorld(Vec2 point) {
    return std::abs(point.x) <= 2 * kMapMaxCoordinate && std::abs(point.y) <= 2 * kMapMaxCoordinate;
}

// Trapezoids have arrays of two edges, indexed by TopOrBottom, and of two portals, indexed by Side.
enum TopOrBottom { kTop, kBottom };
enum Side { kLeft, kRight };
constexpr TopOrBottom Opposite(TopOrBottom end) { return end == kTop ? kBottom : kTop; }
constexpr Side Opposite(Side side) { return side == kLeft ? kRight : kLeft; }

// The nodes of the graph that finds the trapezoid under a point. The children of a segment node are left and right of
// the segment, those of a point node above and below the point. A stored child has its kind in the top two bits, and
// its index among the nodes of that kind in the others.
enum NodeKind : uint8_t { kSegmentNode, kPointNode, kLeafNode, kNodeKinds };
constexpr uint32_t kNodeKindShift = 30;

struct StoredCounts {
    uint32_t seeds, vertices, trapezoids, nodes[kNodeKinds], portals, portalList;
};
struct StoredTrapezoid {
    uint32_t neighbors[2][2];  // by TopOrBottom, and from left to right
    uint16_t portals[2];       // by Side
    float y[2];                // by TopOrBottom
    float x[2][2];             // by TopOrBottom and Side
};
struct [[gnu::packed]] StoredPortal {
    uint16_t count, first;  // where the portal list has its trapezoids
    uint16_t otherPlane;
    uint16_t portalId;  // the same on both planes
    uint8_t sides;      // PortalSides, or kPortalClosed
};
static_assert(sizeof(StoredCounts) == 32 && sizeof(StoredTrapezoid) == 44 && sizeof(StoredPortal) == 9);

}  // namespace IPath
