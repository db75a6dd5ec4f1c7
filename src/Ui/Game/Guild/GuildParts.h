// The pages of the guild window, and what they share.
#pragma once

#include "Ui/Game/Common/GmParts.h"
#include "Ui/Game/Guild/GuildRequests.h"

struct GuildContext {
    int32_t page = 0;
    uint32_t collapsedAllies = 0, collapsedMembers = 0;  // a bit for each AllianceKind, and for each GuildRank
};
GuildContext& GuildContextGet();

FrameProcedure GuildRosterProc;
FrameProcedure GuildStatusProc;
FrameProcedure GuildInvitationsProc;
FrameProcedure GuildAllianceProc;

// The list of invitations that have arrived, and the box that sends one. The creation parameter of both is a
// GuildInvitationKind.
FrameProcedure GuildInvitationListProc;
FrameProcedure GuildInviteEditProc;

struct GuildTimeLeft {
    uint32_t count;
    bool isHours;  // false: minutes
    bool operator==(const GuildTimeLeft&) const = default;
};
GuildTimeLeft GuildGuestTimeLeft(uint32_t minutesUsed);

constexpr uint32_t kOwnGuild = 0;  // the player's guild, for the getters in GuCli.h
bool GuildIsInHall();              // whether the player is in the hall of their own guild
bool GuildCanTravel();             // whether the player can visit guild halls; beginners can't
inline bool GuildIsJoined() { return GuCliGetOwnGuildIndex() != 0; }  // whether the player is in a guild
inline bool GuildIsOfficer() { return GuCliGetOwnRank() >= GuildRank::kOfficer; }

const GuildClient::Guild& GuildGetOrBlank(uint32_t guild);  // a blank record if the guild isn't known
CodedString GuildTitleText(const std::u16string& name, const std::u16string& tag);
CodedString GuildDateText(uint32_t minutes);                         // the server's dates count minutes
CodedString GuildQuestion(TextId text, const std::u16string& name);  // for UiAsk
void GuildShowOrHideCape(HFrame tabard, const GuildCape* cape);      // null hides it

// A list of rows in groups. A group exists while it has rows. Its header collapses it, and it may offer to invite
// somebody.
struct GuildInviteBoxDesc {
    TextId hint = kTextNone;                  // how to invite somebody, or why the player can't
    std::optional<GuildInvitationKind> kind;  // what the box sends; nothing: there is only the hint
};
struct GuildGrouping {
    uint32_t GuildContext::*collapsed;  // where the collapsed groups are saved, a bit for each
    FrameProc rowProc;                  // creation parameter: the row's id
    bool (*rowComesAfter)(HFrame a, HFrame b);
    bool (*groupComesAfter)(HFrame a, HFrame b);
    CodedString (*getTitle)(uint32_t group, std::span<const HFrame> rows);
    GuildInviteBoxDesc (*getInviteBox)(uint32_t group);
    uint32_t (*getPermanentGroups)();  // a bit for each group that exists even without rows
};
constexpr CtlMessage<void()> GuildRowRefresh{68};

class GuildGroupedList {
public:
    void Create(HFrame page, int32_t id, const GuildGrouping& grouping, const char16_t* name = nullptr);

    void AddOrUpdate(uint32_t group, uint32_t row);  // adds the row, moves it to this group, or refreshes it
    void RemoveRow(uint32_t row);
    void Clear();
    // Call this after AddOrUpdate, RemoveRow and Clear, and when the player's rights have changed.
    void SyncGroupsWithRows();

    HFrame Find(uint32_t row) const;  // 0: there is none
    std::vector<HFrame> GetRows() const;

    struct RowNotify {
        uint32_t code, row;
    };
    // Returns nothing if the notification comes from the list itself.
    static std::optional<RowNotify> ReadRowNotify(const FrNotify& notify);

private:
    HFrame FindOrAddGroup(uint32_t group);
    std::vector<HFrame> GetGroups() const;

    HFrame m_view = 0;
    const GuildGrouping* m_grouping = nullptr;
};
