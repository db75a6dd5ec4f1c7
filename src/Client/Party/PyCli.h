// The player's party, and other parties that the server has described. Functions and notices identify a party by the
// server's number, and the player's party by 0. If something doesn't exist, getters return 0, false or null. A pointer
// into a roster stays valid until the next message. PyCliEntry.h is about entering missions and battles, and
// PyCliSearch.h about the board of parties that look for members.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "Client/Guild/GuCli.h"

void PyCliRegister();
void PyCliReset();

constexpr uint32_t kPartyOwn = 0;         // stands for the player's party, whatever its number is
constexpr uint32_t kPartyMostHeroes = 7;  // for each player

namespace PartyClient {

struct Player {
    uint32_t number;
    uint32_t markedAgent;  // the target that this player has called; only known for members of the user's own party
    bool isPresent;
    bool isReady;
    bool isFlagged;  // set and cleared by the server
};
struct Henchman {
    uint32_t agent;
    std::u16string name;
    uint32_t valueA, valueB;  // as the server sent them
};
struct Hero {
    uint32_t agent;
    uint32_t owner;  // a player's number
    uint32_t hero;   // for ConstHeroGet; 0: none
    uint32_t level;
};
struct Member {
    enum Kind : uint32_t { kPlayer, kAgent };
    uint32_t position;
    Kind kind;
    uint32_t id;  // the player's number, or the agent
    bool operator==(const Member&) const = default;
};
struct Party {
    uint32_t id = 0;
    std::vector<Player> players;
    std::vector<Henchman> henchmen;
    std::vector<Hero> heroes;
    std::vector<uint32_t> minions;
    uint32_t extraCount = 0;  // members who aren't listed
};

}  // namespace PartyClient

// Rosters.
const PartyClient::Party& PyCliGetPartyOrBlank(uint32_t party);
uint32_t PyCliGetOwnPartyId();
bool PyCliIsLeader();
bool PyCliIsInHardMode();  // the leader sets it for the whole party
const PartyClient::Player* PyCliPartyFindPlayer(uint32_t party, uint32_t player);
const PartyClient::Henchman* PyCliPartyFindHenchman(uint32_t party, uint32_t agent);
const PartyClient::Hero* PyCliPartyFindHero(uint32_t party, uint32_t agent);
bool PyCliPartyIsPlayerReady(uint32_t party, uint32_t player);  // true for an unknown party

// All members in one list, as windows show them: each player with the player's heroes, then henchmen, then minions.
std::span<const PartyClient::Member> PyCliPartyGetMembers(uint32_t party);
const PartyClient::Member* PyCliPartyFindMemberByAgent(uint32_t party, uint32_t agent);  // never a player
const PartyClient::Member* PyCliPartyFindMemberByPlayer(uint32_t party, uint32_t player);

struct PartyOwnChanged {
    uint32_t id;  // 0: the party is the same as before
    bool isLeader;
};
template <class Entry>
struct WithParty {
    uint32_t party;
    Entry entry;
};
struct PartyHeroLeft {
    uint32_t party, agent, owner, hero;
};
constexpr UiEventCode<PartyOwnChanged> kPartyOwnChanged{0x10000111};
constexpr UiEventCode<> kPartyLeaderChanged{0x1000011F};
constexpr UiEventCode<bool> kPartyHardModeChanged{0x10000117};
constexpr UiEventCode<WithParty<PartyClient::Player>> kPartyPlayerJoined{0x10000120}, kPartyPlayerPresent{0x10000121},
    kPartyPlayerUnflagged{0x10000122}, kPartyPlayerAbsent{0x10000123}, kPartyPlayerFlagged{0x10000124},
    kPartyPlayerReadyChanged{0x10000126};
constexpr UiEventCode<WithParty<uint32_t>> kPartyPlayerLeft{0x10000125};  // the player's number
constexpr UiEventCode<WithParty<PartyClient::Hero>> kPartyHeroJoined{0x1000011B};
constexpr UiEventCode<PartyHeroLeft> kPartyHeroLeft{0x1000011C};
constexpr UiEventCode<WithParty<PartyClient::Henchman>> kPartyHenchmanJoined{0x10000118};
constexpr UiEventCode<WithParty<uint32_t>> kPartyHenchmanLeft{0x10000119};  // the henchman's agent
constexpr UiEventCode<WithParty<uint32_t>> kPartyMinionJoined{0x10000138}, kPartyMinionLeft{0x10000139};  // the agent
constexpr UiEventCode<uint32_t> kPartyAllHenchmenLeft{0x1000011A};  // all henchmen of this party
constexpr UiEventCode<WithParty<uint32_t>> kPartyExtraCountChanged{0x1000012F};

// The targets that members of the player's party have called.
const PartyClient::Player* PyCliGetMarkedPlayer(uint32_t age);  // 0: the last one to call a target
struct PartyMarked {
    uint32_t player, agent;  // the newest call; 0: there is no new call
    uint32_t withdrawnBy;    // the player who withdrew a call, or 0
    bool operator==(const PartyMarked&) const = default;
};
constexpr UiEventCode<PartyMarked> kPartyMarked{0x10000112};

// Invitations, the oldest first.
std::span<const PartyClient::Party* const> PyCliGetInvitingParties();
std::span<const PartyClient::Party* const> PyCliGetInvitedParties();
bool PyCliIsPlayerInvited(uint32_t player);

// Which invitation ended: one that was received, or one that was sent. The server has two messages for each.
enum class PartyInvitationEnd : uint32_t { kReceived, kSent, kReceivedOtherwise, kSentOtherwise };
constexpr UiEventCode<uint32_t> kPartyInvitationReceived{0x1000011D}, kPartyInvitationSent{0x1000011E};
constexpr UiEventCode<WithParty<PartyInvitationEnd>> kPartyInvitationEnded{0x1000012E};

// Requests that are only sent if the player has a party.
void PyCliSetHardMode(bool isOn);  // takes effect at once
void PyCliSetReady(bool isReady);
void PyCliLeaveParty();
// Requests that are only sent if the player leads the party.
void PyCliInvitePlayer(uint32_t player);
void PyCliInvitePlayerByName(const char16_t* name);
void PyCliCancelInvitation(uint32_t party);
void PyCliAcceptInvitation(uint32_t party);
void PyCliDeclineInvitation(uint32_t party);
void PyCliKickPlayer(uint32_t player);
void PyCliAddHenchman(uint32_t agent);
void PyCliKickHenchman(uint32_t agent);

// Requests that make the whole party travel. If `asksFirst` isn't 0, the server may first warn of what the party would
// lose.
void PyCliTravelByKey(const GuildKey& hall, uint32_t asksFirst);
void PyCliTravelToMap(uint32_t map, uint32_t region, uint32_t district, uint32_t language, uint32_t asksFirst);
void PyCliTravelDefault(uint32_t asksFirst);  // the servers choose the destination

// For the character service, which reports called targets and minions, and knows how to find a player's agent.
void PyCliSetPlayerAgents(uint32_t (*agentOf)(uint32_t player));
void PyCliSetMarkedAgent(uint32_t player, uint32_t agent);  // `agent` 0: none
void PyCliPartyAddMinion(uint32_t party, uint32_t agent);
void PyCliPartyRemoveMinion(uint32_t party, uint32_t agent);
