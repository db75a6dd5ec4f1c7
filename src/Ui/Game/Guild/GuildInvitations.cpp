// The invitations that have arrived, and the box that sends one.

#include "Base/rtl/Time.h"
#include "Client/Item/ItCli.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlMarkup.h"
#include "Ui/Game/Common/GmGold.h"
#include "Ui/Game/Common/GmSelectableRow.h"
#include "Ui/Game/Guild/GuildParts.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Widgets/UiCtlInput.h"

namespace {

using GuildClient::Invitation;

// An invitation in the list. The frame's id is the invitation's slot. Its user data is the cookie of the player's
// answer while that is on its way.
class InvitationRow : public GmSelectableRow {
    enum Child : int32_t { kInviter = kFirstOwnChild, kTime };
    enum : TextId { kTextHours = 519, kTextMinutes = 520, kTextInviter = 522 };

    void OnCreate(UserWord param) override {
        m_invitation = *reinterpret_cast<const Invitation*>(param);
        AddTitleAndHighlight(kCtlTextIsOneLine, GuildTitleText(m_invitation.guildName, m_invitation.tag), u"TxtGuild",
                             u"Select");
        AddDetail(kInviter, 0, u"TxtInviter");
        CtlTextSetText(Get(kInviter), TextEncodeFormat(kTextInviter, {{kStr1, m_invitation.inviter.c_str()},
                                                                      {kCoded2, GuildDateText(m_invitation.date)}}));
        if (m_invitation.kind == GuildInvitationKind::kGuest) {
            AddDetail(kTime, kCtlTextIsRight, u"TxtTime");
            ShowTime();
        }
        FrameSetForm(Frame(), u"GuildInvitation");
    }
    void AddDetail(Child id, uint32_t style, const char16_t* name) const {
        FrameSetFont(AddText(id, kCtlTextIsOneLine | style, nullptr, name), kStyleDetail);
        CtlTextSetColor(Get(id), kUiQuietText);
    }
    void OnTimer(const FrTimer&) override { ShowTime(); }
    void ShowTime() const {
        const uint32_t before = m_invitation.minutesUsed, since = (TimeGetMs() - m_invitation.receivedAt) / 60'000;
        const uint32_t minutesUsed = std::max(before, before + since);  // the sum may wrap to a small number
        const GuildTimeLeft left = GuildGuestTimeLeft(minutesUsed);
        CtlTextSetText(Get(kTime), TextEncodeFormat(left.isHours ? kTextHours : kTextMinutes, {{kNum1, left.count}}));
        GmRestartTimer(Frame(), 0, 30);
    }

    Invitation m_invitation;
};

class GuildInvitationList : public GmWindow {
    enum Child : int32_t { kHeader, kList, kAccept, kDecline };
    enum : TextId { kTextVisit = 518, kTextAccept = 528, kTextDecline = 529 };

    void OnCreate(UserWord kind) override {
        constexpr TextId kHeaders[] = {517, 530, 27727};  // by GuildInvitationKind
        m_kind = GuildInvitationKind(kind);
        CtlTextSetColor(
            AddText(kHeader, kCtlTextIsOneLine | kCtlTextIsMiddle, TextEncodeId(kHeaders[kind]), u"TxtHeader"),
            kUiLabelText);
        AddButton(kAccept, 0, IsForGuests() ? kTextVisit : kTextAccept, u"BtnAccept");
        AddButton(kDecline, 0, kTextDecline, u"BtnDecline");
        GmCreateSelectionList(Frame(), kList, u"ListInvites");
        for (uint32_t cursor = 0; const Invitation* invitation = GuCliNextInvitation(cursor);) Add(*invitation);
        UpdateButtons();

        Listen(kGuildOwnRankChanged, [this] { UpdateButtons(); });
        Listen(kGuildInvitationAdded, &GuildInvitationList::Add);
        Listen(kGuildInvitationRemoved, &GuildInvitationList::Remove);
        Listen(kGuildRequestAnswered, &GuildInvitationList::OnAnswer);
    }
    void Add(const Invitation& invitation) {
        if (invitation.kind != m_kind) return;
        CtlFrameListAddItem(Get(kList),
                            {0, int32_t(invitation.slot), UiWindowProc<InvitationRow>, UserWord(&invitation)});
    }
    // The selection moves on to the next invitation only when the player has answered this one. If a guild withdraws or
    // repeats its invitation, a click that is meant for it must not accept another.
    void Remove(uint32_t slot) {
        const HFrame row = CtlFrameListGetItem(Get(kList), int32_t(slot));
        if (!row) return;
        if (row == Selected() && !FrameGetUserData(row)) CtlFrameListDeselect(Get(kList));
        CtlFrameListRemoveItem(Get(kList), int32_t(slot));
    }
    void OnAnswer(const GuildAnswer& answer) {
        if (m_accepting == answer.cookie) m_accepting = 0;
        for (HFrame row : UiGetChildren(CtlViewGetContent(Get(kList))))
            if (FrameGetUserData(row) == answer.cookie) FrameSetUserData(row, 0);
        UpdateButtons();
    }

