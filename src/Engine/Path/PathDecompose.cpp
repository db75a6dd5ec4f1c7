// Randomized incremental trapezoidation. Each wall first cuts the trapezoids at its two ends along horizontal lines.
// Then it cuts all trapezoids that it runs through into a left and a right part. Parts that end up between the same two
// walls are merged again.
#include <limits>
#include <optional>

#include "Base/rtl/Log.h"
#include "Engine/Path/PathBsp.h"
#include "Engine/Path/PathBuild.h"

namespace IPath::IBuild {
namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();

// Points that agree to a hundredth are one vertex.
std::pair<int32_t, int32_t> VertexKey(Point point) { return {int32_t(point.x * 100), int32_t(point.y * 100)}; }

bool IsApart(double a, double b) { return std::abs(a - b) > kTolerance; }
bool IsHorizontal(const PathSegment& segment) { return !IsApart(segment.lower.y, segment.upper.y); }

// Like IsAbove, but values of y that are nearly equal count as equal.
bool IsHigher(Point a, Point b) { return IsApart(a.y, b.y) ? a.y > b.y : a.x > b.x; }

double XAt(const PathSegment& segment, double y) {
    if (y == segment.upper.y) return segment.upper.x;
    if (y == segment.lower.y) return segment.lower.x;
    return segment.upper.x + (y - segment.upper.y) / segment.Dy() * segment.Dx();
}

Trapezoid& MakeTrapezoid(CBuilder& builder, Point top, Point bottom, const PathSegment* left,
                         const PathSegment* right) {
    Trapezoid& made = builder.trapezoids.emplace_back(Trapezoid{{{top}, {bottom}}, {left, right}});
    for (HorizontalEdge& edge : made.edges) {
        for (Side side : {kLeft, kRight}) {
            const PathSegment* wall = made.sides[side];
            if (!wall)
                edge.x[side] = side == kLeft ? -kInfinity : kInfinity;
            else  // a horizontal wall has no single x
                edge.x[side] = IsHorizontal(*wall) ? edge.vertex.x : XAt(*wall, edge.Y());
        }
    }
    made.leaf = &builder.nodes.emplace_back(Node{.trapezoid = &made});
    return made;
}

// `heir` takes over the top or bottom edge of `from`, with its neighbours.
void Inherit(Trapezoid& heir, const Trapezoid& from, TopOrBottom end) {
    heir.edges[end] = from.edges[end];
    for (Trapezoid* neighbor : heir.edges[end].neighborsBeyond)
        if (neighbor) neighbor->edges[Opposite(end)].Replace(&from, &heir);
}

void SetNeighbors(HorizontalEdge& edge, Trapezoid* first, Trapezoid* second = nullptr) {
    edge.neighborsBeyond[0] = first;
    edge.neighborsBeyond[1] = second;
}

// CrossesBottom, CrossesTop and StartsInside: three signs that a segment runs through a trapezoid.
bool MeetsLineWithin(const PathSegment& segment, const HorizontalEdge& edge) {
    double x = XAt(segment, edge.Y());
    return x - edge.x[kRight] <= kTolerance && edge.x[kLeft] - x <= kTolerance;
}
bool CrossesBottom(const PathSegment& segment, const Trapezoid& trapezoid) {
    Point vertex = trapezoid.Bottom().vertex;
    return !IsHorizontal(segment) && IsHigher(segment.upper, vertex) && IsHigher(vertex, segment.lower) &&
           MeetsLineWithin(segment, trapezoid.Bottom());
}
bool CrossesTop(const PathSegment& segment, const Trapezoid& trapezoid) {
    if (IsHorizontal(segment)) return false;
    Point vertex = trapezoid.Top().vertex, upper = segment.upper, lower = segment.lower;
    // These tests differ from those of CrossesBottom, and the bytes of the result depend on that.
    bool beginsAbove = IsApart(lower.y, vertex.y) ? upper.y >= vertex.y : lower.x < vertex.x;
    bool endsBelow = IsApart(upper.y, vertex.y) ? lower.y <= vertex.y : lower.x > vertex.x;
    return beginsAbove && endsBelow && MeetsLineWithin(segment, trapezoid.Top());
}
bool StartsInside(const PathSegment& segment, const Trapezoid& trapezoid) {
    Point start = segment.upper, bottom = trapezoid.Bottom().vertex;
    auto [left, right] = trapezoid.sides;
    bool isAboveBottom = IsApart(start.y, bottom.y) ? start.y >= bottom.y : start.x >= bottom.x;
    bool isBetweenWalls = (!left || left->RightOf(start) >= 0) && (!right || right->RightOf(start) <= 0);
    return start.y < trapezoid.Top().Y() && isAboveBottom && isBetweenWalls;
}

Trapezoid* NeighborOnWay(const PathSegment& piece, const Trapezoid& trapezoid, TopOrBottom end) {
    auto crossesFacingEdge = CrossesBottom, crossesFarEdge = CrossesTop;
    if (end == kBottom) std::swap(crossesFacingEdge, crossesFarEdge);
    for (auto test : {crossesFacingEdge, crossesFarEdge, StartsInside})
        for (Trapezoid* neighbor : trapezoid.edges[end].neighborsBeyond)
            if (neighbor && test(piece, *neighbor)) return neighbor;
    return nullptr;
}

// Finds the trapezoid at one end of a piece of wall. The end may lie on other walls, so the search begins a tenth of
// the way along the piece, and follows it to its end.
Trapezoid* LocateEnd(const CBuilder& builder, const PathSegment& piece, TopOrBottom end) {
    Point inside = piece.At(0.1);
    if (end == kBottom)  // At(0.9) would round differently
        inside = {piece.lower.x - 0.1 * piece.Dx(), piece.lower.y - 0.1 * piece.Dy()};
    auto reaches = [&](const Trapezoid& next) {
        return end == kTop ? IsHigher(piece.upper, next.Bottom().vertex) : IsHigher(next.Top().vertex, piece.lower);
    };
    Trapezoid* trapezoid = PathBuildLocate(builder, inside);
    for (size_t steps = 0; trapezoid && trapezoid->isLive && steps <= builder.trapezoids.size(); ++steps) {
        Trapezoid* next = NeighborOnWay(piece, *trapezoid, end);
        if (!next || !reaches(*next)) return trapezoid;
        trapezoid = next;
    }
    return nullptr;
}

// A trapezoid that a piece of wall runs through, and the two parts into which it is cut.
struct Crossed {
    Trapezoid* whole;
    Trapezoid* parts[2];  // by Side
};

// Links the parts of two trapezoids that a piece of wall crosses one after the other. Returns false if the trapezoids
// aren't neighbours.
bool LinkThrough(const Crossed& crossed, const Crossed& next, TopOrBottom end) {
    auto [first, second] = crossed.whole->edges[end].neighborsBeyond;
    auto [left, right] = crossed.parts;
    if (next.whole != first && next.whole != second) return false;
    // If the whole trapezoid has two neighbours here, it is the only neighbour of each.
    if (next.whole == first) {
        SetNeighbors(left->edges[end], next.parts[kLeft]);
        SetNeighbors(right->edges[end], next.parts[kRight], second);
        if (second) second->edges[Opposite(end)].neighborsBeyond[0] = right;
    } else {
        SetNeighbors(left->edges[end], first, next.parts[kLeft]);
        SetNeighbors(right->edges[end], next.parts[kRight]);
        if (first) first->edges[Opposite(end)].neighborsBeyond[0] = left;
    }
    return true;
}

// Links the parts of the trapezoid in which the piece of wall ends. A part that tapers to a point there has no
// neighbours.
void LinkAtEnd(const Crossed& crossed, TopOrBottom end) {
    auto ifWide = [&](Trapezoid* part) {
        return IsApart(part->edges[end].x[kRight], part->edges[end].x[kLeft]) ? part : nullptr;
    };
    Trapezoid *left = ifWide(crossed.parts[kLeft]), *right = ifWide(crossed.parts[kRight]);
    auto [first, second] = crossed.whole->edges[end].neighborsBeyond;
    if (left && right) {
        SetNeighbors(left->edges[end], first);
        SetNeighbors(right->edges[end], second ? second : first);
    } else if (left || right) {
        SetNeighbors((left ? left : right)->edges[end], first, second);
    }

    // In the neighbours' edges, the parts take the place of the whole trapezoid.
    if (second) {
        for (Trapezoid* part : crossed.parts)
            for (Trapezoid* neighbor : part->edges[end].neighborsBeyond)
                if (neighbor) neighbor->edges[Opposite(end)].neighborsBeyond[0] = part;
    } else if (first) {
        // If another trapezoid lies beside the whole one here, the piece ends at the corner between the two. So only
        // one of the parts has a width there.
        HorizontalEdge& facing = first->edges[Opposite(end)];
        if (facing.neighborsBeyond[1] == crossed.whole) {  // the other one is on the left
            facing.neighborsBeyond[1] = right;
        } else {  // the other one is on the right, or there is none
            Trapezoid* last = facing.neighborsBeyond[1] ? facing.neighborsBeyond[1] : right;
            if (left)
                SetNeighbors(facing, left, last);
            else
                SetNeighbors(facing, last);
        }
    }
}

// Cuts the trapezoids that a piece of `wall` runs through, and returns them from the bottom up. Returns nothing if the
// piece can't be followed to its top.
std::vector<Crossed> CutCrossed(CBuilder& builder, const PathSegment& piece, const PathSegment& wall,
                                Trapezoid* lowest) {
    std::vector<Crossed> crossed;
    for (Trapezoid* whole = lowest; whole && whole->isLive;) {
        whole->isLive = false;
        Point top = whole->Top().vertex, bottom = whole->Bottom().vertex;
        crossed.push_back({whole,
                           {&MakeTrapezoid(builder, top, bottom, whole->sides[kLeft], &piece),
                            &MakeTrapezoid(builder, top, bottom, &piece, whole->sides[kRight])}});
        // Of two points with the same y, the one farther right counts as higher.
        bool endsAtTop = !IsApart(piece.upper.y, top.y) && piece.upper.x <= top.x;
        if (endsAtTop) return crossed;
        auto [first, second] = whole->Top().neighborsBeyond;
        // The whole wall decides, and not the piece: the checksum of the result has to match the server's.
        bool goesThroughSecond = first && second && !CrossesBottom(wall, *first);
        whole = goesThroughSecond ? second : first;
    }
    return {};
}

// Cuts all trapezoids along a piece of `wall`, links their parts, and merges parts between the same two walls.
bool CutAlongPiece(CBuilder& builder, const PathSegment& piece, const PathSegment& wall, Trapezoid* lowest) {
    std::vector<Crossed> crossed = CutCrossed(builder, piece, wall, lowest);
    if (crossed.empty()) return false;
    for (size_t i = 0; i < crossed.size(); ++i) {
        if (i + 1 == crossed.size())
            LinkAtEnd(crossed[i], kTop);
        else if (!LinkThrough(crossed[i], crossed[i + 1], kTop))
            return false;
        if (i == 0)
            LinkAtEnd(crossed[i], kBottom);
        else if (!LinkThrough(crossed[i], crossed[i - 1], kBottom))
            return false;
    }

    Trapezoid* growing[2] = {};
    for (const Crossed& step : crossed) {
        for (Side side : {kLeft, kRight}) {
            Trapezoid* part = step.parts[side];
            if (growing[side] && growing[side]->sides[side] == part->sides[side]) {
                Inherit(*growing[side], *part, kTop);
                part->isLive = false;
            } else {
                growing[side] = part;
            }
        }
        // The node has the ends of the whole wall, not of the piece. The server's checksum includes them.
        *step.whole->leaf = {kSegmentNode, wall.upper, wall.lower, {growing[kLeft]->leaf, growing[kRight]->leaf}};
    }
    return true;
}

bool InsertPiece(CBuilder& builder, const PathSegment& piece, const PathSegment& wall) {
    Trapezoid* highest = LocateEnd(builder, piece, kTop);
    if (!highest) return false;
    if (highest->Top().vertex != piece.upper) PathBuildSplit(builder, *highest, piece.upper);
    Trapezoid* lowest = LocateEnd(builder, piece, kBottom);
    if (!lowest) return false;
    if (lowest->Bottom().vertex != piece.lower) lowest = PathBuildSplit(builder, *lowest, piece.lower).parts[kTop];
    return CutAlongPiece(builder, piece, wall, lowest);
}

// What to do with a stretch of wall that lies on earlier walls.
enum class Covered { kBuiltAgain, kLeftOut };

// PathBuildInsertSegment and InsertAll return nothing if they succeed. Otherwise they return the place where the walls
// are too tangled to go on.
std::optional<Point> PathBuildInsertSegment(CBuilder& builder, CBsp& tree, const PathSegment& segment,
                                            Covered covered) {
    std::span<const CutPoint> cuts = tree.Insert(segment);
    for (const CutPoint& cut : cuts)
        if (cut.isNewVertex) builder.AddVertexIfNew(cut.point);
    for (size_t i = 1; i < cuts.size(); ++i) {
        if (cuts[i].isCovered && covered == Covered::kLeftOut) continue;
        builder.pieces.push_back({cuts[i - 1].point, cuts[i].point, segment.plane, segment.portal});
        const PathSegment wall = {cuts.front().point, cuts.back().point};  // without ends that earlier walls cover
        if (!InsertPiece(builder, builder.pieces.back(), wall)) return cuts[i].point;
    }
    return std::nullopt;
}

std::optional<Point> InsertAll(CBuilder& builder, std::span<const PathSegment> segments, Covered covered,
                               MsProgress& progress) {
    builder.root = MakeTrapezoid(builder, {kInfinity, kInfinity}, {-kInfinity, -kInfinity}, nullptr, nullptr).leaf;
    CBsp tree;
    for (size_t i = 0; i < segments.size(); ++i) {
        if (std::optional<Point> knot = PathBuildInsertSegment(builder, tree, segments[i], covered)) return knot;
        MsProgressSetInRange(progress, float(i + 1) / float(segments.size()));
    }
    return std::nullopt;
}

}  // namespace

