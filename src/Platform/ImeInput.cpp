#include "Platform/ImeInput.h"

#include <algorithm>

#include "Host/HostInput.h"
#include "Platform/OsInput.h"
#include "Platform/OsLocale.h"

namespace {

constexpr size_t kLongestText = 30'000;  // of a box that shows compositions: its whole text goes into one event

ImeComposition s_text;
bool s_isTyping = true;
bool s_isOn;
std::u16string s_late;  // input methods like to send once more what they are told to give up

ImeLanguage Language() {
    switch (OsLocaleLanguage()) {
        case OsLanguage::kKorean: return ImeLanguage::kKorean;
        case OsLanguage::kTraditionalChinese: return ImeLanguage::kChineseTraditional;
        case OsLanguage::kSimplifiedChinese: return ImeLanguage::kChineseSimplified;
        case OsLanguage::kJapanese: return ImeLanguage::kJapanese;
        default: return ImeLanguage::kNone;
    }
}
bool IsShown() { return s_isOn && Language() != ImeLanguage::kNone && s_text.text.size() <= kLongestText; }

void LimitToText() {
    auto size = uint32_t(s_text.text.size());
    for (uint32_t* place : {&s_text.start, &s_text.end, &s_text.caret}) *place = std::min(*place, size);
}

void Replace(std::u16string_view text) {
    s_text.text.replace(s_text.start, s_text.end - s_text.start, text);
    s_text.end = s_text.start + uint32_t(text.size());
}

// The text goes on behind what was composed.
void End() {
    s_text.start = s_text.caret = s_text.end;
    s_text.isComposing = s_text.isSingleCharacter = false;
    s_text.runs.clear();
}

// What is marked is the clause that the user converts right now.
void SetRuns(uint32_t marked) {
    s_text.runs.clear();
    if (Language() != ImeLanguage::kJapanese) return;
    auto add = [](uint32_t start, uint32_t end, ImeStyle style) {
        if (start < end) s_text.runs.push_back({start, end, style});
    };
    uint32_t markedEnd = std::min(s_text.caret + marked, s_text.end);
    if (marked == 0) return add(s_text.start, s_text.end, ImeStyle::kInput);
    add(s_text.start, s_text.caret, ImeStyle::kConverted);
    add(s_text.caret, markedEnd, ImeStyle::kTargetConverted);
    add(markedEnd, s_text.end, ImeStyle::kConverted);
}

// Ends the composition on both sides.
void Settle(bool keepsText) {
    s_late = s_text.text.substr(s_text.start, s_text.end - s_text.start);
    if (!keepsText) Replace({});
    End();
    HostInputEnableText(false);
    HostInputEnableText(s_isTyping);
}

}  // namespace

void ImeSetTyping(bool isOn) {
    s_isTyping = isOn;
    HostInputEnableText(isOn);
}

void ImeEnable() {
    s_isOn = true;
    OsInputPost({.kind = OsInputKind::kImeState, .value = int32_t(Language())});
}

void ImeDisable() {
    s_isOn = false;
    s_text = {};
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
    LimitToText();
}

void ImeSetSelection(uint32_t caret, uint32_t start, uint32_t end) {
    s_text.caret = caret;
    s_text.start = std::min(start, end);
    s_text.end = std::max(start, end);
    LimitToText();
}

void ImeSetCaretRect(int32_t left, int32_t top, int32_t right, int32_t bottom) {
    HostInputSetCaret(left, top, right - left, bottom - top);
}

bool ImeCompose(std::u16string_view text, int32_t caret, int32_t marked) {
    if (!text.empty()) s_late.clear();
    if (!IsShown() || (text.empty() && !s_text.isComposing)) return false;
    Replace(text);
    if (text.empty()) {
        End();
        return true;
    }
    s_text.isComposing = true;
    s_text.isSingleCharacter = Language() == ImeLanguage::kKorean;
    s_text.caret = s_text.start + uint32_t(std::clamp(caret, 0, int32_t(text.size())));
    SetRuns(uint32_t(marked));
    return true;
}

bool ImeCommit(char16_t character) {
    if (!IsShown()) return false;
    Replace(std::u16string(1, character));
    End();
    return true;
}

bool ImeIsLate(char16_t character) {
    if (!s_late.starts_with(character)) {
        s_late.clear();
        return false;
    }
    s_late.erase(0, 1);
    return true;
}

const ImeComposition* ImeGetComposition() { return s_isOn ? &s_text : nullptr; }
