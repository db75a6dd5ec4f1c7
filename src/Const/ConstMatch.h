// Competitions: the texts of tournaments, observed matches and feats, and the sealed decks.
#pragma once

#include <vector>

#include "Engine/Text/Text.h"

constexpr uint32_t kConstPrizeTexts = 32;
TextId ConstTournamentGet(uint32_t index);  // what a prize consists of

struct ConstTournamentProgress {
    uint32_t count;    // of rounds
    uint32_t format;   // 0 to 4 name a stage, such as the final; above, the text only counts the rounds
    uint32_t current;  // 0: before the first round
};
CodedString ConstTournamentFormatRound(const ConstTournamentProgress& progress);  // such as "round 2 of 5"

// Texts about observed matches. Nothing shows them.
constexpr uint32_t kConstObserveTexts = 10;
TextId ConstObserveGetText(uint32_t index);
TextId ConstObserveGetText2(uint32_t index);  // accepts any number; kTextNone for most

constexpr uint32_t kConstFeats = 13;
struct ConstFeat {
    uint32_t id;
    uint32_t map;
    TextId description;
    uint32_t points;
};
const ConstFeat& ConstFeatGet(uint32_t feat);

// On some maps a player has only the skills of a deck, which client and server both draw from a seed.
bool ConstSealedDeckIsMap(uint32_t map);
bool ConstSealedDeckIsOpenMap(uint32_t map);  // where everybody has all skills

constexpr uint32_t kSealedDeckUsualSize = 20;  // skills for each profession; some have up to 25
uint32_t ConstSealedDeckCommonCount(uint32_t size, uint32_t profession);
uint32_t ConstSealedDeckExclusiveCount(uint32_t size, uint32_t profession);  // elite skills

// Draws the deck of a profession. kConstProfessions: of all professions; 0: only the skills that every deck ends with.
std::vector<uint32_t> ConstSealedDeckBuild(uint32_t seed, uint32_t size, uint32_t profession, bool skipsElite = false);
// Whether the profession's deck has the skill. Always true for seed 0.
bool ConstSealedDeckContains(uint32_t skill, uint32_t seed, uint32_t profession, bool isElite);

// Draws `count` skills: one from each list that isn't empty, and the other skills from the pool and the rest of the
// lists.
void ConstSealedDeckDraw(std::vector<uint32_t>& deck, std::span<const uint32_t> pool, std::span<const uint32_t> listA,
                         std::span<const uint32_t> listB, uint32_t seed, int32_t count);
