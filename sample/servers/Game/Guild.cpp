#include "sample/servers/Game/Guild.h"

#include <algorithm>

#include "Base/rtl/Time.h"
#include "sample/servers/Common/Friends.h"
#include "sample/servers/Game/Bags.h"

namespace {

using namespace GameMessages;

constexpr uint32_t kPlayersGuild = 1, kAlliedGuild = 2, kOtherGuild = 3;
constexpr uint32_t kAllied = 2, kLeadsAlliance = 3;  // roles in the alliance
constexpr uint32_t kFoundingTime = 13'000'000;       // minutes since 2001

Bytes KeyOf(uint32_t guild) { return Bytes().U32(guild).Zeros(12); }
uint32_t GuildOf(ByteCursor key) { return key.front(); }  // the numbers of the guilds fit into one byte

struct GuildFacts {
    uint32_t number;
    std::u16string_view name, tag;
    uint32_t points;
};
constexpr GuildFacts kGuilds[] = {{kPlayersGuild, u"The Lantern Keepers", Guild::kTag, 18200},
                                  {kAlliedGuild, u"Salt and Sail", u"Salt", 7400},
                                  {kOtherGuild, u"Marsh Walkers", u"MW", 2300}};
const GuildFacts& FactsOf(uint32_t guild) { return *std::ranges::find(kGuilds, guild, &GuildFacts::number); }

Bytes GuildRecord(uint32_t guild) {
    constexpr uint32_t kHasHall = 40, kRegion = 0, kFaction = 0, kScore = 12, kRating = 1040;
    constexpr uint32_t kGold = 0x2C, kGoldTrim = 2;
    const uint32_t hue = (guild == kPlayersGuild ? 9 : 5) << 4;  // blue or green; the low bits set the brightness
    // The guild's number also chooses the shape, the pattern and the emblem.
    const Bytes cape = Bytes().U8(hue | 6).U8(hue | 4).U8(kGold).U8(guild).U8(guild).U16(guild).U8(kGoldTrim);
    return Message(kGuildDescribed)
        .U16(guild)
        .Add(KeyOf(guild))
        .CountedText(FactsOf(guild).name)
        .CountedText(FactsOf(guild).tag)
        .U8(kHasHall)
        .U8(kRegion)
        .Add(cape)
        .U8(kFaction)
        .U32(FactsOf(guild).points)
        .U32(kScore)
        .U32(kRating)
        .U32(0)
        .U8(0);
}

Bytes AllyRecord(uint32_t guild, uint32_t role, uint32_t since) {
    return Message(kGuildAlly).U16(guild).Add(KeyOf(guild)).U8(role).U32(since);
}

Bytes Announcement(std::u16string_view text, std::u16string_view author) {
    return Message(kGuildAnnouncement).CountedText(text).CountedText(author);
}

}  // namespace

enum Guild::Result : uint32_t {
    kDone = 0,
    kNoSuchGuild = 13,
    kAlreadyInvited = 14,
    kAlreadyMember = 15,
    kAlreadyGuest = 16,
    kNotInvited = 17,
    kLacksGold = 23,
    kRankTooLow = 25,
    kNoSuchPlayer = 26,
};

Guild::Records::Records()
    : allies{{kPlayersGuild, {kLeadsAlliance, kFoundingTime}}, {kAlliedGuild, {kAllied, kFoundingTime}}} {
    const uint32_t now = TimeGetMinutes();
    // By name: rank, inviter, since, lastSeen, status, isPlayer.
    members = {{u"Dora Wren", {kOfficer, u"Edda Moss", kFoundingTime, now, 1}},
               {u"Bo Tallis", {kMember, u"Dora Wren", kFoundingTime, now - 95, 0, true}},
               {u"Edda Moss", {kMember, u"Dora Wren", kFoundingTime, now - 4400, 0, true}},
               {u"Finn Harrow", {kGuest, u"Dora Wren", now, now - 20, 0, true}}};
}

// Returns 0 for members who are online, and at least 1 for others, even if the computer's clock has been set back.
uint32_t Guild::Member::MinutesOffline() const {
    return status ? 0 : uint32_t(std::max(int32_t(TimeGetMinutes() - lastSeen), 1));
}

Bytes Guild::Member::Describe(std::u16string_view name) const {
    return Message(kGuildMember)
        .CountedText(name)
        .CountedText(u"")
        .CountedText(inviter)
        .CountedText(u"")
        .U32(0)
        .U32(MinutesOffline())
        .U32(since)
        .U32(status)
        .U8(rank);
}

