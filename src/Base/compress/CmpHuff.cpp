#include "Base/compress/CmpHuff.h"

#include <algorithm>
#include <array>
#include <functional>
#include <vector>

namespace {

constexpr uint32_t kMaxDepth = 48;  // no tree gets this deep if its weights add up to 32 bits or less

// The code lengths of a table are stored in bytes: 5 bits for the length, 3 for the number of further symbols with this
// length. These bytes are Huffman-coded themselves, with a fixed code. This table has the lengths of the fixed code.
// All other bytes take 16 bits.
constexpr std::array<uint8_t, 256> kByteLengths = [] {
    struct Row {
        uint8_t length;
        std::initializer_list<uint8_t> bytes;
    };
    const Row rows[] = {
        {3, {0x08, 0x09, 0x0A}},
        {4, {0x00, 0x07, 0x0B, 0x0C}},
        {5, {0x06, 0x29, 0x2A, 0xE0}},
        {6, {0x04, 0x05, 0x20, 0x28, 0x2B, 0x2C, 0x40, 0x4A}},
        {7, {0x03, 0x0D, 0x25, 0x26, 0x27, 0x48, 0x49}},
        {8, {0x24, 0x47, 0x4B, 0x4C, 0x69, 0x6A}},
        {9, {0x23, 0x46, 0x60, 0x63, 0x67, 0x68, 0x88, 0x89, 0xA0, 0xE8}},
        {10, {0x01, 0x02, 0x2D, 0x43, 0x44, 0x45, 0x65, 0x66, 0x80, 0x87, 0x8A, 0xA8, 0xA9, 0xC0, 0xC9, 0xE9}},
        {11, {0x0E, 0x4D, 0x64, 0x6B, 0x6C, 0x84, 0x85, 0x8B, 0xA4, 0xA5, 0xAA, 0xC8, 0xE5}},
        {12, {0x83, 0x86, 0xA6, 0xA7, 0xC7, 0xCA, 0xE7}},
        {13, {0x22, 0x2E, 0x8C, 0xC4, 0xE4, 0xE6}},
        {14, {0x4E, 0x6D, 0xC6, 0xEC}},
        {15, {0x0F, 0x10, 0x11, 0x8D, 0xAB, 0xAC, 0xCC, 0xEA}},
    };
    std::array<uint8_t, 256> lengths;
    lengths.fill(16);
    for (const Row& row : rows) {
        for (uint8_t byte : row.bytes) lengths[byte] = row.length;
    }
    return lengths;
}();

// Counts how many symbols get a code of each length. `weights` holds their frequencies, the highest first.
void CountLengths(std::span<const uint32_t> weights, uint32_t (&counts)[kMaxDepth]) {
    // Huffman's algorithm: the two lightest nodes that have no parent yet become a pair, with a new node as their
    // parent. This is repeated until only the root is left. Nodes are made in the order of their weight, so pair n
    // consists of the nodes 2n and 2n + 1.
    struct Node {
        uint32_t weight;
        int32_t pair;  // the number of the pair below this node; -1: none, as the node is a symbol
        uint32_t depth;
    };
    Array<Node> nodes;
    nodes.SetCount(uint32_t(2 * weights.size() - 1));
    size_t symbolsLeft = weights.size();
    uint32_t pair = 0;  // the first one without a parent
    for (uint32_t i = 0; i < nodes.Count(); ++i) {
        const bool hasPair = 2 * pair + 1 < i;
        const uint32_t sum = hasPair ? nodes[2 * pair].weight + nodes[2 * pair + 1].weight : 0;
        if (hasPair && (symbolsLeft == 0 || sum < weights[symbolsLeft - 1])) {
            nodes[i] = {sum, int32_t(pair), 0};
            ++pair;
        } else {
            --symbolsLeft;
            nodes[i] = {weights[symbolsLeft], -1, 0};
        }
    }
    for (uint32_t i = nodes.Count(); i-- > 0;) {
        const Node& node = nodes[i];
        if (node.pair < 0) {
            EdCheck(node.depth < kMaxDepth);
            ++counts[node.depth];
        } else {
            nodes[2 * node.pair].depth = nodes[2 * node.pair + 1].depth = node.depth + 1;
        }
    }
    // Shortens codes that are too long. Of two symbols with the same parent, one takes the parent's place. The other
    // one is paired with a symbol that has a shorter code.
    for (uint32_t depth = kMaxDepth - 1; depth > kCmpMaxCodeLength; --depth) {
        while (counts[depth]) {
            uint32_t host = depth - 2;
            while (!counts[host]) --host;
            counts[depth] -= 2;
            ++counts[depth - 1];
            --counts[host];
            counts[host + 1] += 2;
        }
    }
    EdCheck(counts[0] == 0);
}

// Returns the code length of each symbol, up to the last one that occurs. If only one symbol occurs, it needs no bits.
std::vector<uint8_t> ChooseLengths(std::span<const uint32_t> frequencies) {
    std::vector<uint16_t> symbols;
    for (size_t symbol = 0; symbol < frequencies.size(); ++symbol) {
        if (frequencies[symbol]) symbols.push_back(uint16_t(symbol));
    }
    std::vector<uint8_t> lengths(symbols.empty() ? 0 : symbols.back() + 1);
    if (symbols.size() < 2) return lengths;

    std::ranges::stable_sort(symbols, std::greater(), [&](uint16_t symbol) { return frequencies[symbol]; });
    std::vector<uint32_t> weights;
    for (uint16_t symbol : symbols) weights.push_back(frequencies[symbol]);
    uint32_t counts[kMaxDepth] = {};
    CountLengths(weights, counts);
    auto symbol = symbols.begin();
    for (uint8_t length = 1; length <= kCmpMaxCodeLength; ++length) {
        for (uint32_t i = 0; i < counts[length]; ++i) lengths[*symbol++] = length;
    }
    return lengths;
}

}  // namespace

