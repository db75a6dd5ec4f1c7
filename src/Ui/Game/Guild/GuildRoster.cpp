// The members by rank, and what the player can do with each of them.

#include "Base/rtl/Time.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstFont.h"
#include "Const/ConstTime.h"
#include "Ui/Controls/UiTabard.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/Guild/GuildParts.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Widgets/UiDropMenu.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

using GuildClient::Member;

const Member& MemberAt(uint32_t slot) {
    static const Member kBlank = {};
    const Member* member = GuCliGetMember(slot);
    return member ? *member : kBlank;
}
const Member& MemberOf(HFrame row) { return MemberAt(uint32_t(FrameGetId(row))); }
bool IsSelf(const Member& member) {
    return GuCliGetOwnCharacterName() && member.character == GuCliGetOwnCharacterName();
}

bool CanManage(const Member& member) { return GuildIsOfficer() && GuCliGetOwnRank() > member.rank; }

uint32_t SecondsOffline(const Member& member) {  // 0: unknown
    if (!member.minutesOffline) return 0;
    const uint32_t sinceReceived = (TimeGetMs() - member.receivedAt) / 1000;
    return uint32_t(std::min<uint64_t>(sinceReceived + member.minutesOffline * 60ull, UINT32_MAX));
}
CodedString StateText(const Member& member) {
    constexpr TextId kTexts[] = {493, 494, 492, 491};  // by Member::onlineState
    return TextEncodeId(kTexts[member.onlineState < std::size(kTexts) ? member.onlineState : 0]);
}

// Members who are online come first, then those who were online most recently. Absences that look the same in the list
// count as equal, and members whose absence is unknown come last.
bool ComesAfter(HFrame a, HFrame b) {
    const auto key = [](const Member& member) {
        const uint32_t seconds = member.onlineState ? 0 : SecondsOffline(member);
        const TimeDuration absence = TimeDurationUnit(seconds);
        return std::tuple(!member.onlineState, !seconds, absence.unit, absence.count,
                          std::u16string_view(member.character));
    };
    return key(MemberOf(a)) > key(MemberOf(b));
}

// A member's tooltip. Creation parameter: the member's slot.
class MemberTip : public GmStackedWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = UiCtlTipProc; }

private:
    enum Child : int32_t { kName, kAccount, kJoined, kInviter, kNote, kState };
    enum : TextId {
        kTextInvited = 553,
        kTextJoined = 554,
        kTextInviter = 555,
        kTextState = 557,
        kTextAccount = 559,
        kTextStateSince = 38395,
    };

    void OnCreate(UserWord slot) override {
        m_slot = uint32_t(slot);
        for (Child line : {kName, kAccount, kJoined, kInviter, kState}) AddText(line, kUiStacked | kCtlTextIsOneLine);
        AddMarkup(kNote, kUiStacked);
        FrameSetFont(Get(kName), kStyleLabel);
        CtlTextSetColor(Get(kName), kUiLabelText);
        Listen(kGuildMemberChanged, [this](const GuildMemberChanged& change) {
            if (change.member->slot == m_slot) Refresh();
        });
        Refresh();
    }
    void OnTimer(const FrTimer&) override { Refresh(); }
    void Refresh() const {
        const Member& member = MemberAt(m_slot);
        const bool isMember = member.rank >= GuildRank::kMember;
        const uint32_t offline = SecondsOffline(member);  // also if the member is online
        CtlTextSetText(Get(kName), TextEncodePlain(member.character.c_str()));
        CtlTextSetText(Get(kAccount), TextEncodeFormat(kTextAccount, {{kStr1, member.name.c_str()}}));
        CtlTextSetText(Get(kJoined), TextEncodeFormat(isMember ? kTextJoined : kTextInvited,
                                                      {{kCoded1, GuildDateText(member.joined)}}));
        CtlTextSetText(Get(kInviter), TextEncodeFormat(kTextInviter, {{kStr1, member.inviter.c_str()}}));
        CtlTextMlSetText(Get(kNote), GmText::Escaped(member.text));
        CtlTextSetText(Get(kState), offline ? TextEncodeFormat(kTextStateSince, {{kCoded1, StateText(member)},
                                                                                 {kCoded2, ConstTimeGetPart(offline)}})
                                            : TextEncodeFormat(kTextState, {{kCoded1, StateText(member)}}));
        FrameShow(Get(kAccount), member.name != member.character);
        FrameShow(Get(kNote), isMember && !member.text.empty());
        FrameShow(Get(kState), isMember);
        Rearrange();
        GmRestartTimer(Frame(), 0, 30);
    }
    void OnGetInsets(FrInsets& insets) override {
        insets.top += 2;
        insets.bottom += 2;
    }
    void StackChildren(UiStack& stack) const override {
        for (Child line : {kName, kAccount}) stack.Place(Get(line), kUiLeftLine);
        stack.Gap(kMarginsTop, LineHeight());
        for (Child line : {kJoined, kInviter, kNote, kState}) stack.Place(Get(line), kUiLeftLine);
    }

    uint32_t m_slot = 0;
};

