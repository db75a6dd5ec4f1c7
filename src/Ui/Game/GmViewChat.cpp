// Chat, friends and announcements.
#include "Client/Account/Friend.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/Chat/Chat.h"
#include "Client/Guild/GuCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Mission/MsCliDisplay.h"
#include "Engine/Event/EvtInput.h"
#include "Ui/Game/Chat/GmChatWindow.h"
#include "Ui/Game/Chat/GmSocial.h"
#include "Ui/Game/GmTopic.h"
#include "Ui/Widgets/UiFrameQueue.h"
#include "View/Agent/AvApi.h"

namespace {

void BeginLine(GmKey key) {
    if (key.modifiers & kEvtCtrl) {
        const PlayerNumber target = AvGetAgentPlayerNumber(AvSelectGetTarget());
        if (const char16_t* name = target ? ChCliPlayerGetName(target) : nullptr)
            GmViewSend(kGmChat, GmChatWhisper, name);
        return;
    }
    GmViewSend(kGmChat, GmChatOpenForLine);
    GmViewSend(kGmChat, GmChatFocus);
}

void ToggleChat(GmKey) {
    const bool isClosed = GmViewSend(kGmChat, GmChatIsClosed);
    GmViewSend(kGmChat, isClosed ? GmChatOpen : GmChatClose);
}

void OnFriendChanged(const FriendChanged& change) {
    const Friend& person = *change.entry;
    const bool hasCome = change.oldStatus == FriendStatus::kOffline && person.IsOnline();
    const bool hasGone = person.status == FriendStatus::kOffline && change.oldStatus != FriendStatus::kOffline &&
                         change.oldStatus != FriendStatus::kUnknown;
    if (person.type == FriendType::kFriend && (hasCome || hasGone))
        GmPersonAnnounceFriendSoon(hasCome, person.account, person.name);
}

void OnMemberChanged(const GuildMemberChanged& change) {
    const GuildClient::Member& member = *change.member;
    const bool isOwn = member.name == MsCliGetCharacterName() || member.character == MsCliGetCharacterName();
    const bool isOnline = member.onlineState != 0, wasOnline = change.oldOnlineState != 0;
    if (!isOwn && isOnline != wasOnline) GmPersonAnnounceGuildMemberSoon(isOnline, member.name, member.character);
}

void Notify(CodedString text) {
    if (text && *text) GmViewSend(kGmNotifyText, UiFrameQueueAdd, {0, 0, GmNotifyTextProc, UserWord(text)});
}

}  // namespace

extern const GmTopic kGmChatTopic = {
    .hud =
        {
            // id, procedure, name, title, role, preference, options
            {kGmChat, GmChatProc, u"Chat", 845, kGmAlways, kGmPrefChat,
             GmHudOptions{.observerPreference = kGmPrefObserverChat}},
            {kGmNotifyText, UiFrameQueueProc, u"NotifyText", 51771, kGmAlways, kGmPrefNotifyText},
        },
    .windows =
        {
            // id, procedure, name, flags, kind, title, command, start menu entry, preference
            {kGmAnnouncement, GmAnnouncementProc, u"Announcement", kGmSizable, kGmPassing, 823},
            {kGmFriends, GmFriendsListProc, u"Friends", kGmSizable, kGmRemembered, 1343, kCmdFriends, kGmEntryFriends,
             kGmPrefFriends},
            {kGmVote, GmReportPlayerProc, u"Vote", 0, kGmModal},
        },
    .commands =
        {
            {kCmdChat, kGmAlways, BeginLine},
            {kCmdToggleChat, kGmAlways, ToggleChat},
            {kCmdReply, kGmAlways, [](GmKey) { GmViewSend(kGmChat, GmChatWhisper, CtChatEditGetLastPartner()); }},
            {kCmdCloseWindows, kGmAlways, [](GmKey) { GmViewSend(kGmChat, GmChatClose); }},
        },
    .notices =
        {
            GmOn(kGmWhisperTo,
                 [](std::u16string_view name) { GmViewSend(kGmChat, GmChatWhisper, std::u16string(name).c_str()); }),
            GmOn(kChCliAnnouncement, [](CodedString text) { GmViewOpenWindow(kGmAnnouncement, text); }),
            GmOpensOn(kChCliOpenReport, kGmVote),
            GmOn(kMsNotifyText, Notify),
            GmOn(kFriendChanged, OnFriendChanged),
            GmOn(kGuildMemberChanged, OnMemberChanged),
        },
    .update = GmPersonTick,
};
