// The parts of the HUD other than skills, chat and compass: the start menu, the mission's status, help, and notices
// that disappear by themselves. Each part listens to the game by itself. The game view only creates them.
#pragma once

#include "Client/Char/ChCliProgress.h"
#include "Engine/Controls/CtlApi.h"
#include "Ui/Game/Common/GmApi.h"

// The button that opens the start menu. Entries can be dragged out of the menu, and stay as shortcuts.
FrameProcedure GmStartMenuBarProc;
enum GmStartMenuNotify : uint32_t {  // sent by the button and by shortcuts
    kGmMenuDropped = 9,              // data: GmStartMenuDrop
    kGmMenuChosen = 10,              // data: the entry
    kGmMenuRemoved = 11,             // data: the entry whose shortcut was dropped on the button
};
struct GmStartMenuDrop {
    GmStartMenuEntry entry;
    Vec2 position;  // in the parent's coordinates
};
// An entry's shortcut, which these functions call its icon.
bool GmStartMenuIconShown(GmStartMenuEntry entry);
HFrame GmStartMenuIconCreate(GmStartMenuEntry entry, HFrame parent, int32_t childId);  // at its saved position
void GmStartMenuIconPlace(GmStartMenuEntry entry, HFrame parent, int32_t childId, Vec2 position);
void GmStartMenuIconRemove(GmStartMenuEntry entry, HFrame parent, int32_t childId);

// Shows what the party waits for, the next tournament and the mission's clock. Its parent should be a
// UiPlacementContainerProc.
FrameProcedure GmMissionStatusProc;
constexpr UiEventCode<uint32_t> kGmEnterTournament{0x100001A0};

FrameProcedure GmMissionProgressProc;
FrameProcedure GmLevelProgressProc;
constexpr uint32_t kGmLevelPointsWanted = 6;  // notification: the player wants to spend new attribute points

FrameProcedure GmHelpGuideProc;

// Lets the player choose a mission, notifies the parent of the choice, and closes. Creation parameter: a
// PartyMissionChoices*.
FrameProcedure GmSelectMissionProc;
constexpr uint32_t kGmMissionPicked = 6;  // data: GmMissionPick
struct GmMissionPick {
    uint32_t map, option;  // the option is a PartyMissionChoices::Option::value
};

// Notices for a UiFrameQueueProc, which shows them in turn. GmUnlockBlurbProc takes a GmUnlock*, GmHintProc a
// ChCliHint*.
struct GmUnlock {
    enum Kind : uint32_t { kHero, kItem, kMap, kSkill } kind;
    uint32_t id = 0;
    // `file` is a hero's model or an item's picture, and `geometryFile` is the hero's geometry.
    uint32_t file = 0, geometryFile = 0;
    CodedString name = nullptr, description = nullptr;  // only for kItem; for other kinds, `id` decides the texts
};
FrameProcedure GmUnlockBlurbProc;
FrameProcedure GmHintProc;

// Celebrates what the player has completed, lists the rewards, and then closes.
FrameProcedure GmQuestCompleteProc;
struct GmCompletion {
    enum Kind { kQuest, kChallenge, kMission, kGoals, kArea } kind;
    ChCliCompletion record;
};
constexpr CtlMessage<void(GmCompletion)> GmQuestCompleteShow{64};

// A cinematic's black bars, fades, subtitles and skip button.
FrameProcedure GmCinematicEffectsProc;
constexpr uint32_t kGmCinematicBeginsDark = 0x400;             // a style
constexpr UiEventCode<bool> kGmShowCinematicBars{0x10000078};  // works outside cinematics, too
float GmCinematicBarHeight(Vec2 screen);

void GmMatchCreate(HFrame view, int32_t childId);  // introduces the sides, if this map is a match
FrameProcedure GmOverlayProc;                      // fills its rectangle with one colour, the creation parameter
FrameProcedure GmPerfProc;                         // a developer's display of triangles, frames, bytes and sounds