UiImages s_menuFaces(151338, {32, 16}, {64, 32}, 3);

class MenuButton : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = UiCtlToggleProc; }
    static void LoadShared() { s_menuFaces.Load(); }
    static void ReleaseShared() { s_menuFaces.Release(); }

private:
    void OnDrawElement(const FrDrawElement& part) override {
        if (part.kind != kUiToggleFace && part.kind != kUiToggleFaceOpen) return;
        constexpr uint32_t kClosed = 0, kOpen = 1, kDisabled = 2;
        const uint32_t face = !FrameIsEnabledInTree(Frame())   ? kDisabled
                              : part.kind == kUiToggleFaceOpen ? kOpen
                                                               : kClosed;
        s_menuFaces.Draw(Frame(), part.rect, face, part.layer);
    }
};

// The menu's values are GuildRequests, except for this one, which comes after them.
constexpr GuildRequest kWhisper{uint32_t(GuildRequest::kUninviteMember) + 1};
struct Action {
    GuildRequest request;
    uint32_t section;  // the menu has a line between actions of different sections
    TextId text, question;
    bool isPossible = true;  // false: the entry is disabled, and its text says why
};

std::vector<Action> GetOwnActions() {
    const GuildRank rank = GuCliGetOwnRank();
    if (rank < GuildRank::kMember) return {};
    if (rank < GuildRank::kLeader) return {{GuildRequest::kLeaveGuild, 3, 564, 614}};
    if (GuCliIsAllianceLeader())
        for (auto* ally = GuCliAllianceNext(); ally; ally = GuCliAllianceNext(ally))
            if (ally->guild != GuCliGetOwnGuildIndex()) return {{GuildRequest::kDisband, 3, 1852, kTextNone, false}};
    if (GuCliGetSeniorMemberCount() > 1) return {{GuildRequest::kDisband, 3, 641, kTextNone, false}};
    return {{GuildRequest::kDisband, 3, 567, 640}};
}

std::vector<Action> GetActions(const Member& member) {
    if (IsSelf(member)) return GetOwnActions();
    const GuildRank own = GuCliGetOwnRank(), rank = member.rank;
    const bool canManage = CanManage(member);
    std::vector<Action> actions;
    const auto offer = [&](bool isAllowed, const Action& action) {
        if (isAllowed) actions.push_back(action);
    };
    offer(member.onlineState, {kWhisper, 0, 443, kTextNone});
    offer(canManage && rank == GuildRank::kInvited, {GuildRequest::kUninviteMember, 1, 548, 616});
    offer(canManage && rank == GuildRank::kMember, {GuildRequest::kPromote, 2, 568, 615});
    offer(canManage && rank == GuildRank::kGuest, {GuildRequest::kRemoveGuest, 2, 563, 611});
    offer(canManage && rank >= GuildRank::kMember, {GuildRequest::kExpelMember, 2, 562, 613});
    offer(own == GuildRank::kLeader && rank >= GuildRank::kMember, {GuildRequest::kHandOver, 2, 561, 609});
    offer(own == GuildRank::kLeader && rank == GuildRank::kOfficer, {GuildRequest::kDemote, 2, 560, 608});
    return actions;
}

// A member in the list. The frame's id is the member's slot.
class MemberRow : public GmStackedWindow {
    enum Child : int32_t { kMenu, kName, kState, kQuestion };

