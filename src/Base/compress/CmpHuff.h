// Codes for the symbols of a block: the more often a symbol occurs, the fewer bits it takes. The stream carries only
// the lengths, from which both sides derive the same code: in the order of length, then of number, the symbols take
// their values from all ones downwards.
#pragma once

#include <span>

#include "Base/compress/CmpBits.h"
#include "Base/rtl/Array.h"

constexpr uint32_t kCmpMaxCodeLength = 31;

// The symbols that have a code, in the order of their codes.
struct CmpOrder {
    explicit CmpOrder(std::span<const uint8_t> lengths);

    Array<uint16_t> symbols;
    uint32_t counts[kCmpMaxCodeLength + 1] = {};  // of symbols by length; none has length 0
};

class CmpEncoder {
public:
    // The best code for symbols that occur this often, and its table into the stream.
    CmpEncoder(std::span<const uint32_t> frequencies, CmpWriter& writer);
    explicit CmpEncoder(std::span<const uint8_t> lengths);

    void Write(CmpWriter& writer, uint32_t symbol) const {
        writer.Write(m_codes[symbol].value, m_codes[symbol].length);
    }

private:
    struct Code {
        uint32_t value;
        uint32_t length;
    };
    Array<Code> m_codes;
};

class CmpDecoder {
public:
    static constexpr uint32_t kCorrupt = 0xFFFF;  // no table has so many symbols

    // Reads a table. Of one that makes no sense nothing is left, and every symbol reads as 0: the checksum will tell.
    explicit CmpDecoder(CmpReader& reader);
    explicit CmpDecoder(std::span<const uint8_t> lengths) { Build(lengths); }

    uint32_t Read(CmpReader& reader) const {
        Entry entry = m_direct[reader.Peek() >> (32 - kDirectBits)];
        if (entry.length > kDirectBits) [[unlikely]]
            entry = FindLong(reader.Peek());
        reader.Skip(entry.length);
        return entry.symbol;
    }

private:
    static constexpr uint32_t kDirectBits = 10;

    void Build(std::span<const uint8_t> lengths);

    struct Entry {
        uint16_t symbol;
        uint16_t length;
    };
    Entry FindLong(uint32_t bits) const;

    struct Range {        // the codes of one length above kDirectBits
        uint32_t lowest;  // at the top of a word
        uint32_t index;   // of its symbol
        uint32_t length;
    };
    Entry m_direct[1 << kDirectBits];  // by the next bits of the stream
    Range m_ranges[kCmpMaxCodeLength - kDirectBits];
    uint32_t m_rangeCount = 0;
    uint32_t m_lowest = 0;  // below it no code is in use
    Array<uint16_t> m_symbols;
};
