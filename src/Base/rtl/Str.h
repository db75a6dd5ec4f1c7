// Text: UTF-16 in functions ending in W, narrow 8-bit text in those ending in A. Every writer takes the size of its
// buffer in characters, never passes it and always terminates. Ignoring case means: that of ASCII letters.
#pragma once

#include <span>

#include "Base/rtl/Array.h"

constexpr size_t kStrNoLimit = size_t(-1);

size_t StrLenA(const char* text);
size_t StrLenW(const char16_t* text);
size_t StrBytesA(const char* text);  // with the terminator
size_t StrBytesW(const char16_t* text);

const char* StrFindCharA(const char* text, char c, size_t limit = kStrNoLimit);
const char16_t* StrFindCharW(const char16_t* text, char16_t c, size_t limit = kStrNoLimit);
const char* StrFindLastCharA(const char* text, char c);
const char16_t* StrFindLastCharW(const char16_t* text, char16_t c);
const char* StrFindA(const char* text, const char* pattern);
const char16_t* StrFindW(const char16_t* text, const char16_t* pattern);
const char* StrFindIA(const char* text, const char* pattern);
const char16_t* StrFindIW(const char16_t* text, const char16_t* pattern);

int StrCmpA(const char* a, const char* b, size_t limit = kStrNoLimit);  // -1, 0 or 1
int StrCmpW(const char16_t* a, const char16_t* b, size_t limit = kStrNoLimit);
int StrCmpIA(const char* a, const char* b, size_t limit = kStrNoLimit);
int StrCmpIW(const char16_t* a, const char16_t* b, size_t limit = kStrNoLimit);

void StrCopyA(char* to, const char* from, size_t size);
void StrCopyW(char16_t* to, const char16_t* from, size_t size);
size_t StrCopyCountW(char16_t* to, const char16_t* from, size_t size);  // the characters copied
void StrCopyLowerW(char16_t* to, const char16_t* from, size_t size);
void StrLowerW(char16_t* text, size_t size);
void StrCatA(char* to, const char* from, size_t size);
void StrCatW(char16_t* to, const char16_t* from, size_t size);
char* StrDupA(const char* text);  // MemFree it
char16_t* StrDupW(const char16_t* text);
char16_t CharToLowerLatin1(char16_t c);

// The hash of texts, kept in files and sent to peers. StrHashIW folds to upper case first.
uint32_t StrHashA(const char* text, size_t limit = kStrNoLimit);
uint32_t StrHashW(const char16_t* text, size_t limit = kStrNoLimit);
uint32_t StrHashIW(const char16_t* text, size_t limit = kStrNoLimit);

// Numbers: `end` receives where the reading stopped. Base 0 takes it from the text (0x: 16, leading 0: 8).
int32_t StrToIntA(const char* text, const char** end = nullptr);
int32_t StrToIntW(const char16_t* text, const char16_t** end = nullptr);
uint32_t StrToUIntA(const char* text, const char** end = nullptr, int base = 0);
uint32_t StrToUIntW(const char16_t* text, const char16_t** end = nullptr, int base = 0);
double StrToFloatW(const char16_t* text, const char16_t** end = nullptr);
char StrHexDigit(uint32_t value);

// The next token, and the cursor behind it. Double quotes hold a token together when `delimiters` has them.
bool StrTokenW(const char16_t*& cursor, char16_t* out, size_t size, const char16_t* delimiters);
bool StrTokenArrayW(const char16_t*& cursor, Array<char16_t>& out, const char16_t* delimiters);

// Between the two widths. Narrow text is UTF-8; bytes that aren't valid UTF-8 count as Windows-1252. What doesn't fit
// is cut between characters. The results count the units written before the terminator.
size_t StrToAnsi(char* to, const char16_t* from, size_t size);
size_t OsStrAnsiToWide(char16_t* to, const char* from, size_t size);

// To UTF-8 as peers expect it, each unit by itself; only whole characters are written. The result counts the bytes.
size_t StrToUtf8(char* to, const char16_t* from, size_t size);
size_t StrUtf8MaxBytes(const char16_t* text);

// One argument of a formatted text. It knows its own kind, so a format that names another kind prints something
// harmless instead of reading what isn't there. Narrow and wide text both go with %s and %S.
class StrArg {
public:
    enum class Kind : uint8_t { kSigned, kUnsigned, kFloat, kTextA, kTextW, kPointer };

    template <class T>
    requires(std::is_integral_v<T> || std::is_enum_v<T>) StrArg(T value)
        : kind(std::is_signed_v<T> ? Kind::kSigned : Kind::kUnsigned), bytes(sizeof(T)), number(uint64_t(value)) {}
    StrArg(double value) : kind(Kind::kFloat), real(value) {}
    StrArg(const char* value) : kind(Kind::kTextA), textA(value) {}
    StrArg(const char16_t* value) : kind(Kind::kTextW), textW(value) {}
    StrArg(const void* value) : kind(Kind::kPointer), pointer(value) {}

    Kind kind;
    uint8_t bytes = 8;  // of a whole number
    union {
        uint64_t number;
        double real;
        const char* textA;
        const char16_t* textW;
        const void* pointer;
    };
};
using StrArgs = std::span<const StrArg>;

// Formatted text with the C library's conversions, cut to fit; the result counts the characters written.
size_t StrVPrintfA(char* to, size_t size, const char* format, StrArgs args);
size_t StrVPrintfW(char16_t* to, size_t size, const char16_t* format, StrArgs args);
void StrVAppendfA(Array<char>& text, const char* format, StrArgs args);
void StrVAppendfW(Array<char16_t>& text, const char16_t* format, StrArgs args);

// The arguments of one call as a list; it lives to the end of the full expression.
template <size_t N>
struct StrArgList {
    StrArg args[N ? N : 1];
    operator StrArgs() const { return {args, N}; }
};
template <class... Args>
StrArgList<sizeof...(Args)> StrMakeArgs(const Args&... args) {
    if constexpr (sizeof...(Args) == 0)
        return {{StrArg(0)}};
    else
        return {{StrArg(args)...}};
}

template <class... Args>
size_t StrPrintfA(char* to, size_t size, const char* format, const Args&... args) {
    return StrVPrintfA(to, size, format, StrMakeArgs(args...));
}
template <class... Args>
size_t StrPrintfW(char16_t* to, size_t size, const char16_t* format, const Args&... args) {
    return StrVPrintfW(to, size, format, StrMakeArgs(args...));
}
// Appends to a growing text, which keeps its terminator.
template <class... Args>
void StrAppendfA(Array<char>& text, const char* format, const Args&... args) {
    StrVAppendfA(text, format, StrMakeArgs(args...));
}
template <class... Args>
void StrAppendfW(Array<char16_t>& text, const char16_t* format, const Args&... args) {
    StrVAppendfW(text, format, StrMakeArgs(args...));
}
