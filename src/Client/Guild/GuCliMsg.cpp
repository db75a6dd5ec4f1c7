// The server's messages about guilds, members, alliances and invitations.

#include <algorithm>

#include "Base/rtl/Log.h"
#include "Base/rtl/Time.h"
#include "Client/ChatLine.h"
#include "Client/Guild/GuCliContext.h"
#include "Client/HasRoom.h"
#include "Client/Mission/MsCli.h"
#include "Net/Client/GcLogin.h"

namespace {

using namespace GuildClient;
using namespace MsgTable;

using Key = Value<GuildKey, FixedBytes<16>::kCodes[0]>;  // sent as 16 bytes
using Rank = Below<6, U8>;
using OnlineState = Below<4, U32>;
using Faction = Below<kGuildNoFaction + 1, U8>;
struct Cape : Struct<GuildCape, U8, U8, U8, U8, U8, U16, U8> {
    static constexpr uint32_t kLastTrim = 13;
    static bool Accepts(const GuildCape& cape) { return cape.trim <= kLastTrim; }
};
struct NewGuild : U16 {
    static bool Accepts(uint32_t index) { return index != kGuildOwn; }
};
struct AllyKind : U8 {
    static bool Accepts(uint32_t kind) { return kind != 0 && kind <= uint32_t(AllianceKind::kLeads); }
};

GuCliContext& State() { return GuCliState::Get(); }
GuCliContext::Own& Own() { return State().own; }

Guild* RequireGuild(uint32_t index) {
    Guild* guild = State().guilds.Get(index);
    if (!guild) LogPrintf(kLogProblem, "Guild: there is no guild %u", index);
    return guild;
}

// Tags have up to 4 letters. The messages have room for one more.
std::u16string StoredTag(std::u16string_view tag) { return std::u16string(tag.substr(0, 4)); }

// Guilds.

const Guild& Store(Guild guild, const char16_t* name, const char16_t* tag, uint32_t flags) {
    constexpr uint32_t kVisitsHall = 1, kOwnsHall = 2;
    guild.name = name;
    guild.tag = StoredTag(tag);
    // Once set, these stay until OnGuild describes the guild again.
    if (flags & kVisitsHall) guild.visitsCurrentHall = true;
    if (flags & kOwnsHall) guild.ownsCurrentHall = true;
    if (guild.ownsCurrentHall) State().hallOwner = guild.index;

    // The alliance is kept when the player travels. Its guilds get their new numbers here.
    if (AllianceRecord* ally = GuCliFindAllianceRecord(guild.key)) {
        ally->guild = guild.index;
        guild.isAllied = true;
    }
    // The player's guild may be in the alliance, too. GuCliFindAllianceRecord then doesn't return `ownRecord`.
    if (Own().ownRecord && Own().ownRecord->key == guild.key) Own().ownRecord->guild = guild.index;
    return State().guilds.Put(guild.index, guild);
}

void OnGuildInShort(uint32_t index, const GuildKey& key, const char16_t* name, const char16_t* tag, uint32_t status,
                    const GuildCape& cape, uint32_t faction, uint32_t points, uint32_t flags) {
    const Guild* known = State().guilds.Get(index);
    Guild guild = known && known->key == key ? *known : Guild{index, key};
    guild.status = status;
    guild.cape = cape;
    guild.standing = {faction, points};
    guild.score = 0;  // this message resets the score, but keeps the rating
    FrameBroadcast(kGuildToldInShort, Store(guild, name, tag, flags));
}

void OnGuild(uint32_t index, const GuildKey& key, const char16_t* name, const char16_t* tag, uint32_t status,
             uint32_t region, const GuildCape& cape, uint32_t faction, uint32_t points, uint32_t score, uint32_t rating,
             uint32_t serverValue, uint32_t flags) {
    const Guild guild = {.index = index,
                         .key = key,
                         .status = status,
                         .cape = cape,
                         .standing = {faction, points},
                         .region = region,
                         .rating = rating,
                         .score = score,
                         .serverValue = serverValue,
                         .isComplete = true};
    FrameBroadcast(kGuildTold, Store(guild, name, tag, flags));
}

template <uint32_t Guild::*Figure, const UiEventCode<uint32_t>& Notice>
void OnFigure(uint32_t index, uint32_t value) {
    Guild* guild = RequireGuild(index);
    if (!guild) return;
    guild->*Figure = value;
    if (index == Own().ref.index) FrameBroadcast(Notice, value);
}

void OnStanding(uint32_t index, uint32_t faction, uint32_t points) {
    Guild* guild = RequireGuild(index);
    if (!guild) return;
    guild->standing = {faction, points};
    if (index == Own().ref.index) FrameBroadcast(kGuildStandingChanged, guild->standing);
}

void OnStatus(uint32_t index, uint32_t status) {
    Guild* guild = RequireGuild(index);
    if (!guild) return;
    guild->status = status;
    FrameBroadcast(kGuildStatusChanged, {index, status});
}

// Invitations.

void RemoveInvitation(uint32_t slot) {
    State().invitations.EraseForReuse(slot);
    FrameBroadcast(kGuildInvitationRemoved, slot);
}

const Invitation* FindInvitation(const GuildKey& key, uint32_t kind) {
    return State().invitations.Find(
        [&](const Invitation& other) { return other.key == key && uint32_t(other.kind) == kind; });
}

void OnInvitationGone(const GuildKey& key, uint32_t kind) {
    if (const Invitation* invitation = FindInvitation(key, kind)) RemoveInvitation(invitation->slot);
}

// If an invitation arrives again, it replaces the earlier one, because the server will only withdraw it once.
void OnInvitation(const GuildKey& key, const char16_t* guildName, const char16_t* tag, const char16_t* inviter,
                  uint32_t date, uint32_t minutesUsed, uint32_t kind) {
    if (!GameMsgRequire(FindInvitation(key, kind) || State().invitations.HasRoom())) return;
    OnInvitationGone(key, kind);
    Invitation invitation = {.key = key,
                             .guildName = guildName,
                             .tag = StoredTag(tag),
                             .inviter = inviter,
                             .minutesUsed = minutesUsed,
                             .receivedAt = TimeGetMs(),
                             .date = date,
                             .kind = GuildInvitationKind(kind)};
    FrameBroadcast(kGuildInvitationAdded, State().invitations.AddAndNumber(std::move(invitation), &Invitation::slot));
}

// The player's guild.

void OnOwnGuild(uint32_t index, const GuildKey& key, uint32_t rank) {
    const Guild* guild = RequireGuild(index);
    if (!guild) return;
    Own().ref = {index, key};
    Own().rank = GuildRank(rank);
    Own().ownRecord = AllianceRecord{.guild = index, .kind = AllianceKind::kLeads, .key = guild->key};
    State().characterName = MsCliGetCharacterName();
    // This needs no notices: at kGuildJoined, the windows list the invitations again.
    for (uint32_t cursor = 0; const Invitation* invitation = GuCliNextInvitation(cursor);)
        if (invitation->kind == GuildInvitationKind::kMember) State().invitations.EraseForReuse(invitation->slot);
    FrameBroadcast(kGuildJoined, *guild);
}

void OnLeft() {
    State().characterName = MsCliGetCharacterName();
    GuCliForgetOwnGuild();
}

// Also drops the invitations of other guilds.
void OnDissolved() {
    State().invitations.Clear();
    State().hallValue = 0;
    GuCliForgetOwnGuild();
}

void OnAvailable() {
    const bool wasAvailable = std::exchange(State().isAvailable, true);
    if (!wasAvailable) GcConnSelectAuth();  // connects to the login server
    FrameBroadcast(kGuildAvailable);
}

void OnOwnRank(uint32_t rank) {
    Own().rank = GuildRank(rank);
    FrameBroadcast(kGuildOwnRankChanged, Own().rank);
}

void OnHallMap(uint32_t map) {
    Own().hallMap = map;
    FrameBroadcast(kGuildMapChanged, Own().hallMap);
}

// The value only grows, until the server resets it to 0.
void OnHallValue(uint32_t value) { State().hallValue = value ? std::max(value, State().hallValue) : 0; }

void OnEvent(uint32_t date, const char16_t* text) {
    auto& history = Own().history;
    if (!GameMsgRequire(HasRoom(history))) return;
    FrameBroadcast(kGuildEventAdded, history.emplace_back(Event{date, text, uint32_t(history.size())}));
}

void OnAnnouncement(const char16_t* text, const char16_t* author) {
    constexpr TextId kTextAnnouncement = 532;
    Own().announcement = text;
    Own().author = *text ? author : u"";
    if (*text) CommCliShowCodedText(kChatSystem, TextEncodeFormat(kTextAnnouncement, {{kStr1, author}, {kStr2, text}}));
    FrameBroadcast(kGuildAnnouncementChanged);
}

// Members.

Member* FindMember(const char16_t* name) {
    return Own().members.Find([name](const Member& member) { return member.name == name; });
}

void OnMemberGone(const char16_t* name) {
    const Member* member = FindMember(name);
    if (!member) return;
    const uint32_t slot = member->slot;
    Own().members.EraseForReuse(slot);
    FrameBroadcast(kGuildMemberRemoved, slot);
}

void OnMember(const char16_t* name, const char16_t* character, const char16_t* inviter, const char16_t* text, uint32_t,
              uint32_t minutesOffline, uint32_t joined, uint32_t onlineState, uint32_t rank) {
    if (!GameMsgRequire(FindMember(name) || Own().members.HasRoom())) return;
    OnMemberGone(name);
    Member member = {.name = name,
                     .character = *character ? character : name,
                     .inviter = inviter,
                     .text = text,
                     .minutesOffline = minutesOffline,
                     .receivedAt = TimeGetMs(),
                     .joined = joined,
                     .rank = GuildRank(rank),
                     .onlineState = onlineState};
    FrameBroadcast(kGuildMemberAdded, Own().members.AddAndNumber(std::move(member), &Member::slot));
}

// The server first sends what has changed about a member, and then the member's name (OnMemberChanged).
GuCliContext::MemberChange& Change() {
    auto& change = State().memberChange;
    return change ? *change : change.emplace();
}
void OnMemberCharacter(const char16_t* name) { Change().character = name; }
void OnMemberText(uint32_t, const char16_t* text) { Change().text = text; }
void OnMemberPresence(uint32_t minutesOffline, uint32_t state) { Change().presence = {minutesOffline, state}; }
void OnMemberRank(uint32_t rank) { Change().rank = GuildRank(rank); }

void OnMemberChanged(const char16_t* name) {
    const auto change = std::exchange(State().memberChange, std::nullopt);
    if (!change) return LogPrintf(kLogProblem, "Guild: a member has changed, but nothing was told");
    Member* member = FindMember(name);
    if (!member) return;
    const GuildMemberChanged changed = {member, member->onlineState, member->receivedAt};
    if (change->character) member->character = change->character->empty() ? member->name : *change->character;
    member->text = change->text.value_or(member->text);
    member->rank = change->rank.value_or(member->rank);
    if (change->presence) {
        std::tie(member->minutesOffline, member->onlineState) = *change->presence;
        member->receivedAt = TimeGetMs();
    }
    FrameBroadcast(kGuildMemberChanged, changed);
}

// The alliance. While no ally leads it, windows show the player's guild as its leader.

void TellOwnGuildLeads() {
    if (Own().ownRecord) FrameBroadcast(kAllianceGuildAdded, *Own().ownRecord);
}

void RemoveAlly(const GuildKey& key) {
    auto record = std::ranges::find(Own().alliance, key, &AllianceRecord::key);
    if (record == Own().alliance.end()) return;
    const AllianceRecord ally = *record;
    Own().alliance.erase(record);
    FrameBroadcast(kAllianceGuildRemoved, ally.guild);
    if (ally.kind == AllianceKind::kLeads) TellOwnGuildLeads();
}

void OnAlly(uint32_t index, const GuildKey& key, uint32_t kind, uint32_t date) {
    Guild* guild = State().guilds.Get(index);
    if (!guild) return LogPrintf(kLogProblem, "Guild: %d Rank: %d", index, kind);  // the guild isn't known
    if (!GameMsgRequire(GuCliFindAllianceRecord(key) || HasRoom(Own().alliance))) return;
    guild->isAllied = true;
    const AllianceRecord ally = {.guild = index, .date = date, .kind = AllianceKind(kind), .key = key};
    // A guild that has allies can't join another alliance.
    if (ally.kind == AllianceKind::kMember)
        for (uint32_t cursor = 0; const Invitation* invitation = GuCliNextInvitation(cursor);)
            if (invitation->kind == GuildInvitationKind::kAlliance) RemoveInvitation(invitation->slot);
    RemoveAlly(key);

    const bool leads = ally.kind == AllianceKind::kLeads;
    if (leads && Own().ownRecord) FrameBroadcast(kAllianceGuildRemoved, Own().ownRecord->guild);
    auto& alliance = Own().alliance;
    const auto position = leads ? alliance.begin() : alliance.end();
    FrameBroadcast(kAllianceGuildAdded, *alliance.insert(position, ally));
}

// If the player's guild leaves the alliance, all others are removed, too.
void OnAllyGone(const GuildKey& key) {
    const bool isOwn = key == Own().ref.key && GuCliFindAllianceRecord(key);
    for (uint32_t cursor = 0; Guild* guild = State().guilds.Next(cursor);)
        if (isOwn || guild->key == key) guild->isAllied = false;
    if (!isOwn) return RemoveAlly(key);
    Own().alliance.clear();
    FrameBroadcast(kAllianceCleared);
    TellOwnGuildLeads();
}

// Which guilds hold towns.

void OnLocationHolder(uint32_t map, uint32_t value, uint32_t kind, uint32_t value2, const char16_t* guildName,
                      const char16_t* tag, const GuildCape& cape) {
    GuCliContext::HeldTowns& heldTowns = State().heldTowns;
    if (std::exchange(heldTowns.isComplete, false)) heldTowns.holders.clear();
    if (!GameMsgRequire(HasRoom(heldTowns.holders))) return;
    heldTowns.holders.push_back({.map = map,
                                 .kind = kind,
                                 .value = value,
                                 .value2 = value2,
                                 .guildName = guildName,
                                 .tag = StoredTag(tag),
                                 .cape = cape});
}

void OnHeldTownsComplete(uint32_t /*stamp*/, uint32_t value) {
    State().heldTowns.value = value;
    State().heldTowns.isComplete = true;
    FrameBroadcast(kGuildHeldTownsTold);
}

constexpr MsgRecvDef kReceives[] = {
    R<279, OnAlly, U16, Key, AllyKind, U32>,
    R<280, OnAllyGone, Key>,
    R<281, OnOwnGuild, U16, Key, Rank>,
    R<282, OnLeft>,
    R<283, OnLocationHolder, U16, U8, Below<2, U8>, U32, Str<32>, Str<6>, Cape>,
    R<284, OnHeldTownsComplete, U32, U8>,
    R<285, OnAvailable>,
    R<286, OnOwnRank, Rank>,
    R<287, OnFigure<&Guild::score, kGuildScoreChanged>, U16, U32>,
    R<288, OnEvent, U32, Str<64>>,
    R<289, OnGuildInShort, NewGuild, Key, Str<32>, Str<6>, U8, Cape, Faction, U32, U8>,
    R<290, OnGuild, NewGuild, Key, Str<32>, Str<6>, U8, U8, Cape, Faction, U32, U32, U32, U32, U8>,
    R<291, OnStanding, U16, Faction, U32>,
    R<292, OnInvitation, Key, Str<32>, Str<6>, Str<20>, U32, U32, Below<3, U8>>,
    R<293, OnInvitationGone, Key, U8>,
    R<294, OnFigure<&Guild::serverValue, kGuildServerValueChanged>, U16, U32>,
    R<295, OnStatus, U16, U8>,
    R<296, OnMember, Str<20>, Str<20>, Str<20>, Str<64>, U32, U32, U32, OnlineState, Rank>,
    R<297, OnMemberGone, Str<20>>,
    R<298, OnMemberCharacter, Str<20>>,
    R<299, OnMemberChanged, Str<20>>,
    R<300, OnMemberText, U32, Str<64>>,
    R<301, OnMemberPresence, U32, OnlineState>,
    R<302, OnMemberRank, Rank>,
    R<303, OnHallMap, Below<kMapNone + 1, U16>>,
    R<304, OnAnnouncement, Str<256>, Str<20>>,
    R<305, OnFigure<&Guild::rating, kGuildRatingChanged>, U16, U32>,
    R<306, OnDissolved>,
    R<307, GameMsgToNotice<kGuildRequestAnswered>, U32, U8>,
    R<308, OnHallValue, U32>,
    R<309, GameMsgToNotice<kGuildCapeChanged>>,
};

}  // namespace

std::span<const MsgRecvDef> GuCliReceives() { return kReceives; }
