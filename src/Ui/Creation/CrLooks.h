// The choices that a new character's looks have. They depend on the campaign, the sex and the profession in its word.
#pragma once

#include "Client/CharData.h"

uint32_t CrChoiceCount(AppearanceWord word, AppearanceField field);  // 0 for fields that no picker shows
AppearanceWord CrWithChoice(AppearanceWord word, AppearanceField field, uint32_t index);
uint32_t CrChoiceOf(AppearanceWord word, AppearanceField field);
AppearanceWord CrRandomLooks(uint32_t campaign, uint32_t sex, uint32_t profession);

// Choices stand in rows of four. Where an arrow key leads from one of them.
constexpr uint32_t kCrColumns = 4, kCrMostChoices = 16;
uint32_t CrStepChoice(uint32_t index, uint32_t count, uint32_t key);
