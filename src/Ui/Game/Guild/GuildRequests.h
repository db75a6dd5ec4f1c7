// The guild window's requests to the server. The chat reports a success, and a message box reports a failure.
#pragma once

#include <map>
#include <string>

#include "Client/Guild/GuCli.h"
#include "Engine/Frame/FrTypes.h"

enum class GuildRequest : uint32_t {
    kDemote = 1,
    kHandOver,
    kDisband,
    kAccept,
    kJoin,
    kInviteGuild,
    kDecline,
    kDeclineToJoin,
    kInviteGuest,
    kInviteMember,
    kRemoveGuest,
    kExpelGuild,
    kExpelMember,
    kLeaveAlliance,
    kLeaveGuild,
    kPromote,
    kWithdrawFromGuild,
    kWithdrawFromMember,
};

struct GuildTarget {
    std::u16string name;  // the name of an account or a guild
    uint32_t number = 0;  // the slot of an invitation, or the index of a guild
};

// The requests that the guild window has sent. Answers that arrive after the window has closed are ignored.
class GuildRequests {
public:
    GuildRequests(HFrame window, int32_t failureBoxId);
    ~GuildRequests();

    uint32_t Start(GuildRequest type, const GuildTarget& target, std::u16string shownName);

private:
    struct Pending {
        GuildRequest type;
        std::u16string name;
    };
    void Complete(const GuildAnswer& answer);

    HFrame m_window;
    int32_t m_failureBoxId;
    std::map<uint32_t, Pending> m_pending;
    NoticeListener m_listener;
};

// Sends a request. Returns the cookie of the future answer, or 0 if the answer has already arrived.
uint32_t GuildTransactionStart(GuildRequest type, const GuildTarget& target, std::u16string shownName);
// Never returns the same cookie twice, so that a late answer can't belong to another request.
uint32_t GuildNewCookie();
