// Routes: an A* search over trapezoids. The search enters each trapezoid at a single point of its edge, which depends
// on the direction of the goal.
#include "Engine/Path/PathData.h"

namespace IPath {
namespace {

// If the goal lies in another direction than an edge, the search crosses the edge at a weighted mean of two of its
// points: the one nearest to the previous entry, and the one nearest to the goal.
constexpr float kEntryWeight = 0.9f, kGoalWeight = 1 - kEntryWeight;

float FastDistance(Vec2 a, Vec2 b) { return MathFastSqrt(Vec2Dot(a - b, a - b)); }

// Unlike std::clamp, this also works if rounding has swapped the ends of the stretch.
float Limit(float x, Stretch stretch) { return std::min(std::max(x, stretch.left), stretch.right); }

Vec2 PathEdgeCrossing(Stretch shared, float y, Vec2 entry, Vec2 goal) {
    if (goal.y != entry.y) {
        float t = (y - entry.y) * MathFastRecip(goal.y - entry.y);
        if (t >= 0) return {Limit(entry.x + t * (goal.x - entry.x), shared), y};
    }
    return {kEntryWeight * Limit(entry.x, shared) + kGoalWeight * Limit(goal.x, shared), y};
}

Vec2 PathPortalCrossing(PortalOverlap overlap, Vec2 entry, Vec2 goal) {
    Vec2 along = overlap.bottom - overlap.top;
    float onWay, onPortal;
    const bool meets = MathIntersectLines2d(entry, goal - entry, overlap.top, along, onWay, onPortal);
    // Beyond the bottom end, the crossing moves to that end. Beyond the top end, it is a weighted mean, as if the lines
    // were parallel.
    if (!meets || onPortal < 0) {
        float perLengthSq = MathFastRecip(Vec2Dot(along, along));
        auto project = [&](Vec2 point) { return Limit(Vec2Dot(point - overlap.top, along) * perLengthSq, {0, 1}); };
        onPortal = kEntryWeight * project(entry) + kGoalWeight * project(goal);
    }
    return overlap.top + along * std::min(onPortal, 1.0f);
}

float PathEstimate(Vec2 goal, const PathTrapezoid& trapezoid) {
    auto from = [&](const PathEdge& edge) { return FastDistance({Limit(goal.x, edge), edge.y}, goal); };
    float estimate = std::min(from(trapezoid.Bottom()), from(trapezoid.Top()));
    const bool isBesideGoal = goal.y >= trapezoid.Bottom().y && goal.y <= trapezoid.Top().y;
    return isBesideGoal ? estimate - 0.01f : estimate;  // so that it comes first if the estimates are equal
}

class PathSearch {
public:
    PathSearch(PathLayer& layer, Vec2 goal, float costBound) : m_layer(layer), m_goal(goal), m_costBound(costBound) {}
    ~PathSearch() {
        m_layer.open.Clear();
        for (PathNode* node : m_layer.reached) *node = {};
        m_layer.reached.clear();
        m_layer.done.clear();
    }

    // Stores the trapezoids from the start to the goal in the layer's chain. Returns false if there is no route.
    bool Run(Located start, const PathTrapezoid* target) {
        Push(nullptr, *start.trapezoid, start.place, 0, 0);
        while (!m_layer.open.IsEmpty()) {
            PathNode* node = m_layer.open.RemoveFirst();
            if (node->trapezoid == target) {
                MakeChain(node);
                return true;
            }
            node->isDone = true;
            m_layer.done.push_back(node);
            for (TopOrBottom end : {kTop, kBottom}) CrossEdge(*node, end);
            for (Side side : {kLeft, kRight}) CrossPortal(*node, side);
        }
        // The goal can't be reached on its own plane, but perhaps on another one above or below it.
        auto distanceSq = [&](const PathNode* node) { return PathTrapezoidDistanceSq(m_goal, *node->trapezoid); };
        const PathNode* nearest = std::ranges::min(m_layer.done, {}, distanceSq);
        if (!PathPointInTrapezoid(m_goal, *nearest->trapezoid)) return false;
        MakeChain(nearest);
        return true;
    }

private:
    bool IsDone(const PathTrapezoid& trapezoid) const { return m_layer.nodes[trapezoid.id].isDone; }

