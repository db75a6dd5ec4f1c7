// The getters of the guild service, and its resets.

#include <algorithm>

#include "Client/Guild/GuCliContext.h"
#include "Client/Mission/MsCli.h"

using namespace GuildClient;

namespace {

GuCliContext& State() { return GuCliState::Get(); }

const Guild& GuildOrBlank(uint32_t index) {
    static const Guild kBlank;
    const Guild* guild = GuCliGetGuild(index);
    return guild ? *guild : kBlank;
}

}  // namespace

void GuCliRegister() {
    GuCliState::RegisterSlot();
    GameMsgJoin(GuCliSends(), GuCliReceives());
    ServiceAddMapReset(ServiceResetTurn::kGuild, GuCliLeaveMap);
    // The mission client, on which this service depends, calls these.
    g_msCliCallbacks.GuCliClearOwnGuild = GuCliClearOwnGuild;
    g_msCliCallbacks.GuCliReset = GuCliReset;
    g_msCliCallbacks.GuCliGetHallValue = GuCliGetHallValue;
}

const Guild* GuCliGetGuild(uint32_t guild) { return State().guilds.Get(guild ? guild : State().own.ref.index); }
const char16_t* GuCliGuildGetName(uint32_t guild) {
    const Guild* known = GuCliGetGuild(guild);
    return known ? known->name.c_str() : nullptr;
}
const char16_t* GuCliGuildGetTag(uint32_t guild) {
    const Guild* known = GuCliGetGuild(guild);
    return known ? known->tag.c_str() : nullptr;
}
uint32_t GuCliGuildGetStatus(uint32_t guild) { return GuildOrBlank(guild).status; }
GuildStanding GuCliGuildGetFaction(uint32_t guild) { return GuildOrBlank(guild).standing; }
uint32_t GuCliGuildGetRegion(uint32_t guild) { return GuildOrBlank(guild).region; }
bool GuCliGuildIsAllied(uint32_t guild) { return GuildOrBlank(guild).isAllied; }
uint32_t GuCliGetFlaggedGuild() { return State().hallOwner; }

const GuildCape* GuCliGuildGetCape(uint32_t guild) {
    return GuCliGuildGetStatus(guild) >= kGuildStatusCape ? &GuCliGetGuild(guild)->cape : nullptr;
}

bool GuCliIsAvailable() { return State().isAvailable; }
uint32_t GuCliGetOwnGuildIndex() { return State().own.ref.index; }
const GuildRef& GuCliGetOwnGuildRef() { return State().own.ref; }
GuildRank GuCliGetOwnRank() { return State().own.rank; }
const std::u16string& GuCliGetAnnouncement() { return State().own.announcement; }
const std::u16string& GuCliGetAnnouncementAuthor() { return State().own.author; }
uint32_t GuCliGetGuildMap() {
    return GuCliGuildGetStatus(kGuildOwn) >= kGuildStatusHall ? State().own.hallMap : kMapNone;
}
uint32_t GuCliGetHallValue() { return State().hallValue; }

const char16_t* GuCliGetOwnCharacterName() {
    return State().characterName.empty() ? nullptr : State().characterName.c_str();
}

const Event* GuCliGetEvent(uint32_t position) {
    return position < State().own.history.size() ? &State().own.history[position] : nullptr;
}

const Member* GuCliGetMember(uint32_t slot) { return State().own.members.Get(slot); }
const Member* GuCliNextMember(uint32_t& cursor) { return State().own.members.Next(cursor); }

uint32_t GuCliGetSeniorMemberCount() {
    return State().own.members.Count([](const Member& member) { return member.rank >= GuildRank::kMember; });
}

const char16_t* GuCliGuildGetLeaderName() {
    const Member* leader =
        State().own.members.Find([](const Member& member) { return member.rank == GuildRank::kLeader; });
    return leader ? leader->character.c_str() : nullptr;
}

const Invitation* GuCliGetInvitation(uint32_t slot) { return State().invitations.Get(slot); }
const Invitation* GuCliNextInvitation(uint32_t& cursor) { return State().invitations.Next(cursor); }

