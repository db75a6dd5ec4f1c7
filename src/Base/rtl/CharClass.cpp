#include "Base/rtl/CharClass.h"

#include <algorithm>
#include <iterator>

namespace {

#include "Base/rtl/Ideographs.inc"  // kIdeographs, kIdeographKinds

constexpr char16_t kFirstIdeograph = 0x4E00, kLastIdeograph = 0x9FA5;

struct Range {
    char16_t first, last;
};

constexpr Range kBlocks[] = {
    {0x0000, 0x001F}, {0x0020, 0x007E}, {0x00A1, 0x017F}, {0x0391, 0x045F}, {0x2010, 0x20B5}, {0x2100, 0x266A},
    {0x3000, 0x301F}, {0x3041, 0x3094}, {0x30A1, 0x30FE}, {0x3105, 0x3129}, {0x3131, 0x318E}, {0x4E00, 0x9FA5},
    {0xAC00, 0xD7A3}, {0xF900, 0xFA6A}, {0xFF01, 0xFF64}, {0xFF65, 0xFF9F}, {0xFFE0, 0xFFE6},
};

constexpr Range kLetters[] = {
    {'A', 'Z'},       {'a', 'z'},       {0x00C0, 0x017F}, {0x0391, 0x045F}, {0x3041, 0x3094},
    {0x30A1, 0x30FE}, {0x3105, 0x3129}, {0x3131, 0x318E}, {0x4E00, 0x9FA5}, {0xAC00, 0xD7A3},
    {0xF900, 0xFA6A}, {0xFF21, 0xFF3A}, {0xFF41, 0xFF5A},
};

template <size_t N>
int IndexOf(const Range (&ranges)[N], char16_t c) {
    const Range* range = std::ranges::lower_bound(ranges, c, {}, &Range::last);
    return range != std::end(ranges) && range->first <= c ? int(range - ranges) : -1;
}

}  // namespace

bool CharIsLetter(char16_t c) { return IndexOf(kLetters, c) >= 0; }
char16_t CharToUpper(char16_t c) { return c >= 'a' && c <= 'z' ? char16_t(c - 32) : c; }
char16_t CharToLower(char16_t c) { return c >= 'A' && c <= 'Z' ? char16_t(c + 32) : c; }
int UnicodeBlockIndex(char16_t c) { return IndexOf(kBlocks, c); }

uint8_t CjkIdeographFlags(char16_t c) {
    if (c < kFirstIdeograph || c > kLastIdeograph) return 0;
    const char kind = kIdeographs[c - kFirstIdeograph];
    return kIdeographKinds[kind - 'a'];
}
