// The guild service's requests to the server.

#include "Client/Guild/GuCliContext.h"

namespace {

using namespace MsgTable;
using enum GuildRank;

enum Request : uint16_t {
    kDemote = 183,
    kTransferLeadership,
    kInvite,
    kAccept,
    kDecline,
    kKickGuest,
    kKickGuild,
    kKickMember,
    kLeaveGuild,
    kLeaveAlliance,
    kPromote,
    kAnnounce,
    kCancelInvitation,
};

// Each request begins with the caller's cookie.
using Sends = SendTable<S<kDemote, U32, Str<20>>,                 // player
                        S<kTransferLeadership, U32, Str<20>>,     // player
                        S<kInvite, U32, Str<32>, U8>,             // player or guild, GuildInvitationKind
                        S<kAccept, U32, FixedBytes<16>, U8>,      // the guild's key, GuildInvitationKind
                        S<kDecline, U32, FixedBytes<16>, U8>,     // the guild's key, GuildInvitationKind
                        S<kKickGuest, U32, Str<20>>,              // player
                        S<kKickGuild, U32, U16>,                  // guild
                        S<kKickMember, U32, Str<20>>,             // player
                        S<kLeaveGuild, U32>,                      //
                        S<kLeaveAlliance, U32>,                   //
                        S<kPromote, U32, Str<20>>,                // player
                        S<kAnnounce, U32, Str<256>>,              // text
                        S<kCancelInvitation, U32, U8, Str<32>>>;  // GuildInvitationKind, player or guild

constexpr uint32_t kAsAlly = uint32_t(GuildInvitationKind::kAlliance), kAsGuest = uint32_t(GuildInvitationKind::kGuest),
                   kAsMember = uint32_t(GuildInvitationKind::kMember);

template <Request Id, GuildRank LeastRank = kNone, class... Values>
void Ask(uint32_t cookie, const Values&... values) {
    if (GuCliGetOwnRank() < LeastRank) return FrameBroadcast(kGuildRequestAnswered, {cookie, kGuildRankTooLow});
    GameMsgSend<Sends, Id>(cookie, values...);
}

template <Request Id>
void AnswerInvitation(uint32_t slot, uint32_t cookie) {
    const GuildClient::Invitation* invitation = GuCliGetInvitation(slot);
    if (!invitation) return FrameBroadcast(kGuildRequestAnswered, {cookie, kGuildNoSuchInvitation});
    Ask<Id>(cookie, invitation->key, uint32_t(invitation->kind));
}

}  // namespace

std::span<const MsgFieldList> GuCliSends() { return Sends::kRows; }

void GuCliAcceptInvitation(uint32_t slot, uint32_t cookie) { AnswerInvitation<kAccept>(slot, cookie); }
void GuCliDeclineInvitation(uint32_t slot, uint32_t cookie) { AnswerInvitation<kDecline>(slot, cookie); }
void GuCliLeaveGuild(uint32_t cookie) { Ask<kLeaveGuild>(cookie); }

// The guild that leads an alliance can't leave it. The caller gets no answer then.
void GuCliLeaveAlliance(uint32_t cookie) {
    if (GuCliGetAllianceLeader() != GuCliGetOwnGuildIndex()) Ask<kLeaveAlliance>(cookie);
}

void GuCliInviteGuest(const char16_t* player, uint32_t cookie) { Ask<kInvite, kOfficer>(cookie, player, kAsGuest); }
void GuCliInviteMember(const char16_t* player, uint32_t cookie) { Ask<kInvite, kOfficer>(cookie, player, kAsMember); }
void GuCliKickGuest(const char16_t* player, uint32_t cookie) { Ask<kKickGuest, kOfficer>(cookie, player); }
void GuCliKickMember(const char16_t* player, uint32_t cookie) { Ask<kKickMember, kOfficer>(cookie, player); }
void GuCliPromoteMember(const char16_t* player, uint32_t cookie) { Ask<kPromote, kOfficer>(cookie, player); }
void GuCliSetAnnouncement(const char16_t* text, uint32_t cookie) { Ask<kAnnounce, kOfficer>(cookie, text); }

void GuCliCancelMemberInvitation(const char16_t* player, uint32_t cookie) {
    Ask<kCancelInvitation, kOfficer>(cookie, kAsMember, player);
}

void GuCliCancelGuildInvitation(const char16_t* guildName, uint32_t cookie) {
    Ask<kCancelInvitation, kOfficer>(cookie, kAsAlly, guildName);
}

void GuCliDemoteOfficer(const char16_t* player, uint32_t cookie) { Ask<kDemote, kLeader>(cookie, player); }
void GuCliTransferLeadership(const char16_t* player, uint32_t cookie) {
    Ask<kTransferLeadership, kLeader>(cookie, player);
}
void GuCliInviteGuild(const char16_t* guildName, uint32_t cookie) { Ask<kInvite, kLeader>(cookie, guildName, kAsAlly); }
void GuCliKickGuild(uint32_t guild, uint32_t cookie) { Ask<kKickGuild, kLeader>(cookie, guild); }
