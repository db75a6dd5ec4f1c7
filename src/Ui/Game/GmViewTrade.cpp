// Items that change hands: traded, dropped, moved and dyed.
#include "Ui/Game/GmTopic.h"

extern const GmTopic kGmTradeTopic = {
    .hud =
        {
            {kGmBundle, nullptr, u"Bundle", 734, kGmPlaying, 3, kGmNoPreference, 0, 2, 0, true},
            {kGmTradeButton, nullptr, u"BtnTrade", 39368, kGmPlaying, 32, kGmNoPreference, kUiBtnHasFace},
        },
    .windows =
        {
            {kGmDye, nullptr, u"Dye", kGmSizable, kGmPassing, 56399, kGmCmdNone, kGmEntryNone, 56},
            {kGmTrade, nullptr, u"DlgTrade", kGmFixed, kGmPassing, kTextNone, kGmCmdNone, kGmEntryNone, 89},
        },
    .notices =
        {
            GmOpensOn(kGmDyeItem, kGmDye),
        },
};
