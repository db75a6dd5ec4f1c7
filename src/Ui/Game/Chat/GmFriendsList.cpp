// GmFriendsListProc (GmSocial.h): the player's status, friends, ignored players and recent contacts.
#include "Client/Account/Friend.h"
#include "Client/Char/ChCli.h"
#include "Client/Chat/GmName.h"
#include "Const/ConstMission.h"
#include "Engine/Controls/CtlDropList.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlView.h"
#include "Net/Client/GcLogin.h"
#include "Ui/Game/Chat/GmSocial.h"
#include "Ui/Game/Common/GmAgentName.h"
#include "Ui/Game/Common/GmCharAction.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Kit/UiArt.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Widgets/UiCtlInput.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

enum : TextId { kTextAndCharacter = 489, kTextStatus = 490, kTextAway = 495, kTextBusy = 496, kTextAndPlace = 2067 };

struct GroupRow {
    FriendType type;
    TextId title;
    uint32_t actions;
    GrArgb color;
    TextId hint = kTextNone;  // shown in the box for new names
    uint32_t most = 0;        // the largest number of names; 0: names can't be added

    bool CanWhisper() const { return actions >> kGmCharWhisper & 1; }
};
constexpr uint32_t kFriendActions = 1 << kGmCharRemoveFriend | 1 << kGmCharIgnore;
constexpr uint32_t kStrangerActions = 1 << kGmCharWhisper | 1 << kGmCharBefriend | 1 << kGmCharIgnore;
constexpr GroupRow kGroups[] = {
    {FriendType::kFriend, 486, kFriendActions | 1 << kGmCharWhisper, kUiLabelText, 497, 100},  // online
    {FriendType::kFriend, 487, kFriendActions, kUiCaptionDisabled},                            // offline
    {FriendType::kIgnored, 488, 1 << kGmCharBefriend | 1 << kGmCharStopIgnoring, kUiPlainText, 498, 20},
    {FriendType::kMetInParty, 59771, kStrangerActions, kUiPlainText},
    {FriendType::kTradePartner, 59772, kStrangerActions, kUiPlainText},
};
bool s_isCollapsed[std::size(kGroups)];

// Returns the group to which this person belongs, or the end of kGroups.
const GroupRow* GetGroup(const Friend& person) {
    if (person.type == FriendType::kFriend) return person.IsOnline() ? &kGroups[0] : &kGroups[1];
    return std::ranges::find(kGroups, person.type, &GroupRow::type);
}

// A person in the list. The frame's id is the friend's index.
class Row : public GmStackedWindow {
    enum Child : int32_t { kActions, kName, kState };

    void OnCreate(UserWord param) override {
        const auto& person = *reinterpret_cast<const Friend*>(param);
        m_index = person.index;
        m_group = GetGroup(person);
        const GmCharActions actions = {m_group->actions, person.account.c_str()};
        FrameHandlerPush(FrameCreate(Frame(), kFrArrangedByParent, kActions, GmCharActionProc, UserWord(&actions)),
                         UiArtImageButton, 0);
        CtlTextSetGlyphFlags(AddText(kName, kCtlTextIsOneLine | kCtlTextIsMiddle, GetName(person)), kGrTextShadow);
        OnMouseOver(false);  // sets the name's colour
        if (person.status != FriendStatus::kBusy && person.status != FriendStatus::kAway) return;
        const TextId state = person.status == FriendStatus::kBusy ? kTextBusy : kTextAway;
        CtlTextSetColor(AddText(kState, kUiStacked | kCtlTextIsOneLine, TextEncodeId(state)), kUiPlainText);
    }
    CodedString GetName(const Friend& person) const {
        const char16_t* account = person.account.c_str();
        if (!m_group->CanWhisper()) return TextEncodePlain(account);
        const bool hasOtherName = !person.name.empty() && person.name != person.account;
        const CodedString name =
            hasOtherName ? TextEncodeFormat(kTextAndCharacter, {{kStr1, account}, {kStr2, person.name.c_str()}})
                         : TextEncodePlain(account);
        if (!person.map || person.map >= kMapNone) return name;
        return TextEncodeFormat(kTextAndPlace,
                                {{kCoded1, name}, {kCoded2, TextEncodeId(ConstMissionGet(person.map).name)}});
    }
    void OnMouseOver(bool isOver) override {
        constexpr GrArgb kHoverColor = 0xFFFFF5DF;
        CtlTextSetColor(Get(kName), isOver && m_group->CanWhisper() ? kHoverColor : m_group->color);
    }
    void OnMouseDown(const FrameMouseMsg& mouse) override {
        if (mouse.button == kEvtLeftButton && mouse.isDoubleClick && m_group->CanWhisper()) Act(kGmCharWhisper);
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kActions && notify.code == kGmCharActionPicked)
            Act(GmCharAction(FrameValue(notify.data)));
    }
    void Act(GmCharAction action) const {
        switch (action) {
            case kGmCharWhisper: return FrameBroadcast(kGmWhisperTo, FriendTableGet(m_index).name);
            case kGmCharBefriend: return FriendApiSetType(m_index, FriendType::kFriend);
            case kGmCharIgnore: return FriendApiSetType(m_index, FriendType::kIgnored);
            default: return FriendApiRemove(m_index);  // kGmCharRemoveFriend or kGmCharStopIgnoring
        }
    }
    void OnGetInsets(FrInsets& insets) override { insets = {0, 1, 0, 1}; }
    void StackChildren(UiStack& stack) const override {
        stack.Place(Get(kActions), kUiFromLeft);
        stack.Place(Get(kState), kUiFromRight);
        stack.Gap(kMarginsLeft | kMarginsRight, 4);
        stack.Place(Get(kName), kMarginsFill);
    }

    uint32_t m_index = 0;
    const GroupRow* m_group = nullptr;
};

