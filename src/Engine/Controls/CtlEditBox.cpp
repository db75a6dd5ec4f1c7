#include "Engine/Controls/CtlEditBox.h"

#include "Engine/Controls/CtlText.h"
#include "Engine/Frame/FrContent.h"
#include "Platform/OsClipboard.h"

namespace {

constexpr int32_t kCapsLockHint = 3;         // a child's id
constexpr float kCapsLockHintMaxSide = 200;  // the greatest width and height
constexpr float kCapsLockHintGap = 16, kCapsLockHintFadeSeconds = 0.15f;

}  // namespace

// Ends typing. Normally, losing the focus does this, but a frame that is destroyed loses the focus only after its
// procedures are gone.
void CtlEditBox::OnDetached() {
    if (!m_hasFocus) return;
    if (m_isImeOn) ImeDisable();
    ImeSetReceivesKeys(false);
}

void CtlEditBox::OnCreated() {
    FrameSetScrollOffset(m_frame, {0, 0});  // even an offset of 0 makes the frame cut off text that is too long
}

void CtlEditBox::OnEdited() {
    SendTextToIme();
    ScrollToCaret();
    CtlRefresh(m_frame);
    CtlNotify(m_frame, kCtlEditChanged);
}

void CtlEditBox::RefreshAndSendTextToIme() const {
    SendTextToIme();
    CtlRefresh(m_frame);
}

// Changes that the program makes, not the player.

void CtlEditBox::SetText(const char16_t* text) {
    EdCheck(text);
    CompleteComposition();
    m_text.Set(text);
    RefreshAndSendTextToIme();
}

void CtlEditBox::Select(CtlEditSelectionEnds ends) {
    EdCheck(ends.caret <= m_text.Length() && ends.anchor <= m_text.Length());
    m_text.Select(ends.caret, ends.anchor);
    RefreshAndSendTextToIme();
}

void CtlEditBox::SetReadOnly(bool isReadOnly) {
    m_isReadOnly = isReadOnly;
    CompleteComposition();
    CtlRefresh(m_frame);
}

void CtlEditBox::SetMaxCount(uint32_t countWithEnd) {
    EdCheck(countWithEnd);
    const uint32_t before = m_text.Length();
    m_text.SetMaxLength(countWithEnd - 1);
    if (m_text.Length() != before) RefreshAndSendTextToIme();
}

void CtlEditBox::SetCharMarks(std::span<const uint32_t> marks) {
    if (std::ranges::equal(m_charMarks, marks)) return;
    m_charMarks.assign(marks.begin(), marks.end());
    FrameContentClear(m_frame);
}

void CtlEditBox::SetHint(CodedString text) {
    if (text && *text) {
        FrameSubscribe(m_frame, kFrLanguageChanged);
        m_hint.Set(m_frame, text);
    } else {
        m_hint.Clear();
        CtlRefresh(m_frame);
    }
}

bool CtlEditBox::IsHintShown() const { return !m_text.Length() && !m_text.IsComposing() && !m_hint.Shown().empty(); }

// Typing.

void CtlEditBox::OnChar(char16_t typed) {
    if (m_isReadOnly) return;
    ShowPasswordCapsLockHint(false);
    CompleteComposition();
    if (m_text.Type(typed)) OnEdited();
}

void CtlEditBox::OnKey(const FrameKeyMsg& key) {
    if (key.modifiers & kEvtAlt) return;
    const bool isCtrl = key.modifiers & kEvtCtrl, isShift = key.modifiers & kEvtShift;
    const bool collapses = m_text.HasSelection() && !isShift;
    const uint32_t caret = m_text.Caret();
    auto moveTo = [&](uint32_t place) {
        m_text.MoveTo(place, isShift);
        RefreshAndSendTextToIme();
    };
    auto erase = [&](uint32_t start, uint32_t end) {
        if (m_isReadOnly) return;
        if (m_text.HasSelection())
            m_text.EraseSelection();
        else
            m_text.Erase(start, end);
        OnEdited();
    };
    switch (key.code) {
        case kKeyCapsLock: return ShowPasswordCapsLockHint(EvtOsIsKeyToggled(kKeyCapsLock));
        case kKeyEscape: CtlNotify(m_frame, kCtlEditEscape); return;
        case kKeyEnter:
        case kKeyPadEnter: CtlNotify(m_frame, kCtlEditEnter); return;
        case kKeyTab: CtlNotify(m_frame, kCtlEditTab); return;
        case kKeyBackspace: return erase(m_text.Previous(caret), caret);
        case kKeyDelete: return erase(caret, m_text.Next(caret));
        case kKeyHome: return moveTo(0);
        case kKeyEnd: return moveTo(m_text.Length());
        case kKeyLeft:
            if (isCtrl) return moveTo(m_text.PreviousWord(caret));
            return moveTo(collapses ? m_text.SelectionStart() : m_text.Previous(caret));
        case kKeyRight:
            if (isCtrl) return moveTo(m_text.NextWord(caret));
            return moveTo(collapses ? m_text.SelectionEnd() : m_text.Next(caret));
    }
    if (isCtrl) OnShortcut(CtlShortcutLetter(key.code));
}

