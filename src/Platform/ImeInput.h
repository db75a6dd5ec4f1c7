// Text from input methods. The edit box that has the focus shows what is being composed inside its own text, so it says
// what that text is and gets back the text with the composition in its place.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/rtl/Types.h"

struct HostInput;
struct OsInputRecord;

// The languages that are composed, by the input method in use. In any other, only finished text arrives, as characters.
enum class ImeLanguage : uint32_t { kNone, kKorean, kChineseTraditional, kChineseSimplified, kJapanese };

enum class ImeStyle : uint32_t { kInput, kTargetConverted, kConverted, kTargetNotConverted, kError, kFixed, kOther };

struct ImeMethod {
    ImeLanguage language;
    bool isOpen;  // it composes now, and doesn't just type letters
};

struct ImeRun {
    uint32_t start, end;
    ImeStyle style;
};

struct ImeComposition {
    uint32_t start = 0, end = 0;  // the composed part of the text
    uint32_t caret = 0;
    bool isComposing = false;
    bool isSingleCharacter = false;  // a Korean syllable, which grows with each key
    std::u16string text;
    std::vector<ImeRun> runs;
};

// What the method offers the text to become: one page of it.
struct ImeCandidates {
    bool isVertical = false;
    uint32_t total = 0;
    uint32_t selected = 0;
    uint32_t pageStart = 0, pageSize = 0;
    std::vector<std::u16string> page;
};

// Any edit box has the focus. While none has, the keys go past the input method, straight to the game. On at first.
void ImeSetTyping(bool isOn);

// An edit box that can show compositions turns them on when it takes the focus, and off again. While they are off,
// finished text arrives as characters.
void ImeEnable();
void ImeDisable();
void ImeCancelComposition();
void ImeCompleteComposition();  // what is composed so far stays as text

void ImeSetText(std::u16string_view text);
void ImeSetSelection(uint32_t caret, uint32_t start, uint32_t end);              // the ends may come in any order
void ImeSetCaretRect(int32_t left, int32_t top, int32_t right, int32_t bottom);  // in the window

// What the user does in the list of candidates. They count over all pages.
void ImeCandidateNextPage();
void ImeCandidatePrevPage();
void ImeSelectCandidatePage(uint32_t candidate);  // the one with it
void ImeSelectCandidate(uint32_t candidate);
void ImeCloseCandidates();
void ImeSetSystemUi(bool isProgram);  // false: the desktop shows candidates and readings, and not the program

// What the input method sends. False: no edit box shows it.
bool ImeTranslate(const HostInput& input, OsInputRecord& record);
void ImeSetMethod(std::optional<ImeMethod> method);  // nothing: it doesn't tell
bool ImeErase(int32_t from, uint32_t count);         // seen from the caret. The edit box hears of the selection first
bool ImeCompose(std::u16string_view text, int32_t caret, int32_t marked);
bool ImeCommit(char16_t character);
bool ImeIsLate(char16_t character);  // it is of a composition that was completed or canceled already

// As the latest record of each kind has it.
const ImeComposition* ImeGetComposition();  // null: no edit box shows it
const ImeCandidates& ImeGetCandidates();
const std::u16string& ImeGetReading();
ImeLanguage ImeGetLanguage();
