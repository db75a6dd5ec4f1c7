// The guilds of the alliance, and its invitations.

#include "Client/Mission/MsCli.h"
#include "Ui/Controls/UiTabard.h"
#include "Ui/Game/Common/GmSelectableRow.h"
#include "Ui/Game/Guild/GuildParts.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiLook.h"

namespace {

using GuildClient::AllianceRecord;

// A guild in the list. The frame's id is the guild's index.
class AllyRow : public GmSelectableRow {
    enum Child : int32_t { kTabard = kFirstOwnChild, kStanding, kDate };
    enum : TextId { kTextJoined = 566, kTextInvited = 31678, kTextStanding = 34456 };

    void OnCreate(UserWord) override {
        FrameSetFont(AddTitleAndHighlight(kCtlTextIsOneLine, nullptr, u"TxtTitle", u"Selection"), kStyleList);
        FrameCreate(Frame(), 0, kTabard, UiTabardProc, 0, u"Tabard");
        AddText(kStanding, kCtlTextIsOneLine, nullptr, u"TxtFaction");
        AddText(kDate, kCtlTextIsOneLine | kCtlTextIsRight, nullptr, u"TxtJoinDate");
        for (Child text : {kStanding, kDate}) {
            FrameSetFont(Get(text), kStyleDetail);
            CtlTextSetColor(Get(text), kUiQuietText);
            CtlTextSetGlyphFlags(Get(text), kGrTextShadow);
        }
        FrameSetForm(Frame(), u"GuildAllianceMember");
        const auto onTold = [this](const GuildClient::Guild& guild) {
            if (guild.index == Index()) Refresh();
        };
        Listen(kGuildTold, onTold);
        Listen(kGuildToldInShort, onTold);
        Refresh();
    }
    bool OnMessage(uint32_t code, void* data, void* result) override {
        if (code == GuildRowRefresh) Refresh();
        return GmSelectableRow::OnMessage(code, data, result);
    }
    void Refresh() const {
        const GuildClient::Guild& guild = GuildGetOrBlank(Index());
        CtlTextSetText(Get(kTitle), GuildTitleText(guild.name, guild.tag));
        CtlTextSetText(Get(kStanding), TextEncodeFormat(kTextStanding, {{kNum1, guild.standing.points}}));
        GuildShowOrHideCape(Get(kTabard), GuCliGuildGetCape(Index()));
        const AllianceRecord* ally = GuCliAllianceGetRecordInfo(Index());
        FrameShow(Get(kDate), ally && ally->date);
        if (!ally) return;
        const TextId text = ally->kind == AllianceKind::kInvited ? kTextInvited : kTextJoined;
        CtlTextSetText(Get(kDate), TextEncodeFormat(text, {{kCoded1, GuildDateText(ally->date)}}));
    }
    uint32_t Index() const { return uint32_t(FrameGetId(Frame())); }
};

CodedString GetGroupTitle(uint32_t kind, std::span<const HFrame> rows) {
    constexpr TextId kTextCount = 33692;
    constexpr TextId kTitles[] = {kTextEmpty, 506, 505, 504};  // by AllianceKind
    const CodedString title = TextEncodeId(kTitles[kind]);
    return rows.size() > 1 ? TextEncodeFormat(kTextCount, {{kCoded1, title}, {kNum1, rows.size()}}) : title;
}

GuildInviteBoxDesc GetInviteBox(uint32_t kind) {
    enum : TextId { kInvite = 514, kNoFaction = 33162, kNotLeader = 33164, kNoCape = 33165 };
    if (AllianceKind(kind) != AllianceKind::kInvited || MsCliIsObserving()) return {};
    if (!GuCliIsAllianceLeader()) return {kNotLeader};
    if (GuildGetOrBlank(kOwnGuild).status < kGuildStatusCape) return {kNoCape};
    if (GuildGetOrBlank(kOwnGuild).standing.faction == kGuildNoFaction) return {kNoFaction};
    return {kInvite, GuildInvitationKind::kAlliance};
}

constexpr GuildGrouping kByKind = {
    .collapsed = &GuildContext::collapsedAllies,
    .rowProc = UiWindowProc<AllyRow>,
    .rowComesAfter =
        [](HFrame a, HFrame b) {
            return GuildGetOrBlank(uint32_t(FrameGetId(a))).name > GuildGetOrBlank(uint32_t(FrameGetId(b))).name;
        },
    // The leading guild's group comes first, and has the highest id.
    .groupComesAfter = [](HFrame a, HFrame b) { return FrameGetId(a) < FrameGetId(b); },
    .getTitle = GetGroupTitle,
    .getInviteBox = GetInviteBox,
    .getPermanentGroups =
        [] { return GuCliIsAllianceLeader() && !MsCliIsObserving() ? 1u << uint32_t(AllianceKind::kInvited) : 0; },
};

class GuildAlliance : public GmWindow {
    enum Child : int32_t { kList, kTabard, kInvitations, kExpel, kLeave, kLeaveHall, kWithdraw, kTravel, kQuestion };
    enum : TextId {
        kTextExpel = 507,
        kTextVisitHall = 508,
        kTextWithdraw = 509,
        kTextLeaveHall = 512,
        kTextLeaveAlliance = 565,
        kTextAskLeave = 597,
        kTextAskExpel = 612,
        kTextAskWithdraw = 1850,
    };

