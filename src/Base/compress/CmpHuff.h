// Canonical Huffman codes for the symbols of a block. The stream contains only the lengths of the codes, from which
// both sides derive the codes themselves. The codes are in the order of their length, then of their symbol, and count
// down from all ones.
#pragma once

#include <span>

#include "Base/compress/CmpBits.h"
#include "Base/rtl/Array.h"

constexpr uint32_t kCmpMaxCodeLength = 31;

// The symbols that have a code, in the order of their codes.
struct CmpOrder {
    explicit CmpOrder(std::span<const uint8_t> lengths);

    Array<uint16_t> symbols;
    // The number of codes of each length. Symbols without a code aren't counted.
    uint32_t counts[kCmpMaxCodeLength + 1] = {};
};

class CmpEncoder {
public:
    // Makes the best code for symbols with these frequencies, and writes its table to `writer`.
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
    static constexpr uint32_t kCorrupt = 0xFFFF;  // larger than any symbol

    // Reads the code lengths from the stream. If they are invalid, every symbol is read as 0, and the caller's checksum
    // finds the damage.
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

    struct Range {        // the codes of one length, which is above kDirectBits
        uint32_t lowest;  // the lowest code of this length, in the top bits of a word
        uint32_t index;   // the index in m_symbols of the symbol with this code
        uint32_t length;
    };
    Entry m_direct[1 << kDirectBits];  // indexed by the next kDirectBits bits of the stream
    Range m_ranges[kCmpMaxCodeLength - kDirectBits];
    uint32_t m_rangeCount = 0;
    uint32_t m_lowest = 0;  // the lowest code of all, in the top bits of a word
    Array<uint16_t> m_symbols;
};
