#include "Platform/ImeInput.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "Base/rtl/Assign.h"
#include "Host/HostIme.h"
#include "Host/HostInput.h"
#include "Platform/OsInput.h"
#include "Platform/OsLocale.h"

namespace {

constexpr size_t kLongestText = 30'000;  // the whole text goes into one event, so longer texts show no compositions

ImeComposition s_text;  // while nothing is composed, `start` and `end` are the edit box's selection
bool s_isOn;
bool s_isProgramUi = true;
std::u16string s_late;  // the last composition that we ended: input methods often send it again

std::optional<ImeMethod> s_method;  // not set: the input method doesn't report its language
ImeLanguage s_written;  // guessed from the text that the input method writes; only used while s_method isn't set

ImeLanguage LanguageOfUser() {
    switch (OsLocaleLanguage()) {
        case OsLanguage::kKorean: return ImeLanguage::kKorean;
        case OsLanguage::kTraditionalChinese: return ImeLanguage::kChineseTraditional;
        case OsLanguage::kSimplifiedChinese: return ImeLanguage::kChineseSimplified;
        case OsLanguage::kJapanese: return ImeLanguage::kJapanese;
        default: return ImeLanguage::kNone;
    }
}
ImeLanguage LanguageOfText(std::u16string_view text) {
    constexpr struct {
        char16_t first, last;
        ImeLanguage language;
    } kLetters[] = {
        {u'\u1100', u'\u11FF', ImeLanguage::kKorean},
        {u'\u3130', u'\u318F', ImeLanguage::kKorean},
        {u'\uAC00', u'\uD7A3', ImeLanguage::kKorean},
        {u'\u3040', u'\u30FF', ImeLanguage::kJapanese},
        {u'\u3105', u'\u312F', ImeLanguage::kChineseTraditional},
    };
    auto has = [&](char16_t first, char16_t last) {
        return std::ranges::any_of(text, [&](char16_t c) { return c >= first && c <= last; });
    };
    for (const auto& row : kLetters)
        if (has(row.first, row.last)) return row.language;
    // Several languages share these characters. They count as Chinese, unless the language is already known.
    const bool isShared = has(u'\u4E00', u'\u9FFF') || has(u'a', u'z');
    return isShared && s_written == ImeLanguage::kNone ? ImeLanguage::kChineseSimplified : s_written;
}

bool IsShown() { return s_isOn && ImeGetLanguage() != ImeLanguage::kNone && s_text.text.size() <= kLongestText; }

void PostState() {
    if (!s_isOn) return;
    const ImeLanguage language = ImeGetLanguage();
    const bool isOpen = language != ImeLanguage::kNone && (!s_method || s_method->isOpen);
    OsInputPost(
        {.kind = OsInputKind::kImeState, .x = s_method.has_value(), .value = isOpen, .flags = uint32_t(language)});
}

void UpdateMode() {
    HostImeSetMode(!s_isOn ? HostImeMode::kOff : s_isProgramUi ? HostImeMode::kProgram : HostImeMode::kDesktop);
}

// Tells the input method which text is in the edit box, as some methods can convert it.
void ShowText() {
    if (!s_isOn || s_text.isComposing) return;
    const uint32_t otherEnd = s_text.caret == s_text.start ? s_text.end : s_text.start;
    HostImeSetText(s_text.text, s_text.caret, otherEnd);
}

void LimitToText() {
    auto size = uint32_t(s_text.text.size());
    for (uint32_t* place : {&s_text.start, &s_text.end, &s_text.caret}) *place = std::min(*place, size);
}

void Replace(std::u16string_view text) {
    s_text.text.replace(s_text.start, s_text.end - s_text.start, text);
    s_text.end = s_text.start + uint32_t(text.size());
}

// Ends the composition. The caret moves to its end.
void End() {
    s_text.start = s_text.caret = s_text.end;
    s_text.isComposing = s_text.isSingleCharacter = false;
    s_text.runs.clear();
    ShowText();
}

// Divides the composition into runs. The marked part, which begins at the caret, is the clause that the user is
// converting.
void SetRuns(uint32_t marked) {
    s_text.runs.clear();
    if (ImeGetLanguage() != ImeLanguage::kJapanese) return;
    auto add = [](uint32_t start, uint32_t end, ImeStyle style) {
        if (start < end) s_text.runs.push_back({start, end, style});
    };
    uint32_t markedEnd = std::min(s_text.caret + marked, s_text.end);
    if (marked == 0) return add(s_text.start, s_text.end, ImeStyle::kInput);
    add(s_text.start, s_text.caret, ImeStyle::kConverted);
    add(s_text.caret, markedEnd, ImeStyle::kTargetConverted);
    add(markedEnd, s_text.end, ImeStyle::kConverted);
}

// Ends the composition here and in the input method.
void Settle(bool keepsText) {
    s_late = s_text.text.substr(s_text.start, s_text.end - s_text.start);
    if (!keepsText) Replace({});
    End();
    HostInputResetText();
}

}  // namespace

