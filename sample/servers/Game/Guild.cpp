#include "sample/servers/Game/Guild.h"

#include <algorithm>

#include "Base/rtl/Time.h"
#include "sample/servers/Game/Bags.h"

namespace {

enum Rank : uint32_t { kInvited = 1, kGuest, kMember, kOfficer, kLeader };
enum Invitation : uint32_t { kAsAlly, kAsGuest, kAsMember };
constexpr uint32_t kPlayersGuild = 1, kAllies = 2, kStrangers = 3;
constexpr uint32_t kAllied = 2, kLeads = 3;  // in the alliance
constexpr uint32_t kAllIsTold = 285;         // a message
constexpr uint32_t kDone = 0, kNoSuchGuild = 13, kIsMember = 15, kNoSuchName = 17, kLacksGold = 23, kNobody = 26;
constexpr uint32_t kFounded = 13'000'000;  // minutes since 2001

Bytes KeyOf(uint32_t guild) { return Bytes().U32(guild).Zeros(12); }

struct Known {
    uint32_t number;
    std::u16string_view name, tag;
    uint32_t points;
};
constexpr Known kGuilds[] = {{kPlayersGuild, u"The Lantern Keepers", Guild::kTag, 18200},
                             {kAllies, u"Salt And Sail", u"Salt", 7400},
                             {kStrangers, u"Marsh Walkers", u"MW", 2300}};
const Known& Get(uint32_t guild) { return *std::ranges::find(kGuilds, guild, &Known::number); }

Bytes GuildRecord(uint32_t guild) {
    constexpr uint32_t kHasHall = 40, kRegion = 0, kFaction = 0;
    constexpr uint32_t kGold = 0x2C, kGoldTrim = 2;
    const uint32_t hue = (guild == kPlayersGuild ? 9 : 5) << 4;  // blue, or green; the low bits tell how light
    const Bytes cape = Bytes().U8(hue | 6).U8(hue | 4).U8(kGold).U8(guild).U8(guild).U16(guild).U8(kGoldTrim);
    return Bytes()
        .U16(290)
        .U16(guild)
        .Add(KeyOf(guild))
        .CountedText(Get(guild).name)
        .CountedText(Get(guild).tag)
        .U8(kHasHall)
        .U8(kRegion)
        .Add(cape)
        .U8(kFaction)
        .U32(Get(guild).points)
        .U32(12)
        .U32(1040)
        .U32(0)
        .U8(0);
}

Bytes Invitation(uint32_t guild, uint32_t kind, std::u16string_view inviter) {
    return Bytes()
        .U16(292)
        .Add(KeyOf(guild))
        .CountedText(Get(guild).name)
        .CountedText(Get(guild).tag)
        .CountedText(inviter)
        .U32(TimeGetMinutes())
        .U32(0)
        .U8(kind);
}

}  // namespace

void Guild::OnEnter() {
    m_copy = &m_world.Shared<Copies>()[m_player.character.name];
    Send(Bytes().U16(306));  // the client may know the last map's copy
    if (m_copy->told.empty()) {
        Join();
    } else {
        for (const Bytes& news : m_copy->told) Send(news);
        if (!m_copy->members.empty()) Send(m_copy->announcement);
    }
    Send(Bytes().U16(kAllIsTold));
}

void Guild::ShowTo(Player& viewer) const {
    constexpr uint32_t kGuild = 30;  // its cape, and its tag beside the name
    const bool isMember = !m_copy->members.empty();
    if (m_player.HasAgent())
        viewer.Tell(Bytes().U16(160).U32(kGuild).U32(m_player.number).U32(isMember ? kPlayersGuild : 0));
    if (&viewer != &m_player) viewer.Get<Guild>().Meet(m_player.character.name, isMember);
}

// All players are of the same guild, unless they have left it: so the copies name each other's owners.
void Guild::Meet(const std::u16string& player, bool isMember) {
    if (m_copy->members.empty()) return;
    const auto known = m_copy->members.find(player);
    const bool isListed = known != m_copy->members.end() && known->second != kInvited;
    if (isMember && !isListed) AddMember(player, kMember, 0);
    if (!isMember && isListed) Remove(player);
}

void Guild::OnChanged() const {
    Send(Bytes().U16(kAllIsTold));
    for (Player* viewer : Everybody()) ShowTo(*viewer);
}

void Guild::Tell(const Bytes& news) {
    m_copy->told.push_back(news);
    Send(news);
}

void Guild::Join() {
    constexpr uint32_t kHall = 1, kFirstLantern = 100255;
    Tell(GuildRecord(kPlayersGuild));
    Tell(Bytes().U16(281).U16(kPlayersGuild).Add(KeyOf(kPlayersGuild)).U8(kLeader));
    AddAlly(kPlayersGuild, kLeads);
    AddAlly(kAllies, kAllied);
    Tell(Bytes().U16(303).U16(kHall));
    AddMember(m_player.character.name, kLeader, 0);
    AddMember(u"Dora Wren", kOfficer, 0);
    AddMember(u"Bo Tallis", kMember, 95);
    AddMember(u"Edda Moss", kMember, 4400);
    AddMember(u"Finn Harrow", kGuest, 20);
    Tell(Bytes().U16(288).U32(kFounded).CountedText(EncodeText(kFirstLantern)));
    Tell(Invitation(kStrangers, kAsGuest, u"Ida Marsh"));
    Announce(u"We meet at the fountain when the lanterns are lit.", u"Dora Wren");
}

// The way back stays open.
void Guild::Leave() {
    *m_copy = {};
    Send(Bytes().U16(282));
    Tell(GuildRecord(kPlayersGuild));  // other players have its cape
    Tell(Invitation(kPlayersGuild, kAsMember, u"Ida Marsh"));
    OnChanged();
}

