// A BSP tree that finds where a new segment meets the earlier ones, because the decomposition can't handle segments
// that cross. All comparisons are exact.
#pragma once

#include <deque>

#include "Engine/Path/PathSegment.h"

namespace IPath {

struct Cut {
    double t;  // 0 at the segment's upper end, 1 at its lower end
    Point point;
    bool isNew;              // false: an earlier segment ends at this point
    bool isCovered = false;  // the stretch from the previous cut to this one lies on earlier segments
};

class CBsp {
public:
    // Returns the cuts from the top down, including the segment's ends. A stretch that earlier segments cover has no
    // cuts inside. If earlier segments cover the whole segment, the result is empty. The result is valid until the next
    // insertion.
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

    std::deque<BspNode> m_nodes;  // the first node is the root
    // These members are only used during an insertion.
    std::vector<BspNode*> m_toVisit;
    std::vector<BspNode**> m_openSlots;
    std::vector<Cut> m_cuts;  // until SortCuts, the first two are the segment's upper and lower end
    std::vector<RangeEntry> m_covered;
};

}  // namespace IPath
