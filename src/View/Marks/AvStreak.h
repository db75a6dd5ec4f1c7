// Streaks: the fading ribbon behind a swung blade or a flying arrow, between two link points of its model.
#pragma once

#include <vector>

#include "Engine/Model/Model.h"

struct HStreakRec : HandleRec {};
using HStreak = HStreakRec*;

constexpr uint32_t kAvStreakLinkKey = 0x5D820664;

enum AvStreakFlags : uint32_t { kAvStreakNoHandle = 0x1 };
// Creates a streak behind `source`, which may be null. `kind` is a row of ConstStreakGet. The streak grows for
// `seconds` (less than 60), and ends when all of it has faded, even if its handle is closed earlier. Returns null if
// the streak can't be created, or with kAvStreakNoHandle.
HStreak AvStreakCreate(uint32_t kind, HModel source, float seconds, uint32_t flags = kAvStreakNoHandle);
size_t AvStreakCount();

// Updates all streaks, and appends their models to `models`, bound to the current view. Returns whether it has appended
// any.
bool AvStreakUpdateAll(std::vector<HGrModel>& models, float seconds);
void AvStreakDestroyAll();
