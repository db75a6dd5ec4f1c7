#include "sample/servers/Game/Travel.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Base/rtl/Owned.h"
#include "Base/rtl/Str.h"
#include "sample/servers/Game/Moving.h"
#include "sample/servers/Game/Party.h"

namespace {

using namespace GameMessages;

enum ManifestKind : uint32_t { kToEnter = 0, kToPreload = 3 };

}  // namespace

uint32_t Travel::Setting(uint32_t map, const char16_t* key, uint32_t index) const {
    return ProfileGetUInt(m_world.settings, MapSettingsSection(map).c_str(), key, 0, index);
}
float Travel::Coordinate(const char16_t* key, uint32_t index) const {
    return ProfileGetFloat(m_world.settings, MapSettingsSection(m_player.map).c_str(), key, 0, index);
}

// Map 0 is where characters are made: it has a file, but nobody can travel there.
bool Travel::IsDestination(uint32_t map) const { return map && Setting(map, u"file"); }

std::u16string Travel::ListMaps() const {
    constexpr std::u16string_view kMap = u"Map ";
    std::set<uint32_t> maps;
    const Owned sections(ProfileSectionEnumCreate(m_world.settings));
    while (const char16_t* section = ProfileSectionEnumNext(sections)) {
        if (!std::u16string_view(section).starts_with(kMap)) continue;
        if (const uint32_t map = StrToUIntW(section + kMap.size()); IsDestination(map)) maps.insert(map);
    }
    std::u16string list;
    for (uint32_t map : maps) {
        if (!list.empty()) list += u", ";
        list += MapSettingsSection(map).substr(kMap.size());
    }
    return list;
}

Place Travel::Start() const {
    return {Coordinate(u"start", 0), Coordinate(u"start", 1), uint32_t(Coordinate(u"start", 2)),
            Coordinate(u"start", 3)};
}

Place Travel::FreeStart() const { return m_player.Get<Moving>().FreePlaceAt(Start(), m_player.number); }

void Travel::OnConnect() {
    constexpr uint32_t kDistrict = 1, kRegion = 0;
    const uint32_t map = m_player.map;
    if (!map) return;
    Place start = Start();
    // The map, x, y and the plane; or empty. Negative coordinates are saved as unsigned numbers.
    const std::vector<uint32_t>& saved = m_player.character.savedPlace;
    if (saved.size() == 4 && saved[0] == map) start = {float(int32_t(saved[1])), float(int32_t(saved[2])), saved[3]};
    m_player.place = m_player.Get<Moving>().FreePlaceAt(m_player.ticket.place.value_or(start), m_player.number);
    Send(Message(kNextMap)
             .U32(m_player.number)
             .U16(map)
             .U8(Setting(map, u"field"))
             .U32(kDistrict)
             .U8(kRegion)
             .U8(m_player.ticket.observes));
    Send(Message(kCharacterName).CountedText(m_player.character.name));
}

void Travel::OnEnter() {
    Send(Message(kServerValue).U32(0));
    Send(Message(kArrived));
}

// Players who leave the game in a town return to the same spot. Those who lose the connection in the field may come
// back with the same ticket, even if they were being sent to another map: the client may not have heard of that.
void Travel::OnLeave() {
    if (!Setting(m_player.map, u"field")) {
        if (m_isLeaving) return;
        const Place& at = m_player.place;
        const std::vector<uint32_t> place = {m_player.map, uint32_t(std::lround(at.x)), uint32_t(std::lround(at.y)),
                                             at.plane};
        return Remember([&](Character& character) { character.savedPlace = place; });
    }
    Ticket& ticket = m_world.tickets[m_player.ticket.key];
    ticket = m_player.ticket;
    ticket.place = m_player.place;
}

// Names only the map's own file. The client finds the files that this one depends on by itself. The file's number
// serves as the map's version.
void Travel::SendManifest(uint32_t kind, uint32_t map) const {
    constexpr uint32_t kFilesPhase = 1, kFileCount = 1;
    const uint32_t file = Setting(map, u"file");
    Send(Message(kManifestPhase).U8(kFilesPhase));
    if (file) Send(Message(kManifestBytes).CountedBytes(Bytes().U16(kFileCount).U32(file)));
    Send(Message(kManifest).U8(kind).U16(map).U32(file));
}

