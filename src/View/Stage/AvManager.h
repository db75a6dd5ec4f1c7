// All views, by the ids of their agents, and what holds for all of them.
#pragma once

#include <memory>

#include "View/Stage/AvView.h"

void AvManagerInit();  // for the current map
void AvManagerShutdown();
bool AvIsStarted();
void AvManagerUpdate(float seconds);
// What `more` appends is drawn with the views, and likewise kept alive until the next draw.
void AvManagerDraw(std::vector<HGrModel>& models, float seconds, void (*more)(std::vector<HGrModel>& drawn));

AvAgentView& AvAddView(std::unique_ptr<AvAgentView> view);  // its id must have none
void AvDestroyView(AvAgentView& view);
void AvDeferClose(Owned<HModel> model);  // at the next update

// Null: it has none, or one of another kind. A view's class tells its kind as `kKind`.
AvAgentView* AvAgentLookup(AgentId id);
template <class View>
View* AvLookup(AgentId id) {
    AvAgentView* view = AvAgentLookup(id);
    return view && view->Kind() == View::kKind ? static_cast<View*>(view) : nullptr;
}

// In the order of their ids. Views may come and go meanwhile.
AgentId AvGetIdLimit();
template <class Visitor>
void AvForEachView(Visitor visitor) {
    for (AgentId id = 1; id < AvGetIdLimit(); ++id)
        if (AvAgentView* view = AvAgentLookup(id)) visitor(*view);
}
std::vector<AgentId> AvEnumAgents(uint32_t mask);
void AvEnumAgents(uint32_t mask, std::vector<AgentId>& agents);            // for each frame: the list keeps its room
std::vector<AgentId> AvEnumAgentsInRect(const Vec4& rect, uint32_t mask);  // and perhaps some that are close to it

// Among those that were last drawn; it also tells them whether the mouse hovers near.
AvAgentView* AvPick(uint32_t mask, const AvRay& ray);
std::span<const HGrModel> AvGetDrawnModels(const AvAgentView& view);

// Whom the camera follows: an agent, or a marker of the map.
AgentId AvGetControlledAgent();  // 0 unless it has a view
bool AvIsControlled(AgentId agent);
uint32_t AvGetFollowedMarker();  // the marker, or 0
void AvManagerFollow(AgentId agent, uint32_t marker);
bool AvIsSpectating();  // that isn't the player's own character
void AvSetFocusPoint(const Vec3& point);
const Vec3& AvGetFocusPoint();

// Names, marks and targets. Hiding nests; both answer the count, which is below 0 while they are hidden.
int32_t AvHideAgents();
int32_t AvShowAgents();
bool AvAgentsShown();
void AvSetAlwaysNameMask(uint32_t mask);
void AvSetNearNameMask(uint32_t mask);
void AvRefreshNameFlags(AvAgentView& view);
void AvSetSkillTextStyle(bool showsNames);  // beside the numbers that skills cause
bool AvGetSkillTextStyle();

void AvSetCinematicMode(bool isOn);
bool AvInCinematic();

// Counts those of the own party who fight.
void AvBeginBusy();
void AvEndBusy();
bool AvIsBusy();
