// The bits of a compressed stream. They fill little-endian 32-bit words from the most significant bit down.
#pragma once

#include <cstring>
#include <span>

#include "Base/rtl/Types.h"

class CmpReader {
public:
    // Bytes that don't fill a whole word are ignored; beyond the last word all bits are 0.
    explicit CmpReader(std::span<const uint8_t> data)
        : m_next(data.data()), m_end(data.data() + data.size() / 4 * 4), m_bits(uint64_t(NextWord()) << 32) {
        m_bits |= NextWord();
    }

    uint32_t Peek() const { return uint32_t(m_bits >> 32); }  // the next 32 bits
    void Skip(uint32_t count) {                               // up to 31 bits
        m_bits <<= count;
        m_used += count;
        if (m_used >= 32) {
            m_used -= 32;
            m_bits |= uint64_t(NextWord()) << m_used;
        }
    }
    uint32_t Read(uint32_t count) {  // up to 31 bits
        // Shifts in two steps, because a single shift can't remove all 32 bits if `count` is 0.
        uint32_t value = Peek() >> 1 >> (31 - count);
        Skip(count);
        return value;
    }

private:
    uint32_t NextWord() {
        if (m_next == m_end) return 0;
        uint32_t word;
        memcpy(&word, m_next, 4);
        m_next += 4;
        return word;
    }

    const uint8_t* m_next;
    const uint8_t* m_end;
    uint64_t m_bits;      // the highest bit comes next
    uint32_t m_used = 0;  // how many bits of the latest word are already in the upper half of m_bits
};

class CmpWriter {
public:
    explicit CmpWriter(std::span<uint8_t> out) : m_out(out) {}

    void Write(uint32_t value, uint32_t count) {  // up to 31 bits
        m_bits = m_bits << count | value;
        m_count += count;
        if (m_count >= 32) {
            m_count -= 32;
            WriteWord(uint32_t(m_bits >> m_count));
        }
    }
    void Finish() {
        if (m_count) WriteWord(uint32_t(m_bits << (32 - m_count)));
    }
    // Whether there is no room for another word. Further bits are then dropped, and the data is stored uncompressed:
    // packing would save 3 bytes at most.
    bool IsFull() const { return m_out.size() - m_size < 4; }
    size_t BytesWritten() const { return m_size; }

private:
    void WriteWord(uint32_t word) {
        if (IsFull()) return;
        memcpy(&m_out[m_size], &word, 4);
        m_size += 4;
    }

    std::span<uint8_t> m_out;
    size_t m_size = 0;
    uint64_t m_bits = 0;
    uint32_t m_count = 0;
};
