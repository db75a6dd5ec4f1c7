// The getters of the party service, and its requests about members and travelling.

#include <algorithm>

#include "Client/AgentViews.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCliContext.h"

using namespace PartyClient;

namespace {

PyCliContext::Roster& Roster() { return PyCliState::Get().roster; }

template <class Range, class Field>
auto* FindIn(Range& range, uint32_t value, Field field) {
    auto found = std::ranges::find(range, value, field);
    return found == range.end() ? nullptr : &*found;
}

void ListMembers(PartyRecord& party) {
    auto add = [&](Member::Kind kind, uint32_t id) {
        party.members.push_back({uint32_t(party.members.size()), kind, id});
    };
    for (const Player& player : party.players) {
        add(Member::kPlayer, player.number);
        for (const Hero& hero : party.heroes)
            if (hero.owner == player.number) add(Member::kAgent, hero.agent);
    }
    for (const Henchman& henchman : party.henchmen) add(Member::kAgent, henchman.agent);
    for (uint32_t minion : party.minions) add(Member::kAgent, minion);
}

const Member* FindMember(uint32_t party, Member::Kind kind, uint32_t id) {
    for (const Member& member : PyCliPartyGetMembers(party))
        if (member.kind == kind && member.id == id) return &member;
    return nullptr;
}

template <PartyRequest Id, class Value>
void SendAsLeader(const Value& value) {
    if (Roster().own && Roster().isLeader) PyMsgSend<Id>(value);
}

template <PartyRequest Id>
void SendIfListed(std::span<const Party* const> invitations, uint32_t party) {
    if (std::ranges::count(invitations, PyCliFindParty(party))) SendAsLeader<Id>(party);
}

}  // namespace

void PyCliRegister() {
    PyCliState::RegisterSlot();
    GameMsgJoin(MsgTable::PartySends::kRows, PyCliRosterReceives());
    GameMsgJoin({}, PyCliEntryReceives());
    GameMsgJoin({}, PyCliSearchReceives());
    ServiceAddMapReset(ServiceResetTurn::kParty, PyCliReset);
    g_msCliCallbacks.PyCliGetOwnPartyId = PyCliGetOwnPartyId;
    g_msCliCallbacks.PyCliIsEntryPending = PyCliIsEntryPending;
    g_msCliCallbacks.PyCliIsEntering = PyCliIsEntering;
    g_msCliCallbacks.PyCliIsLeader = PyCliIsLeader;
}

void PyCliReset() {
    PyCliContext& state = PyCliState::Get();
    state.roster = {};
    state.entering = {};
    state.search.entries.Clear();  // the rest is kept until the server sends it again
}

PartyRecord* PyCliFindParty(uint32_t party) { return party ? Roster().parties.Get(party) : Roster().own; }
uint32_t PyCliIdInNotices(const Party& party) { return &party == Roster().own ? kPartyOwn : party.id; }

const Party& PyCliGetPartyOrBlank(uint32_t party) {
    static const Party kNobody;
    const Party* found = PyCliFindParty(party);
    return found ? *found : kNobody;
}

uint32_t PyCliGetOwnPartyId() { return PyCliGetPartyOrBlank(kPartyOwn).id; }
bool PyCliIsLeader() { return Roster().isLeader; }
bool PyCliIsInHardMode() { return Roster().isInHardMode; }

const Player* PyCliPartyFindPlayer(uint32_t party, uint32_t player) {
    return FindIn(PyCliGetPartyOrBlank(party).players, player, &Player::number);
}
const Henchman* PyCliPartyFindHenchman(uint32_t party, uint32_t agent) {
    return FindIn(PyCliGetPartyOrBlank(party).henchmen, agent, &Henchman::agent);
}
const Hero* PyCliPartyFindHero(uint32_t party, uint32_t agent) {
    return FindIn(PyCliGetPartyOrBlank(party).heroes, agent, &Hero::agent);
}

bool PyCliPartyIsPlayerReady(uint32_t party, uint32_t number) {
    if (!PyCliFindParty(party)) return true;
    const Player* player = PyCliPartyFindPlayer(party, number);
    return player && player->isReady;
}

std::span<const Member> PyCliPartyGetMembers(uint32_t id) {
    PartyRecord* party = PyCliFindParty(id);
    if (!party) return {};
    if (party->members.empty()) ListMembers(*party);
    return party->members;
}

const Member* PyCliPartyFindMemberByAgent(uint32_t party, uint32_t agent) {
    return FindMember(party, Member::kAgent, agent);
}
const Member* PyCliPartyFindMemberByPlayer(uint32_t party, uint32_t player) {
    return FindMember(party, Member::kPlayer, player);
}

