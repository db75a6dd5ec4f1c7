// What the game view's own source files share.
#pragma once

#include <optional>

#include "Ui/Game/Camera/GmCam.h"
#include "Ui/Game/GmTopic.h"

GmMode GmViewGetMode();

// Visits all rows of one table, such as `&GmTopic::windows`, in all topics.
template <class Row, class Visitor>
void GmViewForEach(std::vector<Row> GmTopic::*table, Visitor visitor) {
    for (const GmTopic* topic : GmViewGetTopics())
        for (const Row& row : topic->*table) visitor(row);
}

// Defined in GmViewWindows.cpp.
void GmViewCreateHud();
void GmViewReopenWindows();
void GmHudPlaceAll();
void GmViewRefreshWindowTitles();
const GmWindowDesc* GmViewFindWindow(int32_t id);

// Defined in GmViewCommands.cpp.
void GmViewRegisterKeys();  // replaces all keys that were registered earlier
void GmViewOnKeyCommand(const FrameKeyMsg& key);
void GmViewOnKeyCommandUp(const FrameKeyMsg& key);

// Defined in GmViewWorld.cpp.
void GmViewLookThroughCamera();  // loads the camera's matrices, which say what is under the pointer
void GmViewBeginInCinematic();
void GmViewDrawWorld(float seconds);
void GmViewRenderWorld();
constexpr uint32_t kGmScreenEffects = 9;
void GmViewSetScreenEffect(uint32_t preset, float strength);

// Defined in GmViewMouse.cpp.
void GmViewOnMouseDown(const FrameMouseMsg& mouse);
void GmViewOnMouseUp(const FrameMouseMsg& mouse);
void GmViewOnMouseMove(const FrameMouseMsg& mouse);
void GmViewOnMouseWheel(const FrameMouseMsg& mouse);
void GmViewHover();
std::optional<Vec2> GmViewGetPointer();

// Defined in GmViewTargets.cpp.
bool GmViewIsOwnDead();
// Returns a mask for AvManager.h with the agents in `groups`, which are bits of GmNameGroup. If `isCycling` is true,
// the mask is for choosing a target, and otherwise for showing names.
uint32_t GmViewNameMask(uint32_t groups, bool isCycling);
enum GmNameGroup : uint32_t { kGmNamesOfThings = 0x2000, kGmNamesOfOthers = 0x4000, kGmNamesOfFoes = 0x8000 };

// Defined in GmViewTrade.cpp.
void GmViewPlaceTrade();  // puts the trade and the bags side by side again, after a form has moved these windows

// Defined in GmViewMissing.cpp.
bool GmViewIsCovered();  // returns true if the world map hides the game

// Defined in GmViewDeveloper.cpp.
void GmViewRegisterDeveloperKeys();
bool GmViewOnDeveloperKey(const FrameKeyMsg& key);  // returns true if the key was a developer's key
void GmViewOnDeveloperKeyUp(const FrameKeyMsg& key);
