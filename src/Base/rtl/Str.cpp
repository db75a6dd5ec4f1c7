#include "Base/rtl/Str.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "Base/rtl/CharClass.h"
#include "Base/rtl/StrUnicode.h"

namespace {

// These templates serve both wide and narrow text. The public functions that use them are below.

// These numbers and those in TextHash are arbitrary. But files and peers know the hashes, so they must never change.
constexpr uint32_t kTextHashTable[16] = {
    0x92B9A528, 0x25D4FC88, 0xEDCBEFB8, 0x51063A80, 0x91341C61, 0x0261229D, 0x726F48ED, 0xCE1C088C,
    0x76253EB5, 0x31E3A0DE, 0xA2AAD215, 0xCA7D6D27, 0xA5F98970, 0x0541C365, 0x3C14FF04, 0x5056AF4F,
};

template <class C>
constexpr C Same(C c) {
    return c;
}
template <class C>
constexpr C ToLower(C c) {
    return c >= 'A' && c <= 'Z' ? C(c + 32) : c;
}
template <class C>
constexpr C ToUpper(C c) {
    return c >= 'a' && c <= 'z' ? C(c - 32) : c;
}

template <class C>
size_t Length(const C* text) {
    return std::char_traits<C>::length(text);
}

template <class C>
const C* FindChar(const C* text, C c, size_t limit) {
    for (; limit; --limit, ++text) {
        if (*text == c) return text;
        if (!*text) break;
    }
    return nullptr;
}

template <class C>
const C* FindLastChar(const C* text, C c) {
    const C* found = nullptr;
    for (; *text; ++text)
        if (*text == c) found = text;
    return found;
}

template <class C, C Fold(C)>
int Compare(const C* a, const C* b, size_t limit) {
    for (; limit; --limit, ++a, ++b) {
        // Narrow characters count as signed, whatever the compiler's `char` is.
        int x = sizeof(C) == 1 ? int8_t(Fold(*a)) : int(Fold(*a));
        int y = sizeof(C) == 1 ? int8_t(Fold(*b)) : int(Fold(*b));
        if (x != y) return x < y ? -1 : 1;
        if (!x) break;
    }
    return 0;
}

template <class C, C Fold(C)>
const C* Find(const C* text, const C* pattern) {
    size_t length = Length(pattern);
    for (;; ++text) {
        if (Compare<C, Fold>(text, pattern, length) == 0) return text;
        if (!*text) return nullptr;
    }
}

template <class C, C Fold(C)>
size_t Copy(C* to, const C* from, size_t size) {
    if (!size) return 0;
    size_t count = 0;
    for (; count < size - 1 && from[count]; ++count) to[count] = Fold(from[count]);
    to[count] = 0;
    return count;
}

template <class C>
void Cat(C* to, const C* from, size_t size) {
    size_t length = 0;
    while (length < size && to[length]) ++length;
    if (length < size)
        Copy<C, Same<C>>(to + length, from, size - length);
    else if (size)  // the text had no terminator
        to[size - 1] = 0;
}

template <class C>
C* Dup(const C* text) {
    return static_cast<C*>(MemDup(text, (Length(text) + 1) * sizeof(C)));
}

template <class C, C Fold(C)>
uint32_t TextHash(const C* text, size_t limit) {
    uint32_t hash = 0x325D1EAE, mix = 0xE2C15C9D, sum = 0x2170A28A;
    for (; limit && *text; --limit, ++text) {
        C c = Fold(*text);
        mix = mix << 3 ^ (sizeof(C) == 1 ? uint32_t(int8_t(c)) : uint32_t(c));
        sum += kTextHashTable[mix % 16];
        hash ^= sum + mix;
    }
    return hash;
}

// Returns 99, which no base allows, if the character is no digit.
template <class C>
int DigitOf(C c) {
    if (c >= '0' && c <= '9') return c - '0';
    C lower = ToLower(c);
    return lower >= 'a' && lower <= 'z' ? lower - 'a' + 10 : 99;
}

struct Number {
    uint64_t magnitude = 0;  // it stops growing beyond 32 bits
    bool isNegative = false;
};

template <class C>
Number ReadNumber(const C* text, const C** end, int base) {
    const C* start = text;
    while (CharIsWhitespace(*text)) ++text;
    Number number;
    number.isNegative = *text == '-';
    if (*text == '-' || *text == '+') ++text;
    bool isHex = text[0] == '0' && ToLower(text[1]) == 'x' && DigitOf(text[2]) < 16;
    if (base == 0) base = isHex ? 16 : *text == '0' ? 8 : 10;
    if (base == 16 && isHex) text += 2;

    const C* digits = text;
    for (int digit; (digit = DigitOf(*text)) < base; ++text)
        if (number.magnitude <= UINT32_MAX) number.magnitude = number.magnitude * base + digit;
    if (end) *end = text == digits ? start : text;
    return number;
}

// As in the C library, a number that doesn't fit becomes the nearest one that does.
template <class C>
int32_t ReadInt(const C* text, const C** end) {
    auto [magnitude, isNegative] = ReadNumber(text, end, 0);
    return isNegative ? int32_t(-int64_t(std::min<uint64_t>(magnitude, 0x80000000)))
                      : int32_t(std::min<uint64_t>(magnitude, 0x7FFFFFFF));
}
template <class C>
uint32_t ReadUInt(const C* text, const C** end, int base) {
    auto [magnitude, isNegative] = ReadNumber(text, end, base);
    if (magnitude > UINT32_MAX) return UINT32_MAX;
    return isNegative ? 0 - uint32_t(magnitude) : uint32_t(magnitude);  // -1 becomes UINT32_MAX
}

// Passes each character of the next token to `store`. Returns whether there was a token; an empty one in quotes counts.
template <class Store>
bool ReadToken(const char16_t*& cursor, const char16_t* delimiters, Store store) {
    // Skips the delimiters before the token. If a quote is among them, the token begins right after it.
    bool isQuoted = false;
    while (!isQuoted && *cursor && StrFindCharW(delimiters, *cursor)) {
        isQuoted = *cursor == u'"';
        ++cursor;
    }
    auto isEnd = [&](char16_t c) { return isQuoted ? c == u'"' : StrFindCharW(delimiters, c) != nullptr; };
    bool hasToken = isQuoted;
    for (; *cursor && !isEnd(*cursor); ++cursor) {
        store(*cursor);
        hasToken = true;
    }
    if (isQuoted && *cursor) ++cursor;  // the closing quote
    return hasToken;
}

template <class To, class From>
size_t Transcode(To* to, const From* from, size_t size) {
    EdCheck(to && size != kStrNoLimit);
    size_t count = 0;
    while (*from) {
        To units[4];
        size_t length = StrWriteCharacter(StrReadCharacter(from), units);
        if (count + length >= size) break;
        for (size_t i = 0; i < length; ++i) to[count++] = units[i];
    }
    if (size) to[count] = 0;
    return count;
}

}  // namespace

