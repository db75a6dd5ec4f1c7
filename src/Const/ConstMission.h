// The maps of the game, and how the world map shows them.
#pragma once

#include <array>
#include <vector>

#include "Const/ConstChar.h"

constexpr uint32_t kConstMaps = 877, kMapNone = kConstMaps;

enum MapType : uint32_t {  // those of the 22 types that have rules of their own
    kMapTypeArenaLobby = 0,
    kMapTypeField = 2,
    kMapTypeArena = 3,
    kMapTypeGuildHall = 4,
    kMapTypeGuildBattle = 6,
    kMapTypeTown = 13,
    kMapTypeMission = 14,
    kMapTypeTournamentLobby = 15,
    kMapTypeTournamentBattle = 16,
    kMapTypeNone = 17,  // players can't travel there
    kMapTypeDungeon = 18,
    kMapTypeInternational = 19,  // a town where all regions meet
    kMapTypes = 22,
};
// Whether parties explore the map and fight its inhabitants. Missions and dungeons count, too.
constexpr bool MapTypeIsField(uint32_t type) {
    return type == kMapTypeField || type == kMapTypeMission || type == kMapTypeDungeon;
}

enum MapFlags : uint32_t {
    kMapHasNoPartyMarkers = 0x10,
    kMapOpensByQuest = 0x100,
    kMapIsNotRemembered = 0x400,  // a character's summary keeps the previous map
    // Has two effects: the water reflects characters, and only hostile targets show the colour of their side.
    kMapMirrorsFigures = 0x20000,
    kMapIsPvp = 0x40000,  // players fight each other
    kMapHasNoPartySearch = 0x80000,
    kMapShowsParent = 0x8000000,  // the world map describes the parent map instead
    kMapCanBeCleared = 0x10000000,
    kMapAllowsCostumes = 0x40000000,  // players can wear costumes, although the map is for PvP
};

enum RegionKind : uint32_t {  // named after the campaigns that take place there
    kRegionOfFirstCampaign = 0,
    kRegionOfBeginners = 1,  // where characters of the first campaign begin
    kRegionOfSecondCampaign = 2,
    kRegionOfArenas = 3,
    kRegionOfThirdCampaign = 4,
    kRegionRestOfThirdCampaign = 5,
    kConstRegionKinds = 6,
};

struct MapRecord {
    static constexpr uint32_t kAlwaysUnlocked = 1440;
    struct Rect {
        int32_t left = 0, top = 0, right = 0, bottom = 0;
    };

    uint32_t id = 0;
    uint32_t campaign = 0;
    uint32_t regionKind = kRegionOfFirstCampaign;  // also says which world map shows it
    uint32_t region = 0;
    uint32_t type = kMapTypeNone;
    uint32_t flags = 0;
    uint32_t picture = 0;  // the file of an image; the map's own file is named by the server
    // `partyPlacesOnlyForPlayers` is the number of places that heroes and henchmen can't take. Nothing reads
    // `partyLimit`.
    uint32_t smallestParty = 1, largestParty = 8, partyPlacesOnlyForPlayers = 1, partyLimit = 8;
    // The map's number among the towns that alliances can hold; 0: it isn't one of them. The label with such a town's
    // name appears only when the holder is known.
    uint32_t allianceTownNumber = 0;
    uint32_t entryValue = 0;  // in the file, but nothing reads it
    uint32_t lowestLevel = 1, highestLevel = 20;
    uint32_t unlockBit = kAlwaysUnlocked;
    uint32_t parent = kMapNone;
    std::array<int32_t, 2> marker = {};  // where the map is on the world map; the rectangles use the same coordinates
    Rect townRect, fieldRect;            // the map's area: while it is a town, and otherwise
    uint32_t minimap = 0;
    TextId name = kTextUnknown;
    TextId description = kTextUnknown;
};
const MapRecord& ConstMissionGet(uint32_t map);

std::vector<uint32_t> ConstMissionGetRegionMaps(uint32_t regionKind);  // the maps with this MapRecord::regionKind

// Where a campaign begins. Nothing reads this table.
struct ConstCampaignStart {
    std::array<uint32_t, 3> maps;  // kMapNone: the campaign has none
    std::vector<uint32_t> regionKinds;
};
const ConstCampaignStart& ConstMissionGetCampaignStart(uint32_t campaign);

// A world map is made of tiles, in three levels of detail.
constexpr uint32_t kConstWorlds = 8, kConstWorldLevels = 3;
struct ConstWorld {  // the game only reads `gridSizes`
    struct Xy {
        uint32_t x, y;
    };
    uint32_t campaign;
    Xy gridSizes[kConstWorldLevels];  // how many columns and rows of tiles each level has
    Xy origin, size;
    uint32_t tileSize = 512;
};
const ConstWorld& ConstWorldGetRegion(uint32_t world);  // a whole world map, not a MapRecord::region
// These return the name of a tile's texture. Null: there is no tile in this cell.
const char16_t* ConstWorldMapGetTile(uint32_t world, ConstWorld::Xy cell);
const char16_t* ConstWorldMapGetCoarseTile(uint32_t world, ConstWorld::Xy cell);
const char16_t* ConstWorldMapGetCoarsestTile(uint32_t world, ConstWorld::Xy cell);
