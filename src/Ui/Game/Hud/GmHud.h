// What the game view shows around the world besides skills, chat and compass: the start menu, how the mission stands,
// help, and notices that come and go. Each listens to the game by itself; the view only makes them.
#pragma once

#include "Client/Char/ChCliProgress.h"
#include "Engine/Controls/CtlApi.h"
#include "Ui/Game/Common/GmApi.h"

// The button that opens the start menu. Entries can be dragged out of the menu, and stay as shortcuts.
FrameProcedure GmStartMenuBarProc;
enum GmStartMenuNotify : uint32_t {  // of the button and of shortcuts
    kGmMenuDropped = 9,              // data: GmStartMenuDrop
    kGmMenuChosen = 10,              // data: the entry
    kGmMenuRemoved = 11,             // the same: its shortcut was dropped on the button
};
struct GmStartMenuDrop {
    GmStartMenuEntry entry;
    Vec2 position;  // in the parent
};
bool GmStartMenuIconShown(GmStartMenuEntry entry);
HFrame GmStartMenuIconCreate(GmStartMenuEntry entry, HFrame parent, int32_t childId);  // where it lay last
void GmStartMenuIconPlace(GmStartMenuEntry entry, HFrame parent, int32_t childId, Vec2 position);
void GmStartMenuIconRemove(GmStartMenuEntry entry, HFrame parent, int32_t childId);

// What the party waits for, the next tournament and the mission's clock. It belongs into a UiPlacementContainerProc.
FrameProcedure GmMissionStatusProc;
constexpr UiEventCode<uint32_t> kGmEnterTournament{0x100001A0};

FrameProcedure GmMissionProgressProc;
FrameProcedure GmLevelProgressProc;
constexpr uint32_t kGmLevelPointsWanted = 6;  // it notifies: the player wants to spend his new points

FrameProcedure GmHelpGuideProc;

// Create parameter: a PartyMissionChoices*. It notifies its parent of the player's pick, and goes.
FrameProcedure GmSelectMissionProc;
constexpr uint32_t kGmMissionPicked = 6;  // data: GmMissionPick
struct GmMissionPick {
    uint32_t map, option;
};

// Children for a UiFrameQueueProc. Create parameters: a GmUnlock*, and a ChCliHint*.
struct GmUnlock {
    enum Kind : uint32_t { kHero, kItem, kMap, kSkill } kind;
    uint32_t id = 0;
    uint32_t file = 0, secondFile = 0;                  // a hero's model, an item's picture
    CodedString name = nullptr, description = nullptr;  // of an item
};
FrameProcedure GmUnlockBlurbProc;
FrameProcedure GmHintProc;

// Celebrates what the player has finished, lists the rewards, and goes when that is over.
FrameProcedure GmQuestCompleteProc;
struct GmCompletion {
    enum Kind { kQuest, kChallenge, kMission, kGoals, kArea } kind;
    ChCliCompletion record;
};
constexpr CtlMessage<void(GmCompletion)> GmQuestCompleteShow{64};

// Black bars, fades, subtitles and the button to skip.
FrameProcedure GmCinematicEffectsProc;
constexpr uint32_t kGmCinematicBeginsDark = 0x400;             // a style
constexpr UiEventCode<bool> kGmShowCinematicBars{0x10000078};  // also between cinematics
float GmCinematicBarHeight(Vec2 screen);

void GmMatchCreate(HFrame view, int32_t childId);  // introduces the sides, if this map is a match
FrameProcedure GmOverlayProc;                      // one colour: the create parameter
FrameProcedure GmPerfProc;                         // triangles, frames, bytes and sounds