// Lets the client fetch the map behind the gate in advance, if it lacks that map. The client then sends its list of
// maps again, so each map is only offered once. `upToDateMaps` has a bit for each map, set if the client has that map.
void Travel::OfferPreloadingNextMap(ByteCursor upToDateMaps) {
    const uint32_t next = Setting(m_player.map, u"gate", 0);
    const bool isUpToDate = next / 8 < upToDateMaps.size() && upToDateMaps[next / 8] >> next % 8 & 1;
    if (next && !isUpToDate && m_offered.insert(next).second)
        Send(Message(kMapVersions).U8(1).U16(next).U32(Setting(next, u"file")));
}

void Travel::OnEarlyMessage(const ClientMessage& message) {
    constexpr float kFullTurn = 2 * std::numbers::pi_v<float>, kSteps = 255;
    const Place& place = m_player.place;
    switch (message.id) {
        case kReady: return SendManifest(kToEnter, m_player.map);
        case kFilesArrived: {
            const float turns = std::fmod(place.facing + kFullTurn, kFullTurn) / kFullTurn;  // from 0 to 1
            return Send(Message(kMapToLoad)
                            .U32(Setting(m_player.map, u"file"))
                            .Float(place.x)
                            .Float(place.y)
                            .U16(place.plane)
                            .U8(uint32_t(turns * kSteps))
                            .U8(0));
        }
    }
}

void Travel::OnMessage(const ClientMessage& message) {
    switch (message.id) {
        case kCurrentMaps: return OfferPreloadingNextMap(message.Bytes(0));
        case kListFiles: return SendManifest(kToPreload, message.Number(0));
        case kTravelToHall: return GoTo(ProfileGetUInt(m_world.settings, u"Game", u"hall", 0));  // shared by all guilds
        case kTravelToMap: return GoTo(message.Number(0));
        case kTravelFromHall: return GoTo(ProfileGetUInt(m_world.settings, u"Game", u"firstMap", 1));
    }
}

void Travel::GoTo(uint32_t map, std::optional<Place> place, bool observes) {
    constexpr uint32_t kSameRegion = uint8_t(-3);  // kGcCurrentRegion, as a byte
    if (!IsDestination(map) || std::exchange(m_isLeaving, true)) return;
    if (!observes)  // the party doesn't follow a leader who only watches
        for (const Player* follower : m_player.Get<Party>().PlayersToTakeAlong())
            follower->Get<Travel>().GoTo(map, place);
    Ticket ticket = m_player.ticket;
    ticket.map = map;
    ticket.place = place;
    ticket.observes = observes;
    if (m_player.HasAgent()) ticket.returnMap = m_player.map;
    Remember([](Character& character) { character.savedPlace.clear(); });  // an older place no longer counts
    m_world.Issue(ticket);
    Send(Message(kTransfer)
             .Add(ticket.address)
             .U32(ticket.value)
             .U8(kSameRegion)
             .U16(map)
             .U8(Setting(map, u"field"))
             .U32(ticket.key));
}

void Travel::OnTick(uint32_t) {
    constexpr float kGateRadius = 200;
    const uint32_t next = Setting(m_player.map, u"gate", 0);
    if (!next) return;
    if (!m_player.Get<Moving>().HasComeBy(Coordinate(u"gate", 1), Coordinate(u"gate", 2), kGateRadius)) return;
    std::optional<Place> arrival;
    const float x = Coordinate(u"gate", 3), y = Coordinate(u"gate", 4);
    if (y) arrival = {x, y, 0, Coordinate(u"gate", 5)};  // if y is 0, the settings name no place
    GoTo(next, arrival);
}

bool Travel::OnCommand(std::u16string_view line) {
    constexpr uint32_t kNoSuchPlace = 100348;  // the id of a text
    const size_t length = std::min(line.find(u' '), line.size());
    const std::u16string_view verb = line.substr(0, length);
    const bool observes = verb == u"observe";
    if (!observes && verb != u"travel") return false;
    const uint32_t map = StrToUIntW(std::u16string(line.substr(length)).c_str());
    if (IsDestination(map))
        GoTo(map, {}, observes);
    else
        Notify(m_player, EncodeText(kNoSuchPlace, ListMaps()));
    return true;
}