    void OnCreate(UserWord) override {
        m_list.Create(Frame(), kList, kByKind);
        FrameCreate(Frame(), kUiTabardIsFine | kUiTabardHasFolds, kTabard, UiTabardProc);
        AddButton(kExpel, 0, kTextExpel);
        AddButton(kLeave, 0, kTextLeaveAlliance);
        AddButton(kWithdraw, 0, kTextWithdraw);
        if (GuildIsInHall()) AddButton(kLeaveHall, 0, kTextLeaveHall);
        if (GuildCanTravel()) AddButton(kTravel, 0, kTextVisitHall);
        for (auto* ally = GuCliAllianceNext(); ally; ally = GuCliAllianceNext(ally)) AddOrUpdate(*ally);
        if (const std::vector<HFrame> rows = m_list.GetRows(); !rows.empty()) Select(uint32_t(FrameGetId(rows[0])));
        Refresh();

        Listen(kAllianceGuildAdded, [this](const AllianceRecord& ally) {
            AddOrUpdate(ally);
            Refresh();
        });
        Listen(kAllianceGuildRemoved, [this](uint32_t guild) {
            m_list.RemoveRow(guild);
            Refresh();
        });
        Listen(kAllianceCleared, [this] {
            m_list.Clear();
            Refresh();
        });
        Listen(kGuildRequestAnswered, [this](const GuildAnswer& answer) {
            if (answer.cookie == m_pending) {
                m_pending = 0;
                UpdateButtons();
            }
        });
        RefreshOn(kGuildOwnRankChanged, kGuildTold, kGuildToldInShort, kGuildStandingChanged, kGuildStatusChanged,
                  kGuildInvitationAdded, kGuildInvitationRemoved);
    }
    void RefreshOn(auto... notices) {
        (Listen(notices, [this] { Refresh(); }), ...);
    }
    void AddOrUpdate(const AllianceRecord& ally) {
        const bool isKnown = ally.guild && ally.kind <= AllianceKind::kLeads;
        if (!isKnown) return;
        m_list.AddOrUpdate(uint32_t(ally.kind), ally.guild);
        if (ally.guild == m_selected) CtlListItemSelect(m_list.Find(m_selected));  // the row may be new
    }
    void Select(uint32_t guild) {
        if (guild == m_selected) return;
        DestroyChild(kQuestion);  // the question was about the guild that was selected before
        if (const HFrame row = m_list.Find(m_selected)) CtlListItemDeselect(row);
        m_selected = guild;
        if (const HFrame row = m_list.Find(guild)) CtlListItemSelect(row);
        UpdateButtons();
    }