    void OnCreate(UserWord slot) override {
        const UiMenuButton button = {UiWindowProc<MenuButton>};
        FrameCreate(Frame(), kFrArrangedByParent, kMenu, UiCtlDropMenuProc, UserWord(&button));
        for (Child text : {kName, kState}) AddText(text, kUiStacked | kCtlTextIsOneLine);
        FrameSetTooltip(Frame(), 0, UiWindowProc<MemberTip>, FrameDataFromValue(slot), 0);
        Refresh();
    }
    bool OnMessage(uint32_t code, void*, void*) override {
        if (code == GuildRowRefresh) Refresh();
        return true;
    }
    void Refresh() const {
        const Member& member = Shown();
        const uint32_t offline = member.onlineState ? 0 : SecondsOffline(member);
        const bool isInvited = member.rank == GuildRank::kInvited;
        CtlTextSetText(Get(kName), TextEncodePlain(member.character.c_str()));
        CtlTextSetText(Get(kState), offline ? ConstTimeGetPart(offline) : StateText(member));
        FrameShow(Get(kState), !isInvited);
        for (Child text : {kName, kState})
            CtlTextSetColor(Get(text), isInvited            ? kUiPlainText
                                       : member.onlineState ? kUiLabelText
                                                            : kUiCaptionDisabled);
        FrameEnable(Get(kMenu), member.onlineState || CanManage(member) || IsSelf(member));
    }

    void OnMouseDown(const FrameMouseMsg& mouse) override {
        if (mouse.button == kEvtLeftButton && mouse.isDoubleClick) Whisper();
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kMenu && notify.code == kUiMenuWantsEntries) FillMenu(notify.child);
        if (notify.childId == kMenu && notify.code == kUiMenuPicked) Choose(GuildRequest(FrameValue(notify.data)));
        if (notify.childId == kQuestion && notify.code == kDlgMsgYes)
            GuildTransactionStart(m_asked, {Shown().name}, Subject());
    }
    void FillMenu(HFrame menu) const {
        std::optional<uint32_t> section;
        for (const Action& action : GetActions(Shown())) {
            if (section && *section != action.section) UiDropMenuAddSeparator(menu, nullptr);
            section = action.section;
            const UiMenuEntry entry = {.value = UserWord(action.request),
                                       .text = TextEncodeFormat(action.text, {{kStr1, Subject().c_str()}})};
            if (action.isPossible)
                UiDropMenuAdd(menu, entry);
            else
                UiDropMenuAddDisabled(menu, entry);
        }
    }
    void Choose(GuildRequest request) {
        if (request == kWhisper) return Whisper();
        for (const Action& action : GetActions(Shown())) {
            if (action.request != request || !action.isPossible) continue;
            m_asked = request;
            UiAsk(Frame(), kQuestion, GuildQuestion(action.question, Subject()), kDlgMsgHasYesNo | kDlgMsgHasIcon0);
        }
    }
    void Whisper() const {
        if (Shown().onlineState) FrameBroadcast(kGmWhisperTo, Shown().character);
    }

    void OnGetInsets(FrInsets& insets) override { insets = {0, 2, 4, 2}; }
    void StackChildren(UiStack& stack) const override {
        stack.Place(Get(kMenu), kUiFromLeft, UiFixed(32, 16));
        stack.Place(Get(kState), kUiFromRight);
        stack.Gap(kMarginsLeft | kMarginsRight, 6);
        stack.Place(Get(kName), kMarginsFillWidth | kMarginsCenter);
    }

    const Member& Shown() const { return MemberOf(Frame()); }
    // The name in the menu's texts and questions. What players can do with themselves is about their guild.
    const std::u16string& Subject() const {
        return IsSelf(Shown()) ? GuildGetOrBlank(kOwnGuild).name : Shown().character;
    }

    GuildRequest m_asked = {};
};

// The place and the title of each group, by GuildRank.
constexpr struct {
    uint32_t place;
    TextId title;
} kRanks[] = {{5, kTextEmpty}, {3, 35881}, {4, 36692}, {2, 36696}, {1, 36699}, {0, 36697}};

CodedString GetGroupTitle(uint32_t rank, std::span<const HFrame> rows) {
    constexpr TextId kTextCount = 33692, kTextOnlineOfAll = 35880;
    const CodedString title = TextEncodeId(kRanks[rank].title);
    if (rows.empty() || GuildRank(rank) == GuildRank::kLeader) return title;
    if (GuildRank(rank) == GuildRank::kInvited)
        return TextEncodeFormat(kTextCount, {{kCoded1, title}, {kNum1, rows.size()}});
    const auto online = std::ranges::count_if(rows, [](HFrame row) { return MemberOf(row).onlineState != 0; });
    return TextEncodeFormat(kTextOnlineOfAll, {{kCoded1, title}, {kNum1, online}, {kNum2, rows.size()}});
}