void CtlEditBox::OnShortcut(char16_t letter) {
    switch (letter) {
        case u'A': m_text.Select(m_text.Length(), 0); return RefreshAndSendTextToIme();
        case u'C': Copy(); return;
        case u'V': return Paste();
        case u'X':
            if (m_isReadOnly || !Copy()) return;
            m_text.EraseSelection();
            return OnEdited();
    }
}

bool CtlEditBox::Copy() const {
    if (m_style & kCtlEditIsPassword) return false;
    // The hint is highlighted as if it were selected, so it can be copied, too.
    const std::u16string copied = IsHintShown() ? m_hint.Shown() : m_text.Selected();
    return !copied.empty() && OsClipboardSetText(copied.c_str());
}

void CtlEditBox::Paste() {
    if (m_isReadOnly || m_style & kCtlEditRefusesPaste) return;
    CompleteComposition();
    if (!m_text.RoomWithoutSelection()) return;
    Array<char16_t> pasted;
    OsClipboardGetText(m_text.RoomWithoutSelection() + 1, pasted);  // + 1: the 0 at the end
    m_text.Paste(pasted.Data());
    OnEdited();
}

// Mouse and focus.

void CtlEditBox::OnMouseDown(const FrameMouseMsg& mouse) {
    if (mouse.button != kEvtLeftButton) return;
    if (m_text.IsComposing()) {
        CompleteComposition();  // the click does nothing else
        return RefreshAndSendTextToIme();
    }
    // Gaining the focus selects everything. So take the focus before selecting the word. After a single click,
    // CtlDefProc takes it, and everything may be selected.
    if (mouse.isDoubleClick) CtlDefTakeFocus(m_frame);
    if (!FrameIsValid(m_frame)) return;
    m_press = {mouse.x, mouse.y};
    const Hit hit = HitTest(m_press);
    if (mouse.isDoubleClick) {
        // Looks back from after the character: from a word's first letter, PreviousWord would find the word before it.
        const uint32_t after = std::min(hit.character + 1, m_text.Length());
        m_text.Select(m_text.NextWord(hit.character), m_text.PreviousWord(after));
    } else {
        m_text.MoveTo(hit.caret, mouse.modifiers & kEvtShift);
    }
    m_dragAnchor = m_text.Anchor();
    RefreshAndSendTextToIme();
}

void CtlEditBox::OnMouseMove(const FrameMouseMsg& mouse) {
    const Vec2 place = {mouse.x, mouse.y};
    if (!(mouse.heldButtons & kEvtLeftHeld) || m_text.IsComposing() || place == m_press) return;
    m_text.Select(HitTest(place).caret, m_dragAnchor);
    RefreshAndSendTextToIme();
}

void CtlEditBox::OnFocus(bool hasFocus) {
    m_hasFocus = hasFocus;
    ImeSetReceivesKeys(hasFocus);
    ShowPasswordCapsLockHint(hasFocus && EvtOsIsKeyToggled(kKeyCapsLock));
    if (hasFocus) {
        if (!m_isReadOnly && !(m_style & kCtlEditKeepsSelection)) m_text.Select(m_text.Length(), 0);
        if (m_style & kCtlEditComposes) TurnImeOn();
        RefreshAndSendTextToIme();
    } else {
        const bool hadIme = m_isImeOn;
        if (hadIme) TurnImeOff();
        if (!(m_style & kCtlEditKeepsSelection)) m_text.MoveTo(m_text.Caret());  // deselects
        CtlRefresh(m_frame);
        if (hadIme) CtlNotify(m_frame, kCtlEditChanged);  // TurnImeOff may have dropped text
    }
    CtlNotify(m_frame, hasFocus ? kCtlEditFocused : kCtlEditUnfocused);
}

// Shows or hides a hint that Caps Lock is on, because players can't see that in a password.
void CtlEditBox::ShowPasswordCapsLockHint(bool isShown) {
    if (!(m_style & kCtlEditIsPassword)) return;
    HFrame hint = FrameGetChild(m_frame, kCapsLockHint);
    if (!hint) {
        if (!isShown) return;
        const CtlEditCapsLockHint wanted = CtlEditGetCapsLockHint(m_frame);
        if (!wanted.text) return;
        hint = FrameCreate(m_frame, kFloatingWindowStyle, kCapsLockHint, CtlTextProc, UserWord(wanted.text));
        if (wanted.skin) FrameHandlerPush(hint, wanted.skin, 0);
        FrameSetAlpha(hint, 0);
    }
    const float alpha = FrameGetAlpha(hint), target = isShown ? 1 : 0;
    if (alpha != target) FrameFade(hint, 0, alpha, target, kCapsLockHintFadeSeconds);
}

void CtlEditBox::OnArrange(const FrArrange& arrange) {
    if (HFrame hint = FrameGetChild(m_frame, kCapsLockHint)) {
        const Vec2 size = FrameMeasure(hint, {kCapsLockHintMaxSide, kCapsLockHintMaxSide});
        FrameSetRect(hint, {arrange.outer.x0 - size.x - kCapsLockHintGap, arrange.outer.y0 - size.y}, size);
    }
    m_size = {arrange.width, arrange.height};
    PlaceImeWindows();
}
