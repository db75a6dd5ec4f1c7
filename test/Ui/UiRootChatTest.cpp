#include "Client/Chat/Chat.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/UiScreens.h"
#include "test/Ui/Game/InGame.h"

namespace {

using UiRootChat = InGame;

TEST_F(UiRootChat, RemembersWhatWasTypedWhileCharactersAreChosen) {
    const HFrame root = FrameCreate(kFrRoot, 0, 5, UiRootChatProc);
    FrameBroadcast(kUiPlaying, true);
    CtChatEditHistoryAdd(u"one");
    CtChatEditHistoryAdd(u"two");
    FrameBroadcast(kUiPlaying, false);
    FrameBroadcast(kUiPlaying, true);
    const char16_t* last = CtChatEditHistoryOlder();
    EXPECT_EQ(std::u16string(last ? last : u""), u"two");
    FrameDestroy(root);
}

}  // namespace
