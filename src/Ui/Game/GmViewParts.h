// What the game view's own source files share. A heading names the file that defines the functions below it.
#pragma once

#include <optional>

#include "Ui/Game/Camera/GmCam.h"
#include "Ui/Game/GmTopic.h"

GmPlayerRole GmViewGetPlayerRole();

// Visits all rows of one table, such as `&GmTopic::windows`, in all topics.
template <class Row, class Visitor>
void GmViewForEach(std::vector<Row> GmTopic::*table, Visitor visitor) {
    for (const GmTopic* topic : GmViewGetTopics())
        for (const Row& row : topic->*table) visitor(row);
}

// GmViewWindows.cpp
void GmViewCreateHud();
void GmViewReopenWindows();
void GmHudPlaceAll();
void GmViewRefreshWindowTitles();
const GmWindowDesc* GmViewFindWindow(int32_t id);

// GmViewCommands.cpp
void GmViewRegisterKeys();  // replaces the keys that were registered before
void GmViewOnKeyCommand(const FrameKeyMsg& key);
void GmViewOnKeyCommandUp(const FrameKeyMsg& key);

// GmViewWorld.cpp
void GmViewLoadCameraMatrices();  // they also map the pointer into the world
void GmViewBeginInCinematic();
void GmViewPrepareWorld(float seconds);  // moves the world on, and collects the models for GmViewRenderWorld
void GmViewRenderWorld();
constexpr uint32_t kGmScreenEffectCount = 9;
void GmViewSetScreenEffect(uint32_t preset, float strength);

// GmViewMouse.cpp
void GmViewOnMouseDown(const FrameMouseMsg& mouse);
void GmViewOnMouseUp(const FrameMouseMsg& mouse);
void GmViewOnMouseMove(const FrameMouseMsg& mouse);
void GmViewOnMouseWheel(const FrameMouseMsg& mouse);
void GmViewHover();
std::optional<Vec2> GmViewGetLastPointer();  // from -1 to 1; none: the pointer hasn't moved yet

// GmViewTargets.cpp
bool GmViewIsOwnDead();
enum GmNameGroup : uint32_t { kGmNamesOfThings = 0x2000, kGmNamesOfOthers = 0x4000, kGmNamesOfFoes = 0x8000 };
// Turns `groups`, which are bits of GmNameGroup, into an AvMask. It says whose names are shown, or who can be chosen as
// the next target.
enum class GmNameMaskUse { kNames, kTargets };
uint32_t GmViewNameMask(uint32_t groups, GmNameMaskUse use);

// GmViewTrade.cpp
void GmViewPlaceTradeAndBags();  // puts the trade and the bags side by side again, after another form has moved them

// GmViewPlaceholders.cpp
bool GmViewIsCoveredByWorldMap();

// GmViewDeveloper.cpp
void GmViewRegisterDeveloperKeys();
bool GmViewOnDeveloperKey(const FrameKeyMsg& key);  // true: it was a developer's key
void GmViewOnDeveloperKeyUp(const FrameKeyMsg& key);
