// Finding a model's sequences. Those of characters come in families: one for each thing that they do, with a member
// for each way to hold a weapon. That has a letter, which stands before the family's name: NameKeyBehind('u', family).
#pragma once

#include <limits>

#include "Base/rtl/NameKey.h"
#include "Engine/Model/Model.h"

constexpr uint32_t kAvNoFamily = 0xFFFFFFFF;
constexpr int32_t kAvNoSequence = -1;                               // in place of an index
constexpr float kAvNever = std::numeric_limits<float>::infinity();  // in place of a time

// What may be played in place of a family: itself, then its first and its second stand-in, or kAvNoFamily.
uint32_t AvSeqAlias(uint32_t family, uint32_t n);
std::vector<ModelSequenceAlias> AvSeqListAliases();
void AvSeqRegisterNames();  // tells the models of these; only the first call counts

// Moments that files mark in their sequences.
enum AvSeqKey : uint32_t {
    kAvKeyBlow = 1,  // or whatever else the sequence is for
    kAvKeyFirstFoot = 2,
    kAvKeySecondFoot = 6,
    kAvKeyNock = 19,
    kAvKeySecondBlow = 21,
};
float AvSeqKeyTime(HModel model, int32_t index, AvSeqKey key);            // kAvNever: it has none
float AvSeqDuration(HModel model, int32_t index);                         // 1 of no sequence
int32_t AvSeqPickIndex(HModel model, uint32_t id, uint32_t variant = 0);  // variants count from 1; 0 is any