    void CrossEdge(const PathNode& node, TopOrBottom end) {
        const PathEdge& edge = node.trapezoid->edges[end];
        for (const PathTrapezoid* next : edge.neighborsBeyond) {
            if (!next || IsDone(*next)) continue;
            const PathEdge& facing = next->edges[Opposite(end)];
            Relax(node, *next, PathEdgeCrossing(edge.SharedWith(facing), facing.y, node.entry, m_goal));
        }
    }
    void CrossPortal(const PathNode& node, Side side) {
        const PathPortal* portal = node.trapezoid->portals[side];
        if (!portal || portal->isClosed) return;
        for (const PathTrapezoid* next : m_layer.ReachedThrough(portal)) {
            if (IsDone(*next)) continue;
            PortalOverlap overlap = PathPortalOverlap(*node.trapezoid, side, *next);
            if (overlap.top.y >= overlap.bottom.y) Relax(node, *next, PathPortalCrossing(overlap, node.entry, m_goal));
        }
    }
    void Relax(const PathNode& from, const PathTrapezoid& into, Vec2 crossing) {
        float cost = from.cost + FastDistance(crossing, from.entry);
        if (cost < m_costBound) Push(&from, into, crossing, cost, PathEstimate(m_goal, into) + cost);
    }
    // If two routes to a trapezoid look equally good, the later one wins.
    void Push(const PathNode* parent, const PathTrapezoid& trapezoid, Vec2 entry, float cost, float total) {
        PathNode& node = m_layer.nodes[trapezoid.id];
        const bool isKnown = node.trapezoid;
        if (isKnown && node.open.priority < total) return;
        if (isKnown)
            m_layer.open.Remove(&node);
        else
            m_layer.reached.push_back(&node);
        node = {&trapezoid, false, cost, entry, parent};
        m_layer.open.Insert(&node, total);
    }
    void MakeChain(const PathNode* last) {
        m_layer.chain.clear();
        for (const PathNode* node = last; node; node = node->parent) m_layer.chain.push_back(node->trapezoid);
        std::ranges::reverse(m_layer.chain);
    }

    PathLayer& m_layer;
    Vec2 m_goal;
    float m_costBound;
};

}  // namespace

PortalOverlap PathPortalOverlap(const PathTrapezoid& from, Side side, const PathTrapezoid& to) {
    PortalOverlap overlap = {from.Top().Corner(side), from.Bottom().Corner(side)};
    if (to.Top().y <= from.Top().y) overlap.top = to.Top().Corner(Opposite(side));
    if (to.Bottom().y >= from.Bottom().y) overlap.bottom = to.Bottom().Corner(Opposite(side));
    return overlap;
}

}  // namespace IPath

uint32_t PathFindPath(PathLayer* layer, const PathPoint& start, const PathPoint& goal, float costBound,
                      std::span<PathPoint> points) {
    using namespace IPath;
    EdCheck(!points.empty());
    // Unlike the goal, the start stays where it is, even beside its trapezoid.
    Located from = {start.Place(), FindBufferTrapezoid(*layer, start)};
    if (!from.trapezoid || !PathIsFinite(goal.Place())) return 0;
    Located to = PathLocate(*layer, goal);
    if (to.trapezoid == from.trapezoid) {
        points[0] = to.trapezoid->At(to.place);
        return 1;
    }
    if (PathSearch(*layer, to.place, costBound).Run(from, to.trapezoid))
        return PathSmooth(*layer, from.place, to.place, points);

    // There is no route, so this walks straight towards the goal, and even past it, up to the cost bound.
    Vec2 way = goal.Place() - start.Place();
    return way == Vec2{} ? 0 : PathTrace(layer, start, Vec2Normalize(way), costBound, PathTraceMode::kStraight, points);
}