    void Refresh() {
        m_list.SyncGroupsWithRows();
        if (!m_list.Find(m_selected)) Select(0);
        const uint32_t leader = GuCliGetAllianceLeader();
        GuildShowOrHideCape(Get(kTabard), leader ? GuCliGuildGetCape(leader) : nullptr);
        const bool isInvited = GuCliGetInvitationCount(GuildInvitationKind::kAlliance);
        if (!isInvited)
            DestroyChild(kInvitations);
        else if (!Get(kInvitations))
            FrameCreate(Frame(), 0, kInvitations, GuildInvitationListProc, UserWord(GuildInvitationKind::kAlliance),
                        u"InviteList");
        FrameSetForm(Frame(), isInvited ? u"GuildAlliance-IncomingInvites" : u"GuildAlliance");
        UpdateButtons();
    }
    void UpdateButtons() const {
        const AllianceKind kind = m_selected ? GuCliAllianceGetKind(m_selected) : AllianceKind::kNone;
        const bool isOwn = m_selected && m_selected == GuCliGetOwnGuildIndex(), leads = GuCliIsAllianceLeader();
        const bool isInvited = kind == AllianceKind::kInvited;
        const auto showButton = [this](Child id, bool isShown, bool isPossible = true) {
            if (!Get(id)) return;
            FrameShow(Get(id), isShown);
            FrameEnable(Get(id), isShown && isPossible && m_selected && !m_pending);
        };
        showButton(kExpel, leads && !isOwn && !isInvited);
        showButton(kLeave, isOwn && GuCliGetOwnRank() == GuildRank::kLeader, kind != AllianceKind::kLeads);
        showButton(kLeaveHall, isOwn);
        showButton(kWithdraw, leads && isInvited);
        const bool isHere = isOwn && Get(kLeaveHall);  // the player is in the selected guild's hall
        showButton(kTravel, !isHere, GuildGetOrBlank(m_selected).status >= kGuildStatusHall && !isInvited);
        FrameInvalidateLayout(Frame());
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kList) {
            if (const auto fromRow = GuildGroupedList::ReadRowNotify(notify)) OnRow(fromRow->code, fromRow->row);
        } else if (notify.childId == kQuestion) {
            if (notify.code == kDlgMsgYes) Send();
        } else if (notify.code == kCtlBtnActivated) {
            OnButton(Child(notify.childId));
        }
    }
    void OnRow(uint32_t code, uint32_t guild) {
        if (code == kCtlListItemWantsSelect) Select(guild);
        if (code != kGmRowDoubleClicked) return;
        // Visits the guild's hall or, if the player is already there, leaves it.
        for (Child button : {kLeaveHall, kTravel})
            if (Get(button) && FrameIsEnabled(Get(button))) return OnButton(button);
    }
    void OnButton(Child button) {
        switch (button) {
            case kExpel: return Ask(GuildRequest::kExpelGuild, kTextAskExpel);
            case kLeave: return Ask(GuildRequest::kLeaveAlliance, kTextAskLeave);
            case kWithdraw: return Ask(GuildRequest::kUninviteGuild, kTextAskWithdraw);
            case kLeaveHall: return FrameBroadcast(kUiTravelHome);
            case kTravel: return FrameBroadcast(kUiTravelToHall, GuildGetOrBlank(m_selected).key);
            default: return;
        }
    }
    void Ask(GuildRequest request, TextId question) {
        m_asked = request;
        UiAsk(Frame(), kQuestion, GuildQuestion(question, GuildGetOrBlank(m_selected).name));
    }
    void Send() {
        // The chat line about leaving the alliance names the guild that leads it.
        const uint32_t guild = m_asked == GuildRequest::kLeaveAlliance ? GuCliGetAllianceLeader() : m_selected;
        const std::u16string& name = GuildGetOrBlank(guild).name;
        m_pending = GuildTransactionStart(m_asked, {name, guild}, name);
        UpdateButtons();
    }

    void OnArrange(const FrArrange& arrange) override {
        constexpr float kGap = 8, kButtonHeight = 26;
        UiStack stack(arrange);
        stack.Gap(kUiAllSides, 4);
        // The form places the invitations at the top. Everything else is below them.
        if (Get(kInvitations))
            stack.rect.y1 = std::max(FrameGetRectAfterNextLayout(Get(kInvitations)).y0 - kGap, stack.rect.y0);
        UiStack buttons = stack;
        for (Child id : {kTravel, kLeaveHall, kLeave, kExpel, kWithdraw}) {
            const FrRect button = buttons.Place(Get(id), kMarginsBottom | kMarginsLeft | kMarginsSubtractWidth,
                                                UiFixed(150, kButtonHeight));
            if (button.Width() > 0) buttons.Gap(kMarginsLeft, kGap);
        }
        stack.Gap(kMarginsBottom, kButtonHeight + kGap);
        const FrRect tabard =
            stack.Place(Get(kTabard), kMarginsTop | kMarginsRight | kMarginsSubtractWidth, UiFixed(64, 128));
        if (tabard.Width() > 0) stack.Gap(kMarginsRight, kGap);
        stack.Place(Get(kList), kMarginsFill);
    }

    GuildGroupedList m_list;
    uint32_t m_selected = 0;  // a guild; 0: none
    uint32_t m_pending = 0;   // the cookie of the request that awaits an answer; 0: none
    GuildRequest m_asked = {};
};

}  // namespace

UserWord GuildAllianceProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<GuildAlliance>(msg, data, result);
}
