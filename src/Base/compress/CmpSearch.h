// The searches of the encoder: where do the next bytes stand already? Candidates are the places whose first bytes have
// the same hash, the latest first. A search ends with the 255th of them; once it holds a good match, it ends before the
// next candidate whose number is a multiple of 64. These limits show in every packed file.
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
    uint32_t goodLength;  // longer is good
};
constexpr CmpSearchLimits kCmpWindowLimits{3, 258, 9};
constexpr CmpSearchLimits kCmpReferenceLimits{6, 261, 12};

// The last 32 KB of the data itself.
class CmpWindow {
public:
    explicit CmpWindow(std::span<const uint8_t> from);

    // The longest match, if it is longer than `longerThan`. Ask in ascending order of places.
    CmpMatch Find(uint32_t at, uint32_t longerThan);

private:
    void Enter();
    uint32_t RarestGroup(uint32_t at, uint32_t length) const;
    CmpMatch FindLong(uint32_t at, uint32_t longerThan) const;
    CmpMatch FindShortest(uint32_t at) const;

    struct Tables;
    static Tables& ThreadTables();

    std::span<const uint8_t> m_from;
    uint32_t m_entered = 0;  // places before this one are in the tables
    Tables& m_tables;
    uint32_t m_start;  // where the data begins in the count of all places that the tables have ever seen
};

// All of the reference.
class CmpReference {
public:
    explicit CmpReference(std::span<const uint8_t> reference);

    CmpMatch Find(std::span<const uint8_t> from, uint32_t at) const;

private:
    std::span<const uint8_t> m_reference;
    std::vector<int32_t> m_latest;  // place by the hash of its first six bytes, -1: none
    std::vector<int32_t> m_previous;
};
