#include "sample/servers/Game/Guild.h"

#include "Base/rtl/Time.h"
#include "sample/servers/Game/Bags.h"

namespace {

enum Rank : uint32_t { kInvited = 1, kGuest, kMember, kOfficer, kLeader };
enum Invitation : uint32_t { kAsAlly, kAsGuest, kAsMember };
constexpr uint32_t kPlayersGuild = 1, kAllies = 2, kStrangers = 3;
constexpr std::u16string_view kName = u"The Lantern Keepers";
constexpr uint32_t kDone = 0, kNoSuchName = 17;
constexpr uint32_t kFounded = 13'000'000;  // minutes since 2001

Bytes KeyOf(uint32_t guild) { return Bytes().U32(guild).Zeros(12); }

Bytes GuildRecord(uint32_t guild, std::u16string_view name, std::u16string_view tag, uint32_t points) {
    constexpr uint32_t kHasHall = 40, kRegion = 0, kFaction = 0;
    constexpr uint32_t kGold = 0x2C, kGoldTrim = 2;
    const uint32_t hue = (guild == kPlayersGuild ? 9 : 5) << 4;  // blue, or green; the low bits tell how light
    const Bytes cape = Bytes().U8(hue | 6).U8(hue | 4).U8(kGold).U8(guild).U8(guild).U16(guild).U8(kGoldTrim);
    return Bytes()
        .U16(290)
        .U16(guild)
        .Add(KeyOf(guild))
        .CountedText(name)
        .CountedText(tag)
        .U8(kHasHall)
        .U8(kRegion)
        .Add(cape)
        .U8(kFaction)
        .U32(points)
        .U32(12)
        .U32(1040)
        .U32(0)
        .U8(0);
}

}  // namespace

void Guild::OnEnter() {
    m_copy = &m_world.Shared<std::map<std::u16string, Copy>>()[m_player.character.name];
    Send(Bytes().U16(306));  // the client may know the last map's copy
    if (m_copy->told.empty()) {
        Join();
    } else {
        for (const Bytes& news : m_copy->told) Send(news);
        if (!m_copy->members.empty()) Send(m_copy->announcement);
    }
    Finish();
    for (const Player* other : Neighbours()) other->Get<Guild>().ShowCapeTo(m_player);
}

void Guild::Finish() const {
    Send(Bytes().U16(285));
    for (Player* viewer : Everybody()) ShowCapeTo(*viewer);
}

void Guild::ShowCapeTo(Player& viewer) const {
    constexpr uint32_t kCape = 30;
    const uint32_t guild = m_copy->members.empty() ? 0 : kPlayersGuild;
    if (m_player.HasAgent()) viewer.Tell(Bytes().U16(160).U32(kCape).U32(m_player.number).U32(guild));
}

void Guild::Tell(const Bytes& news) {
    m_copy->told.push_back(news);
    Send(news);
}

void Guild::Join() {
    constexpr uint32_t kAllied = 2, kLeads = 3, kHall = 1, kFirstLantern = 100255;
    Tell(GuildRecord(kPlayersGuild, kName, kTag, 18200));
    Tell(GuildRecord(kAllies, u"Salt And Sail", u"Salt", 7400));
    Tell(Bytes().U16(281).U16(kPlayersGuild).Add(KeyOf(kPlayersGuild)).U8(kLeader));
    Tell(Bytes().U16(279).U16(kPlayersGuild).Add(KeyOf(kPlayersGuild)).U8(kLeads).U32(kFounded));
    Tell(Bytes().U16(279).U16(kAllies).Add(KeyOf(kAllies)).U8(kAllied).U32(kFounded));
    Tell(Bytes().U16(303).U16(kHall));
    AddMember(m_player.character.name, kLeader, 0);
    AddMember(u"Dora Wren", kOfficer, 0);
    AddMember(u"Bo Tallis", kMember, 95);
    AddMember(u"Edda Moss", kMember, 4400);
    AddMember(u"Finn Harrow", kGuest, 20);
    Tell(Bytes().U16(288).U32(kFounded).CountedText(EncodeText(kFirstLantern)));
    Invite(kStrangers, u"Marsh Walkers", u"MW", kAsGuest);
    Announce(u"We meet at the fountain when the lanterns are lit.", u"Dora Wren");
}

// The way back stays open.
void Guild::Leave() {
    *m_copy = {};
    Send(Bytes().U16(282));
    Tell(GuildRecord(kPlayersGuild, kName, kTag, 18200));  // other players have its cape
    Invite(kPlayersGuild, kName, kTag, kAsMember);
    Finish();
}

void Guild::Return() {
    *m_copy = {};
    Send(Bytes().U16(306));
    Join();
    Finish();
}

void Guild::Announce(const std::u16string& text, const std::u16string& author) {
    Send(m_copy->announcement = Bytes().U16(304).CountedText(text).CountedText(author));
}

void Guild::Invite(uint32_t guild, std::u16string_view name, std::u16string_view tag, uint32_t kind) {
    const Bytes invitation = Bytes().U16(292).Add(KeyOf(guild)).CountedText(name).CountedText(tag);
    Tell(Bytes(invitation).CountedText(u"Ida Marsh").U32(TimeGetMinutes()).U32(0).U8(kind));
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

uint32_t Guild::AddInvited(const std::u16string& name, uint32_t kind) {
    constexpr size_t kLongestName = 19;
    constexpr uint32_t kPrice = 100, kLacksGold = 23;
    constexpr uint32_t kIsAlready[] = {kDone, 14, 16, 15, 15, 15};  // by rank
    if (kind == kAsAlly || name.size() > kLongestName) return kNoSuchName;
    const auto known = m_copy->members.find(name);
    if (known != m_copy->members.end() && (known->second != kGuest || kind == kAsGuest))
        return kIsAlready[known->second];
    if (m_player.Get<Bags>().Gold() < kPrice) return kLacksGold;
    m_player.Get<Bags>().AddGold(-int64_t(kPrice));
    AddMember(name, kind == kAsGuest ? kGuest : kInvited, 1);
    return kDone;
}

uint32_t Guild::Serve(const ClientMessage& request) {
    switch (request.id) {
        case 183: return SetRank(request.Text(1), kMember);
        case 184:
            if (SetRank(request.Text(1), kLeader) != kDone) return kNoSuchName;
            Tell(Bytes().U16(286).U8(kOfficer));
            return SetRank(m_player.character.name, kOfficer);
        case 185: return AddInvited(request.Text(1), request.Number(2));
        case 186:
            if (request.Number(2) == kAsMember) return Return(), kDone;
            [[fallthrough]];
        case 187: return Tell(Bytes().U16(293).Add(request.Bytes(1)).U8(request.Number(2))), kDone;
        case 188:
        case 190: return Remove(request.Text(1));
        case 189: return Tell(Bytes().U16(280).Add(KeyOf(request.Number(1)))), kDone;
        case 191: return Leave(), kDone;
        case 192: return Tell(Bytes().U16(280).Add(KeyOf(kPlayersGuild))), kDone;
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
