// Finds a model's sequences. For each thing that a character does there is a family of sequences, one for each way to
// hold a weapon. Each way has a letter, and NameKeyBehind('u', family) is the id of the sequence for letter u.
#pragma once

#include <limits>

#include "Base/rtl/NameKey.h"
#include "Engine/Model/Model.h"

constexpr uint32_t kAvNoFamily = 0xFFFFFFFF;
constexpr int32_t kAvNoSequence = -1;  // the index of a missing sequence
// The time of an event that never happens.
constexpr float kAvNever = std::numeric_limits<float>::infinity();

// Returns a family that stands in for `family` in models that lack it: the first choice if `n` is 1, or the second if
// `n` is 2. Returns kAvNoFamily if there is none, and `family` itself if `n` is 0.
uint32_t AvSeqAlias(uint32_t family, uint32_t n);
std::vector<ModelSequenceAlias> AvSeqListAliases();
void AvSeqRegisterNames();  // registers AvSeqListAliases with the models; later calls do nothing

// Moments that a model's file marks in its sequences.
enum AvSeqKey : uint32_t {
    kAvKeyBlow = 1,  // the blow, or whatever else the sequence is for
    kAvKeyFirstFoot = 2,
    kAvKeySecondFoot = 6,
    kAvKeyNock = 19,
    kAvKeySecondBlow = 21,
};
// Returns the time of the key in seconds, or kAvNever if the sequence has no such key.
float AvSeqKeyTime(HModel model, int32_t index, AvSeqKey key);
float AvSeqDuration(HModel model, int32_t index);  // returns seconds; 1 for kAvNoSequence
// Returns kAvNoSequence if the model has no sequence `id`. `variant` counts from 1; with 0, it is chosen at random.
int32_t AvSeqPickIndex(HModel model, uint32_t id, uint32_t variant = 0);
