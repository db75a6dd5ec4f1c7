// What the compass and the maps show: unlocked maps, explored cells, markers and drawings.
#include <algorithm>
#include <utility>

#include "Client/Char/ChCliContext.h"

namespace {

using namespace MsgTable;
using Words = std::span<const uint32_t>;

constexpr uint32_t kLongestGridSide = 8192, kMostGridBytes = 1 << 20;
constexpr uint32_t kStripRows = 16;

void AssignWords(BitArray& set, Words words) { set.AssignBytes(words.data(), uint32_t(words.size_bytes())); }

void OnMapBits(Words goals, Words bonuses, Words hardGoals, Words hardBonuses, Words unlocked) {
    ChCliDeeds& deeds = ChCliOwnDeeds();
    AssignWords(deeds.normalMode.goals, goals);
    AssignWords(deeds.normalMode.bonuses, bonuses);
    AssignWords(deeds.hardMode.goals, hardGoals);
    AssignWords(deeds.hardMode.bonuses, hardBonuses);
    AssignWords(deeds.mapsUnlocked, unlocked);
    FrameBroadcast(kChCliMapBitsChanged);
}

void OnMapBit(uint32_t map, uint32_t flags) {
    constexpr uint32_t kGoal = 0x1, kBonus = 0x2, kInHardMode = 0x4;
    ChCliDeeds& deeds = ChCliOwnDeeds();
    ChCliDeeds::Missions& missions = flags & kInHardMode ? deeds.hardMode : deeds.normalMode;
    missions.goals.WriteBits(map, 1, flags & kGoal ? 1 : 0);
    missions.bonuses.WriteBits(map, 1, flags & kBonus ? 1 : 0);
    FrameBroadcast(kChCliMapBitsChanged);
}

void OnMapUnlocked(uint32_t map, uint32_t isAnnounced) {
    ChCliOwnDeeds().mapsUnlocked.Set(map);
    FrameBroadcast(kChCliMapUnlocked, {map, isAnnounced != 0});
}

void OnMapsCleared(Words words) { AssignWords(ChCliOwnDeeds().mapsCleared, words); }

void OnMapCleared(uint32_t map, uint32_t experience, uint32_t skillPoints) {
    constexpr uint32_t kNoGold = 0;
    ChCliOwnDeeds().mapsCleared.Set(map);
    const ChCliReward reward = {ChCliReward::kExperienceAndGold, {experience, kNoGold, skillPoints}};
    FrameBroadcast(kChCliAreaCleared, {nullptr, {&reward, 1}});
}

// Runs of clear and set cells alternate, beginning with clear ones. A run's length is the sum of its bytes. The first
// byte that isn't 255 ends the run.
void DecodeStrip(std::span<const uint8_t> runs, std::span<uint32_t> words) {
    size_t cell = 0;
    bool isSet = false;
    for (uint8_t length : runs) {
        const size_t end = std::min(cell + length, 32 * words.size());
        for (; cell < end; ++cell)
            if (isSet) words[cell / 32] |= 1u << cell % 32;
        if (length != 255) isSet = !isSet;
    }
    if (cell % 32) words[cell / 32] = 0;  // an incomplete word counts as unexplored
}

// The grid consists of strips of 16 rows. Each begins with its length in bytes. Rows after the last whole strip stay
// unexplored.
ExploredGrid DecodeGrid(ChCliGridSize size, std::span<const uint8_t> bytes) {
    ExploredGrid grid = {size, std::vector<uint32_t>(size.width / 32 * size.height)};
    const size_t stripWords = size.width / 32 * kStripRows;
    for (size_t strip = 0; strip < size.height / kStripRows && bytes.size() >= 2; ++strip) {
        const size_t length = std::min(size_t(bytes[0] | bytes[1] << 8), bytes.size() - 2);
        DecodeStrip(bytes.subspan(2, length), std::span(grid.bits).subspan(strip * stripWords, stripWords));
        bytes = bytes.subspan(2 + length);
    }
    return grid;
}

void OnGridBegins(uint32_t width, uint32_t height, uint32_t byteCount) {
    if (!GameMsgRequire(width % 32 == 0)) return;
    ChCliMap().arrivingGrid = {{width, height}, byteCount};
    const bool isUnexplored = byteCount == 0;  // no chunks follow
    if (isUnexplored) ChCliOwnDeeds().explored = DecodeGrid({width, height}, {});
}

void OnGridChunk(Words words) {
    auto& grid = ChCliMap().arrivingGrid;
    if (!GameMsgRequire(grid.missing)) return;
    const auto* bytes = reinterpret_cast<const uint8_t*>(words.data());
    const uint32_t count = std::min(uint32_t(words.size_bytes()), grid.missing);
    grid.bytes.insert(grid.bytes.end(), bytes, bytes + count);
    grid.missing -= count;
    if (!grid.missing) ChCliOwnDeeds().explored = DecodeGrid(grid.size, std::exchange(grid.bytes, {}));
}

// Marks a cell and its neighbours as explored.
void OnExplored(uint32_t x, uint32_t y) {
    auto& [size, bits] = ChCliOwnDeeds().explored;
    if (!bits.empty()) {
        if (!GameMsgRequire(x < size.width && y < size.height)) return;
        for (uint32_t row = y ? y - 1 : 0; row < std::min(y + 2, size.height); ++row)
            for (uint32_t column = x ? x - 1 : 0; column < std::min(x + 2, size.width); ++column) {
                const uint32_t cell = row * size.width + column;
                bits[cell / 32] |= 1u << cell % 32;
            }
    }
    FrameBroadcast(kChCliExplored);  // even without a grid
}

void OnMarker(uint32_t id, Vec2 point, uint32_t plane, uint32_t team, uint32_t flags, uint32_t iconFile,
              CodedString label) {
    if (!GameMsgRequire(id && HasRoomFor(ChCliMap().markers, id))) return;
    ChCliMap().markers[id] = {id, AgLocationAt(point, plane), team, flags, iconFile, label};
    FrameBroadcast(kChCliMapMarkerChanged, id);
}

void OnMarkerGone(uint32_t id) {
    if (ChCliMap().markers.erase(id)) FrameBroadcast(kChCliMapMarkerChanged, id);
}

template <uint32_t MapMarker::*field>
void OnMarkerChange(uint32_t id, uint32_t value) {
    MapMarker* marker = ServiceFind(ChCliMap().markers, id);
    if (!marker) return;
    marker->*field = value;
    FrameBroadcast(kChCliMapMarkerChanged, id);
}

uint32_t MissionBits(const ChCliDeeds::Missions& missions, uint32_t map) {
    const uint32_t goal = missions.goals.Get(map) ? 2 : 0;
    const uint32_t bonus = missions.bonuses.Get(map) ? 1 : 0;
    return goal + bonus;
}

ChCliCompassPoint Unpack(uint32_t word) { return {int16_t(word), int16_t(word >> 16)}; }

void OnStroke(PlayerNumber player, uint32_t stroke, Words words) {
    std::vector<ChCliCompassPoint> points;
    for (uint32_t word : words) points.push_back(Unpack(word));
    FrameBroadcast(kChCliCompassDrawn, {player, stroke, points});
}

void OnPing(uint32_t point, uint32_t colour) { FrameBroadcast(kChCliCompassPinged, {Unpack(point), colour}); }

using GridSide = Below<kLongestGridSide + 1, U32>;
constexpr MsgRecvDef kReceives[] = {
    R<138, OnGridChunk, U32s<64>>,
    R<139, OnGridBegins, GridSide, GridSide, Below<kMostGridBytes + 1, U32>>,
    R<140, OnExplored, U32, U32>,
    R<141, OnMarker, Entry, Sane<Point>, U16, U8, U32, U32, Str<8>>,
    R<143, OnMarkerGone, U32>,
    R<144, OnMarkerChange<&MapMarker::team>, U32, U8>,
    R<145, OnMarkerChange<&MapMarker::iconFile>, U32, U32>,
    R<146, OnStroke, U16, U32, U32s<16>>,
    R<147, OnPing, U32, U32>,
    R<149, OnMapBits, U32s<32>, U32s<32>, U32s<32>, U32s<32>, U32s<32>>,
    R<150, OnMapBit, MapOrNone, U32>,
    R<154, OnMapUnlocked, Below<kConstMaps, U16>, U8>,
    R<251, OnMapsCleared, U32s<32>>,
    R<252, OnMapCleared, MapOrNone, U32, U32>,
};

}  // namespace

