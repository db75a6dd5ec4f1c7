// An edit box that knows words: it completes what is typed, and lists all words that begin so. What it adds is
// selected, so that typing goes on over it.
#pragma once

#include <span>

#include "Engine/Controls/CtlEdit.h"

FrameProcedure CtlEditAutoCompleteProc;

constexpr uint32_t kCtlEditListsAllWords = 0x1000000;  // style: also while nothing is typed

// Coded strings, one after the other, each with its 0.
constexpr CtlMessage<void(std::span<const char16_t>)> CtlEditSetWords{76};

// What a skin can answer.
struct CtlEditWordList {
    FrameProc item, list;  // on CtlTextSelectableProc and CtlViewProc; null: these themselves
    float x, width;        // how much farther right it begins, and is wider
    float above, below;
    float height;  // 0: the usual one
};
constexpr CtlMessage<CtlEditWordList()> CtlEditGetWordList{77};
