// What the game view's own files ask of each other.
#pragma once

#include <optional>

#include "Ui/Game/Camera/GmCam.h"
#include "Ui/Game/GmTopic.h"

GmMode GmViewGetMode();

// Visits the rows that all topics have in one of their tables.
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
void GmViewRegisterKeys();  // in place of those that it has
void GmViewOnKeyCommand(const FrameKeyMsg& key);
void GmViewOnKeyCommandUp(const FrameKeyMsg& key);

// GmViewWorld.cpp
void GmViewLookThroughCamera();  // puts it on the stacks, for what goes from the screen into the world
void GmViewBeginInCinematic();
void GmViewDrawWorld(float seconds);
void GmViewRenderWorld();
constexpr uint32_t kGmScreenEffects = 9;
void GmViewSetScreenEffect(uint32_t preset, float strength);

// GmViewMouse.cpp
void GmViewOnMouseDown(const FrameMouseMsg& mouse);
void GmViewOnMouseUp(const FrameMouseMsg& mouse);
void GmViewOnMouseMove(const FrameMouseMsg& mouse);
void GmViewOnMouseWheel(const FrameMouseMsg& mouse);
void GmViewHover();
std::optional<Vec2> GmViewGetPointer();

// GmViewTargets.cpp
bool GmViewIsOwnDead();
uint32_t GmViewNameMask(uint32_t groups, bool isCycling);
enum GmNameGroup : uint32_t { kGmNamesOfThings = 0x2000, kGmNamesOfOthers = 0x4000, kGmNamesOfFoes = 0x8000 };

// GmViewTrade.cpp
void GmViewPlaceTrade();  // beside the bags, if there is one: other windows' form has another place for both

// GmViewMissing.cpp
bool GmViewIsCovered();  // by the world map

// GmViewDeveloper.cpp. True: the key was one of theirs.
void GmViewRegisterDeveloperKeys();
bool GmViewOnDeveloperKey(const FrameKeyMsg& key);
void GmViewOnDeveloperKeyUp(const FrameKeyMsg& key);
