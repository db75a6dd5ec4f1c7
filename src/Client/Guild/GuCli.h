// All guilds that the server has described, and the members, invitations, history and alliance of the player's guild.
// On each map, the server gives the guilds new numbers; only a guild's key stays the same. Getters accept kGuildOwn.
//
//     listener.Listen(kGuildRequestAnswered, [](const GuildAnswer& answer) { ... });
//     GuCliPromoteMember(name, cookie);
#pragma once

#include <array>
#include <string>

#include "Engine/Frame/FrNotice.h"

void GuCliRegister();

using GuildKey = std::array<uint8_t, 16>;
constexpr uint32_t kGuildOwn = 0;  // stands for the player's guild, whatever its number is
constexpr uint32_t kGuildNoFaction = 4, kGuildNoRegion = 7;
constexpr uint32_t kGuildStatusCape = 20, kGuildStatusHall = 40;  // a guild has a cape, or a hall, from this status on

// A cape as the server sent it: packed colours, and indexes that may be past the end of the tables in ConstGuild.h.
struct GuildCape {
    uint32_t backgroundColor, patternColor, emblemColor;
    uint32_t shape, pattern, emblem, trim;
    bool operator==(const GuildCape&) const = default;
};
struct GuildStanding {
    uint32_t faction = kGuildNoFaction;
    uint32_t points = 0;
    bool operator==(const GuildStanding&) const = default;
};
enum class GuildRank : uint32_t { kNone, kInvited, kGuest, kMember, kOfficer, kLeader };
enum class GuildInvitationKind : uint32_t { kAlliance, kGuest, kMember };
enum class AllianceKind : uint32_t { kNone, kInvited, kMember, kLeads };

namespace GuildClient {

struct Guild {
    uint32_t index = 0;
    GuildKey key = {};
    std::u16string name, tag;
    uint32_t status = 0;
    GuildCape cape = {};
    GuildStanding standing;
    uint32_t region = kGuildNoRegion;
    uint32_t rating = 0, score = 0;  // the two numbers in the guild window's status line
    uint32_t serverValue = 0;        // as the server sent it
    bool isAllied = false;
    bool isComplete = false;         // the server has sent the full description, not only the short one
    bool visitsCurrentHall = false;  // in a guild hall: the guild is the visitor there
    bool ownsCurrentHall = false;    // in a guild hall: the hall belongs to the guild
};
struct AllianceRecord {
    uint32_t guild;  // 0 until the server has sent the guild's number on this map
    uint32_t date;
    AllianceKind kind;
    GuildKey key;
};
struct Member {
    std::u16string name;       // the account's name, by which requests identify the member
    std::u16string character;  // the character's name or, if the server sends none, the account's
    std::u16string inviter;
    std::u16string text;  // a note about the member
    uint32_t minutesOffline;
    uint32_t receivedAt;  // TimeGetMs when `minutesOffline` arrived
    uint32_t joined;
    GuildRank rank;
    uint32_t onlineState;  // from 0 (offline) to 3
    uint32_t slot;
};
struct Invitation {
    GuildKey key;
    std::u16string guildName, tag, inviter;
    uint32_t minutesUsed;  // for how long the invitation has been valid
    uint32_t receivedAt;   // TimeGetMs when `minutesUsed` arrived
    uint32_t date;
    GuildInvitationKind kind;
    uint32_t slot;
};
struct Event {
    uint32_t date;
    std::u16string text;
    uint32_t position;
};
struct LocationHolder {
    uint32_t map;
    uint32_t kind;           // 0 or 1
    uint32_t value, value2;  // as the server sent them
    std::u16string guildName, tag;
    GuildCape cape;
};

}  // namespace GuildClient

// Getters for any guild. For an unknown guild, the result is null or the default value in Guild.
const GuildClient::Guild* GuCliGetGuild(uint32_t guild);
const char16_t* GuCliGuildGetName(uint32_t guild);
const char16_t* GuCliGuildGetTag(uint32_t guild);
uint32_t GuCliGuildGetStatus(uint32_t guild);
const GuildCape* GuCliGuildGetCape(uint32_t guild);  // also null if the guild has no cape
GuildStanding GuCliGuildGetFaction(uint32_t guild);
uint32_t GuCliGuildGetRegion(uint32_t guild);
bool GuCliGuildIsAllied(uint32_t guild);
uint32_t GuCliGetFlaggedGuild();  // in a guild hall: the hall's owner

// The server has described a guild, fully or in short (see Guild::isComplete).
constexpr UiEventCode<GuildClient::Guild> kGuildTold{0x100000CD}, kGuildToldInShort{0x100000CE};
struct GuildStatusChanged {
    uint32_t guild, status;
};
constexpr UiEventCode<GuildStatusChanged> kGuildStatusChanged{0x100000D4};

// The player's guild.
struct GuildRef {
    uint32_t index = 0;  // 0: none
    GuildKey key = {};
};
bool GuCliIsAvailable();  // whether the guild window may be shown
uint32_t GuCliGetOwnGuildIndex();
const GuildRef& GuCliGetOwnGuildRef();
GuildRank GuCliGetOwnRank();
// The character with which the player last joined or left a guild. Null: the player has done neither.
const char16_t* GuCliGetOwnCharacterName();
const std::u16string& GuCliGetAnnouncement();
const std::u16string& GuCliGetAnnouncementAuthor();  // empty without an announcement
uint32_t GuCliGetGuildMap();                         // the map of the guild hall, or kMapNone
uint32_t GuCliGetHallValue();                        // sent to each game server that the player enters
const GuildClient::Event* GuCliGetEvent(uint32_t position);