// Skips players who have left since they called a target, even if they have come back.
const Player* PyCliGetMarkedPlayer(uint32_t age) {
    for (auto number = Roster().markOrder.rbegin(); number != Roster().markOrder.rend(); ++number) {
        const Player* player = PyCliPartyFindPlayer(kPartyOwn, *number);
        if (!player || !player->markedAgent) continue;
        if (age == 0) return player;
        --age;
    }
    return nullptr;
}

void PyCliSetMarkedAgent(uint32_t number, uint32_t agent) {
    Player* player = Roster().own ? FindIn(Roster().own->players, number, &Player::number) : nullptr;
    if (!player) return;
    const bool wasNewest = player == PyCliGetMarkedPlayer(0);
    player->markedAgent = agent;
    std::erase(Roster().markOrder, number);
    if (agent) {
        Roster().markOrder.push_back(number);
        return FrameBroadcast(kPartyMarked, {.player = number, .agent = agent, .withdrawnBy = 0});
    }
    PartyMarked withdrawn = {.player = 0, .agent = 0, .withdrawnBy = number};
    if (const Player* next = PyCliGetMarkedPlayer(0); next && wasNewest) {  // the call before this one counts again
        withdrawn.player = next->number;
        withdrawn.agent = next->markedAgent;
    }
    FrameBroadcast(kPartyMarked, withdrawn);
}

void PyCliPartyAddMinion(uint32_t id, uint32_t agent) {
    PartyRecord* party = PyCliFindParty(id);
    if (!party) party = &Roster().parties.Put(id, {{id}});  // the minion may be reported before its party
    if (std::ranges::count(party->minions, agent)) return;
    party->minions.push_back(agent);
    party->members.clear();
    FrameBroadcast(kPartyMinionJoined, {PyCliIdInNotices(*party), agent});
    Views().AvUpdateAgentAllyFlag(agent);
}

void PyCliPartyRemoveMinion(uint32_t id, uint32_t agent) {
    PartyRecord* party = PyCliFindParty(id);
    if (!party) return;
    if (std::erase(party->minions, agent)) {
        party->members.clear();
        FrameBroadcast(kPartyMinionLeft, {PyCliIdInNotices(*party), agent});
    }
    Views().AvUpdateAgentAllyFlag(agent);  // even if the agent wasn't listed
}

std::span<const Party* const> PyCliGetInvitingParties() { return Roster().inviting; }
std::span<const Party* const> PyCliGetInvitedParties() { return Roster().invited; }

bool PyCliIsPlayerInvited(uint32_t player) {
    return std::ranges::any_of(Roster().invited, [player](const Party* party) {
        return FindIn(party->players, player, &Player::number) != nullptr;
    });
}

void PyCliSetHardMode(bool isOn) {
    if (!Roster().own) return;
    Roster().isInHardMode = isOn;
    PyMsgSend<kPySetHardMode>(isOn);
}

void PyCliSetReady(bool isReady) {
    if (Roster().own) PyMsgSend<kPySetReady>(isReady);
}

void PyCliLeaveParty() {
    const Party& own = PyCliGetPartyOrBlank(kPartyOwn);
    const bool isAlone = own.players.size() + own.henchmen.size() + own.heroes.size() <= 1;
    if (!isAlone) PyMsgSend<kPyLeave>();
}

void PyCliInvitePlayer(uint32_t player) { SendAsLeader<kPyInvite>(player); }
void PyCliInvitePlayerByName(const char16_t* name) { SendAsLeader<kPyInviteByName>(name); }
void PyCliCancelInvitation(uint32_t party) { SendIfListed<kPyCancelInvitation>(Roster().invited, party); }
void PyCliAcceptInvitation(uint32_t party) { SendIfListed<kPyAccept>(Roster().inviting, party); }
void PyCliDeclineInvitation(uint32_t party) { SendIfListed<kPyDecline>(Roster().inviting, party); }
void PyCliKickPlayer(uint32_t player) { SendAsLeader<kPyKickPlayer>(player); }
void PyCliAddHenchman(uint32_t agent) { SendAsLeader<kPyAddHenchman>(agent); }
void PyCliKickHenchman(uint32_t agent) { SendAsLeader<kPyKickHenchman>(agent); }

void PyCliTravelByKey(const GuildKey& hall, uint32_t asksFirst) { PyMsgSend<kPyTravelByKey>(hall, asksFirst); }
void PyCliTravelDefault(uint32_t asksFirst) { PyMsgSend<kPyTravelDefault>(asksFirst); }

void PyCliTravelToMap(uint32_t map, uint32_t region, uint32_t district, uint32_t language, uint32_t asksFirst) {
    PyMsgSend<kPyTravelToMap>(map, region, district, language, asksFirst);
}
