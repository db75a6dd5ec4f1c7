// What an input method offers while text is composed, for the edit boxes that open these windows: how the text is read,
// and the candidates that it can become.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Engine/Event/EvtInput.h"
#include "Engine/Frame/FrText.h"

// What the edit box sends to both: EvtReading or EvtCandidates, with the texts that follow it.
constexpr uint32_t kCtlImeUpdate = 64;

FrameProcedure CtlImeReadingProc;
constexpr CtlMessage<void(FrText)> CtlImeReadingDrawText{65};  // a skin can answer it

FrameProcedure CtlImeCandProc;
FrameProcedure CtlImeRowProc;  // a candidate

enum CtlImeCandChild : int32_t {
    kCtlImeNextPage = 0,
    kCtlImePreviousPage = 1,
    kCtlImeFirstRow = 2,
    kCtlImeScrollBar = 13,
    kCtlImeCounter = 14,
};
constexpr uint32_t kCtlImeMaxRows = 10;

// What a skin can answer.
struct CtlImeCandParts {
    FrameProc nextPage, previousPage, row, scrollBar, counter;
    float previousPageGap, scrollBarGap, counterGap;  // to what stands on their right
    float numberWidth;                                // of candidates side by side
    float leastWidth, listNumberWidth;                // of a list
};
constexpr CtlMessage<CtlImeCandParts()> CtlImeCandGetParts{65};