CmpOrder::CmpOrder(std::span<const uint8_t> lengths) {
    for (uint8_t length : lengths) ++counts[length];
    counts[0] = 0;
    uint32_t next[kCmpMaxCodeLength + 1] = {};  // where in `symbols` the next symbol with this length goes
    for (uint32_t length = 1; length <= kCmpMaxCodeLength; ++length)
        next[length] = next[length - 1] + counts[length - 1];
    symbols.SetCount(next[kCmpMaxCodeLength] + counts[kCmpMaxCodeLength]);
    for (size_t symbol = 0; symbol < lengths.size(); ++symbol) {
        if (uint8_t length = lengths[symbol]) symbols[next[length]++] = uint16_t(symbol);
    }
}

CmpEncoder::CmpEncoder(std::span<const uint8_t> lengths) {
    CmpOrder order(lengths);
    m_codes.SetCount(uint32_t(lengths.size()));
    uint64_t lowest = uint64_t(1) << 32;  // the lowest code so far, in the top bits of a word
    const uint16_t* symbol = order.symbols.Data();
    for (uint32_t length = 1; length <= kCmpMaxCodeLength; ++length) {
        for (uint32_t i = 0; i < order.counts[length]; ++i) {
            lowest -= uint64_t(1) << (32 - length);
            m_codes[*symbol++] = {uint32_t(lowest >> (32 - length)), length};
        }
    }
}

CmpEncoder::CmpEncoder(std::span<const uint32_t> frequencies, CmpWriter& writer) {
    static const CmpEncoder s_bytes(kByteLengths);
    std::vector<uint8_t> lengths = ChooseLengths(frequencies);
    *this = CmpEncoder(lengths);

    writer.Write(uint32_t(lengths.size()), 16);
    // The lengths are written from the last symbol to the first.
    for (size_t end = lengths.size(); end > 0;) {
        uint8_t length = lengths[end - 1];
        size_t first = end - 1;
        while (first > 0 && lengths[first - 1] == length && end - first < 8) --first;
        s_bytes.Write(writer, uint32_t(length | (end - first - 1) << 5));
        end = first;
    }
}

CmpDecoder::CmpDecoder(CmpReader& reader) {
    static const CmpDecoder s_bytes(kByteLengths);
    std::vector<uint8_t> lengths(reader.Read(16));
    for (size_t end = lengths.size(); end > 0;) {
        uint32_t byte = s_bytes.Read(reader);
        uint32_t count = (byte >> 5) + 1;
        if (count > end) {
            lengths.clear();
            break;
        }
        std::fill_n(lengths.begin() + (end - count), count, byte & 31);
        end -= count;
    }
    Build(lengths);
}

void CmpDecoder::Build(std::span<const uint8_t> lengths) {
    CmpOrder order(lengths);
    m_symbols.Swap(order.symbols);
    if (m_symbols.IsEmpty()) {  // a single symbol takes no bits; the lengths end with it
        size_t symbol = lengths.empty() ? 0 : lengths.size() - 1;
        std::ranges::fill(m_direct, Entry{uint16_t(symbol), 0});
        return;
    }
    // Entries that aren't replaced below belong to longer codes: their length makes Read call FindLong.
    std::ranges::fill(m_direct, Entry{0, kCmpMaxCodeLength});
    uint64_t lowest = uint64_t(1) << 32;  // the lowest code so far, in the top bits of a word
    auto directEntry = [&] { return m_direct + (lowest >> (32 - kDirectBits)); };
    uint32_t used = 0;  // how many symbols have their code
    for (uint32_t length = 1; length <= kCmpMaxCodeLength; ++length) {
        uint32_t count = order.counts[length];
        if (!count) continue;
        uint64_t step = uint64_t(1) << (32 - length);
        if (count * step > lowest) return Build({});  // invalid: there can't be that many codes of these lengths
        if (length <= kDirectBits) {
            for (uint32_t i = 0; i < count; ++i) {
                Entry* end = directEntry();
                lowest -= step;
                std::fill(directEntry(), end, Entry{m_symbols[used + i], uint16_t(length)});
            }
        } else {
            lowest -= count * step;
            m_ranges[m_rangeCount++] = {uint32_t(lowest), used + count - 1, length};
        }
        used += count;
    }
    m_lowest = uint32_t(lowest);
}

CmpDecoder::Entry CmpDecoder::FindLong(uint32_t bits) const {
    for (const Range& range : std::span(m_ranges, m_rangeCount)) {
        if (bits < range.lowest) continue;
        uint32_t index = range.index - ((bits - range.lowest) >> (32 - range.length));
        return {m_symbols[index], uint16_t(range.length)};
    }
    // An unknown code only counts as corrupt if its first 8 bits are those of the lowest code. Any other is read as
    // symbol 0, and the caller's checksum finds the damage.
    const bool isNoticed = bits >> 24 == m_lowest >> 24;
    return {uint16_t(isNoticed ? kCorrupt : 0), 0};
}
