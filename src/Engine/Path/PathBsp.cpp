#include "Engine/Path/PathBsp.h"

#include <algorithm>
#include <cmath>

namespace IPath {

std::span<const CutPoint> CBsp::Insert(const PathSegment& segment) {
    m_cutPoints = {{.t = 0, .point = segment.upper, .isNewVertex = true},
                   {.t = 1, .point = segment.lower, .isNewVertex = true}};
    if (m_nodes.empty()) {
        m_nodes.push_back({segment});
        return m_cutPoints;
    }
    m_covered.clear();
    m_openSlots.clear();
    for (m_toVisit = {&m_nodes.front()}; !m_toVisit.empty();) {
        BspNode* node = m_toVisit.back();
        m_toVisit.pop_back();
        CutByNodeAndDescend(*node, segment);
    }
    if (IsCovered(0, 1)) return {};
    SortAndFilterCutPoints();
    // The segment gets a node in each part of the tree that it reaches. The nodes leave out ends that earlier segments
    // cover. Pointers to nodes stay valid, because m_nodes is a deque.
    for (BspNode** slot : m_openSlots)
        *slot = &m_nodes.emplace_back(BspNode{{m_cutPoints.front().point, m_cutPoints.back().point}});
    return m_cutPoints;
}

void CBsp::CutByNodeAndDescend(BspNode& node, const PathSegment& segment) {
    const bool straddles = CutByEarlier(node.segment, segment);
    const double upper = node.segment.RightOf(segment.upper), lower = node.segment.RightOf(segment.lower);
    const bool isOnLeft = upper < 0 && lower < 0;
    const bool isOnRight = upper > 0 && lower > 0;
    auto descend = [&](BspNode*& child) {
        if (child)
            m_toVisit.push_back(child);
        else
            m_openSlots.push_back(&child);
    };
    // Rounding can put both ends of a segment that straddles the line on the same side.
    if (straddles || !isOnLeft) descend(node.right);
    if (straddles || !isOnRight) descend(node.left);
}

// Adds the cuts where the two segments meet. Returns true if `segment` straddles the line through `earlier`.
bool CBsp::CutByEarlier(const PathSegment& earlier, const PathSegment& segment) {
    double cross = earlier.Dy() * segment.Dx() - earlier.Dx() * segment.Dy();
    if (cross == 0) {
        const bool isOnSameLine =
            (earlier.lower.x - segment.upper.x) * segment.Dy() == (earlier.lower.y - segment.upper.y) * segment.Dx();
        if (isOnSameLine) Overlap(earlier, segment);
        return false;
    }
    Point between = {segment.upper.x - earlier.upper.x, segment.upper.y - earlier.upper.y};
    double t = (between.y * earlier.Dx() - between.x * earlier.Dy()) / cross;
    double onEarlier = (between.y * segment.Dx() - between.x * segment.Dy()) / cross;
    const bool isAtEndOfEarlier = onEarlier == 0 || onEarlier == 1;
    if (isAtEndOfEarlier && t == 0) m_cutPoints[0].isNewVertex = false;  // the upper end
    if (isAtEndOfEarlier && t == 1) m_cutPoints[1].isNewVertex = false;  // the lower end
    if (!(t > 0 && t < 1)) return false;
    // Uses the exact corner of the earlier segment: a point computed from t could be slightly off.
    if (isAtEndOfEarlier)
        m_cutPoints.push_back({.t = t, .point = onEarlier == 0 ? earlier.upper : earlier.lower, .isNewVertex = false});
    // A cut by a horizontal wall gets the exact y of that wall. If the cut were slightly beside the wall, characters
    // could slip through the gap.
    Point crossing = segment.At(t);
    if (earlier.Dy() == 0) crossing.y = earlier.upper.y;
    if (onEarlier > 0 && onEarlier < 1) m_cutPoints.push_back({.t = t, .point = crossing, .isNewVertex = true});
    return true;
}

void CBsp::Overlap(const PathSegment& earlier, const PathSegment& segment) {
    for (CutPoint& end : std::span(m_cutPoints).first(2))
        if (end.point == earlier.upper || end.point == earlier.lower) end.isNewVertex = false;
    const bool isSteep = std::abs(segment.Dy()) >= std::abs(segment.Dx());  // avoids a division by 0
    auto cutAt = [&](Point point) {
        const double t =
            isSteep ? (point.y - segment.upper.y) / segment.Dy() : (point.x - segment.upper.x) / segment.Dx();
        return CutPoint{.t = t, .point = point, .isNewVertex = false};
    };
    CutPoint first = cutAt(earlier.upper), last = cutAt(earlier.lower);
    if (last.t < first.t) std::swap(first, last);
    for (const CutPoint& cut : {first, last})
        if (cut.t > 0 && cut.t < 1) m_cutPoints.push_back(cut);
    if (last.t > 0 && first.t < 1) Cover({first.t, last.t});
}

// Adds a range, and merges it with all ranges that it overlaps or touches.
void CBsp::Cover(RangeEntry range) {
    RangeEntry merged = range;
    std::erase_if(m_covered, [&](RangeEntry other) {
        if (other.high < range.low || other.low > range.high) return false;
        merged = {std::min(merged.low, other.low), std::max(merged.high, other.high)};
        return true;
    });
    m_covered.push_back(merged);
}

bool CBsp::IsCovered(double from, double to) const {
    return std::ranges::any_of(m_covered, [&](RangeEntry range) { return range.low <= from && range.high >= to; });
}

// Removes the cuts inside covered stretches, and all but one at each place. Also sets CutPoint::isCovered.
void CBsp::SortAndFilterCutPoints() {
    std::erase_if(m_cutPoints, [&](const CutPoint& cut) {
        return std::ranges::any_of(m_covered,
                                   [&](RangeEntry range) { return range.low < cut.t && cut.t < range.high; });
    });
    // Of several cuts at the same place, only one is kept: if possible, one that isn't new.
    std::ranges::stable_sort(m_cutPoints, {}, [](const CutPoint& cut) { return std::pair(cut.t, cut.isNewVertex); });
    auto isSame = [](const CutPoint& a, const CutPoint& b) { return a.t == b.t || a.point == b.point; };
    m_cutPoints.erase(std::unique(m_cutPoints.begin(), m_cutPoints.end(), isSame), m_cutPoints.end());
    for (size_t i = 1; i < m_cutPoints.size(); ++i)
        m_cutPoints[i].isCovered = IsCovered(m_cutPoints[i - 1].t, m_cutPoints[i].t);
}

}  // namespace IPath
