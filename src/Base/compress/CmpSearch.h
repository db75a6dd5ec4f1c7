// The searches of the encoder, for earlier copies of the next bytes. The candidates are the positions whose first bytes
// have the same hash, the latest first. A search looks at up to 255 of them. Once it has a good match, it stops before
// the next candidate whose number is a multiple of 64. Packed files depend on these limits to the last byte.
#pragma once

#include <span>
#include <vector>

#include "Base/rtl/Types.h"

struct CmpMatch {
    uint32_t length = 0;  // 0: none
    uint32_t position = 0;
};

struct CmpSearchLimits {
    uint32_t minLength;
    uint32_t maxLength;
    uint32_t goodLength;  // after a longer match than this, the search soon ends
};
constexpr CmpSearchLimits kCmpWindowLimits{3, 258, 9};
constexpr CmpSearchLimits kCmpReferenceLimits{6, 261, 12};

// Finds earlier copies in the last 32 KB of the data that is being packed.
class CmpWindow {
public:
    explicit CmpWindow(std::span<const uint8_t> from);

    // Returns the longest match, if it is longer than `longerThan`. Positions must be searched in ascending order.
    CmpMatch Find(uint32_t at, uint32_t longerThan);

private:
    void Enter();
    uint32_t RarestGroupOffset(uint32_t at, uint32_t length) const;
    CmpMatch FindLong(uint32_t at, uint32_t longerThan) const;
    CmpMatch FindShortest(uint32_t at) const;

    struct Tables;
    static Tables& ThreadTables();

    std::span<const uint8_t> m_from;
    uint32_t m_entered = 0;  // positions before this one are in the tables
    Tables& m_tables;
    uint32_t m_startInTables;  // the position in the tables at which this data begins
};

// Finds copies in the reference, such as the previous version of the same file.
class CmpReference {
public:
    explicit CmpReference(std::span<const uint8_t> reference);

    CmpMatch Find(std::span<const uint8_t> from, uint32_t at) const;

private:
    std::span<const uint8_t> m_reference;
    std::vector<int32_t> m_latest;    // the latest position for each hash of six bytes; -1: none
    std::vector<int32_t> m_previous;  // for each position, the previous position with the same hash
};
