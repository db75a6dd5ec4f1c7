// Traces: a walk in one direction, either up to the first wall, or sliding along the walls in the way.
#include <array>
#include <limits>

#include "Base/rtl/Assign.h"
#include "Base/rtl/Log.h"
#include "Engine/Event/Evt.h"
#include "Engine/Path/PathData.h"

namespace IPath {
namespace {

constexpr float kInfinity = std::numeric_limits<float>::infinity();
constexpr float kTolerance = 0.01f;  // coordinates and distances that differ by no more than this count as equal
// How far beyond the ends of a line a trace may cross it, because of rounding: a fraction of the line's length.
constexpr float kEdgeSlack = 0.001f, kPortalSlack = 0.01f;
constexpr uint32_t kMostSteps = 500, kMostLooksAtCorner = 20;

// The four borders of a trapezoid, in clockwise order. Each border also runs clockwise.
enum Border { kTopBorder, kRightBorder, kBottomBorder, kLeftBorder, kNoBorder };
Border Turned(Border border, int clockwise) { return Border((border + 4 + clockwise) % 4); }
Border Opposite(Border border) { return Turned(border, 2); }
bool IsHorizontal(Border border) { return border == kTopBorder || border == kBottomBorder; }
TopOrBottom EndOf(Border border) { return border == kTopBorder ? kTop : kBottom; }
Side SideOf(Border border) { return border == kLeftBorder ? kLeft : kRight; }

struct Line {
    Vec2 Along() const { return to - from; }
    Vec2 from, to;
};

Line LineOf(const PathTrapezoid& trapezoid, Border border) {
    const Vec2 corners[] = {trapezoid.Top().Corner(kLeft), trapezoid.Top().Corner(kRight),
                            trapezoid.Bottom().Corner(kRight), trapezoid.Bottom().Corner(kLeft)};
    return {corners[border], corners[Turned(border, 1)]};
}

bool IsNear(Vec2 a, Vec2 b) { return std::abs(a.x - b.x) <= kTolerance && std::abs(a.y - b.y) <= kTolerance; }

bool IsBetweenEnds(Vec2 point, Line side) {
    float t = Vec2Dot(point - side.from, side.Along()) / Vec2Dot(side.Along(), side.Along());
    return t >= -kPortalSlack && t <= 1 + kPortalSlack;
}

// A border, or the part of one that no neighbour shares.
struct Wall : Line {
    const PathTrapezoid* trapezoid;
    Border border;
};
Wall WholeWall(const PathTrapezoid& trapezoid, Border border) {
    return {LineOf(trapezoid, border), &trapezoid, border};
}
Wall HorizontalWall(const PathTrapezoid& trapezoid, Border border, Stretch stretch) {
    float y = trapezoid.edges[EndOf(border)].y;
    Vec2 left = {stretch.left, y}, right = {stretch.right, y};
    return {border == kTopBorder ? Line{left, right} : Line{right, left}, &trapezoid, border};
}

// What lies beyond a point on a top or bottom edge: a neighbour, or a wall if `neighbor` is null.
struct Beyond {
    const PathTrapezoid* neighbor;
    Stretch wall{};
};
Beyond WallBetween(float left, float right) { return {nullptr, {left, right}}; }

class PathDir {
public:
    PathDir(PathLayer& layer, const PathPoint& start, Vec2 direction, float distance, std::span<PathPoint> points)
        : m_layer(layer), m_start(start), m_direction(direction), m_remaining(distance), m_points(points) {
        // Turns the direction a little if it runs along an axis. Otherwise the trace would never meet the edges that
        // are parallel to this axis.
        constexpr float kLeast = 0.001f, kMost = 0.999999f;
        if (std::abs(direction.y) < kLeast)
            m_direction = {direction.x > 0 ? kMost : -kMost, kLeast};
        else if (std::abs(direction.x) < kLeast)
            m_direction = {kLeast, direction.y > 0 ? kMost : -kMost};
        Located located = PathLocate(layer, start);
        m_position = located.place;
        m_here = located.trapezoid;
    }

