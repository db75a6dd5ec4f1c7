#include "Engine/Sound/Mp3/Mp3Huffman.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

#include "Engine/Sound/Mp3/Mp3Codes.inc"

// Codes of up to 8 bits take one look-up. Longer codes take a second one, in a table for their first 8 bits.
class Decoder {
public:
    Decoder() = default;
    // Each code stands for x << 4 | y: its row and its column in the tables.
    Decoder(std::span<const uint16_t> codes, std::span<const uint8_t> lengths, uint32_t columns)
        : m_entries(kFirstEntries) {
        // Adds a table for each 8 bits with which longer codes begin. The longest of these codes decides its size.
        for (size_t i = 0; i < codes.size(); ++i)
            if (lengths[i] > kFirstBits) {
                Entry& first = m_entries[codes[i] >> (lengths[i] - kFirstBits)];
                first.moreBits = std::max(first.moreBits, uint8_t(lengths[i] - kFirstBits));
            }
        for (size_t first = 0; first < kFirstEntries; ++first)
            if (uint32_t more = m_entries[first].moreBits) {
                m_entries[first].value = uint16_t(m_entries.size());
                m_entries.resize(m_entries.size() + (1u << more));
            }
        for (size_t i = 0; i < codes.size(); ++i)
            Enter(codes[i], {uint16_t(i / columns << 4 | i % columns), lengths[i]});
    }
    bool Exists() const { return !m_entries.empty(); }

    uint32_t Take(uint64_t& word, uint32_t& position) const {
        Entry entry = m_entries[word >> (64 - kFirstBits)];
        if (entry.moreBits) {
            const uint64_t nextBits = word << kFirstBits >> (64 - entry.moreBits);
            entry = m_entries[entry.value + nextBits];
        }
        word <<= entry.length;
        position += entry.length;
        return entry.value;
    }

private:
    static constexpr uint32_t kFirstBits = 8, kFirstEntries = 1 << kFirstBits;
    struct Entry {
        uint16_t value;  // if moreBits isn't 0: the index at which the second table begins
        uint8_t length, moreBits;
    };

    void Enter(uint32_t code, Entry entry) {
        uint32_t table = 0, tableBits = kFirstBits, codeBits = entry.length;
        if (codeBits > kFirstBits) {
            codeBits -= kFirstBits;
            const Entry& first = m_entries[code >> codeBits];
            table = first.value;
            tableBits = first.moreBits;
            code &= (1u << codeBits) - 1;
        }
        // A table's index may have more bits than the code. The entry then stands for all values of the remaining bits.
        const uint32_t otherBits = tableBits - codeBits;
        std::fill_n(&m_entries[table + (code << otherBits)], 1u << otherBits, entry);
    }

    std::vector<Entry> m_entries;
};

template <size_t kCount>
Decoder Pairs(const uint16_t (&codes)[kCount], const uint8_t (&lengths)[kCount]) {
    return {codes, lengths, uint32_t(std::lround(std::sqrt(kCount)))};  // as many columns as rows
}

// Tables 16 to 31 share two sets of codes. They differ in how many extra bits follow a value of 15.
constexpr uint32_t kFirstExtended = 16;
constexpr uint8_t kExtraBits[] = {1, 2, 3, 4, 6, 8, 10, 13, 4, 5, 6, 7, 8, 9, 11, 13};

struct Decoders {
    const Decoder& OfTable(uint32_t table) const {
        return table < kFirstExtended ? pairs[table] : extended[(table - kFirstExtended) / 8];
    }

    Decoder pairs[kFirstExtended] = {
        // Table 0 needs no codes, and the standard has no tables 4 and 14.
        {},
        Pairs(kCodes1, kLengths1),
        Pairs(kCodes2, kLengths2),
        Pairs(kCodes3, kLengths3),
        {},
        Pairs(kCodes5, kLengths5),
        Pairs(kCodes6, kLengths6),
        Pairs(kCodes7, kLengths7),
        Pairs(kCodes8, kLengths8),
        Pairs(kCodes9, kLengths9),
        Pairs(kCodes10, kLengths10),
        Pairs(kCodes11, kLengths11),
        Pairs(kCodes12, kLengths12),
        Pairs(kCodes13, kLengths13),
        {},
        Pairs(kCodes15, kLengths15),
    };
    Decoder extended[2] = {Pairs(kCodes16, kLengths16), Pairs(kCodes24, kLengths24)};
    // One row of 16 columns: a code's value is its index.
    Decoder quads[2] = {{kQuadCodesA, kQuadLengthsA, 16}, {kQuadCodesB, kQuadLengthsB, 16}};
};

const Decoders& GetDecoders() {
    static const Decoders s_decoders;
    return s_decoders;
}

// Reads the sign bit, which follows every value except 0. There are no branches, because the processor couldn't predict
// them.
int16_t TakeSign(uint32_t value, uint64_t& word, uint32_t& position) {
    const uint32_t signBits = value != 0;
    const auto minusOneOrZero = int32_t(int64_t(word) >> 63);  // -1 if the next bit is set
    word <<= signBits;
    position += signBits;
    return int16_t((int32_t(value) ^ minusOneOrZero) - minusOneOrZero);  // with -1, this negates the value
}

int16_t TakeBig(uint32_t value, uint32_t extraBits, uint64_t& word, uint32_t& position) {
    if (extraBits && value == 15) {
        value += uint32_t(word >> (64 - extraBits));
        word <<= extraBits;
        position += extraBits;
    }
    return TakeSign(value, word, position);
}

}  // namespace

void Mp3HuffmanInit() { GetDecoders(); }

uint32_t Mp3HuffmanRead(Mp3Bits bits, uint32_t end, const Mp3Granule& granule, const uint32_t (&regionEnds)[3],
                        int16_t (&lines)[kMp3Lines]) {
    const Decoders& decoders = GetDecoders();
    uint32_t at = 0;
    for (uint32_t region = 0; region < 3; ++region) {
        const uint32_t table = granule.tables[region], regionEnd = regionEnds[region];
        if (at >= regionEnd) continue;
        if (table == 0) {  // without codes: all lines are 0
            for (; at < regionEnd; ++at) lines[at] = 0;
            continue;
        }
        const Decoder& decoder = decoders.OfTable(table);
        if (!decoder.Exists()) return 0;
        const uint32_t extraBits = table < kFirstExtended ? 0 : kExtraBits[table - kFirstExtended];
        for (; at < regionEnd; at += 2) {
            uint64_t word = bits.Peek();
            const uint32_t pair = decoder.Take(word, bits.position);
            lines[at] = TakeBig(pair >> 4, extraBits, word, bits.position);
            lines[at + 1] = TakeBig(pair & 15, extraBits, word, bits.position);
            if (bits.position > end) return at;  // without this pair, which the data doesn't hold completely
        }
    }
    for (; at + 4 <= kMp3Lines && bits.position < end; at += 4) {
        uint64_t word = bits.Peek();
        const uint32_t quad = decoders.quads[granule.quadTable].Take(word, bits.position);
        for (uint32_t i = 0; i < 4; ++i) lines[at + i] = TakeSign(quad >> (3 - i) & 1, word, bits.position);
        if (bits.position > end) break;  // the last four values were padding
    }
    return at;
}
