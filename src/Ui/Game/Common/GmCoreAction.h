// What the player can do with an agent, and a menu that offers it.
#pragma once

#include <vector>

#include "Client/Agent/Agent.h"
#include "Engine/Controls/CtlApi.h"

enum GmCoreAction : uint32_t {
    kGmActionAttack,
    kGmActionGoTo,  // follows the agent if it is a living character
    kGmActionTalk,
    kGmActionPickUp,
    kGmActionTrade,
    kGmActionUse,
    kGmActionNone,
};
GmCoreAction GmCoreActionDefault(AgentId agent);
std::vector<GmCoreAction> GmCoreActionList(AgentId agent);  // the default first
// Does nothing if the agent no longer exists. If the player holds the report key, also tells the party about the
// action, unless `isQuiet` is true.
void GmCoreActionPerform(GmCoreAction action, AgentId agent, bool isQuiet = false);
constexpr UiEventCode<AgLocation> kGmWalkTo{0x100001F0};  // handled by the game view

FrameProcedure GmActionMenuProc;
// Chooses whom the menu is about. The other messages are for subjects without any actions: they only empty the menu.
constexpr CtlMessage<void(AgentId)> GmActionMenuSetAgent{64};
constexpr CtlMessage<void(const char16_t*)> GmActionMenuSetName{65};
constexpr CtlMessage<void(const void*)> GmActionMenuSetSubjectA{66}, GmActionMenuSetSubjectB{67};