    uint32_t Trace(PathTraceMode mode) {
        if (!m_here) return 0;
        const bool isComplete = mode == PathTraceMode::kStraight ? Walk() : WalkAndSlide();
        return isComplete ? m_count : 0;
    }

private:
    // If one of these functions returns false, the whole trace fails, unless the function's comment says otherwise.
    bool WalkAndSlide() {
        const PathTrapezoid* stoppedIn = nullptr;
        for (uint32_t round = 0;; ++round) {
            if (!Walk()) return false;
            if (m_remaining == 0) return true;
            const bool hasAdvanced = Assign(stoppedIn, m_here);
            if (!hasAdvanced) return true;  // the last slide was of no use
            if (!Slide()) return false;
            if (m_remaining == 0) return true;
            if (!Guard(round, kMostSteps)) return false;
        }
    }

    // Walks straight on, until the distance is used up or m_wall is in the way.
    bool Walk() {
        Border behind = kNoBorder;
        for (uint32_t step = 0;; ++step) {
            Exit exit = FindExit(behind);
            if (exit.border != kNoBorder)
                MoveTo(exit);
            else if (m_remaining != 0)  // a trace of length 0 needs no exit
                return false;
            if (m_remaining == 0) break;
            const bool isFree = Cross(exit.border);
            if (!isFree) break;
            if (!Guard(step, kMostSteps)) return false;
            behind = Opposite(exit.border);
        }
        Push();
        return true;
    }

    struct Exit {
        Border border = kNoBorder;
        float distance = -kInfinity;
    };
    // Returns the border through which the ray leaves the trapezoid: the farthest that it meets. If rounding lets the
    // ray slip past all of them, returns the border that it misses by least.
    Exit FindExit(Border behind) const {
        Exit hit, miss;
        float leastError = kInfinity;
        std::array<Border, 3> tied;  // the borders that are as far away as `hit`
        size_t ties = 0;
        for (Border border : {m_direction.y > 0 ? kTopBorder : kBottomBorder, kLeftBorder, kRightBorder}) {
            if (border == behind) continue;
            Line line = LineOf(*m_here, border);
            float onLine, distance;
            const bool meets = MathIntersectLines2d(line.from, line.Along(), m_position, m_direction, onLine, distance);
            if (!meets || !std::isfinite(distance)) continue;
            float error = 0;  // how far the ray passes beside the border
            if (onLine < -kEdgeSlack) error = -onLine;
            if (onLine > 1 + kEdgeSlack) error = onLine - 1;
            if (error < leastError) {
                leastError = error;
                miss = {border, distance};
            }
            if (error != 0 || distance < hit.distance - kTolerance) continue;
            if (distance > hit.distance + kTolerance) {
                ties = 0;
                hit = {border, distance};
            }
            tied[ties++] = border;
        }
        if (ties > 1) hit.border = CornerExit(hit, {tied.data(), ties});
        return ties ? hit : miss;
    }
    // At a corner, returns the border that leads away from it most nearly in the trace's direction.
    Border CornerExit(Exit hit, std::span<const Border> tied) const {
        Vec2 met = m_position + m_direction * hit.distance;
        const PathEdge &top = m_here->Top(), &bottom = m_here->Bottom();
        const PathEdge& edge = std::abs(met.y - top.y) < std::abs(met.y - bottom.y) ? top : bottom;
        Vec2 corner = edge.Corner(std::abs(met.x - edge.left) < std::abs(met.x - edge.right) ? kLeft : kRight);
        float best = -kInfinity;
        Border chosen = hit.border;
        for (Border border : tied) {
            if (!IsHorizontal(border) && top.y == bottom.y) continue;  // a side without length
            Line line = LineOf(*m_here, border);
            Vec2 leaving = line.Along() * (IsNear(line.from, corner) ? 1 : -1);
            float agreement = Vec2Dot(Vec2Normalize(leaving), m_direction);
            if (agreement > best) {
                best = agreement;
                chosen = border;
            }
        }
        return chosen;
    }
    void MoveTo(Exit exit) {
        Vec2 met = m_position + m_direction * exit.distance, onBorder = met;
        if (IsHorizontal(exit.border)) {
            const PathEdge& edge = m_here->edges[EndOf(exit.border)];
            met.y = edge.y;  // so that `onBorder` only differs from `met` if x is clamped
            onBorder = {std::clamp(met.x, edge.left, edge.right), edge.y};
        } else if (met.y > m_here->Top().y) {
            onBorder = m_here->Top().Corner(SideOf(exit.border));
        } else if (met.y < m_here->Bottom().y) {
            onBorder = m_here->Bottom().Corner(SideOf(exit.border));
        }
        // If a side is nearly horizontal, the exit can be far from the ray. Walking straight to the exit keeps the
        // trace on walkable ground, even if the distance is used up on the way.
        Vec2 way = onBorder - m_position;
        if (onBorder == met)
            Advance(onBorder, std::max(exit.distance, 0.0f), m_direction);
        else
            Advance(onBorder, Vec2Length(way), MathVec2Normalize(way));
    }
    // Moves to a place, or as far towards it as the remaining distance allows.
    void Advance(Vec2 to, float distance, Vec2 direction) {
        bool arrives = m_remaining >= distance;
        m_position = arrives ? to : m_position + direction * m_remaining;
        m_remaining = arrives ? m_remaining - distance : 0;
    }