void HorizontalEdge::Replace(const Trapezoid* neighbor, Trapezoid* with) {
    for (Trapezoid*& link : neighborsBeyond)
        if (link == neighbor) link = with;
    if (!neighborsBeyond[0]) std::swap(neighborsBeyond[0], neighborsBeyond[1]);
    if (neighborsBeyond[0] == neighborsBeyond[1]) neighborsBeyond[1] = nullptr;
}

void CBuilder::Fail(const char* why, Point where) {
    LogPrintf(kLogProblem, "Failure: %s at (%f, %f)", why, where.x, where.y);
    hasFailed = true;
}

void CBuilder::AddVertexIfNew(Point point) {
    auto key = VertexKey(point);
    const bool isNew = vertexIndices.try_emplace(key, uint32_t(vertices.size())).second;
    if (isNew) vertices.push_back({float(key.first * 0.01), float(key.second * 0.01)});
}

uint32_t CBuilder::FindVertexIndex(Point point) const {
    auto found = vertexIndices.find(VertexKey(point));
    return found == vertexIndices.end() ? kNone : found->second;
}

Trapezoid* PathBuildLocate(const CBuilder& builder, Point point) {
    const Node* node = builder.root;
    while (node && node->kind != kLeafNode) {
        if (node->kind == kPointNode) {
            const bool isBelow = IsAbove(node->upper, point);
            node = isBelow ? node->children[kBottom] : node->children[kTop];
        } else {
            const bool isOnRight = PathSegment{node->upper, node->lower}.RightOf(point) > 0;
            node = isOnRight ? node->children[kRight] : node->children[kLeft];
        }
    }
    return node ? node->trapezoid : nullptr;
}

