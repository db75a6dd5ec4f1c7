// The maps of the game, and how the world map shows them.
#pragma once

#include <array>
#include <vector>

#include "Const/ConstChar.h"

constexpr uint32_t kConstMaps = 877, kMapNone = kConstMaps;

enum MapType : uint32_t {  // of the 22, those that rules ask for
    kMapTypeArenaLobby = 0,
    kMapTypeField = 2,
    kMapTypeArena = 3,
    kMapTypeGuildHall = 4,
    kMapTypeGuildBattle = 6,
    kMapTypeTown = 13,
    kMapTypeMission = 14,
    kMapTypeTournamentLobby = 15,
    kMapTypeTournamentBattle = 16,
    kMapTypeNone = 17,  // no way leads there
    kMapTypeDungeon = 18,
    kMapTypeInternational = 19,  // a town where all regions meet
    kMapTypes = 22,
};
// Outside of the towns, and no match between players.
constexpr bool MapTypeIsField(uint32_t type) {
    return type == kMapTypeField || type == kMapTypeMission || type == kMapTypeDungeon;
}

enum MapFlags : uint32_t {
    kMapHasNoPartyMarkers = 0x10,
    kMapOpensByQuest = 0x100,
    kMapIsNotRemembered = 0x400,   // as the place where a character was last
    kMapMirrorsFigures = 0x20000,  // in its water; as a target, only a foe shows the colour of its side
    kMapIsPvp = 0x40000,           // players fight each other
    kMapHasNoPartySearch = 0x80000,
    kMapShowsParent = 0x8000000,  // on the world map
    kMapCanBeCleared = 0x10000000,
    kMapAllowsCostumes = 0x40000000,  // although it is a map for PvP
};

enum RegionKind : uint32_t {  // by the campaigns that take place there
    kRegionOfFirst = 0,
    kRegionOfBeginners = 1,  // where the first one's characters begin
    kRegionOfSecond = 2,
    kRegionOfArenas = 3,
    kRegionOfThird = 4,
    kRegionBehindThird = 5,
    kConstRegionKinds = 6,
};

struct MapRecord {
    static constexpr uint32_t kAlwaysUnlocked = 1440;
    struct Rect {
        int32_t left = 0, top = 0, right = 0, bottom = 0;
    };

    uint32_t id = 0;
    uint32_t campaign = 0;
    uint32_t regionKind = kRegionOfFirst;  // and the world map that shows it
    uint32_t region = 0;
    uint32_t type = kMapTypeNone;
    uint32_t flags = 0;
    uint32_t picture = 0;  // the server names the file of the map itself
    uint32_t smallestParty = 1, largestParty = 8, partyReserve = 1, partyLimit = 8;
    uint32_t allianceTown = 0;  // its place among the towns that can be held; such a town's label waits for the holder
    uint32_t entryValue = 0;
    uint32_t lowestLevel = 1, highestLevel = 20;
    uint32_t unlockBit = kAlwaysUnlocked;
    uint32_t parent = kMapNone;
    std::array<int32_t, 2> marker = {};  // on the world map, as are the rectangles
    Rect townRect, fieldRect;
    uint32_t minimap = 0;
    TextId name = kTextUnknown;
    TextId description = kTextUnknown;
};
const MapRecord& ConstMissionGet(uint32_t map);

std::vector<uint32_t> ConstMissionGetRegionMaps(uint32_t regionKind);

struct ConstCampaignStart {
    std::array<uint32_t, 3> maps;
    std::vector<uint32_t> regionKinds;
};
const ConstCampaignStart& ConstMissionGetCampaignStart(uint32_t campaign);

// A world map is made of tiles, in three levels of detail.
constexpr uint32_t kConstWorlds = 8, kConstWorldLevels = 3;
struct ConstWorld {
    struct Pair {
        uint32_t x, y;
    };
    uint32_t campaign;
    Pair grids[kConstWorldLevels];  // columns and rows
    Pair origin, size;
    uint32_t tileSize = 512;
};
const ConstWorld& ConstWorldGetRegion(uint32_t world);
// The names of the tiles' textures; null: there is none.
const char16_t* ConstWorldMapGetTile(uint32_t world, ConstWorld::Pair cell);
const char16_t* ConstWorldMapGetCoarseTile(uint32_t world, ConstWorld::Pair cell);
const char16_t* ConstWorldMapGetCoarsestTile(uint32_t world, ConstWorld::Pair cell);

// The credits of a campaign, from cursor 0 on until null.
struct ConstCredit {
    uint32_t campaign = 0;
    std::array<TextId, 4> texts = {kTextNone, kTextNone, kTextNone, kTextNone};
};
const ConstCredit* ConstCreditNext(uint32_t campaign, uint32_t& cursor);
