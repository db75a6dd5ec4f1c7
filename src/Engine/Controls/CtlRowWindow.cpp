#include "Engine/Controls/CtlRowWindow.h"

#include <algorithm>

namespace {

constexpr float kTolerance = 0.25f;  // a row still counts as visible if this much of it is cut off, in frame units

}  // namespace

// Returns the `first` with which row `end` is the first one after the page. A page has at least one row.
uint32_t CtlRowWindow::FirstOfPageBefore(uint32_t end) const {
    float used = HeaderHeight() - m_gap;  // the first row has no gap before it
    uint32_t row = end;
    while (row > m_headerCount) {
        used += m_heights[row - 1] + m_gap;
        if (used > m_room + kTolerance && row < end) break;
        --row;
    }
    return row > m_headerCount ? row - m_headerCount : 0;
}

uint32_t CtlRowWindow::LastPageRowCount() const {
    const uint32_t start = std::min(Count(), LastFirst() + m_headerCount);
    return std::max(Count() - start, 1u);
}

uint32_t CtlRowWindow::SeenEnd(uint32_t first) const {
    const uint32_t start = first + m_headerCount;
    float used = HeaderHeight() - m_gap;
    uint32_t row = start;
    for (; row < Count(); ++row) {
        used += m_heights[row] + m_gap;
        if (used > m_room + kTolerance && row > start) break;
    }
    return std::min(row, Count());
}

uint32_t CtlRowWindow::FirstToShow(uint32_t first, uint32_t row) const {
    if (row < first + m_headerCount) return row > m_headerCount ? row - m_headerCount : 0;
    return row < SeenEnd(first) ? first : FirstOfPageBefore(row + 1);
}

float CtlRowWindow::Start(uint32_t first, uint32_t row) const {
    if (row < m_headerCount) return 0;
    float start = HeaderHeight();
    for (uint32_t before = first + m_headerCount; before < row; ++before) start += m_heights[before] + m_gap;
    return start;
}

// The gap between two rows counts as part of the second one.
int32_t CtlRowWindow::RowAt(uint32_t first, float distanceFromEdge) const {
    if (distanceFromEdge <= 0 || distanceFromEdge > m_room) return -1;
    if (m_headerCount && distanceFromEdge <= m_heights[0]) return 0;
    float end = HeaderHeight() - m_gap;
    for (uint32_t row = first + m_headerCount; row < SeenEnd(first); ++row) {
        end += m_gap + m_heights[row];
        if (distanceFromEdge <= end) return int32_t(row);
    }
    return -1;
}