bool ComesAfter(HFrame a, HFrame b) {
    auto account = [](HFrame row) { return FriendTableGet(uint32_t(FrameGetId(row))).account.c_str(); };
    return StrCmpIW(account(a), account(b)) > 0;
}

// Creation parameter: the group's index in kGroups.
class Group : public GmStackedWindow {
    enum Child : int32_t { kBox, kRows, kHeader };

    void OnCreate(UserWord row) override {
        m_group = &kGroups[row];
        const HFrame header =
            FrameCreate(Frame(), kUiStacked, kHeader, UiCtlGroupHeaderProc, UserWord(TextEncodeId(m_group->title)));
        UiGroupHeaderSetOpen(header, !IsCollapsed());
        if (m_group->most) AddBox();
        CtlFrameListSetCompare(FrameCreate(Frame(), kUiStacked, kRows, CtlFrameListProc), ComesAfter);
        uint32_t cursor = 0;
        while (const Friend* person = FriendTableNext(cursor)) Add(*person);
        Refresh();

        Listen(kFriendAdded, [this](const Friend& person) {
            Add(person);
            // The game also adds players by itself, when they join the party or trade.
            if (person.type == m_group->type) ClearBox();
            Refresh();
        });
        Listen(kFriendRemoved, [this](uint32_t index) {
            Remove(index);
            ClearBox();
            Refresh();
        });
        Listen(kFriendRequestFailed, [this] { Refresh(); });
        // Clears the box for new names only if a person has moved to another list, not whenever somebody comes online.
        Listen(kFriendChanged, [this](const FriendChanged& change) {
            Remove(change.entry->index);
            Add(*change.entry);
            if (change.oldType != change.entry->type) ClearBox();
            Refresh();
        });
    }
    void AddBox() const {
        constexpr uint32_t kStyle =
            kCtlEditLetters | kCtlEditDigits | kCtlEditSingleBlanks | kCtlEditCapitalizes | kCtlEditComposes;
        const HFrame box = FrameCreate(Frame(), kUiStacked | kStyle, kBox, UiCtlEditLoseFocusProc);
        CtlEditSetMaxCount(box, kGmNameBoxSize);
        CtlEditSetHint(box, TextEncodeId(m_group->hint));
    }
    bool IsCollapsed() const { return s_isCollapsed[m_group - kGroups]; }
    void Add(const Friend& person) const {
        if (GetGroup(person) == m_group)
            CtlFrameListAddItem(Get(kRows), {0, int32_t(person.index), UiWindowProc<Row>, UserWord(&person)});
    }
    void Remove(uint32_t index) const {
        if (CtlFrameListGetItem(Get(kRows), int32_t(index))) CtlFrameListRemoveItem(Get(kRows), int32_t(index));
    }
    void ClearBox() const {
        const HFrame box = Get(kBox);
        if (!box) return;
        CtlEditSetText(box, u"");
        if (FrameHasFocus(box)) FrameSetFocus(0);
    }
    void Refresh() const {
        const bool hasRoom = FriendTableCount(m_group->type) < m_group->most;
        if (const HFrame box = Get(kBox)) {
            FrameEnable(box, true);
            FrameShow(box, hasRoom && !IsCollapsed());
        }
        FrameShow(Get(kRows), !IsCollapsed());
        FrameShow(Get(kHeader), hasRoom || !CtlFrameListIsEmpty(Get(kRows)));
        Rearrange();
    }