    // Enters the next trapezoid. If a wall is in the way, stores it in m_wall and returns false.
    bool Cross(Border border) {
        if (IsHorizontal(border)) {
            Beyond beyond = LookThrough(*m_here, EndOf(border));
            if (beyond.neighbor) {
                m_here = beyond.neighbor;
                return true;
            }
            m_wall = HorizontalWall(*m_here, border, beyond.wall);
            return false;
        }
        for (const PathTrapezoid* next : m_layer.ReachedThrough(m_here->portals[SideOf(border)])) {
            if (!IsBetweenEnds(m_position, LineOf(*next, Opposite(border)))) continue;
            m_here = next;
            Push();
            return true;
        }
        m_wall = WholeWall(*m_here, border);
        return false;
    }
    // Returns what a walk finds beyond an edge that it crosses: a neighbour or a wall. At the point where the two meet,
    // the walk can pass.
    Beyond LookThrough(const PathTrapezoid& trapezoid, TopOrBottom end) const {
        const PathEdge& edge = trapezoid.edges[end];
        auto [first, second] = edge.neighborsBeyond;
        if (!first) return {nullptr, edge};
        float x = m_position.x;
        Stretch one = Shared(edge, first->edges[Opposite(end)]);
        if (x < one.left) return WallBetween(edge.left, one.left);
        if (!second) return x > one.right ? WallBetween(one.right, edge.right) : Beyond{first};
        Stretch two = Shared(edge, second->edges[Opposite(end)]);
        if (x > two.right) return WallBetween(two.right, edge.right);
        if (x == one.right && x == two.left) return {m_direction.x > 0 ? second : first};
        if (x <= one.right) return {first};
        return x >= two.left ? Beyond{second} : WallBetween(one.right, two.left);
    }
    // Returns what a slide finds beyond an edge that it follows: a neighbour or a wall. At the point where the two
    // meet, it is the one that lies ahead.
    Beyond LookAlong(const PathTrapezoid& trapezoid, TopOrBottom end, bool goesRight) const {
        const PathEdge& edge = trapezoid.edges[end];
        auto [first, second] = edge.neighborsBeyond;
        if (!first) return {nullptr, edge};
        float x = m_position.x;
        auto isRightOf = [&](float mark) { return x > mark || (x == mark && goesRight); };
        Stretch one = Shared(edge, first->edges[Opposite(end)]);
        Stretch last = second ? Shared(edge, second->edges[Opposite(end)]) : one;
        // Exactly where a neighbour ends, the slide only meets a wall if the edge goes on there.
        if (x < one.left || (!isRightOf(one.left) && one.left > edge.left)) return WallBetween(edge.left, one.left);
        if (x > last.right || (isRightOf(last.right) && last.right < edge.right))
            return WallBetween(last.right, edge.right);
        if (!second || !isRightOf(one.right)) return {first};
        return isRightOf(last.left) ? Beyond{second} : WallBetween(one.right, last.left);
    }
    // Like PathEdge::SharedWith, but logs edges of neighbours that have a different y.
    Stretch Shared(const PathEdge& edge, const PathEdge& facing) const {
        if (std::abs(edge.y - facing.y) >= kTolerance) Log("PathDir: map=%d (0x%x,0x%x,%d) (0x%08x,0x%08x)");
        return edge.SharedWith(facing);
    }

