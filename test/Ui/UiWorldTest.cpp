#include "Ui/UiWorld.h"
#include "test/Ui/Game/InGame.h"

namespace {

TEST_F(InGame, TheLandKeepsItsHazeAfterItWasDrawnUnseen) {
    Say(408, {InMap::kOwnPlayer, 55, kTown, 0, 0, 0});
    ASSERT_TRUE(UiWorldLoad({.fileName = u"(null)", .map = 55, .instanceType = kInstanceTown}));
    ASSERT_FALSE(Recorded<GrCmdSetHaze>().empty());
    EXPECT_GT(Recorded<GrCmdSetHaze>().back()->end, 0);
}

}  // namespace
