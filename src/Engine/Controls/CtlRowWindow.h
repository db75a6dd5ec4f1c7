// Works out which rows of a list are visible. Each row has its own height, and a header always stays in place. `first`
// is the first visible row below the header, counted without the header.
#pragma once

#include <vector>

#include "Base/rtl/Types.h"

class CtlRowWindow {
public:
    CtlRowWindow(std::vector<float> heights, bool hasHeader, float gap, float room)
        : m_heights(std::move(heights)), m_headerCount(hasHeader ? 1 : 0), m_gap(gap), m_room(room) {}

    uint32_t LastFirst() const { return FirstOfPageBefore(Count()); }  // `first` for the last page
    uint32_t LastPageRowCount() const;
    uint32_t SeenEnd(uint32_t first) const;  // the row after the last visible one
    // Returns the `first` that brings `row` into view, and is nearest to the given one.
    uint32_t FirstToShow(uint32_t first, uint32_t row) const;

    // Distances are measured from the edge where the rows begin: the top, or the bottom of a reversed list.
    float Start(uint32_t first, uint32_t row) const;
    float Height(uint32_t row) const { return m_heights[row]; }
    int32_t RowAt(uint32_t first, float distanceFromEdge) const;  // -1: none

private:
    uint32_t Count() const { return uint32_t(m_heights.size()); }
    float HeaderHeight() const { return m_headerCount ? m_heights[0] : 0; }
    uint32_t FirstOfPageBefore(uint32_t end) const;

    std::vector<float> m_heights;
    uint32_t m_headerCount;
    float m_gap, m_room;
};
