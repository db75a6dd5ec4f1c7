#include "Base/compress/CmpSearch.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <memory>

#include "Base/rtl/HashWords.h"

namespace {

// Candidates are counted from 1. A search leaves out this one, and all after it.
constexpr uint32_t kCandidateEnd = 256;
constexpr uint32_t kGoodMatchStep = 64;  // after a good match, the next multiple of this is the end

constexpr uint32_t kWindowSize = 32768;
constexpr uint32_t kTooFar = kWindowSize + 1;
constexpr uint32_t kStep = 16384;  // how many positions are entered at once
// The size of the tables. They cover the window, and the positions that are entered ahead of a search.
constexpr uint32_t kTableSize = 65536;
constexpr uint32_t kWindowHashes = 32768;
constexpr uint32_t kGroupHashBits = 16, kGroupHashes = 1 << kGroupHashBits;
constexpr uint32_t kReferenceHashes = 262144;
constexpr uint32_t kGroupSize = 4;
// 2^32 divided by the golden ratio. Multiplying by it spreads numbers that are close together.
constexpr uint32_t kGoldenRatio = 2654435769;

template <uint32_t Length>
uint32_t HashAt(const uint8_t* data) {
    uint32_t hash = 0;
    for (uint32_t i = 0; i < Length; ++i) hash += g_hashWords[data[i]];
    return hash;
}

uint32_t GroupAt(const uint8_t* data) {
    uint32_t group;
    memcpy(&group, data, kGroupSize);
    return group;
}

uint32_t CountEqual(const uint8_t* a, const uint8_t* b, uint32_t limit) {
    uint32_t count = 0;
    for (; count + 8 <= limit; count += 8) {
        uint64_t wordA, wordB;
        memcpy(&wordA, a + count, 8);
        memcpy(&wordB, b + count, 8);
        if (wordA != wordB) return count + uint32_t(std::countr_zero(wordA ^ wordB)) / 8;
    }
    while (count < limit && a[count] == b[count]) ++count;
    return count;
}

// A search ends soon after a good match. If `candidate` was that match, returns the number of the first candidate that
// the search leaves out.
uint32_t EndWithGoodMatch(uint32_t candidate) { return (candidate / kGoodMatchStep + 1) * kGoodMatchStep; }

}  // namespace

// Each thread keeps its tables for the next data, whose positions get higher numbers. So old entries are too far back
// to match, and nobody has to clear the tables, which would be slow for small data.
struct CmpWindow::Tables {
    uint32_t next = kTooFar;
    uint32_t latest[kWindowHashes] = {};        // the latest position for each hash of three bytes
    uint32_t latestOfGroup[kGroupHashes] = {};  // the latest position for each hash of a group: four consecutive bytes

    // The arrays below are indexed by the position in the current data. Following the distances from one position to
    // the previous one visits all positions with the same hash. The last distance goes beyond the window.
    uint16_t back[kTableSize] = {};  // the distance to the previous position with the same hash
    // The distance to the previous position with the same group or, if that isn't known, with the same hash.
    uint16_t backToGroup[kTableSize] = {};
    uint16_t number[kTableSize] = {};  // the position's running number among those with the same hash
};

CmpWindow::Tables& CmpWindow::ThreadTables() {
    thread_local std::unique_ptr<Tables> s_tables;
    // Begins again before the positions need more than 32 bits.
    if (!s_tables || s_tables->next > 1u << 31) s_tables = std::make_unique<Tables>();
    return *s_tables;
}

CmpWindow::CmpWindow(std::span<const uint8_t> from)
    : m_from(from), m_tables(ThreadTables()), m_startInTables(m_tables.next) {
    m_tables.next += uint32_t(from.size()) + kTooFar;
}