UpperAndLower PathBuildSplit(CBuilder& builder, Trapezoid& trapezoid, Point point) {
    auto [left, right] = trapezoid.sides;
    Trapezoid& above = MakeTrapezoid(builder, trapezoid.Top().vertex, point, left, right);
    Trapezoid& below = MakeTrapezoid(builder, point, trapezoid.Bottom().vertex, left, right);
    Inherit(above, trapezoid, kTop);
    Inherit(below, trapezoid, kBottom);
    SetNeighbors(above.edges[kBottom], &below);
    SetNeighbors(below.edges[kTop], &above);
    *trapezoid.leaf = {kPointNode, point, {}, {above.leaf, below.leaf}};
    trapezoid.isLive = false;
    return {{&above, &below}};
}

// If a stretch of wall lies on another wall, the first attempt builds it again, and can fail because of that. Only then
// does a second attempt leave such stretches out. Leaving them out at once would change the bytes of many planes, which
// would no longer match the server's checksums.
void PathBuildDecompose(CBuilder& builder, std::span<const PathSegment> segments, MsProgress& progress) {
    std::optional<Point> knot = InsertAll(builder, segments, Covered::kBuiltAgain, progress);
    if (!knot) return;
    builder = {builder.plane, builder.seeds};
    knot = InsertAll(builder, segments, Covered::kLeftOut, progress);
    if (knot) builder.Fail("Tangled pathing segments", *knot);
}

}  // namespace IPath::IBuild
