// The player's target, and the agent at which the mouse points. There are two targets: the explicit one, which the
// player has chosen, and an automatic one among the agents nearby, which is used if there is no explicit one.
// kAvTargetChanged reports all changes.
//
// Only an agent with a view can be selected; any other id means nobody. While agents are hidden (AvHideAgents), the
// selection can't be changed.
#pragma once

#include "Engine/Agent/Agent.h"

AgentId AvSelectGetTarget();  // the explicit target or, without one, the automatic one
AgentId AvSelectGetExplicitTarget();
AgentId AvSelectGetAutoTarget();
AgentId AvSelectGetHighlight();
void AvSelectSetTarget(AgentId agent);
void AvSelectSetHighlight(AgentId agent);

// These switch the two ways to choose the automatic target on and off. The first way chooses the best foe in front of
// the camera. If it finds none, the second way chooses the nearest bystander, gadget or item within reach.
void AvSelectSetAutoInView(bool isOn);
void AvSelectSetAutoNearest(bool isOn);

// These go through the agents that `mask` (AvMask) includes, beginning with agents that are near and ahead. The next
// agent becomes the explicit target and is returned; 0: there is none.
AgentId AvSelectCycleFirst(uint32_t mask);
AgentId AvSelectCycleNext(uint32_t mask);
AgentId AvSelectCyclePrevious(uint32_t mask);

// Functions for the views.
void AvSelectInit();
void AvSelectFrame(float seconds);
// Selects the character again if it was the target when its previous view was destroyed.
void AvSelectOnCreate(AgentId character);
void AvSelectForget(AgentId agent, bool mayBeChosenAgain);
void AvSelectRefresh(AgentId agent);  // call it when the agent's marks should look different
void AvSelectHideRestore(bool hides);
void AvCycleForget(AgentId agent);
void AvCycleReset();
// Returns how good an automatic target an agent at `offset` is, from 0 to 1.
float AvSelectScoreInView(Vec2 offset, Vec2 forward);
