// Streaks: the fading ribbon behind a swung blade or a flying arrow, between two link points of its model.
#pragma once

#include <vector>

#include "Engine/Model/Model.h"

struct HStreakRec : HandleRec {};
using HStreak = HStreakRec*;

constexpr uint32_t kAvStreakLinkKey = 0x5D820664;

// It grows for so many seconds, below 60, and ends by itself when all of it has faded: closing its handle doesn't end
// it. The kind is a row of ConstStreakGet. Null: there is none, or no handle was wanted. The source may be null.
enum AvStreakFlags : uint32_t { kAvStreakNoHandle = 0x1 };
HStreak AvStreakCreate(uint32_t kind, HModel source, float seconds, uint32_t flags = kAvStreakNoHandle);
size_t AvStreakCount();

bool AvStreakUpdateAll(std::vector<HGrModel>& models, float seconds);  // true: it appended some, bound to the view
void AvStreakDestroyAll();
