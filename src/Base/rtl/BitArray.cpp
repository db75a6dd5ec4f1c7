#include "Base/rtl/BitArray.h"

#include <bit>

namespace {

// Finds the next set bit or, if `flip` is all ones, the next clear one.
uint32_t FindBit(const Array<uint32_t>& words, uint32_t from, uint32_t flip) {
    uint32_t mask = ~0u << from % 32;
    for (uint32_t i = from / 32; i < words.Count(); ++i, mask = ~0u)
        if (uint32_t word = (words[i] ^ flip) & mask) return 32 * i + uint32_t(std::countr_zero(word));
    return kNoBit;
}

}  // namespace

void BitArray::WriteBits(uint32_t first, uint32_t count, uint32_t value) {
    EdCheck(count <= 32 && uint64_t(value) >> count == 0);
    uint64_t mask = ((uint64_t(1) << count) - 1) << first % 32;
    uint64_t bits = uint64_t(value) << first % 32;
    for (uint32_t i = first / 32; mask; ++i, mask >>= 32, bits >>= 32) {
        if (i >= m_words.Count()) {
            if (!bits) break;  // bits beyond the stored words are clear already
            m_words.SetCount(i + 1);
        }
        m_words[i] = (m_words[i] & ~uint32_t(mask)) | uint32_t(bits);
    }
    Trim();
}

void BitArray::Or(const BitArray& other) {
    if (m_words.Count() < other.m_words.Count()) m_words.SetCount(other.m_words.Count());
    for (uint32_t i = 0; i < other.m_words.Count(); ++i) m_words[i] |= other.m_words[i];
}

void BitArray::AssignBytes(const void* bytes, uint32_t size) {
    m_words.Clear();
    uint32_t count = size / 4;
    if (size % 4 != 0) ++count;
    m_words.SetCount(count);
    MemCopy(m_words.Data(), bytes, size);
    Trim();
}

uint32_t BitArray::FindNext(uint32_t from) const { return FindBit(m_words, from, 0); }
uint32_t BitArray::FindNextClear(uint32_t from) const { return FindBit(m_words, from, ~0u); }

void BitArray::Trim() {
    while (!m_words.IsEmpty() && !m_words.Last()) m_words.RemoveLast();
}
