// What the guild window asks of the server. Each answer becomes a line in the chat, or a box that says what went wrong.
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
    std::u16string name;  // an account's, or a guild's
    uint32_t number = 0;  // an invitation's slot, or a guild's index
};

// The window has one. Answers that come when it has gone are dropped.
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

// Gives the cookie that the answer will have, or 0 if it has come already.
uint32_t GuildTransactionStart(GuildRequest type, const GuildTarget& target, std::u16string shownName);
uint32_t GuildNewCookie();  // never the same twice, so that no late answer is taken for another's