    // Slides along m_wall and the walls that follow it, until the distance is used up or the way is free.
    // Vec2Normalize is approximate, and MathVec2Normalize exact. The server uses each in the same places.
    bool Slide() {
        m_clockwise = Vec2Dot(Vec2Normalize(m_wall.Along()), m_direction) > 0 ? 1 : -1;
        for (uint32_t piece = 0;; ++piece) {
            SlideAlong();
            if (m_remaining == 0) break;
            Vec2 before = m_wall.Along();
            if (!NextWallWithLength()) return false;
            Vec2 along = m_wall.Along(), unit = MathVec2Normalize(along);
            bool staysOnPlane = m_wall.trapezoid->plane == m_here->plane;
            if (Vec2Dot(along, along) >= kTolerance * kTolerance) {
                bool turnsAway = Vec2Cross(unit, m_direction) < 0;  // the wall no longer blocks the direction
                bool leadsBack = Vec2Dot(unit, m_direction) * float(m_clockwise) < 0;
                if (!turnsAway && leadsBack) m_remaining = 0;  // stuck in a corner
                // The slide ends here. Unless it is stuck, the trace walks on in its own direction.
                if (turnsAway || leadsBack || !staysOnPlane) {
                    m_here = m_wall.trapezoid;
                    break;
                }
            }
            bool isCorner = Vec2Cross(before, along) != 0;
            // A wall too short to end the slide only changes the plane at a corner, where a point is written.
            if (isCorner || staysOnPlane) m_here = m_wall.trapezoid;
            if (isCorner) Push();
            if (!Guard(piece, kMostSteps)) return false;
        }
        Push();
        return true;
    }
    void SlideAlong() {
        Vec2 end = m_clockwise > 0 ? m_wall.to : m_wall.from;
        if (IsHorizontal(m_wall.border)) end.y = m_position.y;  // the y of edges that meet can differ slightly
        Vec2 way = end - m_position;
        Advance(end, Vec2Length(way), MathVec2Normalize(way));
    }
    bool NextWallWithLength() {
        for (uint32_t piece = 0; NextWall(); ++piece) {
            if (m_wall.from != m_wall.to) return true;
            if (!Guard(piece, kMostSteps)) return false;
        }
        return false;
    }
    // Finds the wall that follows m_wall at the corner that the trace has reached, by going round through all
    // trapezoids that meet there.
    bool NextWall() {
        const PathTrapezoid* trapezoid = m_wall.trapezoid;
        Border border = Turned(m_wall.border, m_clockwise);
        if (IsHorizontal(border)) {
            const PathEdge& edge = trapezoid->edges[EndOf(border)];
            // If the trapezoid tapers to a point here, skips the edge without length.
            if (!edge.neighborsBeyond[0] && edge.left == edge.right) border = Turned(border, m_clockwise);
        }
        for (uint32_t look = 0;; ++look) {
            if (IsHorizontal(border)) {
                // The top border runs to the right, the bottom border to the left.
                const bool goesRight = border == kTopBorder ? m_clockwise > 0 : m_clockwise < 0;
                Beyond beyond = LookAlong(*trapezoid, EndOf(border), goesRight);
                if (!beyond.neighbor) {
                    m_wall = HorizontalWall(*trapezoid, border, beyond.wall);
                    return true;
                }
                trapezoid = beyond.neighbor;
                border = Turned(border, -m_clockwise);
            } else if (Line side = LineOf(*trapezoid, border);
                       !IsNear(m_position, side.from) && !IsNear(m_position, side.to)) {
                border = Turned(border, -m_clockwise);  // this side doesn't reach the corner
            } else if (const PathTrapezoid* next = BehindCorner(*trapezoid, border)) {
                trapezoid = next;  // its far side is next, in case it tapers to a point here
            } else {
                m_wall = WholeWall(*trapezoid, border);
                return true;
            }
            if (!Guard(look, kMostLooksAtCorner)) return false;
        }
    }
    // Returns the trapezoid behind a side, at the y of the position. If two of them meet there, it is the upper
    // one if the slide would go on down the side, otherwise the lower one.
    const PathTrapezoid* BehindCorner(const PathTrapezoid& trapezoid, Border border) const {
        const bool goesDown = border == kRightBorder ? m_clockwise > 0 : m_clockwise < 0;
        const PathTrapezoid* upper = nullptr;
        for (const PathTrapezoid* next : m_layer.ReachedThrough(trapezoid.portals[SideOf(border)])) {
            float bottom = next->Bottom().y;
            const bool beginsHere = bottom == m_position.y;
            if (bottom < m_position.y || (beginsHere && goesDown)) return next;
            if (beginsHere) upper = next;
        }
        return upper;
    }

