// Edit boxes. What players can type is limited by style; players of other languages compose in them.
#pragma once

#include <span>
#include <string>

#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrText.h"

FrameProcedure CtlEditProc;

enum CtlEditStyle : uint32_t {
    kCtlEditLetters = 0x800,  // only these, and digits if those are set
    kCtlEditDigits = 0x200000,
    kCtlEditLowers = 0x1000,       // what is typed becomes lower case
    kCtlEditUppers = 0x2000,       // upper case
    kCtlEditCapitalizes = 0x3000,  // each word
    kCtlEditRefusesPaste = 0x4000,
    kCtlEditComposes = 0x8000,  // with an input method; not for passwords
    kCtlEditHidesScrollBar = 0x10000,
    kCtlEditHasLines = 0x20000,
    kCtlEditSingleBlanks = 0x40000,  // and only between words
    kCtlEditRefusesLineFeeds = 0x80000,
    kCtlEditRefusesBlanks = 0x100000,
    kCtlEditIsPassword = 0x400000,
    kCtlEditKeepsSelection = 0x800000,  // when the focus comes and goes
};
enum CtlEditNotify : uint32_t {
    kCtlEditChanged = 6,  // by the player
    kCtlEditFocused = 7,
    kCtlEditUnfocused = 8,
    kCtlEditEnter = 9,
    kCtlEditEscape = 10,
    kCtlEditTab = 11,
};
enum CtlEditPart : uint32_t {  // kinds of kFrPaintPart
    kCtlEditBackground = 0,
    kCtlEditCaret = 1,
    kCtlEditMark = 2,        // and 3, 4 and 11: marks 1, 2 and 9 of CtlEditSetCharMarks
    kCtlEditRun = 5,         // to 10: what is being composed, by its ImeStyle
    kCtlEditIndicator = 12,  // value: a CtlEditIndicatorState*
    kCtlEditSelection = 13,
};
struct CtlEditIndicatorState {
    uint32_t language;  // ImeLanguage
    uint32_t status;
};

constexpr CtlMessage<bool()> CtlEditGetReadOnly{64};
constexpr CtlMessage<std::u16string()> CtlEditGetText{65};
constexpr CtlMessage<uint32_t()> CtlEditGetTextLength{66};
constexpr CtlMessage<void(std::span<const uint32_t>)> CtlEditSetCharMarks{67};  // one for each character; 0: none
constexpr CtlMessage<void(uint32_t)> CtlEditSetMaxCount{68};                    // one more than the characters
constexpr CtlMessage<void(bool)> CtlEditSetReadOnly{69};
constexpr CtlMessage<void(CodedString)> CtlEditSetHint{70};  // shown while it is empty; null: none
struct CtlEditSelectionEnds {
    uint32_t caret, anchor;
};
constexpr CtlMessage<void(CtlEditSelectionEnds)> CtlEditSetSelection{71};  // must lie in the text
constexpr CtlMessage<void(const char16_t*)> CtlEditSetText{72};            // tells nobody
constexpr CtlMessage<bool()> CtlEditIsComposing{78};  // with an input method; a new text would end it

void CtlEditForget(std::u16string& password);  // nothing of it stays in memory

// What a skin can answer.
constexpr CtlMessage<void(FrText)> CtlEditDrawText{73};
struct CtlEditCapsLockHint {
    CodedString text;  // null: none is shown
    FrameProc skin;    // on top of CtlTextProc; may be null
};
constexpr CtlMessage<CtlEditCapsLockHint()> CtlEditGetCapsLockHint{74};
struct CtlEditWindows {  // may be null: then that window never opens
    FrameProc candidates, reading, scrollBar;
};
constexpr CtlMessage<CtlEditWindows()> CtlEditGetWindows{75};
