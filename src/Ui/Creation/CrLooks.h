// The choices for a new character's looks. They depend on the campaign, sex and profession in the appearance word.
#pragma once

#include "Client/CharData.h"

uint32_t CrChoiceCount(AppearanceWord word, AppearanceField field);  // 0 for fields that no picker shows
AppearanceWord CrWithChoice(AppearanceWord word, AppearanceField field, uint32_t index);
uint32_t CrGetChoiceIndex(AppearanceWord word, AppearanceField field);  // if no choice fits, the number in `word`
AppearanceWord CrRandomLooks(uint32_t campaign, uint32_t sex, uint32_t profession);

// Returns the choice that an arrow key leads to. The choices are shown in rows of four.
constexpr uint32_t kCrColumns = 4, kCrMostChoices = 16;
uint32_t CrMoveInChoiceGrid(uint32_t index, uint32_t count, uint32_t arrowKey);
