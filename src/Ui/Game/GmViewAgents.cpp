// How the player and the target are, and what people say and offer.
#include "Client/Char/ChCliDialog.h"
#include "Ui/Game/GmTopic.h"
#include "Ui/Widgets/UiFrameQueue.h"

extern const GmTopic kGmAgentTopic = {
    .hud =
        {
            {kGmEnergy, nullptr, u"StatEnergy", 738, kGmPlaying, 27, kGmNoPreference, 0x24800, 1},
            {kGmHealth, nullptr, u"StatHealth", 740, kGmPlaying, 29, kGmNoPreference, 0x28800, 1},
            {kGmTarget, nullptr, u"Target", 750, kGmAlways, 30, 31},
            {kGmDamageMonitor, nullptr, u"DamageMonitor", 51742, kGmAlways, 7, 8, 0, 1},
            {kGmNpcDialogue1, UiFrameQueueProc, u"NpcDialogue1", 731, kGmPlaying, 0, kGmNoPreference, 0, 0, 3},
            {kGmNpcDialogue2, UiFrameQueueProc, u"NpcDialogue2", 732, kGmPlaying, 1, kGmNoPreference, 0, 0, 3},
            {kGmBlurb, UiFrameQueueProc, u"Blurb", 733, kGmAlways, 2},
        },
    .windows =
        {
            {kGmHairStyle, nullptr, u"HairStyle", kGmFixed, kGmPassing, 84433, kGmCmdNone, kGmEntryNone, 59},
            {kGmMercenaries, nullptr, u"MercenaryRoster", kGmFixed, kGmPassing, 93655},
            {kGmNpcWindow, nullptr, u"NPCInteract", kUiDlgHasClose},
        },
    .notices =
        {
            GmOpensOn(kChCliOpenHairStyles, kGmHairStyle),
            GmOpensOn(kGmOpenHairStyles, kGmHairStyle),
            GmOpensOn(kChCliOpenMercenaries, kGmMercenaries),
        },
};
