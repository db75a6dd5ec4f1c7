// The windows that an edit box opens while text is composed: one shows how the text is read, the other lists the
// candidates that the input method offers.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Engine/Event/EvtInput.h"
#include "Engine/Frame/FrText.h"

// Updates the reading or the candidates. The data is an EvtReading or EvtCandidates, followed by its texts.
constexpr uint32_t kCtlImeUpdate = 64;

FrameProcedure CtlImeReadingProc;
constexpr CtlMessage<void(FrText)> CtlImeReadingDrawText{65};  // a skin can answer this

FrameProcedure CtlImeCandProc;
FrameProcedure CtlImeRowProc;  // the row of one candidate

enum CtlImeCandChild : int32_t {
    kCtlImeNextPage = 0,
    kCtlImePreviousPage = 1,
    kCtlImeFirstRow = 2,
    kCtlImeScrollBar = 13,  // 12 isn't used
    kCtlImeCounter = 14,
};
constexpr uint32_t kCtlImeMaxRows = 10;

// Messages that a skin can answer.
struct CtlImeCandParts {
    FrameProc nextPage, previousPage, row, scrollBar, counter;
    float previousPageGap, scrollBarGap, counterGap;  // the space on the left of these parts
    float numberWidth;                  // the width of a candidate's number, if the candidates are side by side
    float leastWidth, listNumberWidth;  // the least width of a vertical list, and the width of its numbers
};
constexpr CtlMessage<CtlImeCandParts()> CtlImeCandGetParts{65};
