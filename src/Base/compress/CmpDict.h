// The symbols of a compressed stream. Those below 256 are bytes. The next 29 are matches, which repeat earlier output:
// the symbol gives the length, and the distance follows. The last 29 are matches in the reference, data that both sides
// have already.
#pragma once

#include <array>
#include <cstdlib>
#include <span>

#include "Base/compress/CmpBits.h"

constexpr uint32_t kCmpFirstMatchSymbol = 256;
constexpr uint32_t kCmpLengthCount = 29;
constexpr uint32_t kCmpFirstReferenceMatchSymbol = kCmpFirstMatchSymbol + kCmpLengthCount;
constexpr uint32_t kCmpSymbolCount = kCmpFirstReferenceMatchSymbol + kCmpLengthCount;
constexpr uint32_t kCmpDistanceCount = 30;
// An offset says how far a match in the reference is from its predicted position. Each class in kCmpMagnitudes has two
// symbols: the first for positive offsets, the second for all others.
constexpr uint32_t kCmpOffsetCount = 124;

constexpr uint32_t kCmpSymbolsPerUnit = 4096;  // a block's number of symbols is stored in these units
constexpr uint32_t kCmpMaxUnits = 16;

enum CmpMethod : uint32_t { kCmpPlain = 0, kCmpWithReference = 1 };

// A class is a range of numbers that begins with `base`. A number is stored as its class, followed by its distance from
// `base` in `extraBits` bits.
struct CmpClass {
    uint32_t base;
    uint32_t extraBits;
};
constexpr std::array<CmpClass, kCmpLengthCount> kCmpLengths = [] {
    std::array<CmpClass, kCmpLengthCount> classes;
    for (uint32_t i = 0; i < 8; ++i) classes[i] = {i, 0};
    // Four classes for each power of 2.
    for (uint32_t i = 8; i < 28; ++i) classes[i] = {(4 + i % 4) << (i / 4 - 1), i / 4 - 1};
    classes[28] = {255, 0};  // the longest match
    return classes;
}();
constexpr std::array<CmpClass, kCmpOffsetCount / 2> kCmpMagnitudes = [] {
    std::array<CmpClass, kCmpOffsetCount / 2> classes;
    for (uint32_t i = 0; i < 4; ++i) classes[i] = {i, 0};
    // Two classes for each power of 2.
    for (uint32_t i = 4; i < classes.size(); ++i) classes[i] = {(2 + i % 2) << (i / 2 - 1), i / 2 - 1};
    return classes;
}();

// Predicts where in the reference the next match begins, as only the difference from there is stored. The prediction
// moves on with the output. A match corrects it only if it begins close to the previous match: a single match far away
// says little about where the next one will be.
class CmpReferencePredictor {
public:
    explicit CmpReferencePredictor(uint32_t minLength) : m_reach(minLength + kCmpLengths.back().base) {}

    int64_t PredictedPosition() const { return m_position; }
    void Advance(uint32_t byteCount) { m_position += byteCount; }
    void LearnFromMatch(int64_t matchPosition, uint32_t length) {
        if (std::abs(matchPosition - m_lastMatch) <= m_reach) m_position = matchPosition;
        m_position += length;
        m_lastMatch = matchPosition;
    }

private:
    // How far from the previous match a match may begin to correct the prediction: the length of the longest match.
    int64_t m_reach;
    int64_t m_position = 0;
    int64_t m_lastMatch = 0;
};

// Writes everything that follows the CmpMethod. An empty `reference` means that there is none.
void CmpEncode(CmpWriter& writer, std::span<const uint8_t> from, std::span<const uint8_t> reference);
