// A BSP tree that finds where a new segment meets the earlier ones, because the decomposition can't handle segments
// that cross. All comparisons are exact.
#pragma once

#include <deque>

#include "Engine/Path/PathSegment.h"

namespace IPath {

struct CutPoint {
    double t;  // 0 at the segment's upper end, 1 at its lower end
    Point point;
    bool isNewVertex;        // false: an earlier segment ends there
    bool isCovered = false;  // the stretch from the previous cut to this one lies on earlier segments
};

class CBsp {
public:
    // Returns the cuts from the top down, including the segment's ends. There are none inside a stretch that earlier
    // segments cover, and none at all if they cover the whole segment. The result is valid until the next insertion.
    std::span<const CutPoint> Insert(const PathSegment& segment);

private:
    struct BspNode {
        PathSegment segment;
        BspNode *right = nullptr, *left = nullptr;  // the later segments on either side
    };
    struct RangeEntry {
        double low, high;  // like CutPoint::t
    };

    void CutByNodeAndDescend(BspNode& node, const PathSegment& segment);
    bool CutByEarlier(const PathSegment& earlier, const PathSegment& segment);
    void Overlap(const PathSegment& earlier, const PathSegment& segment);
    void Cover(RangeEntry range);
    bool IsCovered(double from, double to) const;
    void SortAndFilterCutPoints();

    std::deque<BspNode> m_nodes;  // the root first
    // Used during an insertion.
    std::vector<BspNode*> m_toVisit;
    std::vector<BspNode**> m_openSlots;  // the null children in whose place the segment belongs
    std::vector<CutPoint> m_cutPoints;   // until SortAndFilterCutPoints, the upper and the lower end come first
    std::vector<RangeEntry> m_covered;
};

}  // namespace IPath