void ChCliWorldMapRegister() { GameMsgJoin({}, kReceives); }

const BitArray& ChCliGetMapGoalBits() { return ChCliOwnDeeds().normalMode.goals; }
const BitArray& ChCliGetMapBonusBits() { return ChCliOwnDeeds().normalMode.bonuses; }
const BitArray& ChCliGetMapHardGoalBits() { return ChCliOwnDeeds().hardMode.goals; }
const BitArray& ChCliGetMapHardBonusBits() { return ChCliOwnDeeds().hardMode.bonuses; }
const BitArray& ChCliGetMapUnlockedBits() { return ChCliOwnDeeds().mapsUnlocked; }
const BitArray& ChCliGetMapClearedBits() { return ChCliOwnDeeds().mapsCleared; }
uint32_t ChCliMapBitsGet(uint32_t map) { return MissionBits(ChCliOwnDeeds().normalMode, map); }
uint32_t ChCliMapHardBitsGet(uint32_t map) { return MissionBits(ChCliOwnDeeds().hardMode, map); }

ChCliGridSize ChCliGetGridSize() { return ChCliOwnDeeds().explored.size; }
std::span<const uint32_t> ChCliGetGridBits() { return ChCliOwnDeeds().explored.bits; }

const MapMarker* ChCliGetMapMarker(uint32_t id) { return ServiceFind(ChCliMap().markers, id); }

const MapMarker* ChCliMapMarkerEnumNext(uint32_t& cursor) { return EnumNext(ChCliMap().markers, cursor); }
