// Finds the trapezoid under a point, or near it.

#include "Base/rtl/Assign.h"
#include "Base/rtl/Log.h"
#include "Engine/Path/PathData.h"

namespace IPath {
namespace {

constexpr float kBuffer = 50;            // how far from a trapezoid a point may be
constexpr uint32_t kMostRounds = 50000;  // a damaged graph may contain a cycle
constexpr float kInset = 0.01f;

float DistanceSq(Vec2 a, Vec2 b) { return Vec2Dot(a - b, a - b); }

// Above 0 if the point is on the right of the segment.
float SideOf(const LocationNode& segment, Vec2 point) { return Vec2Cross(segment.along, point - segment.point); }

// Walks the graph of the point's plane until `examine` returns true. `examine` pushes the children to visit next.
// Returns false if the point can't be on the plane. If the walk doesn't end, logs `complaint` and returns false, too.
template <class Examine>
bool Descend(PathLayer& layer, const MapPoint& point, const char16_t* complaint, Examine examine) {
    if (point.plane >= layer.planes.size() || !PathIsFinite(point.Place())) return false;
    layer.stack.assign(1, layer.planes[point.plane].root);
    for (uint32_t round = 1; !layer.stack.empty(); ++round) {
        if (round == kMostRounds) {
            LogPrintfW(kLogNotice, complaint);
            return false;
        }
        const LocationNode* node = layer.stack.back();
        layer.stack.pop_back();
        if (node && examine(*node)) break;
    }
    return true;
}

// Pushes the children that are within `buffer` of the point. If both are, the child above or on the right is visited
// first. `distance` is how far the point lies above a point node, or on the right of a segment node.
void PushChildren(PathLayer& layer, const LocationNode& node, float distance, float buffer) {
    const auto& children = node.children;
    const bool isPoint = node.kind == kPointNode;
    if (distance <= buffer) layer.stack.push_back(isPoint ? children[kBottom] : children[kLeft]);
    if (distance >= -buffer) layer.stack.push_back(isPoint ? children[kTop] : children[kRight]);
}

float DistanceSqToEdge(Vec2 point, Vec2 a, Vec2 b) {
    Vec2 along = b - a;
    if (along == Vec2{}) return DistanceSq(point, a);
    float t = Vec2Dot(point - a, along) * MathFastRecip(Vec2Dot(along, along));
    return DistanceSq(point, t < 0 ? a : t > 1 ? b : a + along * t);
}

Vec2 NearestOnEdge(Vec2 point, const PathEdge& edge) {
    float width = edge.right - edge.left;
    float t = width == 0 ? 0 : (point.x - edge.left) / width;
    float x = t <= 0 ? edge.left : t >= 1 ? edge.right : edge.left + width * t;
    return {std::clamp(x, edge.left, edge.right), edge.y};  // rounding can put x beyond the end
}

// Returns a point near the side, but slightly inside the trapezoid, so that rounding can't move it out.
Vec2 NearestOnSide(Vec2 point, const PathTrapezoid& trapezoid, Side side) {
    auto pulledIn = [&](const PathEdge& edge) {
        Vec2 corner = edge.Corner(side);
        if (edge.right - edge.left >= 2 * kInset) corner.x += side == kLeft ? kInset : -kInset;
        return corner;
    };
    Vec2 top = pulledIn(trapezoid.Top()), bottom = pulledIn(trapezoid.Bottom()), along = bottom - top;
    float t = along == Vec2{} ? 0 : Vec2Dot(point - top, along) / Vec2Dot(along, along);
    // `t` can be a NaN if the side is too short to divide by.
    Vec2 nearest = !(t > 0) ? top : t >= 1 ? bottom : top + along * t;
    return {nearest.x, std::clamp(nearest.y, bottom.y, top.y)};
}

Vec2 PathSnapIntoTrapezoid(Vec2 point, const PathTrapezoid& trapezoid) {
    const Vec2 candidates[] = {NearestOnEdge(point, trapezoid.Top()), NearestOnEdge(point, trapezoid.Bottom()),
                               NearestOnSide(point, trapezoid, kRight), NearestOnSide(point, trapezoid, kLeft)};
    return *std::ranges::min_element(candidates, {}, [&](Vec2 candidate) { return DistanceSq(point, candidate); });
}

}  // namespace

bool PathIsFinite(Vec2 point) {
    constexpr float kFarthest = 1e12f;  // the product of two such coordinates still fits a float
    return std::abs(point.x) < kFarthest && std::abs(point.y) < kFarthest;
}

bool PathPointInTrapezoid(Vec2 point, const PathTrapezoid& trapezoid) {
    auto rightOf = [&](Side side) {  // above 0 if the point is on the right of this side
        Vec2 top = trapezoid.Top().Corner(side);
        return Vec2Cross(trapezoid.Bottom().Corner(side) - top, point - top);
    };
    return point.y > trapezoid.Bottom().y && point.y < trapezoid.Top().y && rightOf(kLeft) >= 0 && rightOf(kRight) <= 0;
}

float PathTrapezoidDistanceSq(Vec2 point, const PathTrapezoid& trapezoid) {
    if (PathPointInTrapezoid(point, trapezoid)) return 0;
    Vec2 topLeft = trapezoid.Top().Corner(kLeft), topRight = trapezoid.Top().Corner(kRight);
    Vec2 bottomLeft = trapezoid.Bottom().Corner(kLeft), bottomRight = trapezoid.Bottom().Corner(kRight);
    return std::min({DistanceSqToEdge(point, topLeft, topRight), DistanceSqToEdge(point, topRight, bottomRight),
                     DistanceSqToEdge(point, bottomRight, bottomLeft), DistanceSqToEdge(point, bottomLeft, topLeft)});
}

const PathTrapezoid* FindTrapezoid(PathLayer& layer, const MapPoint& point) {
    const PathTrapezoid* found = nullptr;
    Descend(layer, point, u"Path: FindTrapezoid loop count exceeded", [&](const LocationNode& node) {
        if (node.kind == kSegmentNode) PushChildren(layer, node, SideOf(node, point.Place()), 0);
        if (node.kind == kPointNode) {
            // Of two points with the same y, the one farther right counts as higher.
            float above = point.y != node.point.y ? point.y - node.point.y : point.x - node.point.x;
            PushChildren(layer, node, above, 0);
        }
        found = node.trapezoid;  // null unless the node is a leaf
        return found != nullptr;
    });
    return found;
}

const PathTrapezoid* FindBufferTrapezoid(PathLayer& layer, const MapPoint& point) {
    const PathTrapezoid* nearest = nullptr;
    float least = kBuffer * kBuffer;
    uint32_t search = ++layer.searchCount;
    auto examine = [&](const LocationNode& node) {
        const bool isFirstVisit = Assign(node.lastSearch, search);
        if (!isFirstVisit) return false;
        if (node.kind == kPointNode) {
            PushChildren(layer, node, point.y - node.point.y, kBuffer);
        } else if (node.kind == kSegmentNode) {
            float distance = SideOf(node, point.Place()) * MathFastRsqrt(Vec2Dot(node.along, node.along));
            PushChildren(layer, node, distance, kBuffer);
        } else if (float distanceSq = PathTrapezoidDistanceSq(point.Place(), *node.trapezoid); distanceSq < least) {
            least = distanceSq;
            nearest = node.trapezoid;
        }
        return least == 0;
    };
    return Descend(layer, point, u"Path: FindBufferTrapezoid loop count exceeded", examine) ? nearest : nullptr;
}

Located PathLocate(PathLayer& layer, const MapPoint& point) {
    if (const PathTrapezoid* under = FindTrapezoid(layer, point)) return {point.Place(), under};
    const PathTrapezoid* near = FindBufferTrapezoid(layer, point);
    return {near ? PathSnapIntoTrapezoid(point.Place(), *near) : point.Place(), near};
}

}  // namespace IPath