void Guild::Return() {
    *m_copy = {};
    Send(Bytes().U16(306));
    Join();
    for (const Player* other : Neighbours()) other->Get<Guild>().ShowTo(m_player);
    OnChanged();
}

void Guild::Announce(const std::u16string& text, const std::u16string& author) {
    Send(m_copy->announcement = Bytes().U16(304).CountedText(text).CountedText(author));
}

void Guild::AddAlly(uint32_t guild, uint32_t kind) {
    if (guild != kPlayersGuild) Tell(GuildRecord(guild));
    Tell(Bytes().U16(279).U16(guild).Add(KeyOf(guild)).U8(kind).U32(kFounded));
    m_copy->allies.insert(guild);
}

void Guild::RemoveAlly(uint32_t guild) {
    Tell(Bytes().U16(280).Add(KeyOf(guild)));
    if (guild == kPlayersGuild) m_copy->allies.clear();
    m_copy->allies.erase(guild);
}

void Guild::AddMember(const std::u16string& name, uint32_t rank, uint32_t minutesOffline) {
    m_copy->members[name] = rank;
    Tell(Bytes()
             .U16(296)
             .CountedText(name)
             .CountedText(u"")
             .CountedText(u"Dora Wren")
             .CountedText(u"")
             .U32(0)
             .U32(minutesOffline)
             .U32(rank <= kGuest ? TimeGetMinutes() : kFounded)
             .U32(minutesOffline == 0)
             .U8(rank));
}

uint32_t Guild::SetRank(const std::u16string& name, uint32_t rank) {
    const auto member = m_copy->members.find(name);
    if (member == m_copy->members.end()) return kNoSuchName;
    member->second = rank;
    Tell(Bytes().U16(302).U8(rank));
    Tell(Bytes().U16(299).CountedText(name));
    return kDone;
}

uint32_t Guild::Remove(const std::u16string& name) {
    if (!m_copy->members.erase(name)) return kNoSuchName;
    Tell(Bytes().U16(297).CountedText(name));
    return kDone;
}

uint32_t Guild::Pay(uint32_t price) const {
    Bags& bags = m_player.Get<Bags>();
    if (bags.Gold() < price) return kLacksGold;
    bags.AddGold(-int64_t(price));
    return kDone;
}

// Others are always glad to be asked.
uint32_t Guild::InviteGuild(std::u16string_view name) {
    constexpr uint32_t kPrice = 1000;
    const auto* guild = std::ranges::find(kGuilds, name, &Known::name);
    if (guild == std::end(kGuilds)) return kNoSuchGuild;
    if (guild->number == kPlayersGuild || m_copy->allies.contains(guild->number)) return kIsMember;
    if (const uint32_t result = Pay(kPrice)) return result;
    AddAlly(guild->number, kAllied);
    return kDone;
}

uint32_t Guild::InvitePlayer(std::u16string name, uint32_t kind) {
    constexpr uint32_t kPrice = 100;
    if (const Account* owner = m_world.accounts.OwnerOf(name)) name = owner->Find(name)->name;  // with its capitals
    constexpr uint32_t kIsAlready[] = {kDone, 14, 16, kIsMember, kIsMember, kIsMember};         // by rank
    const auto known = m_copy->members.find(name);
    const bool isListed = known != m_copy->members.end();
    if (isListed && (known->second != kGuest || kind == kAsGuest)) return kIsAlready[known->second];
    Copies& copies = m_world.Shared<Copies>();
    const auto theirs = copies.find(name);
    if (!isListed && theirs == copies.end()) return m_world.accounts.HasCharacter(name) ? kIsMember : kNobody;
    if (!isListed && !theirs->second.members.empty()) return kIsMember;
    if (const uint32_t result = Pay(kPrice)) return result;
    AddMember(name, kind == kAsGuest ? kGuest : kInvited, 1);
    if (theirs == copies.end()) return kDone;
    const Bytes& invitation =
        theirs->second.told.emplace_back(Invitation(kPlayersGuild, kind, m_player.character.name));
    for (Player* player : m_world.players)
        if (player->hasEntered && player->character.name == name) player->Tell(invitation);
    return kDone;
}

uint32_t Guild::Serve(const ClientMessage& request) {
    switch (request.id) {
        case 183: return SetRank(request.Text(1), kMember);
        case 184:
            if (SetRank(request.Text(1), kLeader) != kDone) return kNoSuchName;
            Tell(Bytes().U16(286).U8(kOfficer));
            return SetRank(m_player.character.name, kOfficer);
        case 185:
            return request.Number(2) == kAsAlly ? InviteGuild(request.Text(1))
                                                : InvitePlayer(request.Text(1), request.Number(2));
        case 186:
            if (request.Number(2) == kAsMember) return Return(), kDone;
            [[fallthrough]];
        case 187: return Tell(Bytes().U16(293).Add(request.Bytes(1)).U8(request.Number(2))), kDone;
        case 188:
        case 190: return Remove(request.Text(1));
        case 189: return RemoveAlly(request.Number(1)), kDone;
        case 191: return Leave(), kDone;
        case 192: return RemoveAlly(kPlayersGuild), kDone;
        case 193: return SetRank(request.Text(1), kOfficer);
        case 194: return Announce(request.Text(1), m_player.character.name), kDone;
        default: return Remove(request.Text(2));  // an invitation is taken back
    }
}

void Guild::OnMessage(const ClientMessage& message) {
    if (!m_player.hasEntered || message.id < 183 || message.id > 195) return;
    const uint32_t result = Serve(message);
    Send(Bytes().U16(307).U32(message.Number(0)).U8(result));
}