size_t StrLenA(const char* text) { return Length(text); }
size_t StrLenW(const char16_t* text) { return Length(text); }
size_t StrBytesA(const char* text) { return Length(text) + 1; }
size_t StrBytesW(const char16_t* text) { return 2 * Length(text) + 2; }

const char* StrFindCharA(const char* text, char c, size_t limit) { return FindChar(text, c, limit); }
const char16_t* StrFindCharW(const char16_t* text, char16_t c, size_t limit) { return FindChar(text, c, limit); }
const char* StrFindLastCharA(const char* text, char c) { return FindLastChar(text, c); }
const char16_t* StrFindLastCharW(const char16_t* text, char16_t c) { return FindLastChar(text, c); }
const char* StrFindA(const char* text, const char* pattern) { return Find<char, Same>(text, pattern); }
const char16_t* StrFindW(const char16_t* text, const char16_t* pattern) { return Find<char16_t, Same>(text, pattern); }
const char* StrFindIA(const char* text, const char* pattern) { return Find<char, ToLower>(text, pattern); }
const char16_t* StrFindIW(const char16_t* text, const char16_t* pattern) {
    return Find<char16_t, ToLower>(text, pattern);
}

int StrCmpA(const char* a, const char* b, size_t limit) { return Compare<char, Same>(a, b, limit); }
int StrCmpW(const char16_t* a, const char16_t* b, size_t limit) { return Compare<char16_t, Same>(a, b, limit); }
int StrCmpIA(const char* a, const char* b, size_t limit) { return Compare<char, ToLower>(a, b, limit); }
int StrCmpIW(const char16_t* a, const char16_t* b, size_t limit) { return Compare<char16_t, ToLower>(a, b, limit); }

