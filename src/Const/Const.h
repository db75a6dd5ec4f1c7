// The game's fixed rules and facts, by the numbers that the servers send: skills, maps, items, professions, colours.
// Each header of this folder has the getters of one topic. An index past a table's end is fatal, so test what comes
// from outside; the count of a table is also its number for "none".
//
// Small tables are part of the program. The others are content, files of the data archive that people can read:
//
//     # A comment.
//     id  profession  scaleA  name
//     7   1           10 40   98014
//
// Tabs part the columns, of which the first is the row's index. Columns may come in any order or not at all, an empty
// cell or "-" keeps the default, and a cell of several numbers has blanks between them. A row that the file lacks is a
// default one, as are all rows of a file that is missing or has a bad line.
#pragma once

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
    kNpcBangs,
    kStreaks,
    kEnd,
};

// Once, when the start's downloads are done. Nothing changes after it, and any thread may read.
void ConstLoad();
bool ConstLoadTable(ConstFile file, std::string_view text);  // one of them; false: it has a bad line, which is logged