void ImeSetTyping(bool isOn) {
    HostInputEnableText(isOn);
    UpdateMode();  // the default, HostImeMode::kDesktop, only lasts until the first call
}

void ImeEnable() {
    s_isOn = true;
    UpdateMode();
    PostState();
}

void ImeDisable() {
    s_isOn = false;
    s_text = {};
    UpdateMode();
}

void ImeSetSystemUi(bool isProgram) {
    if (!Assign(s_isProgramUi, isProgram)) return;
    ImeCompleteComposition();
    UpdateMode();
}

void ImeSetMethod(std::optional<ImeMethod> method) {
    s_method = method;
    PostState();
}

void ImeCancelComposition() {
    if (s_text.isComposing) Settle(false);
}

void ImeCompleteComposition() {
    if (!s_text.isComposing) return;
    Settle(true);
    OsInputPost({.kind = OsInputKind::kComposition});
}

void ImeSetText(std::u16string_view text) {
    s_text.text = text;
    LimitToText();  // the input method gets the text from ImeSetSelection, which the edit box calls next
}

void ImeSetSelection(uint32_t caret, uint32_t start, uint32_t end) {
    s_text.caret = caret;
    s_text.start = std::min(start, end);
    s_text.end = std::max(start, end);
    LimitToText();
    ShowText();
}

void ImeSetCaretRect(int32_t left, int32_t top, int32_t right, int32_t bottom) {
    HostInputSetCaret(left, top, right - left, bottom - top);
}

bool ImeCompose(std::u16string_view text, int32_t caret, int32_t marked) {
    if (!text.empty()) s_late.clear();  // a new composition has begun: the old one won't come again
    const ImeLanguage before = ImeGetLanguage();
    s_written = LanguageOfText(text);
    if (ImeGetLanguage() != before) PostState();
    if (!IsShown() || (text.empty() && !s_text.isComposing)) return false;
    Replace(text);
    if (text.empty()) {
        End();
        return true;
    }
    s_text.isComposing = true;
    s_text.isSingleCharacter = ImeGetLanguage() == ImeLanguage::kKorean;
    s_text.caret = s_text.start + uint32_t(std::clamp(caret, 0, int32_t(text.size())));
    SetRuns(uint32_t(marked));
    return true;
}

bool ImeErase(int32_t from, uint32_t count) {
    if (!IsShown() || s_text.isComposing) return false;
    const auto size = int64_t(s_text.text.size()), start = s_text.caret + int64_t(from);
    s_text.start = uint32_t(std::clamp<int64_t>(start, 0, size));
    s_text.end = uint32_t(std::clamp<int64_t>(start + count, 0, size));
    if (s_text.start == s_text.end) return false;
    OsInputPost({.kind = OsInputKind::kImeSelection,
                 .x = int32_t(s_text.end),
                 .value = int32_t(s_text.start),
                 .flags = s_text.end});
    Replace({});
    End();
    return true;
}

bool ImeCommit(char16_t character) {
    if (!IsShown()) return false;
    Replace(std::u16string(1, character));
    End();
    return true;
}

bool ImeSkipLate(char16_t character) {
    if (!s_late.starts_with(character)) {
        s_late.clear();
        return false;
    }
    s_late.erase(0, 1);
    return true;
}

const ImeComposition* ImeGetComposition() { return s_isOn ? &s_text : nullptr; }

ImeLanguage ImeGetLanguage() {
    if (s_method) return s_method->language;
    const ImeLanguage users = LanguageOfUser();
    return users == ImeLanguage::kNone ? s_written : users;
}