    // Appends the position. A point at the same place is replaced, because the plane may have changed.
    void Push() {
        if (m_count == m_points.size()) return;
        if (m_count && m_points[m_count - 1].Place() == m_position) --m_count;
        m_points[m_count++] = m_here->At(m_position);
    }

    // Returns false at the limit. Logs only the first time that this happens in any trace.
    bool Guard(uint32_t value, uint32_t limit) const {
        static bool s_hasFailed = false;
        if (value < limit) return true;
        if (!std::exchange(s_hasFailed, true)) Log("PathDir: map=%d (0x%x,0x%x,%d) (0x%08x,0x%08x)  value < %d", limit);
        return false;
    }
    // Logs the exact bits of the arguments, so that the trace can be reproduced.
    void Log(const char* format, auto... more) const {
        auto bits = [](float x) { return std::bit_cast<uint32_t>(x); };
        if (EvtIsPlayback()) return;  // the recorded run has logged it
        LogPrintf(kLogNotice, format, m_layer.missionId, bits(m_start.x), bits(m_start.y), m_start.plane,
                  bits(m_direction.x), bits(m_direction.y), more...);
    }

    PathLayer& m_layer;
    PathPoint m_start;
    Vec2 m_direction;
    float m_remaining;
    Vec2 m_position;
    const PathTrapezoid* m_here;
    Wall m_wall{};
    int m_clockwise = 1;  // 1: slides clockwise along the trapezoid's borders; -1: counter-clockwise
    std::span<PathPoint> m_points;
    uint32_t m_count = 0;
};

}  // namespace
}  // namespace IPath

uint32_t PathTrace(PathLayer* layer, const PathPoint& start, Vec2 unitDirection, float distance, PathTraceMode mode,
                   std::span<PathPoint> points) {
    EdCheck(!points.empty());
    if (!IPath::PathIsFinite(unitDirection) || !(distance >= 0)) return 0;  // also refuses NaN
    return IPath::PathDir(*layer, start, unitDirection, distance, points).Trace(mode);
}

uint32_t PathTryStraightLine(PathLayer* layer, const PathPoint& start, const PathPoint& goal,
                             std::span<PathPoint> points) {
    const Vec2 way = goal.Place() - start.Place();
    const float length = std::hypot(way.x, way.y);
    if (!(length > 0)) return 0;
    constexpr float kRounding = 0.5f;  // so that the trace doesn't end just before the goal
    uint32_t count = PathTrace(layer, start, way * (1 / length), length + kRounding, PathTraceMode::kStraight, points);
    if (!count) return 0;
    PathPoint& end = points[count - 1];
    if (std::hypot(end.x - start.x, end.y - start.y) < length || end.plane != goal.plane) return 0;
    end = goal;
    // Drops points that are at the same place as the one before.
    while (count > 1 && points[count - 2].Place() == goal.Place()) {
        points[count - 2].plane = goal.plane;
        --count;
    }
    return count;
}
