// Keeps the views of all agents, and the state that the views share.
#pragma once

#include <memory>

#include "View/Stage/AvView.h"

void AvManagerInit();  // for the current map
void AvManagerShutdown();
bool AvIsStarted();
void AvManagerUpdate(float seconds);
// Appends the models of all views to `models`. `more` may append other models. All these models stay alive until the
// next draw.
void AvManagerDraw(std::vector<HGrModel>& models, float seconds, void (*more)(std::vector<HGrModel>& drawn));
// Returns false while the window is minimized. What ends only by being drawn mustn't begin then: it would gather, and
// the player would see and hear all of it at once after coming back.
bool AvWorldIsDrawn();

AvAgentView& AvAddView(std::unique_ptr<AvAgentView> view);  // the agent must not have a view yet
void AvDestroyView(AvAgentView& view);
void AvDeferClose(Owned<HModel> model);  // closes the model at the beginning of the next update

// Both return null if the agent has no view; AvLookup also if the view isn't a `View`.
AvAgentView* AvAgentLookup(AgentId id);
template <class View>
View* AvLookup(AgentId id) {
    AvAgentView* view = AvAgentLookup(id);
    return view && view->Kind() == View::kKind ? static_cast<View*>(view) : nullptr;
}

// AvForEachView visits the views in the order of their ids. The visitor may create and destroy views.
AgentId AvGetIdLimit();
template <class Visitor>
void AvForEachView(Visitor visitor) {
    for (AgentId id = 1; id < AvGetIdLimit(); ++id)
        if (AvAgentView* view = AvAgentLookup(id)) visitor(*view);
}
std::vector<AgentId> AvEnumAgents(uint32_t mask);
// Reuses the memory of `agents`, for callers that list agents in every frame.
void AvEnumAgents(uint32_t mask, std::vector<AgentId>& agents);
// May include some agents that are just outside `rect`.
std::vector<AgentId> AvEnumAgentsInRect(const Vec4& rect, uint32_t mask);

// Picks among the views that were last drawn. Also updates which of them the mouse hovers over.
AvAgentView* AvPick(uint32_t mask, const AvRay& ray);
std::span<const HGrModel> AvGetDrawnModels(const AvAgentView& view);

// What the camera follows: an agent, or a marker of the map.
AgentId AvGetControlledAgent();      // 0 if the agent has no view
bool AvIsControlled(AgentId agent);  // whether the camera follows the agent, even if it has no view yet
uint32_t AvGetFollowedMarker();      // 0: the camera follows no marker
void AvCameraFollowAgentOrMarker(AgentId agent, uint32_t mapMarker);
bool AvIsSpectating();  // whether the player is an observer, or the camera doesn't follow the player's character
void AvSetFocusPoint(const Vec3& point);
const Vec3& AvGetFocusPoint();

// These hide names, marks and targets, and show them again. Calls of AvHideAgents add up: each needs its own call of
// AvShowAgents. Both return a count, which is below 0 while agents are hidden.
int32_t AvHideAgents();
int32_t AvShowAgents();
bool AvAgentsShown();
void AvSetAlwaysNameMask(uint32_t mask);
void AvSetNearNameMask(uint32_t mask);
void AvRefreshNameFlags(AvAgentView& view);
void AvSetSkillTextStyle(bool showsNames);  // whether skills are named beside the numbers that they cause
bool AvGetSkillTextStyle();

void AvSetInCinematic(bool isInCinematic);
bool AvInCinematic();

// These count the party members who are fighting. AvIsBusy returns whether there are any.
void AvBeginBusy();
void AvEndBusy();
bool AvIsBusy();
