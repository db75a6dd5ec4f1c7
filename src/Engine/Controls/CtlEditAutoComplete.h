// An edit box that completes words, and lists all words that begin with what is typed. The completed part is selected,
// so that further typing replaces it.
#pragma once

#include <span>

#include "Engine/Controls/CtlEdit.h"

FrameProcedure CtlEditAutoCompleteProc;

constexpr uint32_t kCtlEditListsAllWords = 0x1000000;  // style: lists all words while nothing is typed

// The words, as coded strings one after the other, each ending with a 0.
constexpr CtlMessage<void(std::span<const char16_t>)> CtlEditSetWords{76};

// Messages that a skin can answer.
struct CtlEditWordList {
    FrameProc item, list;                      // built on CtlTextSelectableProc and CtlViewProc; null: those procedures
    float left, right;                         // how far the list's left and right edges are to the right of the box's
    float yOffsetWhenAbove, yOffsetWhenBelow;  // how far up the list is moved when it opens above or below the box
    float height;                              // the greatest height; 0: the usual one
};
constexpr CtlMessage<CtlEditWordList()> CtlEditGetWordList{77};
