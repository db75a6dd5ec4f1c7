// Reads the bit fields of the delivered terrain, the highest bit of each byte first. Beyond the end it reads zeros.
#pragma once

#include <algorithm>

#include "Base/rtl/ByteCursor.h"

class TrnBitStore {
public:
    explicit TrnBitStore(ByteCursor bytes) : m_bytes(bytes) {}

    uint32_t Peek(uint32_t bits) const {  // 1 to 31
        // The next 5 bytes contain all of the bits, wherever in the first byte these begin.
        constexpr size_t kBytes = 5;
        const size_t first = m_bit / 8;
        uint64_t window = 0;
        for (size_t i = first; i < first + kBytes; ++i) window = window << 8 | (i < m_bytes.size() ? m_bytes[i] : 0);
        const uint64_t fromFirstBit = window << (64 - 8 * kBytes + m_bit % 8);
        return uint32_t(fromFirstBit >> (64 - bits));
    }
    uint32_t Read(uint32_t bits) {
        const uint32_t value = Peek(bits);
        Skip(bits);
        return value;
    }
    void Skip(uint32_t bits) { m_bit += bits; }
    void AlignToByte() { m_bit = (m_bit + 7) / 8 * 8; }

    bool IsExhausted() const { return m_bit >= m_bytes.size() * 8; }
    // Returns more than the size of the data if bits beyond the end were read.
    size_t BytesRead() const { return (m_bit + 7) / 8; }

private:
    ByteCursor m_bytes;
    size_t m_bit = 0;
};
