// The text of an edit box, with its selection. Decides what can be typed, and finds the beginnings of words.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

#include "Engine/Controls/CtlEdit.h"

class CtlEditText {
public:
    explicit CtlEditText(uint32_t style) : m_style(style) {}
    CtlEditText(const CtlEditText&) = delete;
    ~CtlEditText() { CtlEditEraseSecret(m_text); }

    const std::u16string& Get() const { return m_text; }
    uint32_t Length() const { return uint32_t(m_text.size()); }
    uint32_t SelectionStart() const { return std::min(m_caret, m_anchor); }
    uint32_t SelectionEnd() const { return std::max(m_caret, m_anchor); }
    uint32_t Caret() const { return m_caret; }
    uint32_t Anchor() const { return m_anchor; }
    bool HasSelection() const { return m_caret != m_anchor; }
    std::u16string Selected() const { return m_text.substr(SelectionStart(), SelectionEnd() - SelectionStart()); }
    std::u16string_view WithoutSpareBlank() const;  // with kCtlEditSingleBlanks, leaves out a blank at the end

    void Select(uint32_t caret, uint32_t anchor);  // positions after the end of the text are moved to the end
    void MoveTo(uint32_t caret, bool keepsAnchor = false) { Select(caret, keepsAnchor ? m_anchor : caret); }
    uint32_t Previous(uint32_t from) const;  // the position one character earlier
    uint32_t Next(uint32_t from) const;
    uint32_t PreviousWord(uint32_t from) const;  // the beginning of the word before `from`
    uint32_t NextWord(uint32_t from) const;      // the beginning of the word after `from`

    // Characters that aren't allowed or don't fit are left out.
    bool Type(char16_t typed);
    uint32_t RoomWithoutSelection() const;  // how many characters can replace the selection
    void Paste(std::u16string_view pasted);
    void Erase(uint32_t start, uint32_t end);
    void EraseSelection() { Erase(SelectionStart(), SelectionEnd()); }
    void Set(std::u16string_view text);
    void SetMaxLength(uint32_t length);

    // While an input method composes text, this text is selected. It isn't filtered yet, and doesn't count towards the
    // maximum length. `isComposing` is false once the composition is over.
    void SetFromIme(std::u16string_view wholeText, uint32_t caret, uint32_t anchor, bool isComposing);
    bool IsComposing() const { return m_isComposing; }
    void CompleteComposition() { EndComposition(true); }
    void CancelComposition() { EndComposition(false); }  // erases the composed text

private:
    char16_t Filter(char16_t typed, char16_t previous, char16_t next) const;  // 0: refused
    void EndComposition(bool keepsIt);
    void FilterAll();
    // Whether a change can make the characters beside it wrong, so that the whole text has to be filtered.
    bool FilterDependsOnNeighbours() const { return m_style & (kCtlEditCapitalizes | kCtlEditSingleBlanks); }
    // Doesn't filter, because a blank beside the selection may be allowed only together with the new text.
    void ReplaceSelection(std::u16string_view text);
    void Limit();
    bool IsInPair(uint32_t place) const;  // inside a surrogate pair, where the caret can't be

    uint32_t m_style;
    std::u16string m_text;
    uint32_t m_caret = 0, m_anchor = 0;
    uint32_t m_maxLength = 65535 - 1;  // the default of CtlEditSetMaxCount, without the 0 at the end
    bool m_isComposing = false;
};
