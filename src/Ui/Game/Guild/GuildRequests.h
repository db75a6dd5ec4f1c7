// The guild window's requests to the server. Success becomes a line in the chat, failure a message box.
#pragma once

#include <map>
#include <string>

#include "Client/Guild/GuCli.h"
#include "Engine/Frame/FrTypes.h"

enum class GuildRequest : uint32_t {
    kDemote = 1,
    kHandOver,
    kDisband,
    kAcceptAlliance,
    kJoin,
    kInviteGuild,
    kDeclineAlliance,
    kDeclineToJoin,
    kInviteGuest,
    kInviteMember,
    kRemoveGuest,
    kExpelGuild,
    kExpelMember,
    kLeaveAlliance,
    kLeaveGuild,
    kPromote,
    kUninviteGuild,
    kUninviteMember,
};

struct GuildTarget {
    std::u16string name;  // of an account or a guild
    uint32_t number = 0;  // an invitation's slot or a guild's index
};

// Belongs to the guild window. Answers that arrive after the window has closed are dropped.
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

// Sends a request. Returns the cookie that its answer will have, or 0 if the answer has already arrived.
uint32_t GuildTransactionStart(GuildRequest type, const GuildTarget& target, std::u16string shownName);
uint32_t GuildNewCookie();  // always a new one, so that no late answer is mistaken for another request's
