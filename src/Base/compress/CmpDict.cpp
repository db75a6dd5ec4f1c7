#include "Base/compress/CmpDict.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "Base/compress/CmpHuff.h"
#include "Base/compress/CmpSearch.h"

namespace {

using Bytes = std::span<const uint8_t>;

// LengthClass and MagnitudeClass return the index of a number's class in kCmpLengths and kCmpMagnitudes.
// Each power of 2 has several classes, and the bits after the highest one choose among them.
uint32_t LengthClass(uint32_t excess) {
    if (excess < 8) return excess;
    if (excess == 255) return kCmpLengthCount - 1;
    uint32_t top = std::bit_width(excess) - 1;
    return 4 * (top - 1) + (excess >> (top - 2) & 3);
}

uint32_t MagnitudeClass(uint32_t value) {
    if (value < 4) return value;
    uint32_t top = std::bit_width(value) - 1;
    return 2 * top + (value >> (top - 1) & 1);
}

// Collects symbols, and writes them as one block: which code suits the symbols best depends on how often each one
// occurs.
class Block {
public:
    Block(CmpWriter& writer, bool hasReference) : m_writer(writer), m_hasReference(hasReference) {}

    void AddByte(uint8_t byte) {
        ++m_symbolCounts[byte];
        m_predictor.Advance(1);
        Add({byte, 0, 0});
    }
    void AddMatch(uint32_t length, uint32_t distance) {
        uint16_t excess = uint16_t(length - kCmpWindowLimits.minLength);
        ++m_symbolCounts[kCmpFirstMatchSymbol + LengthClass(excess)];
        ++m_distanceCounts[MagnitudeClass(distance - 1)];
        ++m_matchCount;
        m_predictor.Advance(length);
        Add({kCmpFirstMatchSymbol, excess, int32_t(distance - 1)});
    }
    void AddReferenceMatch(uint32_t length, uint32_t position) {
        uint16_t excess = uint16_t(length - kCmpReferenceLimits.minLength);
        int32_t offset = int32_t(int64_t(position) - m_predictor.PredictedPosition());
        ++m_symbolCounts[kCmpFirstReferenceMatchSymbol + LengthClass(excess)];
        ++m_offsetCounts[OffsetSymbol(offset)];
        ++m_matchCount;
        m_predictor.LearnFromMatch(position, length);
        Add({kCmpFirstReferenceMatchSymbol, excess, offset});
    }
    void Write();

private:
    struct Symbol {
        uint16_t first;   // a byte, or the symbol of the shortest match
        uint16_t excess;  // by how much the match exceeds the shortest length
        int32_t offset;   // the distance less 1; for a match in the reference, the offset from the predicted position
    };
    static uint32_t OffsetSymbol(int32_t offset) {
        uint32_t positive = 2 * MagnitudeClass(std::abs(offset));
        return offset > 0 ? positive : positive + 1;
    }

    void Add(Symbol symbol) {
        m_symbols.push_back(symbol);
        if (m_symbols.size() % kCmpSymbolsPerUnit) return;
        // A block ends when it is full, or would have too many matches at the next check if they went on at the same
        // rate. The next block gets codes of its own.
        constexpr uint32_t kTooManyMatches = 5120;
        const uint32_t matchesAtNextCheck = m_matchCount + (m_matchCount - m_lastMatchCount);
        if (m_symbols.size() == kCmpMaxUnits * kCmpSymbolsPerUnit || matchesAtNextCheck >= kTooManyMatches)
            Write();
        else
            m_lastMatchCount = m_matchCount;
    }

    CmpWriter& m_writer;
    bool m_hasReference;
    CmpReferencePredictor m_predictor{kCmpReferenceLimits.minLength};
    std::vector<Symbol> m_symbols;
    uint32_t m_symbolCounts[kCmpSymbolCount] = {};
    uint32_t m_distanceCounts[kCmpDistanceCount] = {};
    uint32_t m_offsetCounts[kCmpOffsetCount] = {};
    uint32_t m_matchCount = 0;
    uint32_t m_lastMatchCount = 0;  // at the last check in Add
};

void Block::Write() {
    if (m_symbols.empty()) return;
    CmpEncoder symbols(std::span(m_symbolCounts, m_hasReference ? kCmpSymbolCount : kCmpFirstReferenceMatchSymbol),
                       m_writer);
    CmpEncoder distances(m_distanceCounts, m_writer);
    CmpEncoder offsets = m_hasReference ? CmpEncoder(m_offsetCounts, m_writer) : CmpEncoder(std::span<const uint8_t>());
    m_writer.Write(uint32_t((m_symbols.size() - 1) / kCmpSymbolsPerUnit), 4);

    auto writeExtra = [&](uint32_t value, const CmpClass& type) { m_writer.Write(value - type.base, type.extraBits); };
    for (const Symbol& symbol : m_symbols) {
        if (symbol.first < kCmpFirstMatchSymbol) {
            symbols.Write(m_writer, symbol.first);
            continue;
        }
        uint32_t lengthClass = LengthClass(symbol.excess);
        symbols.Write(m_writer, symbol.first + lengthClass);
        writeExtra(symbol.excess, kCmpLengths[lengthClass]);
        uint32_t value = std::abs(symbol.offset);
        uint32_t valueClass = MagnitudeClass(value);
        if (symbol.first == kCmpFirstMatchSymbol)
            distances.Write(m_writer, valueClass);
        else
            offsets.Write(m_writer, OffsetSymbol(symbol.offset));
        writeExtra(value, kCmpMagnitudes[valueClass]);
    }
    m_symbols.clear();
    std::ranges::fill(m_symbolCounts, 0);
    std::ranges::fill(m_distanceCounts, 0);
    std::ranges::fill(m_offsetCounts, 0);
    m_matchCount = m_lastMatchCount = 0;
}

}  // namespace

void CmpEncode(CmpWriter& writer, Bytes from, Bytes reference) {
    const bool hasReference = !reference.empty();
    writer.Write(kCmpWindowLimits.minLength - 1, 4);
    if (hasReference) writer.Write(kCmpReferenceLimits.minLength - 1, 4);

    CmpWindow window(from);
    const CmpReference referenceIndex(reference);
    Block block(writer, hasReference);
    // Each match waits for one step, as a longer one may begin at the next byte (lazy matching).
    // Matches are longer than one byte, so none waits at the end of the data.
    CmpMatch waiting;
    bool isWaitingInWindow = false;
    for (uint32_t at = 0; at < from.size() && !writer.IsFull();) {
        CmpMatch found = hasReference ? referenceIndex.Find(from, at) : CmpMatch();
        // A match in the window is preferred to one of the same length in the reference.
        uint32_t longerThan = found.length ? found.length - 1 : 0;
        CmpMatch inWindow = window.Find(at, std::max(waiting.length, longerThan));
        if (inWindow.length) found = inWindow;

        if (waiting.length && waiting.length >= found.length) {
            const uint32_t start = at - 1;
            if (isWaitingInWindow)
                block.AddMatch(waiting.length, start - waiting.position);
            else
                block.AddReferenceMatch(waiting.length, waiting.position);
            at = start + waiting.length;
            waiting = {};
            continue;
        }
        if (waiting.length)  // a longer match begins here, so the waiting one is dropped
            block.AddByte(from[at - 1]);
        else if (!found.length)
            block.AddByte(from[at]);
        ++at;
        waiting = found;
        isWaitingInWindow = inWindow.length != 0;
    }
    block.Write();
}
