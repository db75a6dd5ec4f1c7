// Edit boxes. Styles limit what players can type, and let them compose text with an input method.
#pragma once

#include <span>
#include <string>

#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrText.h"

FrameProcedure CtlEditProc;

enum CtlEditStyle : uint32_t {
    kCtlEditLetters = 0x800,    // letters only, or also digits with kCtlEditDigits
    kCtlEditDigits = 0x200000,  // digits only, or also letters with kCtlEditLetters
    kCtlEditLowers = 0x1000,    // turns what is typed into lower case
    kCtlEditUppers = 0x2000,    // turns what is typed into upper case
    // Capitalizes each word.
    kCtlEditCapitalizes = kCtlEditLowers | kCtlEditUppers,
    kCtlEditRefusesPaste = 0x4000,
    kCtlEditComposes = 0x8000,  // players can compose text with an input method; not for passwords
    kCtlEditHidesScrollBar = 0x10000,
    kCtlEditHasLines = 0x20000,
    kCtlEditSingleBlanks = 0x40000,  // only single blanks, and only between words
    kCtlEditRefusesLineFeeds = 0x80000,
    kCtlEditRefusesBlanks = 0x100000,
    kCtlEditIsPassword = 0x400000,
    kCtlEditKeepsSelection = 0x800000,  // the selection stays when the box gets or loses the focus
};
enum CtlEditNotify : uint32_t {
    kCtlEditChanged = 6,  // the player has changed the text
    kCtlEditFocused = 7,
    kCtlEditUnfocused = 8,
    kCtlEditEnter = 9,
    kCtlEditEscape = 10,
    kCtlEditTab = 11,
};
enum CtlEditPart : uint32_t {  // values of FrDrawElement::kind
    kCtlEditBackground = 0,
    kCtlEditCaret = 1,
    kCtlEditMark = 2,  // behind marked characters (CtlEditSetCharMarks); the kind is this plus the mark: 1, 2 or 9
    kCtlEditRun = 5,   // behind text that is being composed; the kind is this plus the run's ImeStyle
    kCtlEditIndicator = 12,  // FrDrawElement::value is a CtlEditIndicatorState*
    kCtlEditSelection = 13,
};
struct CtlEditIndicatorState {
    uint32_t language;  // ImeLanguage
    uint32_t status;    // 1: the input method is on
};

constexpr CtlMessage<bool()> CtlEditGetReadOnly{64};
constexpr CtlMessage<std::u16string()> CtlEditGetText{65};
constexpr CtlMessage<uint32_t()> CtlEditGetTextLength{66};
constexpr CtlMessage<void(std::span<const uint32_t>)> CtlEditSetCharMarks{67};  // a mark for each character; 0: none
constexpr CtlMessage<void(uint32_t)> CtlEditSetMaxCount{68};  // counts the 0 at the end, too; 65535 by default
constexpr CtlMessage<void(bool)> CtlEditSetReadOnly{69};
constexpr CtlMessage<void(CodedString)> CtlEditSetHint{70};  // shown while the box is empty; null: none
struct CtlEditSelectionEnds {
    uint32_t caret, anchor;
};
constexpr CtlMessage<void(CtlEditSelectionEnds)> CtlEditSetSelection{71};  // both ends must be within the text
constexpr CtlMessage<void(const char16_t*)> CtlEditSetText{72};            // doesn't notify the parent
// Whether an input method is composing text. CtlEditSetText would end the composition.
constexpr CtlMessage<bool()> CtlEditIsComposing{78};

void CtlEditEraseSecret(std::u16string& password);  // erases the password from memory

// Messages that a skin can answer.
constexpr CtlMessage<void(FrText)> CtlEditDrawText{73};
struct CtlEditCapsLockHint {
    CodedString text;  // null: there is no hint
    FrameProc skin;    // on top of CtlTextProc; may be null
};
constexpr CtlMessage<CtlEditCapsLockHint()> CtlEditGetCapsLockHint{74};
struct CtlEditWindows {
    FrameProc candidates, reading;  // null: this window never opens
    FrameProc scrollBar;            // never null
};
constexpr CtlMessage<CtlEditWindows()> CtlEditGetWindows{75};
