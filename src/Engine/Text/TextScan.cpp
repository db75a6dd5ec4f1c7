#include "Engine/Text/TextScan.h"

#include "Base/rtl/Log.h"

namespace {

constexpr uint32_t kDeepest = 32;  // levels of nesting: more than any real string has, and few enough for recursion

}  // namespace

CodedStringScanner::Piece CodedStringScanner::Next() {
    start = m_at;
    return piece = Read();
}

CodedStringScanner::Piece CodedStringScanner::Read() {
    const bool isMark = *m_at <= kTextLiteral;
    if (m_isInParams && !isMark) return ReadParam();
    m_isInParams = false;
    switch (*m_at) {
        case kTextEnd: return m_depth ? kBroken : kEnd;
        case kTextClose:
            if (m_depth == 0) return kBroken;
            --m_depth;
            ++m_at;
            m_isInParams = true;
            return kClose;
        case kTextLiteral: ++m_at; return ReadCharacters() ? kLiteral : kBroken;
        case kTextAnother: ++m_at; return ReadReference();
        default: return ReadReference();
    }
}

CodedStringScanner::Piece CodedStringScanner::ReadReference() {
    key = 0;
    if (!ReadNumber(number)) return kBroken;
    const bool hasKey = *m_at & kTextMore;  // keys have several digits, but the kind of a parameter has only one
    if (hasKey && !ReadNumber(key)) return kBroken;
    m_isInParams = true;
    return kReference;
}

CodedStringScanner::Piece CodedStringScanner::ReadParam() {
    kind = *m_at - kTextDigit;
    if (kind == 0 || kind >= kTextKinds) return kBroken;
    ++m_at;
    if (TextParamIsPlainText(kind)) return ReadCharacters() ? kPlain : kBroken;
    if (!TextParamIsCoded(kind)) return ReadNumber(number) ? kNumber : kBroken;
    m_isInParams = false;
    return ++m_depth <= kDeepest ? kCoded : kBroken;
}

bool CodedStringScanner::ReadNumber(uint64_t& value) {
    value = 0;
    while (TextIsCodedDigit(*m_at)) {
        const char16_t word = *m_at++;
        value = value * kTextRadix + (word & ~kTextMore) - kTextDigit;
        const bool isLast = !(word & kTextMore);
        if (isLast) return true;
    }
    return false;
}

bool CodedStringScanner::ReadCharacters() {
    m_text = m_at;
    while (*m_at >= kTextFirstChar) ++m_at;
    if (*m_at != kTextClose) return false;
    ++m_at;
    return true;
}

bool TextIsWhole(const char16_t* text) {
    CodedStringScanner scanner(text);
    while (scanner.piece != CodedStringScanner::kEnd && scanner.piece != CodedStringScanner::kBroken) scanner.Next();
    return scanner.piece == CodedStringScanner::kEnd;
}

bool TextIsCodedString(const char16_t* text) { return TextIsCodedDigit(*text) && TextIsWhole(text); }

void TextLogWords(const char* what, std::u16string_view words) {
    LogPrintf(kLogProblem, "%s", what);
    constexpr size_t kPerLine = 8;
    for (; !words.empty(); words.remove_prefix(std::min(kPerLine, words.size()))) {
        Array<char> line;
        for (char16_t word : words.substr(0, kPerLine)) StrAppendfA(line, "%04x ", word);
        LogPrintf(kLogProblem, "%s", line.Data());
    }
}
