// Tells where a new segment meets those that came before it: the decomposition can't take segments that cross.
// All comparisons are exact.
#pragma once

#include <deque>

#include "Engine/Path/PathSegment.h"

namespace IPath {

struct Cut {
    double t;  // 0 at the segment's upper end, 1 at its lower
    Point point;
    bool isNew;              // false: an earlier segment ends there
    bool isCovered = false;  // up to here from the cut before, the segment lies on earlier ones
};

class CBsp {
public:
    // The cuts from the top down, its ends among them, but none within a stretch that earlier segments cover. None at
    // all if they cover the whole. The answer holds until the next insertion.
    std::span<const Cut> Insert(const PathSegment& segment);

private:
    struct BspNode {
        PathSegment segment;
        BspNode* children[2] = {};
    };
    struct RangeEntry {
        double low, high;
    };

    void Visit(BspNode& node, const PathSegment& segment);
    bool Meet(const PathSegment& earlier, const PathSegment& segment);
    void Overlap(const PathSegment& earlier, const PathSegment& segment);
    void Cover(RangeEntry range);
    bool IsCovered(double from, double to) const;
    void SortCuts();

    std::deque<BspNode> m_nodes;  // the root first
    // Of one insertion.
    std::vector<BspNode*> m_toVisit;
    std::vector<BspNode**> m_openSlots;
    std::vector<Cut> m_cuts;  // until sorted, the upper and the lower end come first
    std::vector<RangeEntry> m_covered;
};

}  // namespace IPath
