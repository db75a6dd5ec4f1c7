// Chat, friends, and what the server tells everybody.
#include "Client/Char/ChCliDialog.h"
#include "Ui/Game/GmTopic.h"
#include "Ui/Widgets/UiFrameQueue.h"

extern const GmTopic kGmChatTopic = {
    .hud =
        {
            {kGmChat, nullptr, u"Chat", 845, kGmAlways, 4, 5},
            {kGmNotifyText, UiFrameQueueProc, u"NotifyText", 51771, kGmAlways, 16},
        },
    .windows =
        {
            {kGmAnnouncement, nullptr, u"Announcement", kGmSizable, kGmPassing, 823},
            {kGmFriends, nullptr, u"Friends", kGmSizable, kGmRemembered, 1343, kGmCmdFriends, kGmEntryFriends, 57},
            {kGmVote, nullptr, u"Vote", 0, kGmModal},
        },
    .notices =
        {
            GmOpensOn(kChCliAnnouncement, kGmAnnouncement),
            GmOpensOn(kChCliOpenVote, kGmVote),
        },
};
