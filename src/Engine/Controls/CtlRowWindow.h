// Which rows of a list can be seen. Rows have heights of their own; a header stays in its place. `first` is the first
// row that is seen behind the header, as if there were none.
#pragma once

#include <vector>

#include "Base/rtl/Types.h"

class CtlRowWindow {
public:
    CtlRowWindow(std::vector<float> heights, bool hasHeader, float gap, float room)
        : m_heights(std::move(heights)), m_header(hasHeader), m_gap(gap), m_room(room) {}

    uint32_t LastFirst() const { return FirstFor(Count()); }  // of the last page, which is full
    uint32_t Page() const;                                    // how many rows that page has
    uint32_t End(uint32_t first) const;                       // behind the last row that is seen
    uint32_t Show(uint32_t first, uint32_t row) const;        // scrolls no farther than it must

    // Lengths from the edge where the rows begin.
    float Start(uint32_t first, uint32_t row) const;
    float Height(uint32_t row) const { return m_heights[row]; }
    int32_t RowAt(uint32_t first, float length) const;  // -1: none

private:
    uint32_t Count() const { return uint32_t(m_heights.size()); }
    uint32_t FirstFor(uint32_t end) const;

    std::vector<float> m_heights;
    uint32_t m_header;
    float m_gap, m_room;
};
