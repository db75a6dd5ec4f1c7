#include "Engine/Controls/CtlEditLines.h"

#include <algorithm>

CtlEditLines::CtlEditLines(std::vector<uint32_t> starts, uint32_t length, uint32_t page)
    : m_starts(std::move(starts)), m_length(length), m_page(std::max(page, 1u)) {
    EdCheck(!m_starts.empty() && m_starts[0] == 0);
}

// A line ends with the blank or line feed at which it was broken. The position after that is already on the next line.
// If the box is too narrow for a single letter, a line can also be empty.
uint32_t CtlEditLines::End(uint32_t line) const {
    return line + 1 < Count() ? std::max(Start(line), NextStart(line) - 1) : m_length;
}

uint32_t CtlEditLines::LineOf(uint32_t place) const {
    return uint32_t(std::ranges::upper_bound(m_starts, place) - m_starts.begin()) - 1;
}

uint32_t CtlEditLines::SeenEnd(uint32_t first) const { return std::min(first + m_page, Count()); }

uint32_t CtlEditLines::FirstAfterScroll(uint32_t first, int64_t lines) const {
    return uint32_t(std::clamp<int64_t>(first + lines, 0, LastFirst()));
}

uint32_t CtlEditLines::FirstToShow(uint32_t first, uint32_t line) const {
    if (line < first) return line;
    return line < first + m_page ? first : line + 1 - m_page;
}