Bytes Guild::Invitation::Describe() const {
    return Message(kGuildInvitation)
        .Add(KeyOf(guild))
        .CountedText(FactsOf(guild).name)
        .CountedText(FactsOf(guild).tag)
        .CountedText(inviter)
        .U32(TimeGetMinutes())
        .U32(0)
        .U8(kind);
}

bool Guild::IsMember() const { return RankOf(m_player.character.name) >= kMember; }

Guild::Rank Guild::RankOf(const std::u16string& name) const {
    const auto member = GetRecords().members.find(name);
    return member != GetRecords().members.end() ? member->second.rank : kNone;
}

Player* Guild::FindPlayerInGame(const std::u16string& name) const {
    const auto found = std::ranges::find_if(
        m_world.players, [&](const Player* player) { return player->hasEntered && player->character.name == name; });
    return found != m_world.players.end() ? *found : nullptr;
}

void Guild::OnEnter() {
    const std::u16string& name = m_player.character.name;
    Send(Message(kGuildDissolved));  // clears what the client knows from the last map
    for (const std::u16string& formerName : m_player.character.formerNames) RenameMember(formerName, name);
    ForgetDeletedCharacters(m_world);
    // The character that the player has just left goes offline now. The client gets the list of members afterwards, so
    // it doesn't announce this.
    OnTick(0);
    if (!GetRecords().members.contains(name)) {
        // Gives every new player an invitation to answer.
        GetRecords().invitations[name] = {{kOtherGuild, kAsGuest, u"Ida Marsh"}};
        Join(u"Dora Wren");
    }
    if (IsMember() && !HasLeader()) SetRank(name, kLeader);
    Send(GuildRecord(kPlayersGuild));  // players who have left the guild still see its cape
    if (IsMember()) DescribeGuild();
    for (const Invitation& invitation : GetRecords().invitations[name]) Send(invitation.Describe());
    Send(Message(kGuildAvailable));
}

void Guild::ShowTo(Player& viewer) const {
    // The kEvent that gives a character its guild's cape, and the guild's tag beside its name.
    constexpr uint32_t kGuild = 30;
    if (m_player.HasAgent())
        viewer.Tell(Message(kEvent).U32(kGuild).U32(m_player.number).U32(IsMember() ? kPlayersGuild : 0));
}

void Guild::OnTick(uint32_t) {
    for (auto& [name, member] : GetRecords().members) {
        const uint32_t status = StatusOf(m_world, name);
        if (!member.rank || status == member.status) continue;
        member.status = status;
        member.lastSeen = TimeGetMinutes();
        Tell(Message(kGuildMemberPresence).U32(member.MinutesOffline()).U32(status));
        Tell(Message(kGuildMemberChanged).CountedText(name));
    }
}

void Guild::Tell(const World& world, const Bytes& news) {
    for (Player* player : world.players)
        if (player->hasEntered && player->Get<Guild>().IsMember()) player->Tell(news);
}

void Guild::DescribeGuild() const {
    constexpr uint32_t kFirstLantern = 100255;  // the id of a text
    const Records& records = GetRecords();
    const Rank rank = records.members.at(m_player.character.name).rank;
    Send(Message(kOwnGuild).U16(kPlayersGuild).Add(KeyOf(kPlayersGuild)).U8(rank));
    for (const auto& [guild, ally] : records.allies) {
        if (guild != kPlayersGuild) Send(GuildRecord(guild));
        Send(AllyRecord(guild, ally.role, ally.since));
    }
    Send(Message(kGuildHallMap).U16(ProfileGetUInt(m_world.settings, u"Game", u"hall", 0)));
    for (const auto& [name, member] : records.members)
        if (member.rank) Send(member.Describe(name));
    Send(Message(kGuildEvent).U32(kFoundingTime).CountedText(EncodeText(kFirstLantern)));
    Send(records.announcement
             ? *records.announcement
             : Announcement(WordingFor(m_world, m_player, u"We meet at the fountain when the lanterns are lit.",
                                       u"Wir treffen uns am Brunnen, wenn die Laternen brennen."),
                            u"Dora Wren"));
}

void Guild::ShowToMap() const {
    for (Player* viewer : PlayersInMap()) ShowTo(*viewer);
}

bool Guild::HasLeader() const {
    return std::ranges::any_of(GetRecords().members, [](const auto& entry) { return entry.second.rank == kLeader; });
}

