// The parts of the HUD other than skills, chat and compass: the start menu, the mission's status, help, and notices
// that disappear by themselves. The game view only creates these parts. Each part listens to the notices that concern
// it.
#pragma once

#include "Client/Char/ChCliProgress.h"
#include "Engine/Controls/CtlApi.h"
#include "Ui/Game/Common/GmApi.h"

// The button that opens the start menu. The player can drag entries out of the menu. A dragged entry becomes a shortcut
// on the screen.
FrameProcedure GmStartMenuBarProc;
enum GmStartMenuNotify : uint32_t {  // notifications from the button and from shortcuts
    kGmMenuDropped = 9,              // the player has dropped an entry; data: GmStartMenuDrop
    kGmMenuChosen = 10,              // the player has chosen an entry; data: the entry
    kGmMenuRemoved = 11,             // the player has dropped a shortcut on the button; data: the shortcut's entry
};
struct GmStartMenuDrop {
    GmStartMenuEntry entry;
    Vec2 position;  // the position in the parent's coordinates
};
bool GmStartMenuIconShown(GmStartMenuEntry entry);
// Creates the shortcut at its saved position.
HFrame GmStartMenuIconCreate(GmStartMenuEntry entry, HFrame parent, int32_t childId);
void GmStartMenuIconPlace(GmStartMenuEntry entry, HFrame parent, int32_t childId, Vec2 position);
void GmStartMenuIconRemove(GmStartMenuEntry entry, HFrame parent, int32_t childId);

// Shows what the party waits for, the next tournament and the mission's clock. The parent should be a frame of
// UiPlacementContainerProc.
FrameProcedure GmMissionStatusProc;
constexpr UiEventCode<uint32_t> kGmEnterTournament{0x100001A0};

FrameProcedure GmMissionProgressProc;
FrameProcedure GmLevelProgressProc;
constexpr uint32_t kGmLevelPointsWanted = 6;  // a notification: the player wants to spend new attribute points

FrameProcedure GmHelpGuideProc;

// Lets the player choose a mission. Notifies the parent of the choice, and closes. The create parameter points to a
// PartyMissionChoices.
FrameProcedure GmSelectMissionProc;
constexpr uint32_t kGmMissionPicked = 6;  // a notification; data: GmMissionPick
struct GmMissionPick {
    uint32_t map, option;
};

// Notices that a UiFrameQueueProc shows one after another. The create parameter of GmUnlockBlurbProc points to a
// GmUnlock, and that of GmHintProc points to a ChCliHint.
struct GmUnlock {
    enum Kind : uint32_t { kHero, kItem, kMap, kSkill } kind;
    uint32_t id = 0;
    // `file` is a hero's model or an item's picture. `secondFile` is the hero's geometry.
    uint32_t file = 0, secondFile = 0;
    CodedString name = nullptr, description = nullptr;  // only used for kItem; the other kinds have texts of their own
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

// The black bars, fades, subtitles and skip button of a cinematic.
FrameProcedure GmCinematicEffectsProc;
constexpr uint32_t kGmCinematicBeginsDark = 0x400;             // a style: the screen is black at the beginning
constexpr UiEventCode<bool> kGmShowCinematicBars{0x10000078};  // shows or hides the bars, even outside cinematics
float GmCinematicBarHeight(Vec2 screen);

// Introduces the sides of a match. Does nothing if this map isn't a match.
void GmMatchCreate(HFrame view, int32_t childId);
FrameProcedure GmOverlayProc;  // fills its rectangle with one colour; the create parameter is the colour
FrameProcedure GmPerfProc;     // shows developers the numbers of triangles, frames per second, bytes and sounds
