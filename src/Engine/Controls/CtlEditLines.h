// The lines of a text in an edit box: where the caret can be on them, and which of them are visible.
#pragma once

#include <vector>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Types.h"

class CtlEditLines {
public:
    // `starts` has the position where each line begins. `page` is the number of lines that the box can show.
    CtlEditLines(std::vector<uint32_t> starts, uint32_t length, uint32_t page);

    uint32_t Count() const { return uint32_t(m_starts.size()); }
    uint32_t Page() const { return m_page; }
    uint32_t Start(uint32_t line) const { return m_starts[line]; }
    uint32_t NextStart(uint32_t line) const { return line + 1 < Count() ? m_starts[line + 1] : m_length; }
    uint32_t End(uint32_t line) const;  // the last position of the caret on this line
    uint32_t LineOf(uint32_t place) const;

    // `first` is the first visible line. FirstAfterScroll and FirstToShow return a new one.
    uint32_t LastFirst() const { return Count() > m_page ? Count() - m_page : 0; }  // `first` for the last page
    uint32_t SeenEnd(uint32_t first) const;                          // the line after the last visible one
    uint32_t FirstAfterScroll(uint32_t first, int64_t lines) const;  // stops at the ends of the text
    uint32_t FirstToShow(uint32_t first, uint32_t line) const;       // scrolls only as far as needed to show `line`

private:
    std::vector<uint32_t> m_starts;
    uint32_t m_length, m_page;
};