void Guild::Join(const std::u16string& inviter) const {
    Add(m_player.character.name, HasLeader() ? kMember : kLeader, inviter);
}

void Guild::Add(const std::u16string& name, Rank rank, const std::u16string& inviter) const {
    const uint32_t now = TimeGetMinutes();
    const bool isPlayer = m_world.accounts.HasCharacter(name);
    Member& member = GetRecords().members[name];
    member = {rank, inviter, now, now, StatusOf(m_world, name), isPlayer};
    Tell(member.Describe(name));
}

void Guild::ForgetDeletedCharacters(World& world) {
    std::erase_if(world.Shared<Records>().members, [&](const auto& entry) {
        const auto& [name, member] = entry;
        const bool isDeleted = member.isPlayer && !world.accounts.HasCharacter(name);
        if (isDeleted) Tell(world, Message(kGuildMemberGone).CountedText(name));
        return isDeleted;
    });
}

void Guild::RenameMember(const std::u16string& formerName, const std::u16string& name) const {
    auto entry = GetRecords().members.extract(formerName);
    if (!entry) return;
    GetRecords().members.erase(name);  // the entry of a deleted character who had this name
    entry.key() = name;
    Tell(Message(kGuildMemberGone).CountedText(formerName));
    if (entry.mapped().rank) Tell(entry.mapped().Describe(name));
    GetRecords().members.insert(std::move(entry));
    GetRecords().invitations[name] = std::exchange(GetRecords().invitations[formerName], {});
}

void Guild::Invite(const std::u16string& name, const Invitation& invitation) const {
    Withdraw(name, invitation.guild, invitation.kind);
    GetRecords().invitations[name].push_back(invitation);
    if (Player* player = FindPlayerInGame(name)) player->Tell(invitation.Describe());
}

bool Guild::Withdraw(const std::u16string& name, uint32_t guild, uint32_t kind) const {
    if (Player* player = FindPlayerInGame(name)) player->Tell(Message(kGuildInvitationGone).Add(KeyOf(guild)).U8(kind));
    return std::erase_if(GetRecords().invitations[name],
                         [=](const Invitation& other) { return other.guild == guild && other.kind == kind; });
}

Guild::Result Guild::SetRank(const std::u16string& name, Rank rank) {
    const auto member = GetRecords().members.find(name);
    if (member == GetRecords().members.end() || !member->second.rank) return kNoSuchPlayer;
    member->second.rank = rank;
    Tell(Message(kGuildMemberRank).U8(rank));
    Tell(Message(kGuildMemberChanged).CountedText(name));
    if (Player* player = FindPlayerInGame(name)) player->Tell(Message(kOwnGuildRank).U8(rank));
    return kDone;
}

Guild::Result Guild::Remove(const std::u16string& name, Rank highest) {
    const auto member = GetRecords().members.find(name);
    if (member == GetRecords().members.end() || !member->second.rank || member->second.rank > highest)
        return kNoSuchPlayer;
    Tell(Message(kGuildMemberGone).CountedText(name));
    const Rank rank = std::exchange(member->second.rank, kNone);
    const bool isStillInvited = rank == kInvited || rank == kGuest;
    if (isStillInvited) Withdraw(name, kPlayersGuild, rank == kInvited ? kAsMember : kAsGuest);
    if (Player* player = FindPlayerInGame(name); player && rank >= kMember) {
        player->Tell(Message(kGuildLeft));
        player->Get<Guild>().ShowToMap();
    }
    return kDone;
}

Guild::Result Guild::Leave() {
    Remove(m_player.character.name, kLeader);
    Invite(m_player.character.name, {kPlayersGuild, kAsMember, u"Dora Wren"});  // so that the player can return
    return kDone;
}

Guild::Result Guild::Pay(uint32_t price) const {
    Bags& bags = m_player.Get<Bags>();
    if (bags.Gold() < price) return kLacksGold;
    bags.AddGold(-int64_t(price));
    return kDone;
}

// Other guilds always accept an alliance.
Guild::Result Guild::InviteGuild(std::u16string_view name) {
    constexpr uint32_t kPrice = 1000;
    const auto* guild = std::ranges::find(kGuilds, name, &GuildFacts::name);
    if (guild == std::end(kGuilds)) return kNoSuchGuild;
    if (GetRecords().allies.contains(guild->number)) return kAlreadyMember;
    if (const Result result = Pay(kPrice); result != kDone) return result;
    const uint32_t now = TimeGetMinutes();
    GetRecords().allies[guild->number] = {kAllied, now};
    Tell(GuildRecord(guild->number));
    Tell(AllyRecord(guild->number, kAllied, now));
    return kDone;
}

