// Pulls a route taut with the funnel algorithm. Seen from the last corner, the funnel holds all directions that pass
// through every edge so far. If the next edge lies entirely beside the funnel, the route turns at the funnel's rim on
// that side.

#include "Base/rtl/Log.h"
#include "Engine/Event/Evt.h"
#include "Engine/Path/PathData.h"

namespace IPath {
namespace {

constexpr uint32_t kMostSteps = 3000;

// Above 0 if b points to the left of a, 0 if they are nearly in line.
float PathSideTest(Vec2 a, Vec2 b) {
    float cross = Vec2Cross(a, b);
    if (std::abs(cross) >= 1) return cross;
    if (std::abs(cross) < 0.01f) return 0;
    // In between, the angle decides.
    return std::abs(Vec2Cross(MathVec2Normalize(a), MathVec2Normalize(b))) < 0.01f ? 0 : cross;
}

float DistanceSq(Vec2 a, Vec2 b) { return Vec2Dot(a - b, a - b); }

class PathFunnel {
public:
    PathFunnel(PathLayer& layer, Vec2 start, Vec2 goal, std::span<PathPoint> points)
        : m_layer(layer),
          m_start(start),
          m_goal(goal),
          m_apex(start),
          m_left{start},
          m_right{start},
          m_points(points) {}

    uint32_t Run() {
        uint32_t step = 0;
        while (step < kMostSteps && Pass()) ++step;
        if (step == kMostSteps && !EvtIsPlayback()) {  // in a replay, the recorded run has logged it
            auto bits = [](float x) { return std::bit_cast<uint32_t>(x); };
            LogPrintf(kLogNotice, "PathFind: map=%d (0x%x,0x%x,%d) (0x%08x,0x%08x,%d)", m_layer.missionId,
                      bits(m_start.x), bits(m_start.y), m_layer.chain.front()->plane, bits(m_goal.x), bits(m_goal.y),
                      m_layer.chain.back()->plane);
        }
        m_layer.crossings.clear();
        return m_count;
    }

private:
    // One side of the funnel.
    struct Rim {
        Vec2 point;
        Vec2 direction{};      // from the apex; zero: no limit
        size_t link = 0;       // index in the chain of the trapezoid that begins at `point`
        size_t crossings = 0;  // how many portals the leg crosses up to `point`
    };

    // Pass, PassEdge and PassGoal return false when the route is complete, or when it can't be continued.
    bool Pass() { return m_link + 1 < m_layer.chain.size() ? PassEdge() : PassGoal(); }

    bool PassEdge() {
        const PathTrapezoid &here = *m_layer.chain[m_link], &next = *m_layer.chain[m_link + 1];
        for (TopOrBottom end : {kTop, kBottom}) {
            const PathEdge& edge = here.edges[end];
            if (edge.neighborsBeyond[0] != &next && edge.neighborsBeyond[1] != &next) continue;
            Stretch shared = edge.SharedWith(next.edges[Opposite(end)]);
            Vec2 west = {shared.left, edge.y}, east = {shared.right, edge.y};
            if (end == kTop)
                Step(west, east);
            else
                Step(east, west);
            return true;
        }
        for (Side side : {kRight, kLeft}) {
            if (!std::ranges::count(m_layer.ReachedThrough(here.portals[side]), &next)) continue;
            PortalOverlap overlap = PathPortalOverlap(here, side, next);
            m_layer.crossings.push_back({overlap, &next});
            if (side == kRight)
                Step(overlap.top, overlap.bottom);
            else
                Step(overlap.bottom, overlap.top);
            return true;
        }
        if (!EvtIsPlayback()) LogPrintf(kLogNotice, "Next pathing trapezoid not found");
        return false;
    }
    bool PassGoal() {
        Vec2 way = m_goal - m_apex;
        bool isBeyondLeft = PathSideTest(way, m_left.direction) < 0;
        if (!isBeyondLeft && PathSideTest(way, m_right.direction) <= 0) {
            Emit(m_goal, *m_layer.chain.back());
            return false;
        }
        RestartAt(isBeyondLeft ? m_left : m_right);
        return true;
    }