uint32_t GuCliGetInvitationCount(GuildInvitationKind kind) {
    return State().invitations.Count([kind](const Invitation& invitation) { return invitation.kind == kind; });
}

AllianceRecord* GuCliFindAllianceRecord(const GuildKey& key) {
    GuCliContext::Own& own = State().own;
    if (auto ally = std::ranges::find(own.alliance, key, &AllianceRecord::key); ally != own.alliance.end())
        return &*ally;
    return own.ownRecord && own.ownRecord->key == key ? &*own.ownRecord : nullptr;
}

const AllianceRecord* GuCliAllianceNext(const AllianceRecord* after) {
    const GuCliContext::Own& own = State().own;
    if (own.alliance.empty()) return !after && own.ownRecord ? &*own.ownRecord : nullptr;
    const AllianceRecord* previous = nullptr;  // for the first ally, `after` is null, too
    for (const AllianceRecord& ally : own.alliance) {
        if (previous == after) return &ally;
        previous = &ally;
    }
    return nullptr;
}

const AllianceRecord* GuCliAllianceGetRecordInfo(uint32_t index) {
    const Guild* guild = GuCliGetGuild(index);
    return guild ? GuCliFindAllianceRecord(guild->key) : nullptr;
}

AllianceKind GuCliAllianceGetKind(uint32_t guild) {
    const AllianceRecord* ally = GuCliAllianceGetRecordInfo(guild);
    return ally ? ally->kind : AllianceKind::kNone;
}

uint32_t GuCliGetAllianceLeader() {
    if (const AllianceRecord* first = GuCliAllianceNext(); first && first->kind == AllianceKind::kLeads)
        return first->guild;
    return State().own.ownRecord ? State().own.ownRecord->guild : 0;
}

bool GuCliIsAllianceLeader() {
    return GuCliGetGuild(kGuildOwn) && GuCliGetOwnRank() == GuildRank::kLeader &&
           GuCliGetAllianceLeader() == GuCliGetOwnGuildIndex();
}

GuildStanding GuCliAllianceGetFaction() {
    const Guild* leader = State().guilds.Get(GuCliGetAllianceLeader());  // unlike in GuCliGetGuild, 0 is nobody
    if (!leader) return {};
    GuildStanding sum = {leader->standing.faction};
    for (const AllianceRecord* ally = GuCliAllianceNext(); ally; ally = GuCliAllianceNext(ally)) {
        const Guild* guild = State().guilds.Get(ally->guild);
        if (guild && ally->kind >= AllianceKind::kMember && guild->standing.faction == sum.faction)
            sum.points += guild->standing.points;
    }
    return sum;
}

const LocationHolder* GuCliGetLocationHolder(uint32_t map) {
    const auto& holders = State().heldTowns.holders;
    auto holder = std::ranges::find(holders, map, &LocationHolder::map);
    return holder == holders.end() ? nullptr : &*holder;
}

uint32_t GuCliGetLocationHolderValue() { return State().heldTowns.value; }

void GuCliClearOwnGuild() {
    State().own.ref.index = 0;
    State().own.rank = GuildRank::kNone;
}

void GuCliLeaveMap() {
    GuCliContext& state = State();
    GuCliClearOwnGuild();
    if (state.own.ownRecord) state.own.ownRecord->guild = 0;
    for (AllianceRecord& ally : state.own.alliance) ally.guild = 0;
    state.guilds.Clear();
    state.hallOwner = 0;
}

void GuCliForgetOwnGuild() {
    State().own = {};
    for (uint32_t cursor = 0; Guild* guild = State().guilds.Next(cursor);) guild->isAllied = false;
    FrameBroadcast(kAllianceCleared);
    FrameBroadcast(kGuildLeft);
}

void GuCliReset() {
    State() = GuCliContext{.heldTowns = std::move(State().heldTowns)};
    GuCliForgetOwnGuild();  // for its notices
}
