// The player's target, and what the mouse points at. There are two targets: the explicit one that the player chose,
// and, while there is none, an automatic one from those around. Changes are told by kAvTargetChanged.
//
// An agent without a view can't be either: naming one is naming nobody. Nothing changes while AvHideAgents holds.
#pragma once

#include "Engine/Agent/Agent.h"

AgentId AvSelectGetTarget();  // the one that counts
AgentId AvSelectGetExplicitTarget();
AgentId AvSelectGetAutoTarget();
AgentId AvSelectGetHighlight();
void AvSelectSetTarget(AgentId agent);
void AvSelectSetHighlight(AgentId agent);

void AvSelectSetAutoInView(bool isOn);   // a foe in front of the camera
void AvSelectSetAutoNearest(bool isOn);  // else what is within reach

// Through those that an AvMask lets in, near and ahead first. What is found, or nobody, becomes the explicit target.
AgentId AvSelectCycleFirst(uint32_t mask);
AgentId AvSelectCycleNext(uint32_t mask);
AgentId AvSelectCyclePrevious(uint32_t mask);

// For the views.
void AvSelectInit();
void AvSelectFrame(float seconds);
void AvSelectOnCreate(AgentId character);  // one that was the target when its view went is so again
void AvSelectForget(AgentId agent, bool mayBeChosenAgain);
void AvSelectRefresh(AgentId agent);  // its marks look different now
void AvSelectHideRestore(bool hides);
void AvCycleForget(AgentId agent);
void AvCycleReset();
float AvSelectScoreInView(Vec2 offset, Vec2 forward);  // 0 to 1: how good an automatic target it is