CmpMatch CmpWindow::Find(uint32_t at, uint32_t longerThan) {
    const uint32_t left = uint32_t(m_from.size()) - at;
    if (left <= std::max(longerThan, kCmpWindowLimits.minLength - 1)) return {};
    if (at + kCmpWindowLimits.maxLength > m_entered) Enter();  // RarestGroupOffset looks that far ahead
    CmpMatch match;
    if (at < m_entered && m_tables.backToGroup[at % kTableSize] <= kWindowSize)
        match = FindLong(at, std::max(longerThan, kCmpWindowLimits.minLength));
    if (match.length == 0 && longerThan < kCmpWindowLimits.minLength) match = FindShortest(at);
    return match;
}

// Enters the next positions into the tables. All chains lead backwards, so later positions don't affect a search.
void CmpWindow::Enter() {
    Tables& tables = m_tables;
    const uint32_t end = uint32_t(std::min<size_t>(m_entered + kStep, m_from.size() + 1 - kGroupSize));
    const uint8_t* data = m_from.data() + m_entered;
    for (uint32_t at = m_entered; at < end; ++at, ++data) {
        const uint32_t group = GroupAt(data);
        uint32_t& latest = tables.latest[HashAt<kCmpWindowLimits.minLength>(data) % kWindowHashes];
        const uint32_t groupHash = group * kGoldenRatio >> (32 - kGroupHashBits);
        uint32_t& latestOfGroup = tables.latestOfGroup[groupHash];
        const uint32_t distance = std::min(m_startInTables + at - latest, kTooFar);
        uint32_t groupDistance = std::min(m_startInTables + at - latestOfGroup, kTooFar);
        // Two groups can have the same hash. If the latest position has a different group, the previous position with
        // this group isn't known, and `distance` is used instead.
        if (groupDistance != kTooFar && GroupAt(data - groupDistance) != group) groupDistance = distance;

        tables.back[at % kTableSize] = uint16_t(distance);
        tables.backToGroup[at % kTableSize] = uint16_t(groupDistance);
        // Without a previous position, this begins with any number: only the differences matter.
        tables.number[at % kTableSize] = uint16_t(tables.number[(at - distance) % kTableSize] + 1);
        latest = latestOfGroup = m_startInTables + at;
    }
    m_entered = end;
}

// Returns the start of the rarest group in the first `length` + 1 bytes: the one whose last occurrence is furthest
// back.
uint32_t CmpWindow::RarestGroupOffset(uint32_t at, uint32_t length) const {
    uint32_t rarest = 0;
    for (uint32_t i = 1; i + kGroupSize <= length + 1; ++i) {
        if (m_tables.backToGroup[(at + i) % kTableSize] > m_tables.backToGroup[(at + rarest) % kTableSize]) rarest = i;
    }
    return rarest;
}

// Finds a match longer than `longerThan`. A candidate for it must contain every group of the next `longerThan` + 1
// bytes. So the search only visits the positions where the rarest of these groups occurs. `number` tells how many
// candidates it has skipped, as these count towards the limit, too.
CmpMatch CmpWindow::FindLong(uint32_t at, uint32_t longerThan) const {
    const uint8_t* const data = m_from.data() + at;
    const uint32_t limit = std::min(uint32_t(m_from.size()) - at, kCmpWindowLimits.maxLength);
    CmpMatch match;
    if (limit <= longerThan) return match;

    // Matches up to `longerThan` aren't returned, but a good one among them ends the search, too.
    uint32_t best = std::min(longerThan, kCmpWindowLimits.goodLength);
    uint32_t end = kCandidateEnd;
    uint32_t group = RarestGroupOffset(at, best);
    uint32_t distance = m_tables.backToGroup[(at + group) % kTableSize];
    for (uint32_t steps = 1; distance <= std::min(at, kWindowSize); ++steps) {
        if (steps == kCandidateEnd) {  // the group is too frequent: visit the candidates themselves, which may be fewer
            if (group == 0) break;
            group = 0;
            steps = 0;
            distance = m_tables.backToGroup[at % kTableSize];
            continue;
        }
        const uint8_t* const other = data - distance;
        const uint32_t position = at + group - distance;
        if (GroupAt(other + group) != GroupAt(data + group)) {
            // Only the hash is the same: its chain leads on to the group.
            distance += m_tables.back[position % kTableSize];
            continue;
        }
        if (other[best] == data[best] && GroupAt(other) == GroupAt(data)) {
            uint32_t length = CountEqual(data, other, limit);
            if (length > best) {
                // The numbers have 16 bits and may have wrapped around in between.
                uint32_t candidate =
                    uint16_t(m_tables.number[at % kTableSize] - m_tables.number[(at - distance) % kTableSize]);
                if (candidate >= end) break;
                if (length > longerThan) match = {length, at - distance};
                if (length > kCmpWindowLimits.goodLength) end = std::min(end, EndWithGoodMatch(candidate));
                // A match too short to be returned was a good one, which has set `end`. More of them don't matter.
                best = std::max(length, longerThan);
                if (best >= limit) break;

                uint32_t rarest = RarestGroupOffset(at, best);
                if (m_tables.backToGroup[(at + rarest) % kTableSize] > distance) {
                    group = rarest;
                    distance = m_tables.backToGroup[(at + rarest) % kTableSize];
                    continue;
                }
            }
        }
        distance += m_tables.backToGroup[position % kTableSize];
    }
    return match;
}

