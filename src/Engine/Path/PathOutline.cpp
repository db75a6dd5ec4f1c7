// Makes the ground's walls: simplifies the staircase outline of the walkable triangles to a few long segments.
#include <algorithm>

#include "Base/rtl/Log.h"
#include "Base/rtl/Random.h"
#include "Engine/Path/PathFlood.h"

namespace IPath {
namespace {

constexpr float kCellDiagonalSq = 136 * 136;  // the diagonal is 135.8
constexpr float kMostOffInAll = 300;          // the sum of the skipped points' distances from the shortcut
constexpr uint32_t kMostRejections = 7;       // after this many in a row, longer shortcuts aren't tried

// Whether a straight line may replace a stretch of the outline. It may only take away walkable ground, not much of it,
// and none under a seed or a portal.
bool IsShortcut(std::span<const OutlinePoint> stretch, const PathFloodGrid& grid) {
    Vec2 from = stretch.front().place, chord = stretch.back().place - from;
    float perLengthSq = MathFastRecip(Vec2Dot(chord, chord)), offInAll = 0;
    bool skipsProtected = false;
    for (const OutlinePoint& skipped : stretch.subspan(1, stretch.size() - 2)) {
        Vec2 way = skipped.place - from;
        float t = std::clamp(Vec2Dot(way, chord) * perLengthSq, 0.0f, 1.0f);
        Vec2 off = skipped.place - (from + chord * t);
        offInAll += Vec2Length(off);
        if (Vec2Cross(chord, way) < 0 || Vec2Dot(off, off) > kCellDiagonalSq || offInAll > kMostOffInAll) return false;
        skipsProtected |= skipped.isProtected;
    }
    return !skipsProtected || !grid.CrossesForcedWalkable(from, stretch.back().place);
}

std::vector<Vec2> TakeShortcuts(std::span<const OutlinePoint> rest, const PathFloodGrid& grid) {
    std::vector<Vec2> corners = {rest.front().place};
    while (rest.size() > 1) {
        size_t end = 1;
        for (size_t trial = 2; trial < rest.size() && trial <= end + kMostRejections; ++trial)
            if (IsShortcut(rest.first(trial + 1), grid)) end = trial;
        rest = rest.subspan(end);

        Vec2 next = rest.front().place, last = corners.back();
        if (next == last) continue;
        const bool isStraight = corners.size() > 1 && Vec2Cross(last - corners.end()[-2], next - last) == 0;
        if (isStraight) corners.pop_back();
        corners.push_back(next);
    }
    return corners;
}

// Cuts off the tips of sharp corners, so that nobody gets stuck there. A tip moves back along the longer side of its
// corner. The corner where the outline begins and ends stays as it is, as on the server.
void BluntSpikes(std::span<Vec2> corners) {
    constexpr float kSharp = 0.75f;                 // the squared cosine of 30°
    constexpr float kSharpWhenShort = 0.49999997f;  // the squared cosine of 45°, with its rounding error
    for (size_t i = 1; i + 1 < corners.size(); ++i) {
        Vec2 back = corners[i - 1] - corners[i], ahead = corners[i + 1] - corners[i];
        float dot = Vec2Dot(back, ahead), backSq = Vec2Dot(back, back), aheadSq = Vec2Dot(ahead, ahead);
        float sharp = std::min(backSq, aheadSq) <= kCellDiagonalSq ? kSharpWhenShort : kSharp;
        if (dot <= 0 || dot * dot / (backSq * aheadSq) <= sharp) continue;
        Vec2 tip = corners[i] + (aheadSq < backSq ? back * (dot / backSq) : ahead * (dot / aheadSq));
        corners[i] = {MathRound(tip.x), MathRound(tip.y)};
    }
}

void AppendSimplified(const Outline& outline, const PathFloodGrid& grid, std::vector<PathSegment>& segments) {
    constexpr size_t kTriangle = 4;  // three points, and the first again at the end
    std::vector<Vec2> corners = TakeShortcuts(outline, grid);
    if (corners.size() < kTriangle) return;
    BluntSpikes(corners);
    corners.erase(std::unique(corners.begin(), corners.end()), corners.end());
    if (corners.size() < kTriangle) return;
    for (size_t i = 1; i < corners.size(); ++i) segments.push_back(PathSegment::Between(corners[i - 1], corners[i]));
}

}  // namespace

bool PathFloodOutline(const PathSources& sources, std::span<const Vec2> seeds, std::vector<PathSegment>& segments) {
    PathFloodGrid grid(sources);
    for (size_t i = 0; i + 1 < sources.portalEnds.size(); i += 2)
        grid.ForceWalkableAlong(sources.portalEnds[i], sources.portalEnds[i + 1]);
    for (Vec2 seed : seeds) {
        if (!grid.Contains(seed)) {
            LogPrintf(kLogProblem, "Failed to build path maps: the seed at (%g, %g) lies outside the map", seed.x,
                      seed.y);
            return false;
        }
        grid.ForceWalkableAt(seed);
    }
    grid.BlockBorder();

    // Each seed's outlines include what earlier seeds reached. These repeats are dropped later, but they affect the
    // shuffle, and with it the checksum, which has to match the server's.
    for (Vec2 seed : seeds) {
        grid.Flood(seed);
        for (const Outline& outline : grid.Trace()) AppendSimplified(outline, grid, segments);
    }
    // Shuffles the segments, so that the graph that finds points stays shallow. Each one can be swapped with any other,
    // so not all orders are equally likely. The server shuffles in the same way, and the checksum depends on the order.
    RandomPm random;
    RandomSeed(random, 0);
    for (size_t i = segments.size(); i-- > 0;) std::swap(segments[i], segments[RandomNext(random) % segments.size()]);
    return true;
}

}  // namespace IPath