    void OnChildNotify(const FrNotify& notify) override {
        const bool isCreated = Get(kRows);  // OnCreate opens the header earlier
        if (notify.childId == kHeader && notify.code == kUiHeaderToggled && isCreated) {
            s_isCollapsed[m_group - kGroups] = !notify.data;
            Refresh();
        }
        if (notify.childId != kBox) return;
        if (notify.code == kCtlEditEnter) Ask(notify.child);
        if (notify.code == kCtlEditEscape) CtlEditSetText(notify.child, u"");
    }
    // Asks the server to add the name in the box. The box is disabled until the server has answered.
    void Ask(HFrame box) const {
        std::u16string name = CtlEditGetText(box);
        if (!GmNameCollapseSpace(name)) return;
        const Friend* known = FriendTableFindByAccount(name);
        if (!known) known = FriendTableFindByName(name);
        if (known && known->type == m_group->type) {
            ClearBox();
            return Refresh();
        }
        FrameEnable(box, false);
        if (known)
            FriendApiSetType(known->index, m_group->type);
        else
            FriendApiAdd(name.c_str(), name.c_str(), m_group->type);  // may be the name of a character or an account
    }
    void StackChildren(UiStack& stack) const override {
        if (!FrameIsVisible(Get(kHeader))) return;
        for (Child part : {kHeader, kBox, kRows})
            if (stack.Place(Get(part), kUiFullRow).Height() > 0) stack.Gap(kMarginsTop, 4);
    }

    const GroupRow* m_group = nullptr;
};

class OwnStatus : public GmWindow {
    enum Child : int32_t { kName, kLabel, kList };

    void OnCreate(UserWord) override {
        const HFrame name = AddText(kName, kCtlTextIsOneLine, GmTextAgentName(ChCliGetOwnAgentId()), u"CharName");
        FrameSetFont(name, kStyleLabel);
        CtlTextSetColor(name, kUiLabelText);
        CtlTextSetGlyphFlags(name, kGrTextShadow);
        AddText(kLabel, kCtlTextIsMiddle, TextEncodeId(kTextStatus), u"StatusLabel");

        constexpr std::pair<TextId, FriendStatus> kChoices[] = {{494, FriendStatus::kOnline},
                                                                {491, FriendStatus::kAway},
                                                                {492, FriendStatus::kBusy},
                                                                {493, FriendStatus::kOffline}};
        const HFrame list = FrameCreate(Frame(), kCtlDropListIsOneLine, kList, UiCtlDropListProc, 0, u"StatusList");
        for (const auto& [text, status] : kChoices) CtlDropListAddItem(list, {TextEncodeId(text), uint32_t(status)});
        CtlDropListFindValue(list, uint32_t(FriendGetStatus()));
        FrameSetForm(Frame(), u"FriendsListStatus");
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kList && notify.code == kCtlDropListChosen)
            FriendSetStatus(FriendStatus(CtlDropListGetItemValue(notify.child, int32_t(FrameValue(notify.data)))));
    }
};

// The login server keeps the list. Without a connection to it, the window only offers to log in again.
class Friends : public GmWindow {
    enum Child : int32_t { kList, kLogin };

    void OnCreate(UserWord) override {
        FrameSubscribe(Frame(), kFrPosted);
        Build(GcAuthLoggedIn());
    }
    void OnPostedMessage(const FrPosted& posted) override {
        if (uint32_t isLoggedIn; UiReadPosted(posted, GcPosted::kLoginState, isLoggedIn)) Build(isLoggedIn);
    }
    void Build(bool isLoggedIn) const {
        const Child wanted = isLoggedIn ? kList : kLogin;
        if (Get(wanted)) return;
        FrameDestroyChildren(Frame());
        if (!isLoggedIn) {
            FrameCreate(Frame(), kFrFillsParent, kLogin, UiReauthProc);
            return;
        }
        const CtlViewChild content = {0, CtlFrameListProc};
        const HFrame list =
            FrameCreate(Frame(), kFrFillsParent | kCtlViewHasBarRight, kList, UiViewProc, UserWord(&content));
        CtlFrameListAddItem(list, {0, 1, UiWindowProc<OwnStatus>});
        for (size_t group = 0; group < std::size(kGroups); ++group)
            CtlFrameListAddItem(list, {0, 2 + int32_t(group), UiWindowProc<Group>, group});
    }
};

}  // namespace

UserWord GmFriendsListProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Friends>(msg, data, result);
}
