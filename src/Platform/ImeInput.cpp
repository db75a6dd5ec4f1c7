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

// The text of the edit box that has the focus. While nothing is composed, `start` and `end` are its selection.
ImeComposition s_box;
bool s_isEnabled;  // between ImeEnable and ImeDisable
bool s_isProgramUi = true;
std::u16string s_possibleRepeat;  // the last composition that we ended: input methods often send it again

std::optional<ImeMethod> s_method;  // not set: the input method doesn't report its language
ImeLanguage s_guessed;              // from the text that the input method writes; only used while s_method isn't set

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
    return isShared && s_guessed == ImeLanguage::kNone ? ImeLanguage::kChineseSimplified : s_guessed;
}

bool IsShown() { return s_isEnabled && ImeGetLanguage() != ImeLanguage::kNone && s_box.text.size() <= kLongestText; }

void PostState() {
    if (!s_isEnabled) return;
    const ImeLanguage language = ImeGetLanguage();
    const bool isOpen = language != ImeLanguage::kNone && (!s_method || s_method->isOpen);
    OsInputPost(
        {.kind = OsInputKind::kImeState, .x = s_method.has_value(), .value = isOpen, .flags = uint32_t(language)});
}

void ApplyUiOwner() {
    HostImeSetUiOwner(!s_isEnabled    ? HostImeUiOwner::kImeOff
                      : s_isProgramUi ? HostImeUiOwner::kProgram
                                      : HostImeUiOwner::kDesktop);
}

// Tells the input method which text is in the edit box, as some methods can convert it.
void SendTextToInputMethod() {
    if (!s_isEnabled || s_box.isComposing) return;
    const uint32_t otherEnd = s_box.caret == s_box.start ? s_box.end : s_box.start;
    HostImeSetText(s_box.text, s_box.caret, otherEnd);
}

void LimitToText() {
    auto size = uint32_t(s_box.text.size());
    for (uint32_t* place : {&s_box.start, &s_box.end, &s_box.caret}) *place = std::min(*place, size);
}

void Replace(std::u16string_view text) {
    s_box.text.replace(s_box.start, s_box.end - s_box.start, text);
    s_box.end = s_box.start + uint32_t(text.size());
}

// Ends the composition. The caret moves to its end.
void EndComposition() {
    s_box.start = s_box.caret = s_box.end;
    s_box.isComposing = s_box.isSingleCharacter = false;
    s_box.runs.clear();
    SendTextToInputMethod();
}

// Divides the composition into runs. The marked part, which begins at the caret, is the clause that the user is
// converting.
void SetRuns(uint32_t marked) {
    s_box.runs.clear();
    if (ImeGetLanguage() != ImeLanguage::kJapanese) return;
    auto add = [](uint32_t start, uint32_t end, ImeStyle style) {
        if (start < end) s_box.runs.push_back({start, end, style});
    };
    uint32_t markedEnd = std::min(s_box.caret + marked, s_box.end);
    if (marked == 0) return add(s_box.start, s_box.end, ImeStyle::kInput);
    add(s_box.start, s_box.caret, ImeStyle::kConverted);
    add(s_box.caret, markedEnd, ImeStyle::kTargetConverted);
    add(markedEnd, s_box.end, ImeStyle::kConverted);
}

enum class ComposedText { kKeep, kDrop };

// Ends the composition here and in the input method.
void EndEverywhere(ComposedText composed) {
    s_possibleRepeat = s_box.text.substr(s_box.start, s_box.end - s_box.start);
    if (composed == ComposedText::kDrop) Replace({});
    EndComposition();
    HostInputResetIme();
}

}  // namespace

void ImeSetReceivesKeys(bool isOn) {
    HostInputEnableIme(isOn);
    ApplyUiOwner();  // needed at the start, when it is still HostImeUiOwner::kDesktop
}

void ImeEnable() {
    s_isEnabled = true;
    ApplyUiOwner();
    PostState();
}

void ImeDisable() {
    s_isEnabled = false;
    s_box = {};
    ApplyUiOwner();
}

void ImeSetSystemUi(bool isProgram) {
    if (!Assign(s_isProgramUi, isProgram)) return;
    ImeCompleteComposition();
    ApplyUiOwner();
}

void ImeMethodChanged(std::optional<ImeMethod> knownMethod) {
    s_method = knownMethod;
    PostState();
}

void ImeCancelComposition() {
    if (s_box.isComposing) EndEverywhere(ComposedText::kDrop);
}

void ImeCompleteComposition() {
    if (!s_box.isComposing) return;
    EndEverywhere(ComposedText::kKeep);
    OsInputPost({.kind = OsInputKind::kComposition});
}

void ImeSetText(std::u16string_view text) {
    s_box.text = text;
    LimitToText();  // the input method gets the text from ImeSetSelection, which the edit box calls next
}

void ImeSetSelection(uint32_t caret, uint32_t start, uint32_t end) {
    s_box.caret = caret;
    s_box.start = std::min(start, end);
    s_box.end = std::max(start, end);
    LimitToText();
    SendTextToInputMethod();
}

void ImeSetCaretRect(int32_t left, int32_t top, int32_t right, int32_t bottom) {
    HostInputSetCaretInWindow(left, top, right - left, bottom - top);
}

bool ImeCompose(std::u16string_view text, int32_t caret, int32_t marked) {
    if (!text.empty()) s_possibleRepeat.clear();  // a new composition has begun: the old one won't come again
    const ImeLanguage before = ImeGetLanguage();
    s_guessed = LanguageOfText(text);
    if (ImeGetLanguage() != before) PostState();
    if (!IsShown() || (text.empty() && !s_box.isComposing)) return false;
    Replace(text);
    if (text.empty()) {
        EndComposition();
        return true;
    }
    s_box.isComposing = true;
    s_box.isSingleCharacter = ImeGetLanguage() == ImeLanguage::kKorean;
    s_box.caret = s_box.start + uint32_t(std::clamp(caret, 0, int32_t(text.size())));
    SetRuns(uint32_t(marked));
    return true;
}

bool ImeEraseNearCaret(int32_t from, uint32_t count) {
    if (!IsShown() || s_box.isComposing) return false;
    const auto size = int64_t(s_box.text.size()), first = s_box.caret + int64_t(from);
    const auto start = uint32_t(std::clamp<int64_t>(first, 0, size));
    const auto end = uint32_t(std::clamp<int64_t>(first + count, 0, size));
    if (start == end) return false;
    s_box.start = start;
    s_box.end = end;
    // `x` is the caret, which stands at the end of the selection.
    OsInputPost({.kind = OsInputKind::kImeSelection, .x = int32_t(end), .value = int32_t(start), .flags = end});
    Replace({});
    EndComposition();
    return true;
}

bool ImeCommitCharacter(char16_t character) {
    if (!IsShown()) return false;
    Replace(std::u16string(1, character));
    EndComposition();
    return true;
}

bool ImeSkipLate(char16_t character) {
    if (!s_possibleRepeat.starts_with(character)) {
        s_possibleRepeat.clear();
        return false;
    }
    s_possibleRepeat.erase(0, 1);
    return true;
}

const ImeComposition* ImeGetEnabledEditBox() { return s_isEnabled ? &s_box : nullptr; }

ImeLanguage ImeGetLanguage() {
    if (s_method) return s_method->language;
    const ImeLanguage ofUser = LanguageOfUser();
    return ofUser == ImeLanguage::kNone ? s_guessed : ofUser;
}
