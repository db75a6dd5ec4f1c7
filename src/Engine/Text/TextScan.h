// Splits the words of a coded string into pieces. A string of the string files is a reference, followed by its
// parameters; a parameter may hold a whole coded string. Numbers are written in base 0x7F00. Each digit has 0x100
// added, and all but the last have the highest bit set.
#pragma once

#include "Engine/Text/Text.h"

enum TextWord : char16_t {
    kTextEnd = 0,
    kTextClose = 1,    // ends a text, or a coded string in a parameter
    kTextAnother = 2,  // separates a reference from the parameters of the previous reference
    kTextLiteral = 3,  // before characters that are shown as they are
    kTextFirstChar = 10,
    kTextDigit = 0x100,  // added to each digit, and to a parameter's kind
    kTextMore = 0x8000,  // set in every digit but the last one
};
constexpr uint32_t kTextRadix = 0x7F00;
inline bool TextIsCodedDigit(char16_t word) { return (word & ~kTextMore) >= kTextDigit; }

constexpr uint32_t kTextKinds = 16;
inline bool TextParamIsPlainText(uint32_t kind) { return kind >= kStr1 && kind <= kStr3; }
inline bool TextParamIsCoded(uint32_t kind) { return kind >= kCoded1 && kind <= kCoded3; }

class CodedStringScanner {
public:
    enum Piece {
        kBroken,  // the next words are invalid
        kEnd,
        kClose,
        kLiteral,
        kReference,
        kNumber,  // a parameter, as are kPlain and kCoded
        kPlain,
        kCoded,  // begins a coded string, which ends with kClose
    };
    explicit CodedStringScanner(const char16_t* words) : m_at(words) { Next(); }

    Piece Next();  // at the end, returns kEnd again; not to be called after kBroken
    bool IsParam() const { return piece >= kNumber; }
    std::u16string_view CodedPiece() const { return {start, size_t(m_at - start)}; }
    // The characters of a kLiteral or kPlain, without the kTextClose at the end.
    std::u16string_view PieceText() const { return {m_text, size_t(m_at - m_text - 1)}; }

    Piece piece = kBroken;
    const char16_t* start = nullptr;
    uint32_t kind = 0;    // a parameter's kind
    uint64_t number = 0;  // a parameter's value, or a reference's id
    uint64_t key = 0;     // of a reference to a secret string; 0: none

private:
    Piece Read();
    Piece ReadReference();
    Piece ReadParam();
    bool ReadNumber(uint64_t& value);
    bool ReadCharacters();

    const char16_t* m_at;
    const char16_t* m_text = nullptr;
    uint32_t m_depth = 0;       // how many coded parameters are open
    bool m_isInParams = false;  // a parameter may come next
};

bool TextIsWhole(const char16_t* text);  // whether the whole coded string is valid
void TextLogWords(const char* what, std::u16string_view words);
