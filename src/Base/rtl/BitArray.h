// A set of small numbers, one bit each. Only the words up to the highest number are stored; all bits beyond them are
// clear.
#pragma once

#include "Base/rtl/Array.h"

constexpr uint32_t kNoBit = 0xFFFFFFFF;

class BitArray {
public:
    bool IsEmpty() const { return m_words.IsEmpty(); }
    const Array<uint32_t>& Words() const { return m_words; }  // the last one is never 0

    bool Get(uint32_t bit) const { return bit / 32 < m_words.Count() && m_words[bit / 32] >> bit % 32 & 1; }
    void Set(uint32_t bit) { WriteBits(bit, 1, 1); }
    void Reset(uint32_t bit) { WriteBits(bit, 1, 0); }
    void WriteBits(uint32_t first, uint32_t count, uint32_t value);  // sets up to 32 bits to those of `value`
    void Or(const BitArray& other);
    void AssignBytes(const void* bytes, uint32_t size);
    void Clear() { m_words.Clear(); }

    // Return the first set or clear bit at or after `from`. kNoBit: there is none in the stored words.
    uint32_t FindNext(uint32_t from) const;
    uint32_t FindNextClear(uint32_t from) const;

private:
    void Trim();

    Array<uint32_t> m_words;
};
