// The words of a coded string, piece by piece. A string of the string files is a reference, with its parameters behind
// it; a parameter may hold a whole coded string. Numbers are digits of base 0x7F00, 0x100 added, all but the last with
// the highest bit.
#pragma once

#include "Engine/Text/Text.h"

enum TextWord : char16_t {
    kTextEnd = 0,
    kTextClose = 1,    // of a text, or of a coded string in a parameter
    kTextAnother = 2,  // before a reference: without it the words would go on with the parameters of the last one
    kTextLiteral = 3,  // before characters that are shown as they are
    kTextFirstChar = 10,
    kTextDigit = 0x100,  // also what a parameter's kind counts from
    kTextMore = 0x8000,
};
constexpr uint32_t kTextBase = 0x7F00;
inline bool TextIsDigit(char16_t word) { return (word & ~kTextMore) >= kTextDigit; }

constexpr uint32_t kTextKinds = 16;
inline bool TextIsPlainKind(uint32_t kind) { return kind >= 7 && kind <= 9; }
inline bool TextIsCodedKind(uint32_t kind) { return kind >= 10 && kind <= 12; }

class TextScanner {
public:
    enum Piece {
        kBroken,  // what follows breaks the rules
        kEnd,
        kClose,
        kLiteral,
        kReference,
        kNumber,  // this and the next two are parameters; the last begins a coded string that ends with kClose
        kPlain,
        kCoded,
    };
    explicit TextScanner(const char16_t* words) : m_at(words) { Next(); }

    Piece Next();  // stays at the end, and where the rules are broken
    bool IsParam() const { return piece >= kNumber; }
    std::u16string_view Words() const { return {start, size_t(m_at - start)}; }
    std::u16string_view Characters() const { return {m_text, size_t(m_at - m_text - 1)}; }  // of a literal, or kPlain

    Piece piece = kBroken;
    const char16_t* start = nullptr;
    uint32_t kind = 0;    // of a parameter
    uint64_t number = 0;  // or the reference's id
    uint64_t key = 0;     // of a reference to a secret string; else 0

private:
    Piece Read();
    Piece ReadReference();
    Piece ReadParam();
    bool ReadNumber(uint64_t& value);
    bool ReadCharacters();

    const char16_t* m_at;
    const char16_t* m_text = nullptr;
    uint32_t m_depth = 0;
    bool m_isInParams = false;
};

bool TextIsWhole(const char16_t* text);  // it keeps the rules up to its end
void TextLogWords(const char* what, std::u16string_view words);
