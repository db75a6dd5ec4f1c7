// The game's fixed rules and facts, by the numbers that the servers send: skills, maps, items, professions, colours.
// Each header of this folder has the getters of one topic. An index past a table's end is fatal, so check numbers that
// come from outside. A table's count doubles as its number for "none".
//
// Small tables are part of the program. The others are text files in the data archive:
//
//     # A comment.
//     id  profession  scaleA  name
//     7   1           10 40   98014
//
// Tabs separate the columns. The first column is the row's index; the others may come in any order, or be left out. An
// empty cell or "-" keeps the default. Several numbers in a cell are separated by spaces. Rows that the file lacks have
// the default values. If the file is missing or has a bad line, all rows have the default values.
#pragma once

#include <string>
#include <string_view>

#include "Base/rtl/Types.h"

enum class ConstFile : uint32_t {
    kFirst = 1060000,
    kSkills = kFirst,
    kMaps,
    kWorldMap,
    kCredits,
    kEmblems,
    kCapePatterns,
    kDyes,
    kTeams,
    kHues,
    kBooks,
    kNameParts,
    kRemarks,
    kRecipes,
    kStartItems,
    kPvpItems,
    kPvpUpgrades,
    kStore,
    kHeroes,
    kSkin,
    kHair,
    kCostumes,
    kCostumeHeads,
    kAtlases,
    kAtlasRects,
    kCompositeClasses,
    kCompositeFonts,
    kKeyNames,
    kDecks,
    kEffects,
    kAuras,
    kNpcMarkers,
    kStreaks,
    kEnd,
};

// Loads all tables. Call it once, after the downloads at the start. Nothing changes afterwards, so any thread may read
// them.
void ConstLoad();
// Loads one table. Returns false if a line is bad, which is logged.
bool ConstLoadTable(ConstFile file, std::string_view text);
// Returns what is wrong with a table's text, such as "line 7: row 3 stands there twice". Empty: nothing. The loaded
// tables stay as they are.
std::string ConstFindMistake(ConstFile file, std::string_view text);
