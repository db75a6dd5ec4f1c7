#include "Base/rtl/StrUnicode.h"

namespace {

// The characters of Windows-1252 from 0x80 to 0x9F. Its five unused codes stay as they are.
constexpr char16_t kWindows1252[32] = {
    0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x8D,   0x017D, 0x8F,   0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178,
};

constexpr bool IsValid(char32_t c, int length) {
    constexpr char32_t kFirst[5] = {0, 0, 0x80, 0x800, 0x10000};  // the first character that needs this many bytes
    return c >= kFirst[length] && c <= 0x10FFFF && (c < 0xD800 || c > 0xDFFF);
}

}  // namespace

char32_t StrReadCharacter(const char*& text) {
    uint8_t first = uint8_t(*text++);
    if (first < 0x80) return first;
    int length = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
    char32_t c = first & (0x7F >> length);
    const char* next = text;
    int missing = length - 1;
    for (; missing && (*next & 0xC0) == 0x80; --missing, ++next) c = c << 6 | (*next & 0x3F);
    const bool isUtf8 = first >= 0xC0 && first < 0xF8 && !missing && IsValid(c, length);
    if (isUtf8) {
        text = next;
        return c;
    }
    return first < 0xA0 ? kWindows1252[first - 0x80] : first;
}

char32_t StrReadCharacter(const char16_t*& text) {
    const char16_t first = *text++;
    if (!StrStartsPair(first) || !StrEndsPair(*text)) return first;
    return 0x10000 + ((first & 0x3FF) << 10) + (*text++ & 0x3FF);
}

size_t StrWriteCharacter(char32_t c, char* out) {
    if (c < 0x80) {
        *out = char(c);
        return 1;
    }
    size_t length = c < 0x800 ? 2 : c < 0x10000 ? 3 : 4;
    for (size_t i = length - 1; i; --i, c >>= 6) out[i] = char(0x80 | (c & 0x3F));
    const uint32_t lengthBits = 0xFF00 >> length & 0xFF;  // as many ones as there are bytes
    out[0] = char(lengthBits | c);
    return length;
}

size_t StrWriteCharacter(char32_t c, char16_t* out) {
    if (c < 0x10000) {
        *out = char16_t(c);
        return 1;
    }
    c -= 0x10000;
    out[0] = char16_t(0xD800 + (c >> 10));
    out[1] = char16_t(0xDC00 + (c & 0x3FF));
    return 2;
}
