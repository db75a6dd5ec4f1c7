// The windows for attributes, feats, the guild and tournaments.
#include "Client/Char/ChCliDialog.h"
#include "Ui/Game/Character/Attrib.h"
#include "Ui/Game/GmTopic.h"
#include "Ui/Game/Guild/Guild.h"
#include "Ui/Game/Tournaments/Atn.h"
#include "Ui/Game/Tournaments/FeatBoard.h"

extern const GmTopic kGmPanelTopic = {
    .windows =
        {
            // id, procedure, name, flags, kind, title, command, start menu entry, preference
            {kGmAttributes, CharacterProgressProc, u"Attributes", kGmSizable, kGmRemembered, 706, kCmdAttributes,
             kGmEntryAttributes, kGmPrefAttributes},
            {kGmFeatBoard, FeatBoardProc, u"FeatBoard", kGmSizable},

            {kGmGuild, GuildProc, u"Guild", kGmSizable, kGmRemembered, 1344, kCmdGuild, kGmEntryGuild, kGmPrefGuild},

            {kGmTournaments, AtnMainProc, u"AutoTourn", kGmSizable, kGmPassing, kTextNone, kCmdNone, kGmEntryNone,
             kGmPrefTournaments},
        },
    .notices =
        {
            GmOpensOn(kChCliOpenTournaments, kGmTournaments),
            GmOn(kGmToggleTournaments, [] { GmViewToggleWindow(kGmTournaments); }),
            GmOn(kGmOpenTournament,
                 [](uint32_t tournament) {
                     GmViewOpenWindow(kGmTournaments);
                     GmViewSend(kGmTournaments, AtnShowTournament, tournament);
                 }),
            GmOn(kChCliOpenFeatBoard,
                 [](const ChCliAgentValue& opening) {  // leaves an open board as it is
                     if (!GmViewGet(kGmFeatBoard)) GmViewOpenWindow(kGmFeatBoard, &opening);
                 }),
        },
};
