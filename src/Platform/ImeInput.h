// Text from input methods. The edit box that has the focus shows the composition within its own text. So the edit box
// passes its text to ImeSetText, and ImeGetEnabledEditBox returns this text with the composition in its place.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/rtl/Types.h"

struct HostInput;
struct OsInputRecord;

// The language of the current input method. With kNone there are no compositions: only finished text arrives, as
// characters.
enum class ImeLanguage : uint32_t { kNone, kKorean, kChineseTraditional, kChineseSimplified, kJapanese };

// How a part of the composition is drawn. The target is the clause that the user is converting.
enum class ImeStyle : uint32_t { kInput, kTargetConverted, kConverted, kTargetNotConverted, kError, kFixed, kOther };

struct ImeMethod {
    ImeLanguage language;
    bool isOpen;  // the method is composing text, and doesn't just type letters
};

struct ImeRun {  // a part of the composition in one style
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

// A page of the candidates that the input method offers for the composed text.
struct ImeCandidates {
    bool isVertical = false;
    uint32_t total = 0;
    uint32_t selected = 0;
    uint32_t pageStart = 0, pageSize = 0;
    std::vector<std::u16string> page;
};

// Sets whether keys go to the input method first, as they do until the first call. This should only be on while an edit
// box has the focus. Otherwise, keys go straight to the game.
void ImeSetReceivesKeys(bool isOn);

// An edit box that can show compositions calls ImeEnable when it gets the focus, and ImeDisable when it loses it. While
// compositions are off, finished text arrives as characters.
void ImeEnable();
void ImeDisable();
void ImeCancelComposition();    // tells nobody: the edit box drops its own copy
void ImeCompleteComposition();  // the text that is composed so far stays

void ImeSetText(std::u16string_view text);
void ImeSetSelection(uint32_t caret, uint32_t start, uint32_t end);              // `start` may be above `end`
void ImeSetCaretRect(int32_t left, int32_t top, int32_t right, int32_t bottom);  // in the window's pixels

// The user's actions in the list of candidates (ImeTranslate.cpp). `candidate` is an index across all pages.
void ImeCandidateNextPage();
void ImeCandidatePrevPage();
void ImeSelectCandidatePage(uint32_t candidate);  // shows the page that has this candidate
void ImeSelectCandidate(uint32_t candidate);
void ImeCloseCandidates();
// Sets who shows candidates and readings: the program or, if `isProgram` is false, the desktop.
void ImeSetSystemUi(bool isProgram);

// Handle what the input method sends. Return false if no edit box shows it.
bool ImeTranslate(const HostInput& input, OsInputRecord& record);
void ImeMethodChanged(std::optional<ImeMethod> knownMethod);  // no value: the input method doesn't tell its language
// Erases `count` characters, beginning at `from`, relative to the caret. The edit box gets a kImeSelection of them
// first.
bool ImeEraseNearCaret(int32_t from, uint32_t count);
// Replaces the composed text. `marked` is how many characters, from the caret on, the user is converting.
bool ImeCompose(std::u16string_view text, int32_t caret, int32_t marked);
bool ImeCommitCharacter(char16_t character);  // replaces the composed text or, if there is none, the selection
// Skips a character that the input method sends again, because its composition was already completed or cancelled.
// Returns false if the character is a new one.
bool ImeSkipLate(char16_t character);

// The state that the latest records refer to.
const ImeComposition* ImeGetEnabledEditBox();  // null: no edit box with the focus shows compositions
const ImeCandidates& ImeGetCandidates();
const std::u16string& ImeGetReading();
ImeLanguage ImeGetLanguage();
