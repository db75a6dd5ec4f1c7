#include "Engine/Terrain/TrnCodecHeight.h"

#include <vector>

#include "Engine/Terrain/TiledGrid.h"
#include "Engine/Terrain/TrnBitStore.h"

namespace {

// A canonical Huffman code: codes of the same length are consecutive numbers, in the order of their symbols.
class TrnHuffman {
public:
    bool ReadTable(TrnBitStore& bits) {
        const uint32_t countBits = bits.Read(8) + 1;
        if (countBits > 31) return false;
        uint64_t code = 0, total = 0;
        for (uint32_t length = 1; length <= kTrnLongestCode; ++length) {
            const uint32_t count = bits.Read(countBits);
            m_lengths[length] = {uint32_t(code), count, uint32_t(total)};
            total += count;
            code += count;
            if (code > 1u << length) return false;  // there aren't that many codes of this length
            code *= 2;
        }
        if (total == 0 || total > 1u << kTrnSymbolBits || bits.IsExhausted()) return false;
        m_symbols.resize(total);
        for (uint16_t& symbol : m_symbols) symbol = uint16_t(bits.Read(kTrnSymbolBits));
        BuildLookUp();
        return true;
    }

    uint32_t Decode(TrnBitStore& bits) const {
        const uint32_t prefix = bits.Peek(kShortBits);
        if (const Short& known = m_short[prefix]; known.length) {
            bits.Skip(known.length);
            return known.symbol;
        }
        uint32_t code = prefix;
        bits.Skip(kShortBits);
        for (uint32_t length = kShortBits + 1; length <= kTrnLongestCode; ++length) {
            code = code * 2 + bits.Read(1);
            const auto& [firstCode, count, firstSymbol] = m_lengths[length];
            if (code >= firstCode && code - firstCode < count) return m_symbols[firstSymbol + code - firstCode];
        }
        return prefix;  // no such code: the height is wrong, but nothing is reported
    }

private:
    static constexpr uint32_t kShortBits = 8;
    struct Length {
        uint32_t firstCode, count, firstSymbol;
    };
    struct Short {
        uint16_t symbol;
        uint16_t length;  // 0: the code is longer than kShortBits
    };

    void BuildLookUp() {
        for (uint32_t length = 1; length <= kShortBits; ++length) {
            const auto& [firstCode, count, firstSymbol] = m_lengths[length];
            const uint32_t entries = 1u << (kShortBits - length);
            for (uint32_t i = 0; i < count; ++i)
                std::fill_n(m_short.begin() + (firstCode + i) * entries, entries,
                            Short{m_symbols[firstSymbol + i], uint16_t(length)});
        }
    }

    std::array<Length, kTrnLongestCode + 1> m_lengths{};
    std::array<Short, 1 << kShortBits> m_short{};  // by the next bits of the data
    std::vector<uint16_t> m_symbols;
};

// Numbers that are stored as their difference from the smallest one.
struct Field {
    explicit Field(TrnBitStore& bits) : base(int16_t(bits.Read(16))), width(bits.Read(4) + 1) {}
    int32_t Read(TrnBitStore& bits) const { return base + int32_t(bits.Read(width)); }

    int32_t base;
    uint32_t width;
};

using Block = std::array<int32_t, 16>;

void TrnHeightInverseTransform(Block& block) {
    // `a` is the mean of four values, `b` the difference between their halves, `c` and `d` the differences within
    // these. The four values replace them.
    auto expand = [&](uint32_t first, uint32_t step) {
        int32_t &a = block[first], &b = block[first + step], &c = block[first + 2 * step], &d = block[first + 3 * step];
        const int32_t front = a - b, back = a + b;
        a = front - c;
        b = front + c;
        c = back - d;
        d = back + d;
    };
    for (uint32_t column = 0; column < 4; ++column) expand(column, 4);
    for (uint32_t row = 0; row < 4; ++row) expand(4 * row, 1);
}

bool TrnHeightDecodeTile(TrnBitStore& bits, std::span<float> tile) {
    const Field means(bits), escapes(bits);
    TrnHuffman codes;
    if (!codes.ReadTable(bits)) return false;
    for (uint32_t y = 0; y < kTileSide; y += 4)
        for (uint32_t x = 0; x < kTileSide; x += 4) {
            Block block = {means.Read(bits)};
            for (uint32_t i = 1; i < block.size(); ++i) {
                if (bits.IsExhausted()) return false;
                const uint32_t symbol = codes.Decode(bits);
                block[i] = symbol == kTrnSymbolEscape ? escapes.Read(bits) : int32_t(symbol - kTrnSymbolZero);
            }
            TrnHeightInverseTransform(block);
            for (uint32_t i = 0; i < block.size(); ++i) tile[(y + i / 4) * kTileSide + x + i % 4] = float(block[i]);
        }
    bits.AlignToByte();
    return true;
}

}  // namespace

bool TrnHeightDecode(ByteCursor& cursor, std::span<float> tiles) {
    TrnBitStore bits(cursor);
    for (; !tiles.empty(); tiles = tiles.subspan(kTileArea))
        if (!TrnHeightDecodeTile(bits, tiles.first(kTileArea))) return false;
    ByteCursor used;
    return ByteCursorTakeBytes(cursor, bits.BytesRead(), used);
}