GuildInviteBoxDesc GetInviteBox(uint32_t rank) {
    enum : TextId { kInviteGuest = 515, kInviteMember = 516, kNoMembers = 36693, kNoGuests = 36694, kNoHall = 36695 };
    if (MsCliIsObserving()) return {};
    if (GuildRank(rank) == GuildRank::kInvited)
        return GuildIsOfficer() ? GuildInviteBoxDesc{kInviteMember, GuildInvitationKind::kMember}
                                : GuildInviteBoxDesc{kNoMembers};
    if (GuildRank(rank) != GuildRank::kGuest) return {};
    if (GuildGetOrBlank(kOwnGuild).status < kGuildStatusHall) return {kNoHall};
    return GuildIsOfficer() ? GuildInviteBoxDesc{kInviteGuest, GuildInvitationKind::kGuest}
                            : GuildInviteBoxDesc{kNoGuests};
}

constexpr GuildGrouping kByRank = {
    .collapsed = &GuildContext::collapsedMembers,
    .rowProc = UiWindowProc<MemberRow>,
    .rowComesAfter = ComesAfter,
    .groupComesAfter = [](HFrame a, HFrame b) { return kRanks[FrameGetId(a)].place > kRanks[FrameGetId(b)].place; },
    .getTitle = GetGroupTitle,
    .getInviteBox = GetInviteBox,
    .getPermanentGroups =
        [] {
            constexpr uint32_t kInviting = 1 << uint32_t(GuildRank::kInvited) | 1 << uint32_t(GuildRank::kGuest);
            return GuildIsOfficer() && !MsCliIsObserving() ? kInviting : 0;
        },
};

class GuildRoster : public GmWindow {
    enum Child : int32_t { kMembers, kTabard };

    void OnCreate(UserWord) override {
        m_list.Create(Frame(), kMembers, kByRank, u"Members");
        FrameHandlerPush(Get(kMembers), UiCtlImageBorderProc, kUiBorderIsPlain);
        // At the bottom, because a form may let the tabard overlap the list.
        FrameSetSortKey(FrameCreate(Frame(), kUiTabardIsFine | kUiTabardHasFolds, kTabard, UiTabardProc, 0, u"Tabard"),
                        -1);
        FrameSetForm(Frame(), u"GuildRoster");
        Listen(kGuildMemberAdded, [this](const Member& member) {
            AddOrUpdate(member);
            m_list.SyncGroupsWithRows();
        });
        Listen(kGuildMemberChanged, [this](const GuildMemberChanged& change) {
            AddOrUpdate(*change.member);
            m_list.SyncGroupsWithRows();
        });
        Listen(kGuildMemberRemoved, [this](uint32_t slot) {
            m_list.RemoveRow(slot);
            m_list.SyncGroupsWithRows();
        });
        Listen(kGuildOwnRankChanged, [this] { Refresh(); });
        Listen(kGuildStatusChanged, [this] {
            m_list.SyncGroupsWithRows();
            ShowCape();
        });
        Listen(kGuildTold, [this] { ShowCape(); });
        Listen(kGuildCapeChanged, [this] { ShowCape(); });
        ShowCape();
        Refresh();
    }
    void OnTimer(const FrTimer&) override { Refresh(); }
    // Puts even known members in again, which sorts them by how long they have been offline now.
    void Refresh() {
        for (uint32_t cursor = 0; const Member* member = GuCliNextMember(cursor);) AddOrUpdate(*member);
        m_list.SyncGroupsWithRows();
        GmRestartTimer(Frame(), 0, 60);
    }
    void AddOrUpdate(const Member& member) {
        const GuildRank group = member.rank <= GuildRank::kLeader ? member.rank : GuildRank::kNone;
        m_list.AddOrUpdate(uint32_t(group), member.slot);
    }
    void ShowCape() const { GuildShowOrHideCape(Get(kTabard), GuCliGuildGetCape(kOwnGuild)); }

    GuildGroupedList m_list;
};

}  // namespace

UserWord GuildRosterProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<GuildRoster>(msg, data, result);
}