    void UpdateButtons() const {
        const bool mayAnswer = m_kind != GuildInvitationKind::kAlliance || GuCliGetOwnRank() == GuildRank::kLeader;
        const bool canAccept = IsForGuests() ? GuildCanTravel() : mayAnswer, canDecline = !IsForGuests() && mayAnswer;
        const bool isFree = Selected() && !FrameGetUserData(Selected());
        FrameShow(Get(kAccept), canAccept);
        FrameEnable(Get(kAccept), canAccept && isFree && !m_accepting);
        FrameShow(Get(kDecline), canDecline);
        FrameEnable(Get(kDecline), canDecline && isFree);
        FrameSetForm(Frame(), canDecline  ? u"GuildInvitationList-AcceptDecline"
                              : canAccept ? u"GuildInvitationList-Accept"
                                          : u"GuildInvitationList");
    }
    void OnChildNotify(const FrNotify& notify) override {
        const bool isButton = notify.childId == kAccept || notify.childId == kDecline;
        if (isButton && notify.code == kCtlBtnActivated) Answer(notify.childId == kAccept);
        if (notify.childId != kList) return;
        if (notify.code == kCtlListSelected || notify.code == kCtlListDeselected)
            UpdateButtons();
        else if (GmRowWasDoubleClicked(notify) && FrameIsEnabled(Get(kAccept)))
            Answer(true);
    }
    // Guests have nothing to accept: they simply travel to the guild's hall.
    void Answer(bool accepts) {
        const HFrame row = Selected();
        const Invitation* invitation = row ? GuCliGetInvitation(uint32_t(FrameGetId(row))) : nullptr;
        if (!invitation) return;
        if (IsForGuests()) return FrameBroadcast(kUiTravelToHall, invitation->key);
        const bool isToJoin = m_kind == GuildInvitationKind::kMember;
        const GuildRequest accept = isToJoin ? GuildRequest::kJoin : GuildRequest::kAcceptAlliance;
        const GuildRequest decline = isToJoin ? GuildRequest::kDeclineToJoin : GuildRequest::kDeclineAlliance;
        const uint32_t cookie =
            GuildTransactionStart(accepts ? accept : decline, {.number = invitation->slot}, invitation->guildName);
        FrameSetUserData(row, cookie);
        if (accepts) m_accepting = cookie;
        UpdateButtons();
    }

    bool IsForGuests() const { return m_kind == GuildInvitationKind::kGuest; }
    HFrame Selected() const {
        const CtlListSelection selection = Get(kList) ? CtlFrameListGetSelection(Get(kList)) : CtlListSelection();
        return selection.isSome ? CtlFrameListGetItem(Get(kList), selection.id) : 0;
    }

    GuildInvitationKind m_kind = {};
    uint32_t m_accepting = 0;  // the cookie of the acceptance that is on its way; 0: none
};

class Invitations : public GmWindow {
    enum Child : int32_t { kTitle, kHowToFound, kToJoin, kAsGuest };
    enum : TextId { kTextFound = 526, kTextHowToFound = 527 };

