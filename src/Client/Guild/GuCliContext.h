// The state of the guild service. Only the service's own files include this.
#pragma once

#include <deque>
#include <list>
#include <optional>

#include "Client/Guild/GuCli.h"
#include "Client/Service.h"
#include "Client/SlotTable.h"
#include "Const/ConstMission.h"

struct GuCliContext {
    // What is reset when the player leaves the guild.
    struct Own {
        GuildRef ref;
        GuildRank rank = GuildRank::kNone;
        uint32_t hallMap = kMapNone;
        std::u16string announcement, author;
        std::deque<GuildClient::Event> history;
        SlotTable<GuildClient::Member> members;
        // The player's guild, as the leader of an alliance of its own. This is kept while other guilds are in
        // `alliance`, and counts again when they have left.
        std::optional<GuildClient::AllianceRecord> ownRecord;
        std::list<GuildClient::AllianceRecord> alliance;  // the leader first; the player's guild may be in it
    };
    // Changes to a member whose name the server hasn't sent yet.
    struct MemberChange {
        std::optional<std::u16string> character, text;
        std::optional<std::pair<uint32_t, uint32_t>> presence;  // minutes offline, online state
        std::optional<GuildRank> rank;
    };
    struct HeldTowns {
        std::vector<GuildClient::LocationHolder> holders;
        uint32_t value = 0;
        bool isComplete = false;  // the server has sent the whole list; the next holder begins a new one
    };

    Own own;
    std::u16string characterName;
    bool isAvailable = false;
    uint32_t hallValue = 0;
    SlotTable<GuildClient::Guild> guilds;  // slot 0 stays empty
    uint32_t hallOwner = 0;
    SlotTable<GuildClient::Invitation> invitations;
    std::optional<MemberChange> memberChange;
    HeldTowns heldTowns;
};
using GuCliState = ServiceState<GuCliContext, kPropGuild>;

// Looks in `alliance` first, and then at `ownRecord`.
GuildClient::AllianceRecord* GuCliFindAllianceRecord(const GuildKey& key);
void GuCliForgetOwnGuild();  // also notifies the windows

std::span<const MsgFieldList> GuCliSends();
std::span<const MsgRecvDef> GuCliReceives();
