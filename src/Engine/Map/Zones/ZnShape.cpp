#include "Engine/Map/Zones/ZnShape.h"

#include <algorithm>

#include "Base/rtl/Random.h"

namespace IZones {

CellRect CellRect::Within(const CellRect& other) const {
    CellRect both = {std::max(x0, other.x0), std::max(y0, other.y0), std::min(x1, other.x1), std::min(y1, other.y1)};
    return both.IsEmpty() ? CellRect{} : both;
}

ZoneShape::ZoneShape(std::span<const Vec2> corners) {
    EdCheck(corners.size() >= 3);
    std::vector<Segment> edges;
    for (size_t i = 0; i < corners.size(); ++i)
        edges.push_back({corners[i], corners[(i + 1) % corners.size()] - corners[i]});

    // Shuffles the edges, so that the tree stays shallow. Only the closing edge stays last.
    RandomPm random;
    RandomSeed(random, 0);
    size_t shuffled = edges.size() - 1;
    for (size_t i = 0; i < shuffled; ++i) std::swap(edges[i], edges[RandomNext(random) % shuffled]);

    m_nodes.push_back({edges[0]});
    for (size_t i = 1; i < edges.size(); ++i) Insert(0, edges[i]);
}

void ZoneShape::Insert(int32_t node, Segment edge) {
    const Segment line = m_nodes[size_t(node)];
    float t, onLine;
    bool isCut =
        MathIntersectLines2d(edge.start, edge.along, line.start, line.along, t, onLine) && t > 0.0001f && t < 0.9999f;
    if (!isCut) return InsertBeside(node, line.SideOf(edge.start + edge.along * 0.5f) > 0, edge);
    Vec2 first = edge.along * t;
    bool startsInFront = line.SideOf(edge.start) > 0;
    InsertBeside(node, startsInFront, {edge.start, first});
    InsertBeside(node, !startsInFront, {edge.start + first, edge.along - first});
}

void ZoneShape::InsertBeside(int32_t node, bool isInFront, Segment edge) {
    BspNode& parent = m_nodes[size_t(node)];
    int32_t& child = isInFront ? parent.inFront : parent.behind;
    if (child != BspNode::kLeaf) return Insert(child, edge);
    child = int32_t(m_nodes.size());
    m_nodes.push_back({edge});
}

bool ZoneShape::ContainsPoint(Vec2 point) const {
    bool isInFront = false;
    for (int32_t node = 0; node != BspNode::kLeaf; node = m_nodes[size_t(node)].Child(isInFront))
        isInFront = m_nodes[size_t(node)].SideOf(point) > 0;
    return isInFront;
}

bool ZoneShape::ContainsCircle(int32_t index, const Circle& circle) const {
    const BspNode& node = m_nodes[size_t(index)];
    float side = node.SideOf(circle.center);
    float distanceSq = side * side * MathFastRecip(Vec2Dot(node.along, node.along));
    // A circle that crosses the edge's line is inside only if more edges follow on both sides, and agree.
    if (distanceSq < circle.radius * circle.radius)
        return node.inFront != BspNode::kLeaf && node.behind != BspNode::kLeaf && ContainsCircle(node.behind, circle) &&
               ContainsCircle(node.inFront, circle);
    bool isInFront = side > 0;
    int32_t child = node.Child(isInFront);
    return child == BspNode::kLeaf ? isInFront : ContainsCircle(child, circle);
}

void ZoneShape::ClassifySegment(int32_t index, Segment segment, SegmentParts& parts) const {
    const BspNode& node = m_nodes[size_t(index)];
    auto testBeside = [&](bool isInFront, Segment part) {
        if (int32_t child = node.Child(isInFront); child != BspNode::kLeaf)
            ClassifySegment(child, part, parts);
        else if (isInFront)
            parts.anyInside = true;
        else
            parts.anyOutside = true;
    };
    float start = node.SideOf(segment.start), end = node.SideOf(segment.start + segment.along);
    bool startsInFront = start > 0, isCut = (start < 0 && end > 0) || (start > 0 && end < 0);
    if (!isCut) return testBeside(startsInFront, segment);
    float t = 0, onLine;
    MathIntersectLines2d(segment.start, segment.along, node.start, node.along, t, onLine);
    Vec2 first = segment.along * t;
    testBeside(startsInFront, {segment.start, first});
    testBeside(!startsInFront, {segment.start + first, segment.along - first});
}

Coverage ZoneShape::Classify(Vec2 southWest, float side) const {
    Vec2 northWest = {southWest.x, southWest.y + side}, northEast = {southWest.x + side, northWest.y};
    const Segment edges[] = {
        {southWest, {side, 0}}, {northWest, {side, 0}}, {northWest, {0, -side}}, {northEast, {0, -side}}};
    bool isAllInside = true;
    for (const Segment& edge : edges) {
        SegmentParts parts;
        ClassifySegment(0, edge, parts);
        if (parts.anyInside && parts.anyOutside) return kAcross;
        isAllInside &= !parts.anyOutside;
    }
    // Here, each edge is either inside or outside as a whole.
    return isAllInside ? kInside : ContainsPoint(southWest) ? kAcross : kOutside;
}

Vec4 BoundsOf(std::span<const Vec2> corners) {
    Vec4 bounds = {corners[0].x, corners[0].y, corners[0].x, corners[0].y};
    for (auto [x, y] : corners)
        bounds = {std::min(bounds.x, x), std::min(bounds.y, y), std::max(bounds.z, x), std::max(bounds.w, y)};
    return bounds;
}

bool CoverageMap::FitsInto(size_t byteCount) const {
    int64_t width = int64_t(bounds.x1) - bounds.x0, height = int64_t(bounds.y1) - bounds.y0;
    return width >= 0 && width % kBlocksInByte == 0 && height >= 0 &&
           offset + uint64_t(width / kBlocksInByte * height) <= byteCount;
}

Coverage CoverageMap::Of(const CellRect& blocks, std::span<const uint8_t> bytes) const {
    CellRect known = blocks.Within(bounds);
    bool isAnyInside = false;
    for (int64_t y = known.y0; y < known.y1; ++y) {
        for (int64_t x = known.x0; x < known.x1; ++x) {
            auto block = size_t((y - bounds.y0) * (int64_t(bounds.x1) - bounds.x0) + x - bounds.x0);
            int coverage = bytes[offset + block / kBlocksInByte] >> (6 - 2 * (block % kBlocksInByte)) & 3;
            if (coverage == kAcross) return kAcross;
            isAnyInside |= coverage == kInside;
        }
    }
    return !isAnyInside ? kOutside : known == blocks ? kInside : kAcross;
}

CoverageMap CoverageAppend(std::span<const Vec2> corners, const Vec4& mapRect, std::vector<uint8_t>& bytes) {
    CoverageMap map = {uint32_t(bytes.size())};
    Vec4 box = BoundsOf(corners);
    CellRect bounds = {
        MathFloorInt(std::max(box.x, mapRect.x) / kBlockSize), MathFloorInt(std::max(box.y, mapRect.y) / kBlockSize),
        MathCeilInt(std::min(box.z, mapRect.z) / kBlockSize), MathCeilInt(std::min(box.w, mapRect.w) / kBlockSize)};
    if (bounds.x1 < bounds.x0 || bounds.y1 < bounds.y0) return map;  // the zone is outside the map
    bounds.x1 = bounds.x0 + (bounds.x1 - bounds.x0 + kBlocksInByte - 1) / kBlocksInByte * kBlocksInByte;
    map.bounds = bounds;

    ZoneShape shape(corners);
    for (int32_t y = bounds.y0; y < bounds.y1; ++y) {
        for (int32_t x = bounds.x0; x < bounds.x1; ++x) {
            if ((x - bounds.x0) % kBlocksInByte == 0) bytes.push_back(0);
            bytes.back() =
                uint8_t(bytes.back() << 2 | shape.Classify({float(x) * kBlockSize, float(y) * kBlockSize}, kBlockSize));
        }
    }
    return map;
}

}  // namespace IZones