void StrCopyA(char* to, const char* from, size_t size) { Copy<char, Same>(to, from, size); }
void StrCopyW(char16_t* to, const char16_t* from, size_t size) { Copy<char16_t, Same>(to, from, size); }
size_t StrCopyCountW(char16_t* to, const char16_t* from, size_t size) { return Copy<char16_t, Same>(to, from, size); }
void StrCopyLowerW(char16_t* to, const char16_t* from, size_t size) { Copy<char16_t, ToLower>(to, from, size); }
void StrLowerW(char16_t* text, size_t size) {
    for (; size > 1 && *text; --size, ++text) *text = ToLower(*text);
}
void StrCatA(char* to, const char* from, size_t size) { Cat(to, from, size); }
void StrCatW(char16_t* to, const char16_t* from, size_t size) { Cat(to, from, size); }
char* StrDupA(const char* text) { return Dup(text); }
char16_t* StrDupW(const char16_t* text) { return Dup(text); }
char16_t CharToLowerLatin1(char16_t c) {
    const bool isAccentedCapital = (c >= u'À' && c <= u'Ö') || (c >= u'Ù' && c <= u'Ý');
    return isAccentedCapital ? char16_t(c + 32) : ToLower(c);
}

uint32_t StrHashA(const char* text, size_t limit) { return TextHash<char, Same>(text, limit); }
uint32_t StrHashW(const char16_t* text, size_t limit) { return TextHash<char16_t, Same>(text, limit); }
uint32_t StrHashIW(const char16_t* text, size_t limit) { return TextHash<char16_t, ToUpper>(text, limit); }

int32_t StrToIntA(const char* text, const char** end) { return ReadInt(text, end); }
int32_t StrToIntW(const char16_t* text, const char16_t** end) { return ReadInt(text, end); }
uint32_t StrToUIntA(const char* text, const char** end, int base) { return ReadUInt(text, end, base); }
uint32_t StrToUIntW(const char16_t* text, const char16_t** end, int base) { return ReadUInt(text, end, base); }

double StrToFloatW(const char16_t* text, const char16_t** end) {
    const char16_t* start = text;
    while (CharIsWhitespace(*start)) ++start;
    // Copies the characters that can belong to a decimal number with an exponent.
    auto canBelong = [](char16_t c) { return DigitOf(c) < 10 || (c && StrFindCharW(u"+-.eE", c)); };
    std::string narrow;
    for (const char16_t* c = start; canBelong(*c); ++c) narrow += char(*c);
    char* narrowEnd;
    double value = std::strtod(narrow.c_str(), &narrowEnd);
    if (end) *end = narrowEnd == narrow.c_str() ? text : start + (narrowEnd - narrow.c_str());
    return value;
}

char StrHexDigit(uint32_t value) { return "0123456789ABCDEF"[value % 16]; }

bool StrTokenW(const char16_t*& cursor, char16_t* out, size_t size, const char16_t* delimiters) {
    size_t count = 0;
    bool found = ReadToken(cursor, delimiters, [&](char16_t c) {
        if (count + 1 < size) out[count++] = c;
    });
    if (size) out[count] = 0;
    return found;
}

bool StrTokenArrayW(const char16_t*& cursor, Array<char16_t>& out, const char16_t* delimiters) {
    EdCheck(out.IsEmpty());
    bool found = ReadToken(cursor, delimiters, [&](char16_t c) { out.Add(c); });
    out.Add(u'\0');
    return found;
}

size_t StrToAnsi(char* to, const char16_t* from, size_t size) { return Transcode(to, from, size); }
size_t OsStrAnsiToWide(char16_t* to, const char* from, size_t size) { return Transcode(to, from, size); }

size_t StrToUtf8(char* to, const char16_t* from, size_t size) {
    size_t count = 0;
    for (; *from; ++from) {
        char bytes[4];
        size_t length = StrWriteCharacter(*from, bytes);
        if (count + length >= size) break;
        MemCopy(to + count, bytes, length);
        count += length;
    }
    if (size) to[count] = 0;
    return count;
}

size_t StrUtf8MaxBytes(const char16_t* text) { return 3 * Length(text) + 1; }