Guild::Result Guild::RemoveAlly(uint32_t guild) {
    GetRecords().allies.erase(guild);
    Tell(Message(kGuildAllyGone).Add(KeyOf(guild)));
    return kDone;
}

// Characters who haven't played yet count as members, because they will join when they arrive.
Guild::Result Guild::InvitePlayer(std::u16string name, uint32_t kind) {
    constexpr uint32_t kPrice = 100;
    // What the client is told if the invited player already has a rank, by rank.
    constexpr Result kIsAlready[] = {kDone,          kAlreadyInvited, kAlreadyGuest,
                                     kAlreadyMember, kAlreadyMember,  kAlreadyMember};
    // Uses the capitals with which the account spells the name.
    if (const Account* owner = m_world.accounts.OwnerOf(name)) name = owner->Find(name)->name;
    const auto known = GetRecords().members.find(name);
    if (known == GetRecords().members.end())
        return m_world.accounts.HasCharacter(name) ? kAlreadyMember : kNoSuchPlayer;
    const Rank rank = known->second.rank;
    const bool canRise = rank == kGuest && kind != kAsGuest;  // guests can become members
    if (rank && !canRise) return kIsAlready[rank];
    if (const Result result = Pay(kPrice); result != kDone) return result;
    Add(name, kind == kAsGuest ? kGuest : kInvited, m_player.character.name);
    Invite(name, {kPlayersGuild, kind, m_player.character.name});
    return kDone;
}

Guild::Result Guild::AnswerInvitation(uint32_t guild, uint32_t kind, bool accepts) {
    const std::u16string& name = m_player.character.name;
    if (!Withdraw(name, guild, kind)) return kNotInvited;
    // An invitation as a guest only lets the player visit the hall.
    if (guild != kPlayersGuild || kind != kAsMember || IsMember()) return kDone;
    const Member& own = GetRecords().members.at(name);
    if (!accepts) return own.rank == kInvited ? Remove(name, kInvited) : kDone;
    Join(own.inviter);
    DescribeGuild();
    ShowToMap();
    return kDone;
}

Guild::Result Guild::Serve(const ClientMessage& request) {
    // For these requests, the player must have a higher rank than the other member. The client checks this, too, but
    // the ranks may have changed while the request was on its way: an officer could promote or expel a member who has
    // just become the leader.
    constexpr uint32_t kNeedHigherRank[] = {kDemoteMember, kTransferLeadership, kKickMember, kPromoteMember};
    const std::u16string& own = m_player.character.name;
    const bool needsHigherRank = std::ranges::count(kNeedHigherRank, request.id);
    if (needsHigherRank && RankOf(own) <= RankOf(request.Text(1))) return kRankTooLow;
    switch (request.id) {
        case kDemoteMember: return SetRank(request.Text(1), kMember);
        case kTransferLeadership:
            if (RankOf(own) != kLeader) return kRankTooLow;
            if (SetRank(request.Text(1), kLeader) != kDone) return kNoSuchPlayer;
            return SetRank(own, kOfficer);
        case kInviteToGuild:
            return request.Number(2) == kAsAlly ? InviteGuild(request.Text(1))
                                                : InvitePlayer(request.Text(1), request.Number(2));
        case kAcceptInvitation:
        case kDeclineInvitation:
            return AnswerInvitation(GuildOf(request.Bytes(1)), request.Number(2), request.id == kAcceptInvitation);
        case kKickGuest: return Remove(request.Text(1), kGuest);
        case kKickMember: return Remove(request.Text(1), kLeader);
        case kKickGuild: return RemoveAlly(request.Number(1));
        case kLeaveGuild: return Leave();
        case kPromoteMember: return SetRank(request.Text(1), kOfficer);
        case kAnnounce:
            GetRecords().announcement = Announcement(request.Text(1), own);
            Tell(*GetRecords().announcement);
            return kDone;
        case kCancelInvitation: return Remove(request.Text(2), kInvited) == kDone ? kDone : kNotInvited;
        default: return kDone;
    }
}

void Guild::OnMessage(const ClientMessage& message) {
    // The numbers of all requests about the guild are in this range.
    const bool isForGuild = message.id >= kDemoteMember && message.id <= kCancelInvitation;
    if (!isForGuild) return;
    const Result result = Serve(message);
    Send(Message(kGuildAnswer).U32(message.Number(0)).U8(result));
}
