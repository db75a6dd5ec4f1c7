#include "Const/ConstMission.h"

#include "Const/ConstTable.h"
#include "Engine/Archive/File.h"

static bool ConstRead(ConstCellReader& cell, MapRecord::Rect& r) { return cell.Read(r.left, r.top, r.right, r.bottom); }
static bool ConstRead(ConstCellReader& cell, FileName& name) {
    uint32_t file;
    if (!cell.Read(file) || !file) return false;
    name = FileIdToName(file);
    return true;
}

namespace {

constexpr uint32_t kRegions = 28;

ConstTable<MapRecord> s_maps(ConstFile::kMaps, kConstMaps,
                             {{"campaign", &MapRecord::campaign, kConstChapters},
                              {"regionKind", &MapRecord::regionKind, kConstRegionKinds},
                              {"region", &MapRecord::region, kRegions},
                              {"type", &MapRecord::type, kMapTypes},
                              {"flags", &MapRecord::flags},
                              {"picture", &MapRecord::picture},
                              {"smallestParty", &MapRecord::smallestParty},
                              {"largestParty", &MapRecord::largestParty},
                              {"partyReserve", &MapRecord::partyPlacesOnlyForPlayers},
                              {"partyLimit", &MapRecord::partyLimit},
                              {"allianceTown", &MapRecord::allianceTownNumber},
                              {"entry", &MapRecord::entryValue},
                              {"lowestLevel", &MapRecord::lowestLevel},
                              {"highestLevel", &MapRecord::highestLevel},
                              {"unlockBit", &MapRecord::unlockBit, MapRecord::kAlwaysUnlocked + 1},
                              {"parent", &MapRecord::parent, kMapNone + 1},
                              {"marker", &MapRecord::marker},
                              {"townRect", &MapRecord::townRect},
                              {"fieldRect", &MapRecord::fieldRect},
                              {"minimap", &MapRecord::minimap},
                              {"name", &MapRecord::name},
                              {"description", &MapRecord::description}});

constexpr ConstWorld kWorlds[kConstWorlds] = {
    {1, {{16, 32}, {4, 8}, {2, 4}}, {0, 0}, {8192, 9216}}, {1, {{4, 8}, {1, 2}, {1, 2}}, {286, 190}, {1536, 1440}},
    {2, {{16, 12}, {4, 3}, {2, 2}}, {0, 0}, {6144, 4608}}, {0, {{4, 8}, {2, 4}, {1, 2}}, {416, 256}, {1632, 1280}},
    {3, {{16, 12}, {4, 3}, {2, 2}}, {0, 0}, {6144, 4608}}, {3, {{4, 8}, {2, 4}, {1, 2}}, {384, 0}, {1664, 960}},
    {4, {{8, 16}, {2, 4}, {2, 4}}, {0, 0}, {4096, 3072}},  {1, {{16, 32}, {4, 8}, {2, 4}}, {0, 0}, {8192, 9216}},
};

constexpr uint32_t kWorldsWithTiles = kConstWorlds - 1;  // the last world is a copy of the first, without tiles
constexpr uint32_t kTiles = [] {
    uint32_t tiles = 0;
    for (const ConstWorld& world : std::span(kWorlds).first(kWorldsWithTiles))
        for (const ConstWorld::Xy& grid : world.gridSizes) tiles += grid.x * grid.y;
    return tiles;
}();

struct Tile {
    uint32_t world = 0, level = 0, column = 0, row = 0;
    FileName file = {};
};
ConstTable<Tile> s_tiles(ConstFile::kWorldMap, kTiles,
                         {{"world", &Tile::world, kWorldsWithTiles},
                          {"level", &Tile::level, kConstWorldLevels},
                          {"column", &Tile::column},
                          {"row", &Tile::row},
                          {"file", &Tile::file}});

const char16_t* FindTile(uint32_t world, uint32_t level, ConstWorld::Xy cell) {
    const ConstWorld::Xy grid = ConstCheckedAt(kWorlds, world).gridSizes[level];
    if (world >= kWorldsWithTiles) return nullptr;
    EdCheck(cell.x < grid.x && cell.y < grid.y);
    const Tile* found = s_tiles.Find([&](const Tile& tile) {
        return tile.world == world && tile.level == level && tile.column == cell.x && tile.row == cell.y;
    });
    return found ? found->file.text : nullptr;
}

}  // namespace

const MapRecord& ConstMissionGet(uint32_t map) { return s_maps[map]; }

std::vector<uint32_t> ConstMissionGetRegionMaps(uint32_t regionKind) {
    EdCheck(regionKind < kConstRegionKinds);
    std::vector<uint32_t> maps;
    s_maps.ForEachInFile([&](const MapRecord& map) {
        if (map.regionKind == regionKind) maps.push_back(map.id);
    });
    return maps;
}

const ConstCampaignStart& ConstMissionGetCampaignStart(uint32_t campaign) {
    static const ConstCampaignStart kStarts[kConstChapters] = {
        {{248, 315, 280}, {kRegionOfArenas, kRegionOfFirstCampaign}},
        {{55, 316, 148}, {kRegionOfFirstCampaign, kRegionOfBeginners}},
        {{194, 317, 416}, {kRegionOfSecondCampaign}},
        {{449, 498, 514}, {kRegionOfThirdCampaign, kRegionRestOfThirdCampaign}},
        {{kMapNone, kMapNone, kMapNone}, {kRegionOfFirstCampaign, kRegionOfSecondCampaign, kRegionOfThirdCampaign}},
        {{kMapNone, kMapNone, kMapNone}, {kRegionOfFirstCampaign, kRegionOfSecondCampaign, kRegionOfThirdCampaign}},
    };
    return ConstCheckedAt(kStarts, campaign);
}

const ConstWorld& ConstWorldGetRegion(uint32_t world) { return ConstCheckedAt(kWorlds, world); }
const char16_t* ConstWorldMapGetTile(uint32_t world, ConstWorld::Xy cell) { return FindTile(world, 0, cell); }
const char16_t* ConstWorldMapGetCoarseTile(uint32_t world, ConstWorld::Xy cell) { return FindTile(world, 1, cell); }
const char16_t* ConstWorldMapGetCoarsestTile(uint32_t world, ConstWorld::Xy cell) { return FindTile(world, 2, cell); }