    void OnCreate(UserWord) override {
        FrameCreate(Frame(), 0, kAsGuest, GuildInvitationListProc, UserWord(GuildInvitationKind::kGuest),
                    u"InviteGuest");
        if (GuildIsJoined()) {
            FrameSetForm(Frame(), u"GuildInviteIncoming-Guilded");
            return;
        }
        FrameSetFont(AddText(kTitle, kCtlTextIsOneLine, TextEncodeId(kTextFound), u"TxtCreateTitle"), kStyleLabel);
        CtlTextSetColor(Get(kTitle), kUiLabelText);
        AddMarkup(kHowToFound, 0, TextEncodeId(kTextHowToFound), u"TxtCreate");
        FrameCreate(Frame(), 0, kToJoin, GuildInvitationListProc, UserWord(GuildInvitationKind::kMember),
                    u"InviteMember");
        FrameSetForm(Frame(), u"GuildInviteIncoming-Unguilded");
    }
};

struct InviteMode {
    uint32_t price, nameSize;
    GuildRequest request;
    TextId tooPoor, question;
};
// By GuildInvitationKind.
constexpr InviteMode kInviteModes[] = {
    {1000, 32, GuildRequest::kInviteGuild, 28231, 523},
    {100, 20, GuildRequest::kInviteGuest, 28232, 524},
    {100, 20, GuildRequest::kInviteMember, 28233, 525},
};

class GuildInviteEdit : public GmWindow {
    enum Child : int32_t { kInvite, kName, kPrice, kTooPoor, kQuestion };
    static constexpr TextId kTextInvite = 513;

    void OnCreate(UserWord kind) override {
        constexpr uint32_t kNameStyle =
            kCtlEditLetters | kCtlEditDigits | kCtlEditSingleBlanks | kCtlEditCapitalizes | kCtlEditComposes;
        m_mode = &kInviteModes[kind];
        FrameIgnoreMouse(Frame());
        FrameEnable(AddButton(kInvite, 0, kTextInvite, u"BtnInvite"), false);
        CtlEditSetMaxCount(FrameCreate(Frame(), kNameStyle, kName, UiCtlEditLoseFocusProc, 0, u"EditInvite"),
                           m_mode->nameSize);
        GmGoldSetAmount(FrameCreate(Frame(), kGmGoldIsLeft | kGmGoldIsPrice, kPrice, GmGoldProc, 0, u"Gold"),
                        m_mode->price);
        FrameSetForm(Frame(), u"GuildInviteEdit");
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kName && notify.code == kCtlEditChanged)
            FrameEnable(Get(kInvite), CtlEditGetTextLength(notify.child));
        if (notify.childId == kName && notify.code == kCtlEditEnter && FrameIsEnabled(Get(kInvite))) Ask();
        if (notify.childId == kInvite && notify.code == kCtlBtnActivated) Ask();
        if (notify.childId == kQuestion && notify.code == kDlgMsgYes) Send();
    }
    void Ask() {
        DestroyChild(kTooPoor);
        DestroyChild(kQuestion);
        m_asked = CtlEditGetText(Get(kName));
        const auto compose = [this](TextId text, uint32_t gold) {
            return TextEncodeFormat(text, {{kCoded1, ItCliFormatGold(gold)}, {kStr2, CtlTextMlQuote(m_asked).c_str()}});
        };
        const uint32_t carried = GmGoldGetAvailable(kGmGoldCarried);
        if (carried < m_mode->price)
            UiMessageDialogCreate(Frame(), kTooPoor, compose(m_mode->tooPoor, m_mode->price - carried));
        else
            UiAsk(Frame(), kQuestion, compose(m_mode->question, m_mode->price));
    }
    void Send() const {
        CtlEditSetText(Get(kName), u"");
        FrameEnable(Get(kInvite), false);
        GuildTransactionStart(m_mode->request, {m_asked}, m_asked);
    }

    const InviteMode* m_mode = nullptr;
    std::u16string m_asked;  // whom the question is about, even if the player types another name meanwhile
};

}  // namespace

GuildTimeLeft GuildGuestTimeLeft(uint32_t minutesUsed) {
    constexpr uint32_t kMinutesOfVisit = 480;
    const uint32_t left = kMinutesOfVisit - std::min(minutesUsed, kMinutesOfVisit);
    return left >= 60 ? GuildTimeLeft{(left + 59) / 60, true} : GuildTimeLeft{left, false};
}

UserWord GuildInvitationsProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Invitations>(msg, data, result);
}
UserWord GuildInvitationListProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<GuildInvitationList>(msg, data, result);
}
UserWord GuildInviteEditProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<GuildInviteEdit>(msg, data, result);
}
