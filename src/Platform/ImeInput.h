// Text from input methods. The edit box that has the focus shows what is being composed inside its own text, so it says
// what that text is and gets back the text with the composition in its place.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Base/rtl/Types.h"

// The languages that are composed. In any other, only finished text arrives, as characters.
enum class ImeLanguage : uint32_t { kNone, kKorean, kChineseTraditional, kChineseSimplified, kJapanese };

enum class ImeStyle : uint32_t { kInput, kTargetConverted, kConverted, kTargetNotConverted, kError, kFixed, kOther };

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

// Any edit box has the focus. While none has, the keys go past the input method, straight to the game, and type
// nothing. On at first.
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

// What the input method sends. False: no edit box shows it.
bool ImeCompose(std::u16string_view text, int32_t caret, int32_t marked);
bool ImeCommit(char16_t character);
bool ImeIsLate(char16_t character);         // it is of a composition that was completed or canceled already
const ImeComposition* ImeGetComposition();  // null: no edit box shows it