    void Step(Vec2 leftEnd, Vec2 rightEnd) {
        auto rimAt = [&](Vec2 point) { return Rim{point, point - m_apex, m_link + 1, m_layer.crossings.size()}; };
        Rim left = rimAt(leftEnd), right = rimAt(rightEnd);
        // The edge can only make the funnel narrower.
        if (PathSideTest(left.direction, m_left.direction) < 0) left = m_left;
        if (PathSideTest(right.direction, m_right.direction) > 0) right = m_right;

        const bool isOpen = m_left.direction == Vec2{} || PathSideTest(left.direction, right.direction) <= 0;
        if (isOpen) {
            m_left = left;
            m_right = right;
            ++m_link;
        } else if (left.point == m_left.point) {  // the edge lies beyond the left rim
            RestartAt(m_left);
        } else if (right.point == m_right.point) {  // the edge lies beyond the right rim
            RestartAt(m_right);
        } else {  // the edge is seen from behind: turns, and tries it again
            bool isRightFarther = Vec2Dot(right.direction, right.direction) > Vec2Dot(left.direction, left.direction);
            TurnAt(isRightFarther ? m_left : m_right);
        }
    }
    // Turns at a corner, and goes through the edges after it once more.
    void RestartAt(Rim corner) {
        m_left = m_right = corner;
        m_link = corner.link;
        TurnAt(corner);
    }
    void TurnAt(Rim corner) {
        // Keeps only the portals on the way to the corner.
        m_layer.crossings.resize(std::min(corner.crossings, m_layer.crossings.size()));
        Emit(corner.point, *m_layer.chain[corner.link]);
        m_apex = corner.point;
        m_left.direction = m_right.direction = {};
    }

    // Writes the straight leg from the apex to `end`, with a point on each portal that it crosses.
    void Emit(Vec2 end, const PathTrapezoid& trapezoid) {
        for (auto [overlap, entered] : m_layer.crossings) Write(entered->At(CrossingOf(overlap, end)));
        m_layer.crossings.clear();
        Write(trapezoid.At(end));
    }
    Vec2 CrossingOf(PortalOverlap overlap, Vec2 end) const {
        const Vec2 along = overlap.bottom - overlap.top, leg = end - m_apex;
        // If the leg runs along the portal, the two lines could meet anywhere. Then the crossing is the point of the
        // portal that is nearest to the apex.
        constexpr float kSlightestSine = 0.01f;
        const float cross = Vec2Cross(along, leg), lengthSq = Vec2Dot(along, along);
        if (cross * cross <= kSlightestSine * kSlightestSine * lengthSq * Vec2Dot(leg, leg)) {
            const float nearest = lengthSq > 0 ? Vec2Dot(m_apex - overlap.top, along) / lengthSq : 0;
            return overlap.top + along * std::clamp(nearest, 0.0f, 1.0f);
        }
        float t = 0, onLeg;
        MathIntersectLines2d(overlap.top, along, m_apex, leg, t, onLeg);
        return t < -0.01f ? overlap.top : t > 1.01f ? overlap.bottom : overlap.top + along * t;
    }
    // Appends a point. If the last one is at the same place, as with a corner on a portal, it is replaced, because the
    // plane may have changed.
    void Write(const PathPoint& point) {
        constexpr float kRounding = 0.05f;
        if (m_count == m_points.size()) return;
        if (m_count && DistanceSq(m_points[m_count - 1].Place(), point.Place()) <= kRounding * kRounding) --m_count;
        m_points[m_count++] = point;
    }

    PathLayer& m_layer;
    Vec2 m_start, m_goal, m_apex;
    Rim m_left, m_right;
    size_t m_link = 0;  // index in the chain of the trapezoid that the route leaves next
    std::span<PathPoint> m_points;
    uint32_t m_count = 0;
};

}  // namespace

uint32_t PathSmooth(PathLayer& layer, Vec2 start, Vec2 goal, std::span<PathPoint> points) {
    return PathFunnel(layer, start, goal, points).Run();
}

}  // namespace IPath
