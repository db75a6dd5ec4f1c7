// The start menu, how the mission stands, and what the game has to tell.
#include "Client/Mission/MsCli.h"
#include "Ui/Game/GmTopic.h"
#include "Ui/Widgets/UiFrameQueue.h"

extern const GmTopic kGmHudTopic = {
    .hud =
        {
            {kGmStartMenuBar, nullptr, u"StartMenuBar", 749, kGmAlways, 25, 26, kFrTopLevel, 7, 0, true},
            {kGmLevelProgress, nullptr, u"LevelProgress", 739, kGmPlaying, 28},
            {kGmMissionProgress, nullptr, u"MissionProgress", 742, kGmPlaying, 13},
            {kGmMissionStatus, nullptr, u"MissionStatus", 59866, kGmAlways, 14, 15, 0, 4, 0, true},
            {kGmHint, UiFrameQueueProc, u"Hint", 741, kGmPlaying, 12, kGmNoPreference, 0, 0, 2},
        },
    .windows =
        {
            {kGmHelpGuide, nullptr, u"HelpGuide", kGmSizable, kGmRemembered, 69097, kGmCmdHelp, kGmEntryHelp, 60},
            {kGmSelectMission, nullptr, u"SelectMission", kGmSizable, kGmPassing, 836, kGmCmdNone, kGmEntryNone, 82},
        },
    .notices =
        {
            GmOpensOn(kGmOpenHelpGuide, kGmHelpGuide),
        },
};
