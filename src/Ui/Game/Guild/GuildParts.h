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

// The create parameter of these two is a GuildInvitationKind: those that have come, and a box to send one.
FrameProcedure GuildInvitationListProc;
FrameProcedure GuildInviteEditProc;

struct GuildTimeLeft {
    uint32_t count;
    bool isHours;  // if not, minutes
    bool operator==(const GuildTimeLeft&) const = default;
};
GuildTimeLeft GuildGuestTimeLeft(uint32_t minutesUsed);

constexpr uint32_t kOwnGuild = 0;  // in the getters of GuCli.h
bool GuildIsInHall();              // the own guild's
bool GuildCanTravel();
inline bool GuildIsOfficer() { return GuCliGetOwnRank() >= GuildRank::kOfficer; }

const GuildClient::Guild& GuildGet(uint32_t guild);  // a blank one if it isn't known
CodedString GuildTitleText(const std::u16string& name, const std::u16string& tag);
CodedString GuildDateText(uint32_t date);
CodedString GuildQuestion(TextId text, const std::u16string& name);  // for UiAsk
void GuildShowCape(HFrame tabard, const GuildCape* cape);            // null hides it

// A list of groups that come and go with their rows. A group has a header that collapses it, and may offer to invite.
struct GuildOffer {
    TextId hint = kTextNone;
    std::optional<GuildInvitationKind> box;
};
struct GuildGrouping {
    uint32_t GuildContext::*collapsed;
    FrameProc rowProc;  // its create parameter is its id
    bool (*rowComesAfter)(HFrame a, HFrame b);
    bool (*groupComesAfter)(HFrame a, HFrame b);
    CodedString (*getTitle)(uint32_t group, std::span<const HFrame> rows);
    GuildOffer (*getOffer)(uint32_t group);
    uint32_t (*getKeptGroups)();  // a bit for each that is there without rows
};
constexpr CtlMessage<void()> GuildRowRefresh{68};

class GuildGroupedList {
public:
    void Create(HFrame page, int32_t id, const GuildGrouping& grouping, const char16_t* name = nullptr);

    void Put(uint32_t group, uint32_t row);  // adds it, moves it there, or refreshes it
    void Remove(uint32_t row);
    void Clear();
    void Refresh();  // after these three, and when the player's rights have changed

    HFrame Find(uint32_t row) const;  // 0: there is none
    std::vector<HFrame> GetRows() const;

    // What a row has notified, with its id. For all that the page hears from the list.
    static std::optional<std::pair<uint32_t, uint32_t>> ReadNotify(const FrNotify& notify);

private:
    HFrame Require(uint32_t group);
    std::vector<HFrame> GetGroups() const;

    HFrame m_view = 0;
    const GuildGrouping* m_grouping = nullptr;
};
