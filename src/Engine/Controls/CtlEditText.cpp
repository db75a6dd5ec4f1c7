#include "Engine/Controls/CtlEditText.h"

#include <algorithm>
#include <utility>

#include "Base/rtl/CharClass.h"
#include "Base/rtl/Secret.h"
#include "Base/rtl/StrUnicode.h"

namespace {

bool StartsWord(char16_t previous) { return !previous || CharIsWhitespace(previous); }

// Cuts a text to `length`, or one less if that would split a surrogate pair.
std::u16string_view Cut(std::u16string_view text, size_t length) {
    text = text.substr(0, length);
    if (!text.empty() && StrStartsPair(text.back())) text.remove_suffix(1);
    return text;
}

}  // namespace

void CtlEditEraseSecret(std::u16string& password) {
    password.resize(password.capacity());  // the unused end may still hold letters of a longer text
    SecretOverwrite(password);
    password.clear();
}

char16_t CtlEditText::Filter(char16_t typed, char16_t previous, char16_t next) const {
    const bool isLineFeed = typed == u'\n' && m_style & kCtlEditHasLines;
    if ((typed < 32 || typed == 127) && !isLineFeed) typed = u' ';
    switch (m_style & kCtlEditCapitalizes) {  // both bits: kCtlEditLowers | kCtlEditUppers
        case kCtlEditLowers: typed = CharToLower(typed); break;
        case kCtlEditUppers: typed = CharToUpper(typed); break;
        case kCtlEditCapitalizes: typed = StartsWord(previous) ? CharToUpper(typed) : CharToLower(typed); break;
    }
    if (m_style & kCtlEditRefusesLineFeeds && typed == u'\n') return 0;  // without kCtlEditHasLines, it is a blank now
    if (m_style & kCtlEditRefusesBlanks && CharIsWhitespace(typed)) return 0;
    // Blanks between words are allowed even beside kCtlEditLetters and kCtlEditDigits.
    if (m_style & kCtlEditSingleBlanks && CharIsWhitespace(typed))
        return StartsWord(previous) || CharIsWhitespace(next) ? 0 : u' ';
    if (!(m_style & (kCtlEditLetters | kCtlEditDigits))) return typed;
    const bool isAllowed =
        (m_style & kCtlEditDigits && CharIsDigit(typed)) || (m_style & kCtlEditLetters && CharIsLetter(typed));
    return isAllowed ? typed : 0;
}

// Filters the whole text again, because what is allowed may depend on a character's neighbours.
void CtlEditText::FilterAll() {
    uint32_t kept = 0, caret = m_caret, anchor = m_anchor;
    for (uint32_t i = 0; i < Length(); ++i) {
        const char16_t previous = kept ? m_text[kept - 1] : 0;
        const char16_t next = i + 1 < Length() ? m_text[i + 1] : 0;
        if (char16_t c = Filter(m_text[i], previous, next)) {
            m_text[kept++] = c;
        } else {
            if (m_caret > i) --caret;
            if (m_anchor > i) --anchor;
        }
    }
    m_text.resize(kept);
    Select(caret, anchor);
}

// Composed text doesn't count. But if the rest is too long, the end of the text is cut off, composed or not.
void CtlEditText::Limit() {
    const uint32_t uncounted = m_isComposing ? SelectionEnd() - SelectionStart() : 0;
    if (Length() - uncounted > m_maxLength) m_text.resize(Cut(m_text, m_maxLength).size());
    Select(m_caret, m_anchor);  // keeps the caret and the anchor within the shorter text
}

std::u16string_view CtlEditText::WithoutSpareBlank() const {
    std::u16string_view text = m_text;
    if (m_style & kCtlEditSingleBlanks && !text.empty() && CharIsWhitespace(text.back())) text.remove_suffix(1);
    return text;
}