CmpMatch CmpWindow::FindShortest(uint32_t at) const {
    const uint8_t* data = &m_from[at];
    uint32_t distance;
    if (at < m_entered)
        distance = m_tables.back[at % kTableSize];
    else  // the last position with enough bytes isn't entered, because no group begins there
        distance = m_startInTables + at - m_tables.latest[HashAt<kCmpWindowLimits.minLength>(data) % kWindowHashes];
    for (uint32_t candidate = 1; candidate < kCandidateEnd && distance <= kWindowSize; ++candidate) {
        if (memcmp(data, data - distance, kCmpWindowLimits.minLength) == 0)
            return {kCmpWindowLimits.minLength, at - distance};
        distance += m_tables.back[(at - distance) % kTableSize];
    }
    return {};
}

CmpReference::CmpReference(std::span<const uint8_t> reference) : m_reference(reference) {
    if (reference.empty()) return;
    m_latest.assign(kReferenceHashes, -1);
    m_previous.resize(reference.size());
    // Leaves out the last position with enough bytes. Packed files depend on this.
    for (uint32_t at = 0; at + kCmpReferenceLimits.minLength < reference.size(); ++at) {
        int32_t& latest = m_latest[HashAt<kCmpReferenceLimits.minLength>(&reference[at]) % kReferenceHashes];
        m_previous[at] = latest;
        latest = int32_t(at);
    }
}

CmpMatch CmpReference::Find(std::span<const uint8_t> from, uint32_t at) const {
    const uint32_t left = uint32_t(from.size()) - at;
    if (m_latest.empty() || left < kCmpReferenceLimits.minLength) return {};
    const uint8_t* data = &from[at];
    // Leaves out places where any match longer than the best one would end beyond the size of `from`, even if the
    // reference goes on there. Packed files depend on this, too.
    const size_t reach = std::min(from.size(), m_reference.size());
    CmpMatch match;
    uint32_t best = kCmpReferenceLimits.minLength - 1;
    uint32_t end = kCandidateEnd;
    int32_t position = m_latest[HashAt<kCmpReferenceLimits.minLength>(data) % kReferenceHashes];
    for (uint32_t candidate = 1; candidate < end && position >= 0 && best < left;
         ++candidate, position = m_previous[position]) {
        if (position + best >= reach || m_reference[position + best] != data[best]) continue;
        uint32_t limit = std::min({left, uint32_t(m_reference.size()) - position, kCmpReferenceLimits.maxLength});
        uint32_t length = CountEqual(data, &m_reference[position], limit);
        if (length <= best) continue;
        match = {length, uint32_t(position)};
        best = length;
        if (best == kCmpReferenceLimits.maxLength) break;
        if (best > kCmpReferenceLimits.goodLength) end = std::min(end, EndWithGoodMatch(candidate));
    }
    return match;
}
