// Finds a model's sequences. For each thing that a character does there is a family of sequences, one for each way to
// hold a weapon. Each way has a letter, and NameKeyWithPrefix('u', family) is the id of the sequence for letter u.
#pragma once

#include <limits>

#include "Base/rtl/NameKey.h"
#include "Engine/Model/Model.h"

constexpr uint32_t kAvNoFamily = 0xFFFFFFFF;
constexpr int32_t kAvNoSequence = -1;                               // the index of a sequence that the model lacks
constexpr float kAvNever = std::numeric_limits<float>::infinity();  // a time that never comes

// Some models lack a family of sequences, and play those of another one. Returns the first or second family that can
// stand in for this one (`n` 1 or 2), or kAvNoFamily if there is none. `n` 0 gives the family itself.
uint32_t AvSeqAlias(uint32_t family, uint32_t n);
// Returns what models play if they lack a sequence. This has nothing to do with AvSeqAlias.
std::vector<ModelSequenceAlias> AvSeqListFallbacks();
void AvSeqRegisterNames();  // passes AvSeqListFallbacks to ModelSetSequenceAliases; later calls do nothing

// Moments that a model's file marks in its sequences.
enum AvSeqKey : uint32_t {
    kAvKeyBlow = 1,      // the blow, or whatever else the sequence is for
    kAvKeyLeftStep = 2,  // the left foot comes down
    kAvKeyRightStep = 6,
    kAvKeyNock = 19,
    kAvKeySecondBlow = 21,
};
float AvSeqKeyTime(HModel model, int32_t index, AvSeqKey key);  // in seconds; kAvNever if the sequence has no such key
float AvSeqDuration(HModel model, int32_t index);               // in seconds; 1 for kAvNoSequence
// Returns kAvNoSequence if the model has no sequence `id`. `variant` counts from 1; 0: chosen at random.
int32_t AvSeqPickIndex(HModel model, uint32_t id, uint32_t variant = 0);
