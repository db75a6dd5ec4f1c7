// The formatter behind StrPrintfA, StrPrintfW and the log. It allocates nothing and takes no lock, so that the crash
// report can use it in a broken process.
#include <algorithm>
#include <cstdio>

#include "Base/rtl/Str.h"
#include "Base/rtl/StrUnicode.h"

namespace {

// One conversion of a format: %[flags][width][.precision][l]letter
struct Spec {
    bool alignsLeft = false, padsWithZeros = false, isAlternate = false;
    char sign = 0;  // '+' or ' ' before positive numbers
    int width = 0;
    int precision = -1;
    char letter = 0;
};

// Receives the text. Characters that don't fit are counted, but dropped.
template <class C>
struct Sink {
    void Put(C c) {
        if (count < size) to[count] = c;
        ++count;
    }
    void Repeat(C c, int times) {
        for (; times > 0; --times) Put(c);
    }
    void PutA(const char* text, int length) {
        for (int i = 0; i < length; ++i) Put(C(uint8_t(text[i])));
    }

    C* to;
    size_t size;
    size_t count = 0;
};

// Writes the digits of a number in front of `end`, and returns how many there are: none for 0.
int WriteDigits(uint64_t value, unsigned base, char* end, bool isUpper = false) {
    const char* digits = isUpper ? "0123456789ABCDEF" : "0123456789abcdef";
    char* first = end;
    for (; value; value /= base) *--first = digits[value % base];
    return int(end - first);
}

template <class C>
void PutNumber(Sink<C>& sink, const Spec& spec, const char* prefix, const char* digits, int length) {
    int prefixLength = int(StrLenA(prefix));
    const int fewestDigits = spec.precision < 0 ? 1 : spec.precision;
    int zeros = std::max(fewestDigits - length, 0);
    const bool isFilledWithZeros = spec.padsWithZeros && !spec.alignsLeft && spec.precision < 0;
    if (isFilledWithZeros) zeros = std::max(zeros, spec.width - prefixLength - length);
    int padding = spec.width - prefixLength - zeros - length;
    if (!spec.alignsLeft) sink.Repeat(' ', padding);
    sink.PutA(prefix, prefixLength);
    sink.Repeat('0', zeros);
    sink.PutA(digits, length);
    if (spec.alignsLeft) sink.Repeat(' ', padding);
}

template <class C>
void PutWhole(Sink<C>& sink, Spec spec, const StrArg& arg) {
    char buffer[24];  // the longest numbers are octal ones, with 22 digits
    char* end = buffer + sizeof buffer;
    int unusedBits = 64 - 8 * std::max<int>(arg.bytes, sizeof(int));  // small numbers count as int, as in C
    uint64_t value = arg.number << unusedBits >> unusedBits;
    switch (spec.letter) {
        case 'x':
        case 'X': {
            const char* prefix = !spec.isAlternate || !value ? "" : spec.letter == 'x' ? "0x" : "0X";
            int length = WriteDigits(value, 16, end, spec.letter == 'X');
            return PutNumber(sink, spec, prefix, end - length, length);
        }
        case 'o': {
            int length = WriteDigits(value, 8, end);
            return PutNumber(sink, spec, spec.isAlternate && value ? "0" : "", end - length, length);
        }
        case 'p': {
            constexpr bool kIsUpper = true;
            spec.precision = 2 * sizeof(void*);
            int length = WriteDigits(value, 16, end, kIsUpper);
            return PutNumber(sink, spec, "", end - length, length);
        }
        case 'u': {
            int length = WriteDigits(value, 10, end);
            return PutNumber(sink, spec, "", end - length, length);
        }
        default: {
            int64_t number = int64_t(value << unusedBits) >> unusedBits;  // restores the sign
            int length = WriteDigits(number < 0 ? 0 - uint64_t(number) : uint64_t(number), 10, end);
            const char sign[2] = {number < 0 ? '-' : spec.sign, 0};
            return PutNumber(sink, spec, sign, end - length, length);
        }
    }
}

template <class C>
void PutReal(Sink<C>& sink, const Spec& spec, double value) {
    char format[16], text[512];
    size_t at = 0;
    format[at++] = '%';
    if (spec.alignsLeft) format[at++] = '-';
    if (spec.padsWithZeros) format[at++] = '0';
    if (spec.isAlternate) format[at++] = '#';
    if (spec.sign) format[at++] = spec.sign;
    // As a `char`, a wide letter such as U+0100 is 0. StrFindCharA would find this 0 at the end of its text.
    const bool isForReals = spec.letter && StrFindCharA("eEfgG", spec.letter);
    const char letter = isForReals ? spec.letter : 'f';
    for (char c : {'*', '.', '*', letter, '\0'}) format[at++] = c;
    // A precision of -1 means "none" to snprintf, too.
    int length = std::snprintf(text, sizeof text, format, spec.width, spec.precision, value);
    sink.PutA(text, std::min(length, int(sizeof text) - 1));
}

template <class C, class D>
void PutText(Sink<C>& sink, const Spec& spec, const D* text) {
    auto put = [&](Sink<C>& out) {
        const D* next = text;
        int remaining = spec.precision;  // below 0: no limit
        while (*next && remaining != 0) {
            C units[4];
            size_t length = 1;
            if constexpr (sizeof(C) == sizeof(D))
                units[0] = C(*next++);
            else
                length = StrWriteCharacter(StrReadCharacter(next), units);
            if (remaining > 0 && int(length) > remaining) break;
            for (size_t i = 0; i < length; ++i, --remaining) out.Put(units[i]);
        }
    };
    Sink<C> measure{nullptr, 0};
    if (spec.width) put(measure);
    int padding = spec.width - int(measure.count);
    if (!spec.alignsLeft) sink.Repeat(' ', padding);
    put(sink);
    if (spec.alignsLeft) sink.Repeat(' ', padding);
}

template <class C>
void PutArg(Sink<C>& sink, Spec spec, const StrArg& arg) {
    switch (arg.kind) {
        case StrArg::Kind::kTextA: return PutText(sink, spec, arg.textA ? arg.textA : "(null)");
        case StrArg::Kind::kTextW: return PutText(sink, spec, arg.textW ? arg.textW : u"(null)");
        case StrArg::Kind::kFloat: return PutReal(sink, spec, arg.real);
        case StrArg::Kind::kPointer:
            // A letter of 0 (see PutReal) is found, too, and prints a decimal number.
            if (!StrFindCharA("xXudi", spec.letter)) spec.letter = 'p';
            return PutWhole(sink, spec, arg);  // `number` shares its memory with `pointer`
        default: break;
    }
    if (spec.letter != 'c' && spec.letter != 'C') return PutWhole(sink, spec, arg);
    const uint64_t code = arg.bytes == 1 ? uint8_t(arg.number) : arg.number;  // uint8_t, as a `char` may be negative
    const char16_t character[2] = {char16_t(code), 0};
    PutText(sink, spec, character);
}

template <class C>
size_t Format(C* to, size_t size, const C* format, StrArgs args) {
    Sink<C> sink{to, size};
    size_t next = 0;
    auto takeInt = [&] { return next < args.size() ? int(args[next++].number) : 0; };
    // Reads a number, or takes it from the arguments. Digits that could make it overflow are ignored.
    auto readInt = [&](const C*& at) {
        if (*at == '*') {
            ++at;
            return takeInt();
        }
        int value = 0;
        for (; *at >= '0' && *at <= '9'; ++at)
            if (value < 10000) value = 10 * value + (*at - '0');
        return value;
    };
    while (*format) {
        if (*format != '%') {
            sink.Put(*format++);
            continue;
        }
        ++format;
        Spec spec;
        for (;; ++format) {
            if (*format == '-')
                spec.alignsLeft = true;
            else if (*format == '0')
                spec.padsWithZeros = true;
            else if (*format == '#')
                spec.isAlternate = true;
            else if (*format == '+')
                spec.sign = '+';
            else if (*format == ' ')
                spec.sign = spec.sign ? spec.sign : ' ';
            else
                break;
        }
        spec.width = readInt(format);
        if (spec.width < 0) {
            spec.alignsLeft = true;
            spec.width = -spec.width;
        }
        if (*format == '.') spec.precision = readInt(++format);
        while (*format == 'l' || *format == 'h') ++format;  // ignored, as the argument knows its own size
        spec.letter = char(*format);
        if (!*format) break;
        ++format;
        if (spec.letter == '%')
            sink.Put('%');
        else if (next < args.size())
            PutArg(sink, spec, args[next++]);
    }
    return sink.count;
}

template <class C>
size_t FormatCut(C* to, size_t size, const C* format, StrArgs args) {
    if (!size) return 0;
    size_t length = Format(to, size, format, args);
    if (length >= size) length = size - 1;
    to[length] = 0;
    return length;
}

template <class C>
void Append(Array<C>& text, const C* format, StrArgs args) {
    if (!text.IsEmpty() && !text.Last()) text.RemoveLast();  // the terminator
    uint32_t count = text.Count();
    size_t size = Format<C>(nullptr, 0, format, args) + 1;
    text.SetCount(count + uint32_t(size));
    FormatCut(text.Data() + count, size, format, args);
}

}  // namespace

size_t StrVPrintfA(char* to, size_t size, const char* format, StrArgs args) {
    return FormatCut(to, size, format, args);
}
size_t StrVPrintfW(char16_t* to, size_t size, const char16_t* format, StrArgs args) {
    return FormatCut(to, size, format, args);
}
void StrVAppendfA(Array<char>& text, const char* format, StrArgs args) { Append(text, format, args); }
void StrVAppendfW(Array<char16_t>& text, const char16_t* format, StrArgs args) { Append(text, format, args); }
