// The walls that a plane is built from. The build computes in double precision.
#pragma once

#include <vector>

#include "Engine/Path/PathSources.h"

namespace IPath {

struct Point {
    bool operator==(const Point&) const = default;
    double x, y;
};

// Of two points with the same y, the one farther right counts as higher.
constexpr bool IsAbove(Point a, Point b) { return a.y > b.y || (a.y == b.y && a.x > b.x); }

struct PathSegment {
    static constexpr int32_t kWall = -1;
    static PathSegment Between(Vec2 a, Vec2 b) {
        Point first = {a.x, a.y}, second = {b.x, b.y};
        return IsAbove(first, second) ? PathSegment{first, second} : PathSegment{second, first};
    }

    double Dx() const { return lower.x - upper.x; }
    double Dy() const { return lower.y - upper.y; }
    Point At(double t) const { return {upper.x + t * Dx(), upper.y + t * Dy()}; }
    // Above 0 if the point is on the right.
    double RightOf(Point point) const { return Dx() * (point.y - upper.y) - Dy() * (point.x - upper.x); }

    Point upper, lower;
    int16_t plane = 0;
    int32_t portal = kWall;  // index among the portals of its plane
};

// Adds the outline of the ground that can be reached from the seeds to `segments`, and shuffles `segments`. Returns
// false on errors, which are logged.
bool PathFloodOutline(const PathSources& sources, std::span<const Vec2> seeds, std::vector<PathSegment>& segments);

}  // namespace IPath
