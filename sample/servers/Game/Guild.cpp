#include "sample/servers/Game/Guild.h"

#include <algorithm>

namespace {

enum Rank : uint32_t { kInvited = 1, kGuest, kMember, kOfficer, kLeader };
constexpr uint32_t kAllies = 2, kStrangers = 3;  // guilds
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
    constexpr uint32_t kAllied = 2, kLeads = 3, kHall = 1, kAsGuest = 1;
    Send(Bytes().U16(306));  // the client may know the last map's copy
    Send(GuildRecord(kPlayersGuild, u"The Lantern Keepers", u"LK", 18200));
    Send(GuildRecord(kAllies, u"Salt And Sail", u"Salt", 7400));
    Send(Bytes().U16(281).U16(kPlayersGuild).Add(KeyOf(kPlayersGuild)).U8(kLeader));
    Send(Bytes().U16(279).U16(kPlayersGuild).Add(KeyOf(kPlayersGuild)).U8(kLeads).U32(kFounded));
    Send(Bytes().U16(279).U16(kAllies).Add(KeyOf(kAllies)).U8(kAllied).U32(kFounded));
    Send(Bytes().U16(303).U16(kHall));
    AddMember(m_player.character.name, kLeader, 0);
    AddMember(u"Dora Wren", kOfficer, 0);
    AddMember(u"Bo Tallis", kMember, 95);
    AddMember(u"Edda Moss", kMember, 4400);
    AddMember(u"Finn Harrow", kGuest, 20);
    Send(Bytes().U16(288).U32(kFounded).CountedText(EncodeWords(u"The first lantern was lit.")));
    Send(Bytes()
             .U16(292)
             .Add(KeyOf(kStrangers))
             .CountedText(u"Marsh Walkers")
             .CountedText(u"MW")
             .CountedText(u"Ida Marsh")
             .U32(kFounded)
             .U32(0)
             .U8(kAsGuest));
    Send(Bytes().U16(304).CountedText(u"We meet at the fountain when the lanterns are lit.").CountedText(u"Dora Wren"));
    Send(Bytes().U16(285));
}

void Guild::AddMember(const std::u16string& name, uint32_t rank, uint32_t minutesOffline) {
    m_members.push_back(name);
    Send(Bytes()
             .U16(296)
             .CountedText(name)
             .CountedText(u"")
             .CountedText(u"Dora Wren")
             .CountedText(u"")
             .U32(0)
             .U32(minutesOffline)
             .U32(kFounded)
             .U32(minutesOffline == 0)
             .U8(rank));
}

uint32_t Guild::SetRank(const std::u16string& name, uint32_t rank) {
    if (!std::ranges::count(m_members, name)) return kNoSuchName;
    Send(Bytes().U16(302).U8(rank));
    Send(Bytes().U16(299).CountedText(name));
    return kDone;
}

uint32_t Guild::Remove(const std::u16string& name) {
    if (!std::erase(m_members, name)) return kNoSuchName;
    Send(Bytes().U16(297).CountedText(name));
    return kDone;
}

uint32_t Guild::Serve(const ClientMessage& request) {
    constexpr uint32_t kAsAlly = 0, kAsGuest = 1;
    constexpr size_t kLongestName = 19;
    switch (request.id) {
        case 183: return SetRank(request.Text(1), kMember);
        case 184:
            if (SetRank(request.Text(1), kLeader) != kDone) return kNoSuchName;
            Send(Bytes().U16(286).U8(kOfficer));
            return SetRank(m_player.character.name, kOfficer);
        case 185:
            if (request.Number(2) == kAsAlly || request.Text(1).size() > kLongestName) return kNoSuchName;
            return AddMember(request.Text(1), request.Number(2) == kAsGuest ? kGuest : kInvited, 1), kDone;
        case 186:
        case 187: return Send(Bytes().U16(293).Add(request.Bytes(1)).U8(request.Number(2))), kDone;
        case 188:
        case 190: return Remove(request.Text(1));
        case 189: return Send(Bytes().U16(280).Add(KeyOf(request.Number(1)))), kDone;
        case 191: return Send(Bytes().U16(282)), kDone;
        case 192: return Send(Bytes().U16(280).Add(KeyOf(kPlayersGuild))), kDone;
        case 193: return SetRank(request.Text(1), kOfficer);
        case 194:
            return Send(Bytes().U16(304).CountedText(request.Text(1)).CountedText(m_player.character.name)), kDone;
        default: return Remove(request.Text(2));  // an invitation is taken back
    }
}

void Guild::OnMessage(const ClientMessage& message) {
    if (message.id < 183 || message.id > 195) return;
    const uint32_t result = Serve(message);
    Send(Bytes().U16(307).U32(message.Number(0)).U8(result));
}
