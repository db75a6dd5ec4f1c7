// What the player can do with an agent, and a menu that offers it.
#pragma once

#include <vector>

#include "Engine/Agent/Agent.h"
#include "Engine/Controls/CtlApi.h"

enum GmCoreAction : uint32_t {
    kGmActionAttack,
    kGmActionGoTo,  // or follow
    kGmActionTalk,
    kGmActionPickUp,
    kGmActionTrade,
    kGmActionUse,
    kGmActionNone,
};
GmCoreAction GmCoreActionDefault(AgentId agent);
std::vector<GmCoreAction> GmCoreActionList(AgentId agent);  // the default first
// With the report key held the party hears of it, unless it is done quietly. Nothing, if the agent has gone.
void GmCoreActionPerform(GmCoreAction action, AgentId agent, bool isQuiet = false);
constexpr UiEventCode<AgLocation> kGmWalkTo{0x100001F0};  // for the game view

FrameProcedure GmCoreActionProc;
// Whom it is about: each of these replaces the others. Only agents have actions.
constexpr CtlMessage<void(AgentId)> GmCoreActionSetAgent{64};
constexpr CtlMessage<void(const char16_t*)> GmCoreActionSetName{65};
constexpr CtlMessage<void(const void*)> GmCoreActionSetSubjectA{66}, GmCoreActionSetSubjectB{67};
