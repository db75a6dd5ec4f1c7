// Tests whether plants lie inside a zone's polygon. The server uses the same steps, so their oddities have to stay:
// rounding gives some concave polygons a false region, and a block counts as outside if its west or south edge lies on
// an edge of the polygon.
#pragma once

#include <span>
#include <vector>

#include "Base/rtl/RtlMath.h"

namespace IZones {

// A rectangle of cells or blocks, counted from the world's origin to the east and north. x1 and y1 are exclusive.
struct CellRect {
    bool operator==(const CellRect&) const = default;
    bool IsEmpty() const { return x0 >= x1 || y0 >= y1; }
    bool Contains(int32_t x, int32_t y) const { return x >= x0 && x < x1 && y >= y0 && y < y1; }
    CellRect Within(const CellRect& other) const;  // all 0 if they don't overlap

    int32_t x0 = 0, y0 = 0, x1 = 0, y1 = 0;
};

enum Coverage : uint8_t { kOutside = 0, kAcross = 1, kInside = 3 };  // as in map files, which never have 2

// The polygon as a binary space partition of its edges. The polygon has at least three corners, which run clockwise.
class ZoneShape {
public:
    explicit ZoneShape(std::span<const Vec2> corners);

    bool ContainsPoint(Vec2 point) const;
    bool ContainsCircle(const Circle& circle) const { return ContainsCircle(0, circle); }
    Coverage Classify(Vec2 southWest, float side) const;  // how much of a square is inside

private:
    struct Segment {
        float SideOf(Vec2 point) const { return Vec2Cross(point - start, along); }  // above 0: in front
        Vec2 start, along;
    };
    // Where a node has no child, the polygon's inside is in front of the edge, and its outside is behind it.
    struct BspNode : Segment {
        static constexpr int32_t kLeaf = -1;
        int32_t Child(bool isInFront) const { return isInFront ? inFront : behind; }
        int32_t behind = kLeaf, inFront = kLeaf;
    };
    struct SegmentParts {  // whether any part of a segment is inside or outside the polygon
        bool anyInside = false, anyOutside = false;
    };

    void Insert(int32_t node, Segment edge);
    void InsertBeside(int32_t node, bool isInFront, Segment edge);
    bool ContainsCircle(int32_t node, const Circle& circle) const;
    void ClassifySegment(int32_t node, Segment segment, SegmentParts& parts) const;

    std::vector<BspNode> m_nodes;  // the root first
};

Vec4 BoundsOf(std::span<const Vec2> corners);

// How a zone covers the blocks under it: two bits for each block, row by row from the south. The first block of a byte
// has the top bits.
constexpr float kBlockSize = 192;
constexpr int32_t kBlocksInByte = 4;
struct CoverageMap {
    bool FitsInto(size_t byteCount) const;
    Coverage Of(const CellRect& blocks, std::span<const uint8_t> bytes) const;

    uint32_t offset;  // among the bytes of all zones
    CellRect bounds;
};
CoverageMap CoverageAppend(std::span<const Vec2> corners, const Vec4& mapRect, std::vector<uint8_t>& bytes);

}  // namespace IZones
