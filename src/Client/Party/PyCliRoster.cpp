// The server's messages about the members of parties, and about invitations.

#include <algorithm>

#include "Base/rtl/Log.h"
#include "Client/AgentViews.h"
#include "Client/HasRoom.h"
#include "Client/Party/PyCliContext.h"
#include "Const/ConstChar.h"

namespace {

using namespace MsgTable;
using PartyClient::Henchman, PartyClient::Hero, PartyClient::Party;
using PartyPlayer = PartyClient::Player;
using PlayerNotice = UiEventCode<WithParty<PartyPlayer>>;

uint32_t (*s_agentOfPlayer)(uint32_t) = [](uint32_t) { return 0u; };

PyCliContext::Roster& Roster() { return PyCliState::Get().roster; }

void Refuse(const char* what, uint32_t party) { LogPrintf(kLogProblem, "Party %u: %s", party, what); }

// The server reports the members who join a party one by one, or it describes a whole party between two messages
// (OnRosterBegin and OnRosterEnd). A whole party causes no notices.

PartyRecord* FindForNewMember(uint32_t id) {
    auto& halfReceived = Roster().halfReceived;
    return halfReceived && halfReceived->id == id ? &*halfReceived : PyCliFindParty(id);
}

bool IsHalfReceived(const PartyRecord& party) { return Roster().halfReceived && &party == &*Roster().halfReceived; }

// Adds a member, and notifies the windows. Returns false, without a notice, if the party isn't complete yet.
template <class Entry>
bool Join(PartyRecord& party, std::vector<Entry>& list, const Entry& entry, UiEventCode<WithParty<Entry>> notice) {
    list.push_back(entry);
    party.members.clear();
    if (IsHalfReceived(party)) return false;
    FrameBroadcast(notice, {PyCliIdInNotices(party), entry});
    return true;
}

void OnRosterBegin(uint32_t id) {
    if (Roster().halfReceived) return Refuse("begins in the middle of another", id);
    Roster().halfReceived = PartyRecord{{id}};
}

void OnRosterEnd(uint32_t id) {
    auto& halfReceived = Roster().halfReceived;
    if (!halfReceived || halfReceived->id != id) return Refuse("ends without a beginning", id);
    PartyRecord* party = PyCliFindParty(id);
    if (!party) party = &Roster().parties.Put(id, {{id}});
    party->players = std::move(halfReceived->players);
    party->henchmen = std::move(halfReceived->henchmen);
    party->heroes = std::move(halfReceived->heroes);
    // Minions and `extraCount` aren't part of the description, and stay.
    party->members.clear();
    halfReceived.reset();
    Views().AvUpdateAllAllyFlags();
}

void OnOwnParty(uint32_t id, bool isLeader) {
    PartyRecord* party = PyCliFindParty(id);
    if (!party) return Refuse("isn't known, and can't be the player's", id);
    PyCliState::Get().entering.awaited = {};  // no request is pending in the new party
    Roster().own = party;
    Roster().isLeader = isLeader;
    Views().AvUpdateAllAllyFlags();
    FrameBroadcast(kPartyOwnChanged, {id, isLeader});
    if (isLeader) FrameBroadcast(kPartyLeaderChanged);
}

void OnLeader(bool isLeader) {
    Roster().isLeader = isLeader;
    FrameBroadcast(kPartyLeaderChanged);
}

void OnHardMode(bool isOn) {
    Roster().isInHardMode = isOn;
    FrameBroadcast(kPartyHardModeChanged, isOn);
}

void OnExtraCount(uint32_t id, uint32_t count) {
    PartyRecord* party = PyCliFindParty(id);
    if (!party) return;
    party->extraCount = count;
    FrameBroadcast(kPartyExtraCountChanged, {PyCliIdInNotices(*party), count});
}

// Players.

void OnPlayer(uint32_t id, uint32_t number, uint32_t flags) {
    constexpr uint32_t kPresent = 1, kReady = 2;
    PartyRecord* party = FindForNewMember(id);
    if (!party) return Refuse("isn't known, and can't be joined", id);
    if (!HasRoom(party->players)) return Refuse("is full", id);
    Join(*party, party->players, {number, 0, bool(flags & kPresent), bool(flags & kReady)}, kPartyPlayerJoined);
}

PartyPlayer* RequirePlayer(uint32_t id, uint32_t number) {
    if (PartyRecord* party = PyCliFindParty(id))
        for (PartyPlayer& player : party->players)
            if (player.number == number) return &player;
    Refuse("lacks the player who is meant", id);
    return nullptr;
}

void SetPlayerFlag(uint32_t id, uint32_t number, bool PartyPlayer::*flag, bool value, PlayerNotice notice) {
    PartyPlayer* player = RequirePlayer(id, number);
    if (!player) return;
    player->*flag = value;
    FrameBroadcast(notice, {PyCliIdInNotices(PyCliGetPartyOrBlank(id)), *player});
}

template <bool PartyPlayer::*Flag, bool Value, const PlayerNotice& Notice>
void OnPlayerFlag(uint32_t id, uint32_t number) {
    SetPlayerFlag(id, number, Flag, Value, Notice);
}

void OnPlayerReady(uint32_t id, uint32_t number, bool isReady) {
    SetPlayerFlag(id, number, &PartyPlayer::isReady, isReady, kPartyPlayerReadyChanged);
}

void OnPlayerLeft(uint32_t id, uint32_t number) {
    const PartyPlayer* player = RequirePlayer(id, number);
    if (!player) return;
    PartyRecord& party = *PyCliFindParty(id);
    party.players.erase(party.players.begin() + (player - party.players.data()));
    party.members.clear();
    FrameBroadcast(kPartyPlayerLeft, {PyCliIdInNotices(party), number});
    if (const uint32_t agent = s_agentOfPlayer(number)) Views().AvUpdateAgentAllyFlag(agent);
}

// Henchmen and heroes.

void OnHenchman(uint32_t id, uint32_t agent, const char16_t* name, uint32_t valueA, uint32_t valueB) {
    PartyRecord* party = FindForNewMember(id);
    if (!party || std::ranges::count(party->henchmen, agent, &Henchman::agent)) return;
    if (Join(*party, party->henchmen, {agent, name, valueA, valueB}, kPartyHenchmanJoined))
        Views().AvUpdateAgentAllyFlag(agent);
}

void OnHenchmanLeft(uint32_t id, uint32_t agent) {
    PartyRecord* party = PyCliFindParty(id);
    if (!party) return;
    const auto removed =
        std::erase_if(party->henchmen, [agent](const Henchman& other) { return other.agent == agent; });
    if (removed == 0) return;
    party->members.clear();
    FrameBroadcast(kPartyHenchmanLeft, {PyCliIdInNotices(*party), agent});
    Views().AvUpdateAgentAllyFlag(agent);
}

void OnAllHenchmenLeft(uint32_t id) {
    PartyRecord* party = PyCliFindParty(id);
    if (!party) return;
    party->henchmen.clear();
    party->members.clear();
    FrameBroadcast(kPartyAllHenchmenLeft, PyCliIdInNotices(*party));
    Views().AvUpdateAllAllyFlags();
}

void RemoveHero(PartyRecord& party, uint32_t owner, uint32_t agent) {
    const auto entry = std::ranges::find(party.heroes, agent, &Hero::agent);
    if (entry == party.heroes.end()) return;
    const uint32_t hero = entry->hero;
    party.heroes.erase(entry);
    party.members.clear();
    if (hero && !IsHalfReceived(party)) FrameBroadcast(kPartyHeroLeft, {PyCliIdInNotices(party), agent, owner, hero});
}

void OnHeroLeft(uint32_t id, uint32_t owner, uint32_t agent) {
    PartyRecord* party = PyCliFindParty(id);
    if (!party) return;
    RemoveHero(*party, owner, agent);
    Views().AvUpdateAgentAllyFlag(agent);
}

void OnHero(uint32_t id, uint32_t owner, uint32_t agent, uint32_t hero, uint32_t level) {
    PartyRecord* party = FindForNewMember(id);
    if (!party || !GameMsgRequire(agent && !std::ranges::count(party->heroes, agent, &Hero::agent))) return;
    // Removes the old entry of a hero who comes back as another agent. `hero` 0 isn't a certain hero.
    const auto old = std::ranges::find_if(
        party->heroes, [&](const Hero& other) { return hero && other.owner == owner && other.hero == hero; });
    if (old != party->heroes.end()) RemoveHero(*party, owner, old->agent);
    if (!GameMsgRequire(std::ranges::count(party->heroes, owner, &Hero::owner) < ptrdiff_t(kPartyMostHeroes))) return;
    if (Join(*party, party->heroes, {agent, owner, hero, level}, kPartyHeroJoined))
        Views().AvUpdateAgentAllyFlag(agent);
}

// Invitations.

constexpr auto kInviting = &PyCliContext::Roster::inviting, kInvited = &PyCliContext::Roster::invited;

template <auto List, const UiEventCode<uint32_t>& Notice>
void OnInvitation(uint32_t id) {
    const Party* party = PyCliFindParty(id);
    if (!party || std::ranges::count(Roster().inviting, party) || std::ranges::count(Roster().invited, party))
        return Refuse("isn't known, or has an invitation already", id);
    (Roster().*List).push_back(party);
    FrameBroadcast(Notice, PyCliIdInNotices(*party));
}

template <auto List, PartyInvitationEnd How>
void OnInvitationEnd(uint32_t id) {
    const Party* party = PyCliFindParty(id);
    const bool wasListed = std::erase(Roster().*List, party) != 0;
    if (!wasListed) return Refuse("has no such invitation", id);
    FrameBroadcast(kPartyInvitationEnded, {PyCliIdInNotices(*party), How});
}

constexpr MsgRecvDef kReceives[] = {
    R<432, OnOwnParty, U16, U8>,
    R<444, OnHardMode, U8>,
    R<445, OnHenchman, U16, U16, Str<20>, U8, U8>,
    R<446, OnHenchmanLeft, U16, U16>,
    R<447, OnAllHenchmenLeft, U16>,
    R<448, OnHero, U16, U16, U16, Below<kConstHeroes, U8>, U8>,
    R<449, OnHeroLeft, U16, U16, U16>,
    R<450, OnInvitation<kInvited, kPartyInvitationSent>, U16>,
    R<451, OnInvitation<kInviting, kPartyInvitationReceived>, U16>,
    R<452, OnInvitationEnd<kInvited, PartyInvitationEnd::kSent>, U16>,
    R<453, OnInvitationEnd<kInviting, PartyInvitationEnd::kReceived>, U16>,
    R<454, OnInvitationEnd<kInviting, PartyInvitationEnd::kReceivedOtherwise>, U16>,
    R<455, OnInvitationEnd<kInvited, PartyInvitationEnd::kSentOtherwise>, U16>,
    R<456, OnLeader, U8>,
    R<457, OnPlayer, U16, U16, U8>,
    R<458, OnPlayerFlag<&PartyPlayer::isFlagged, false, kPartyPlayerUnflagged>, U16, U16>,
    R<459, OnPlayerFlag<&PartyPlayer::isFlagged, true, kPartyPlayerFlagged>, U16, U16>,
    R<460, OnPlayerFlag<&PartyPlayer::isPresent, true, kPartyPlayerPresent>, U16, U16>,
    R<461, OnPlayerFlag<&PartyPlayer::isPresent, false, kPartyPlayerAbsent>, U16, U16>,
    R<462, OnPlayerLeft, U16, U16>,
    R<463, OnPlayerReady, U16, U16, U8>,
    R<464, OnRosterBegin, U16>,
    R<465, OnRosterEnd, U16>,
    R<472, OnExtraCount, U16, U8>,
};

}  // namespace

std::span<const MsgRecvDef> PyCliRosterReceives() { return kReceives; }

void PyCliSetPlayerAgents(uint32_t (*agentOf)(uint32_t player)) { s_agentOfPlayer = agentOf; }
