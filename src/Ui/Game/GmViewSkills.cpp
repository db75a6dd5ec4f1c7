// Skills, weapons and effects in the game view.
#include "Client/Char/ChCliDialog.h"
#include "Client/Mission/MsCli.h"
#include "Ui/Game/GmTopic.h"

extern const GmTopic kGmSkillTopic = {
    .hud =
        {
            {kGmSkillBar, nullptr, u"SkillBar", 745, kGmPlaying, 19},
            {kGmSkillWarmup, nullptr, u"SkillWarmup", 747, kGmPlaying, 23, 24, 0, 1},
            {kGmSkillMonitor, nullptr, u"SkillMonitor", 746, kGmAlways, 20, 21, 0, 1},
            {kGmSkillUpkeep, nullptr, u"SkillUpkeep", 748, kGmPlaying, 22, kGmNoPreference, 3072},
            {kGmEffects, nullptr, u"Effects", 737, kGmPlaying, 11, kGmNoPreference, 1024, -2},
            {.id = kGmWeaponBar,
             .proc = nullptr,
             .name = u"WeaponBar",
             .title = 752,
             .mode = kGmPlaying,
             .preference = 33,
             .isWanted = [] { return MsCliGetInstanceType() != kInstanceField || !MsCliMapIsCampaign5(); }},
        },
    .windows =
        {
            {kGmDeckBuilder, nullptr, u"DeckBuilder", kGmSizable, kGmRemembered, kTextNone, kGmCmdDeckBuilder,
             kGmEntryDeckBuilder, 55},
            {kGmSkillCapture, nullptr, u"DlgSkillCapture", kGmSizable, kGmPassing, 860},
            {kGmSkillPlace, nullptr, u"DlgSkillPlace", kUiDlgHasClose},
            {kGmSkillTome, nullptr, u"SkillTome", kGmSizable, kGmPassing, kTextNone, kGmCmdNone, kGmEntryNone, 83},
        },
    .notices =
        {
            GmOpensOn(kChCliOpenSkillCapture, kGmSkillCapture),
            GmOn(kGmToggleDeckBuilder, [](const AgentId& agent) { GmViewToggleWindow(kGmDeckBuilder, &agent); }),
        },
};