constexpr UiEventCode<GuildClient::Guild> kGuildJoined{0x100000C8};
constexpr UiEventCode<> kGuildLeft{0x100000C9}, kGuildAvailable{0x100000CB}, kGuildCapeChanged{0x100000DD};
constexpr UiEventCode<GuildRank> kGuildOwnRankChanged{0x100000CC};
constexpr UiEventCode<uint32_t> kGuildScoreChanged{0x100000CF}, kGuildRatingChanged{0x100000DB};
constexpr UiEventCode<uint32_t> kGuildServerValueChanged{0x100000DA}, kGuildMapChanged{0x100000D8};
constexpr UiEventCode<GuildStanding> kGuildStandingChanged{0x100000D1};
constexpr UiEventCode<GuildClient::Event> kGuildEventAdded{0x100000D0};
constexpr UiEventCode<> kGuildAnnouncementChanged{0x100000D9};

// The members of the player's guild. Cursors begin at 0.
const GuildClient::Member* GuCliGetMember(uint32_t slot);
const GuildClient::Member* GuCliNextMember(uint32_t& cursor);
uint32_t GuCliGetSeniorMemberCount();       // without guests and invited players
const char16_t* GuCliGuildGetLeaderName();  // null: not known

struct GuildMemberChanged {
    const GuildClient::Member* member;
    uint32_t oldOnlineState, oldReceivedAt;
};
constexpr UiEventCode<GuildClient::Member> kGuildMemberAdded{0x100000D5};
constexpr UiEventCode<uint32_t> kGuildMemberRemoved{0x100000D6};  // the slot
constexpr UiEventCode<GuildMemberChanged> kGuildMemberChanged{0x100000D7};

// Invitations for the player, and for the player's guild.
const GuildClient::Invitation* GuCliGetInvitation(uint32_t slot);
const GuildClient::Invitation* GuCliNextInvitation(uint32_t& cursor);
uint32_t GuCliGetInvitationCount(GuildInvitationKind kind);

constexpr UiEventCode<GuildClient::Invitation> kGuildInvitationAdded{0x100000D2};
constexpr UiEventCode<uint32_t> kGuildInvitationRemoved{0x100000D3};  // the slot

// The alliance. A guild without allies leads an alliance of its own.
const GuildClient::AllianceRecord* GuCliAllianceNext(const GuildClient::AllianceRecord* after = nullptr);
const GuildClient::AllianceRecord* GuCliAllianceGetRecordInfo(uint32_t guild);
AllianceKind GuCliAllianceGetKind(uint32_t guild);
uint32_t GuCliGetAllianceLeader();
bool GuCliIsAllianceLeader();             // the player leads the guild that leads the alliance
GuildStanding GuCliAllianceGetFaction();  // the leader's faction, with the points of all allies in that faction

constexpr UiEventCode<GuildClient::AllianceRecord> kAllianceGuildAdded{0x100000C5};
constexpr UiEventCode<uint32_t> kAllianceGuildRemoved{0x100000C6};
constexpr UiEventCode<> kAllianceCleared{0x100000C7};

// The towns that guilds hold.
const GuildClient::LocationHolder* GuCliGetLocationHolder(uint32_t map);
uint32_t GuCliGetLocationHolderValue();  // arrives with the list
constexpr UiEventCode<> kGuildHeldTownsTold{0x100000CA};

// Requests. The answer contains the caller's `cookie`. If the player's rank is too low, the answer comes at once.
constexpr uint32_t kGuildNoSuchInvitation = 17, kGuildRankTooLow = 25;
struct GuildAnswer {
    uint32_t cookie, result;
    bool operator==(const GuildAnswer&) const = default;
};
constexpr UiEventCode<GuildAnswer> kGuildRequestAnswered{0x100000DC};

void GuCliAcceptInvitation(uint32_t slot, uint32_t cookie);
void GuCliDeclineInvitation(uint32_t slot, uint32_t cookie);
void GuCliLeaveGuild(uint32_t cookie);
void GuCliLeaveAlliance(uint32_t cookie);  // does nothing, and gets no answer, if the player's guild leads the alliance
// Only for officers and the leader.
void GuCliInviteGuest(const char16_t* player, uint32_t cookie);
void GuCliInviteMember(const char16_t* player, uint32_t cookie);
void GuCliCancelMemberInvitation(const char16_t* player, uint32_t cookie);
void GuCliCancelGuildInvitation(const char16_t* guildName, uint32_t cookie);
void GuCliKickGuest(const char16_t* player, uint32_t cookie);
void GuCliKickMember(const char16_t* player, uint32_t cookie);
void GuCliPromoteMember(const char16_t* player, uint32_t cookie);
void GuCliSetAnnouncement(const char16_t* text, uint32_t cookie);
// Only for the leader.
void GuCliDemoteOfficer(const char16_t* player, uint32_t cookie);
void GuCliTransferLeadership(const char16_t* player, uint32_t cookie);
void GuCliInviteGuild(const char16_t* guildName, uint32_t cookie);
void GuCliKickGuild(uint32_t guild, uint32_t cookie);

// Each of these resets more than the one before. None of them forgets who holds which town.
void GuCliClearOwnGuild();  // forgets the number of the player's guild, and the player's rank in it
void GuCliLeaveMap();       // also forgets the other guilds, and the numbers of the allies
void GuCliReset();          // forgets everything; called when the player leaves the world
