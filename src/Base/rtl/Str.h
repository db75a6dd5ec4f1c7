// Functions for text. Those that end in W take UTF-16, and those that end in A take narrow 8-bit text. Functions that
// write text take the size of their buffer in characters, never write beyond it, and always add a terminator. Functions
// that end in IW or IA ignore case, but only that of ASCII letters.
#pragma once

#include <span>

#include "Base/rtl/Array.h"

constexpr size_t kStrNoLimit = size_t(-1);

size_t StrLenA(const char* text);
size_t StrLenW(const char16_t* text);
size_t StrBytesA(const char* text);  // with the terminator
size_t StrBytesW(const char16_t* text);

// With `c` 0, StrFindCharA and StrFindCharW find the terminator.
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
size_t StrCopyCountW(char16_t* to, const char16_t* from, size_t size);  // returns the number of characters copied
void StrCopyLowerW(char16_t* to, const char16_t* from, size_t size);
void StrLowerW(char16_t* text, size_t size);
void StrCatA(char* to, const char* from, size_t size);
void StrCatW(char16_t* to, const char16_t* from, size_t size);
char* StrDupA(const char* text);  // free it with MemFree
char16_t* StrDupW(const char16_t* text);
char16_t CharToLowerLatin1(char16_t c);  // also changes the letters from À to Ý, but not Ø

// Hashes of texts. They are stored in files and sent to peers. StrHashIW converts the text to upper case first.
uint32_t StrHashA(const char* text, size_t limit = kStrNoLimit);
uint32_t StrHashW(const char16_t* text, size_t limit = kStrNoLimit);
uint32_t StrHashIW(const char16_t* text, size_t limit = kStrNoLimit);

// Read a number from the start of a text. `end` is set to the first character after the number. With `base` 0, the text
// decides: 0x means 16, any other leading 0 means 8.
int32_t StrToIntA(const char* text, const char** end = nullptr);
int32_t StrToIntW(const char16_t* text, const char16_t** end = nullptr);
uint32_t StrToUIntA(const char* text, const char** end = nullptr, int base = 0);
uint32_t StrToUIntW(const char16_t* text, const char16_t** end = nullptr, int base = 0);
double StrToFloatW(const char16_t* text, const char16_t** end = nullptr);
char StrHexDigit(uint32_t value);

// Read the next token and move `cursor` past it. Return false if there is none. If `delimiters` contains a double
// quote, quoted tokens may contain the other delimiters.
bool StrTokenW(const char16_t*& cursor, char16_t* out, size_t size, const char16_t* delimiters);
bool StrTokenArrayW(const char16_t*& cursor, Array<char16_t>& out, const char16_t* delimiters);

// Convert between wide and narrow text. Narrow text is UTF-8; bytes that aren't valid UTF-8 are read as Windows-1252.
// Text that is too long is cut between characters. Return the number of units written, without the terminator.
size_t StrToAnsi(char* to, const char16_t* from, size_t size);
size_t OsStrAnsiToWide(char16_t* to, const char* from, size_t size);

// Converts to UTF-8 in the way that peers expect: each UTF-16 unit by itself, even half a surrogate pair. Text that is
// too long is cut between characters. Returns the number of bytes.
size_t StrToUtf8(char* to, const char16_t* from, size_t size);
size_t StrUtf8MaxBytes(const char16_t* text);  // the size of a buffer that is always large enough

// One argument of a formatted text. It knows its own kind, so a format that expects a different kind prints something
// harmless instead of reading invalid memory. Both %s and %S take narrow and wide text.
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
    uint8_t bytes = 8;  // the size of an integer argument
    union {
        uint64_t number;
        double real;
        const char* textA;
        const char16_t* textW;
        const void* pointer;
    };
};
using StrArgs = std::span<const StrArg>;

// Format text with the conversions of the C library. StrVPrintfA and StrVPrintfW cut the text to fit, and return the
// number of characters written.
size_t StrVPrintfA(char* to, size_t size, const char* format, StrArgs args);
size_t StrVPrintfW(char16_t* to, size_t size, const char16_t* format, StrArgs args);
void StrVAppendfA(Array<char>& text, const char* format, StrArgs args);
void StrVAppendfW(Array<char16_t>& text, const char16_t* format, StrArgs args);

// The arguments of one call as a list, which is valid until the end of the full expression.
template <size_t N>
struct StrArgList {
    StrArg args[N ? N : 1];  // an array can't be empty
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
// Append formatted text to `text`, which always ends with a terminator.
template <class... Args>
void StrAppendfA(Array<char>& text, const char* format, const Args&... args) {
    StrVAppendfA(text, format, StrMakeArgs(args...));
}
template <class... Args>
void StrAppendfW(Array<char16_t>& text, const char16_t* format, const Args&... args) {
    StrVAppendfW(text, format, StrMakeArgs(args...));
}