void CtlEditText::Select(uint32_t caret, uint32_t anchor) {
    auto valid = [this](uint32_t place) { return IsInPair(place) ? place - 1 : std::min(place, Length()); };
    m_caret = valid(caret);
    m_anchor = valid(anchor);
}

bool CtlEditText::IsInPair(uint32_t place) const {
    return place && place < Length() && StrStartsPair(m_text[place - 1]) && StrEndsPair(m_text[place]);
}

uint32_t CtlEditText::Previous(uint32_t from) const {
    if (!from) return 0;
    return IsInPair(from - 1) ? from - 2 : from - 1;
}

uint32_t CtlEditText::Next(uint32_t from) const { return IsInPair(from + 1) ? from + 2 : std::min(from + 1, Length()); }

uint32_t CtlEditText::PreviousWord(uint32_t from) const {
    while (from && CharIsWhitespace(m_text[from - 1])) --from;
    while (from && !CharIsWhitespace(m_text[from - 1])) --from;
    return from;
}

uint32_t CtlEditText::NextWord(uint32_t from) const {
    while (from < Length() && !CharIsWhitespace(m_text[from])) ++from;
    while (from < Length() && CharIsWhitespace(m_text[from])) ++from;
    return from;
}

uint32_t CtlEditText::RoomWithoutSelection() const {
    const uint32_t kept = Length() - (SelectionEnd() - SelectionStart());
    return kept < m_maxLength ? m_maxLength - kept : 0;
}

void CtlEditText::ReplaceSelection(std::u16string_view text) {
    const uint32_t start = SelectionStart();
    m_text.replace(start, SelectionEnd() - start, text);
    MoveTo(start + uint32_t(text.size()));
}

bool CtlEditText::Type(char16_t typed) {
    const char16_t previous = SelectionStart() ? m_text[SelectionStart() - 1] : 0;
    // The halves of a surrogate pair are typed one after the other. The first one needs room for both.
    const uint32_t needed = StrStartsPair(typed) ? 2 : 1;
    if (RoomWithoutSelection() < needed || (StrEndsPair(typed) && !StrStartsPair(previous))) return false;
    typed = Filter(typed, previous, SelectionEnd() < Length() ? m_text[SelectionEnd()] : 0);
    if (!typed) return false;
    ReplaceSelection({&typed, 1});
    if (FilterDependsOnNeighbours()) FilterAll();
    return true;
}

void CtlEditText::Paste(std::u16string_view pasted) {
    const std::u16string_view fitting = Cut(pasted, RoomWithoutSelection());
    if (fitting.empty()) return;  // the clipboard may hold a picture; this mustn't erase the selection
    ReplaceSelection(fitting);
    FilterAll();  // also the pasted characters, unlike Type
}

void CtlEditText::Erase(uint32_t start, uint32_t end) {
    m_text.erase(start, end - start);
    MoveTo(start);
    if (FilterDependsOnNeighbours()) FilterAll();
}

void CtlEditText::Set(std::u16string_view text) {
    m_isComposing = false;
    CtlEditEraseSecret(m_text);  // the old text may be a password
    m_text = text;
    MoveTo(Length());
    FilterAll();
    Limit();
}

void CtlEditText::SetMaxLength(uint32_t length) {
    m_maxLength = length;
    if (m_style & kCtlEditIsPassword) m_text.reserve(length);  // avoids the copies in memory that a growing text leaves
    Limit();
}

void CtlEditText::SetFromIme(std::u16string_view wholeText, uint32_t caret, uint32_t anchor, bool isComposing) {
    m_text = wholeText;
    m_isComposing = isComposing;
    Select(caret, anchor);
    if (!isComposing && FilterDependsOnNeighbours()) FilterAll();
    Limit();
}

void CtlEditText::EndComposition(bool keepsIt) {
    if (!std::exchange(m_isComposing, false)) return;
    if (!keepsIt) EraseSelection();
    MoveTo(SelectionEnd());
    FilterAll();
    Limit();
}
