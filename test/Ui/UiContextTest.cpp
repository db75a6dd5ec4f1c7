#include <gtest/gtest.h>

#include "Ui/Game/Common/GmContext.h"
#include "Ui/UiContext.h"
#include "test/Client/InMap.h"

namespace {

TEST(UiContext, KeepsWhatTheWindowsRememberForTheSameCharacterAlone) {
    const InMap world;  // the windows keep their data in a game's context
    UiContextCreate({});
    UiContextResetIfOtherCharacter({1});
    GmContextGet().worldMapZoom = 2;
    UiContextResetIfOtherCharacter({1});
    EXPECT_EQ(GmContextGet().worldMapZoom, 2);
    UiContextResetIfOtherCharacter({2});
    EXPECT_EQ(GmContextGet().worldMapZoom, 1);
    UiContextDestroy();
}

}  // namespace
