// The commanders: small windows that show a hero or a pet and give it orders. A click only sends a request. The buttons
// change when the server has answered.
#pragma once

#include "Client/Agent/Agent.h"
#include "Engine/Controls/CtlApi.h"
#include "Ui/Game/Common/GmContext.h"
#include "Ui/Game/Common/GmWindowPrefs.h"

// Each of the player's heroes has one of seven slots while it is in the party. Each slot has a window.
void GmHeroCommanderSync();  // updates the slots from the party, and opens the commanders that were open before
void GmHeroCommanderOnHeroAdded(uint32_t hero);
void GmHeroCommanderOnHeroRemoved(uint32_t hero);
const GmHeroSlot* GmHeroCommanderGetBySlot(uint32_t slot);  // null: the slot is free
AgentId GmHeroGetAgent(uint32_t hero);                      // 0: the hero isn't in this map
// Returns the number of the slot's window in the preferences. The first three slots have a range of their own.
constexpr uint32_t GmHeroCommanderGetWindowPref(uint32_t slot) {
    return slot < 3 ? kGmPrefHeroCommander + slot : kGmPrefHeroCommander4 + slot - 3;
}
constexpr UiEventCode<AgentId> kGmHeroRenumbered{0x10000182};  // the number in the commander's title has changed

FrameProcedure GmHeroCommanderProc;                               // the window of a slot
constexpr CtlMessage<void(AgentId)> GmHeroCommanderSetAgent{64};  // the slot's hero

FrameProcedure GmPetCommanderProc;  // the creation parameter points to the agent
constexpr CtlMessage<AgentId()> GmPetCommanderGetAgent{64};

// Notices for code that keeps track of the open commanders.
constexpr UiEventCode<AgentId> kGmHeroCommanderOpened{0x10000181}, kGmHeroCommanderClosed{0x1000017F};
constexpr UiEventCode<AgentId> kGmPetCommanderOpened{0x100001AC}, kGmPetCommanderClosed{0x100001A9};
// These set the answer to true if the agent's commander is open, and leave it as it is otherwise.
constexpr UiEventCode<AgentId, bool> kGmQueryHeroCommander{0x10000180}, kGmQueryPetCommander{0x100001AA};
// Asks for the pet's number in the party list, which the commander's title shows.
constexpr UiEventCode<AgentId, uint32_t> kGmQueryPetNumber{0x100001A2};
