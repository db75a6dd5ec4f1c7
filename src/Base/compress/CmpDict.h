// What the symbols of a stream mean. Below 256 a symbol is a byte. The next ones are matches: their lengths, then how
// far back the same bytes stand in the output. After them come the matches in the reference.
#pragma once

#include <array>
#include <cstdlib>
#include <span>

#include "Base/compress/CmpBits.h"

constexpr uint32_t kCmpBytes = 256;
constexpr uint32_t kCmpLengthCount = 29;
constexpr uint32_t kCmpFirstReference = kCmpBytes + kCmpLengthCount;
constexpr uint32_t kCmpSymbolCount = kCmpFirstReference + kCmpLengthCount;
constexpr uint32_t kCmpDistanceCount = 30;
constexpr uint32_t kCmpOffsetCount = 124;  // twice the classes: the odd ones are negative

constexpr uint32_t kCmpSymbolsPerUnit = 4096;  // a block counts its symbols in these
constexpr uint32_t kCmpMaxUnits = 16;

enum CmpMethod : uint32_t { kCmpPlain = 0, kCmpWithReference = 1 };

// A number travels as its class and, in extra bits, what it has above the class's base.
struct CmpClass {
    uint32_t base;
    uint32_t extraBits;
};
constexpr std::array<CmpClass, kCmpLengthCount> kCmpLengths = [] {
    std::array<CmpClass, kCmpLengthCount> classes;
    for (uint32_t i = 0; i < 8; ++i) classes[i] = {i, 0};
    for (uint32_t i = 8; i < 28; ++i) classes[i] = {(4 + i % 4) << (i / 4 - 1), i / 4 - 1};
    classes[28] = {255, 0};
    return classes;
}();
constexpr std::array<CmpClass, kCmpOffsetCount / 2> kCmpMagnitudes = [] {
    std::array<CmpClass, kCmpOffsetCount / 2> classes;
    for (uint32_t i = 0; i < 4; ++i) classes[i] = {i, 0};
    for (uint32_t i = 4; i < classes.size(); ++i) classes[i] = {(2 + i % 2) << (i / 2 - 1), i / 2 - 1};
    return classes;
}();

// The place in the reference where the next bytes probably stand. It follows the output; a match close to the previous
// one moves it, so that inserted and removed bytes cost a short offset only.
class CmpCursor {
public:
    explicit CmpCursor(uint32_t minLength) : m_reach(minLength - 1 + 256) {}

    int64_t Position() const { return m_position; }
    void Pass(uint32_t length) { m_position += length; }
    void Follow(int64_t matchPosition, uint32_t length) {
        if (std::abs(matchPosition - m_lastMatch) <= m_reach) m_position = matchPosition;
        m_position += length;
        m_lastMatch = matchPosition;
    }

private:
    int64_t m_reach;
    int64_t m_position = 0;
    int64_t m_lastMatch = 0;
};

// Writes everything behind the method. An empty reference is none.
void CmpEncode(CmpWriter& writer, std::span<const uint8_t> from, std::span<const uint8_t> reference);
