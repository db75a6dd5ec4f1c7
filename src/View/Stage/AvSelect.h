// The player's target, and what the mouse points at. There are two targets: the explicit one, which the player chose,
// and an automatic one among the agents nearby, which counts while there is no explicit one. kAvTargetChanged reports
// all changes.
//
// Only an agent with a view can be selected; any other id means nobody. While agents are hidden (AvHideAgents), the
// selection can't be changed.
#pragma once

#include "Client/Agent/Agent.h"

AgentId AvSelectGetTarget();  // the explicit target or, without one, the automatic one
AgentId AvSelectGetExplicitTarget();
AgentId AvSelectGetAutoTarget();
AgentId AvSelectGetHighlight();
void AvSelectSetTarget(AgentId agent);
void AvSelectSetHighlight(AgentId agent);

// These switch the two ways to choose an automatic target on or off: the best foe in front of the camera or, if there
// is none, the nearest bystander, gadget or item within reach.
void AvSelectSetAutoInView(bool isOn);
void AvSelectSetAutoNearest(bool isOn);

// Cycle through the agents that `mask` (AvMask) includes, first those that are near and ahead. The agent that is found,
// or 0, becomes the explicit target.
AgentId AvSelectCycleFirst(uint32_t mask);
AgentId AvSelectCycleNext(uint32_t mask);
AgentId AvSelectCyclePrevious(uint32_t mask);

// For the views.
void AvSelectInit();
void AvSelectFrame(float seconds);
// Selects the character again if it was the target when its previous view was destroyed.
void AvSelectOnCreate(AgentId character);
void AvSelectForget(AgentId agent, bool mayBeChosenAgain);
void AvSelectRefresh(AgentId agent);   // call it when the agent's marks should look different
void AvSelectHideRestore(bool hides);  // true clears the selection, false restores it
void AvTargetCycleForget(AgentId agent);
void AvTargetCycleReset();
// Returns how good an automatic target an agent at `offset` from the focus point is, from 0 to 1.
float AvSelectScoreInView(Vec2 offset, Vec2 cameraForward);
