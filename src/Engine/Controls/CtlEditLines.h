// The lines of a text that is longer than its box: where the caret can go on them, and which of them are seen.
#pragma once

#include <vector>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Types.h"

class CtlEditLines {
public:
    // Where each line starts; how many of them the box can show.
    CtlEditLines(std::vector<uint32_t> starts, uint32_t length, uint32_t page);

    uint32_t Count() const { return uint32_t(m_starts.size()); }
    uint32_t Page() const { return m_page; }
    uint32_t Start(uint32_t line) const { return m_starts[line]; }
    uint32_t Next(uint32_t line) const { return line + 1 < Count() ? m_starts[line + 1] : m_length; }
    uint32_t End(uint32_t line) const;  // the last place of the caret that isn't on the next line
    uint32_t LineOf(uint32_t place) const;

    // By the first line that is seen.
    uint32_t LastFirst() const { return Count() > m_page ? Count() - m_page : 0; }
    uint32_t SeenEnd(uint32_t first) const;                // the line after the last one that is seen
    uint32_t Scroll(uint32_t first, int64_t lines) const;  // as far as there are some
    uint32_t Show(uint32_t first, uint32_t line) const;    // scrolls no farther than it must

private:
    std::vector<uint32_t> m_starts;
    uint32_t m_length, m_page;
};
