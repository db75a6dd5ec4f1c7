// The commanders: small windows that show a hero or a pet and give it orders. A click only asks; the buttons show what
// the server has answered.
#pragma once

#include "Engine/Agent/Agent.h"
#include "Engine/Controls/CtlApi.h"
#include "Ui/Game/Common/GmContext.h"

// Each of the player's heroes has one of seven slots for as long as it is in the party, and with it a window.
void GmHeroCommanderSync();  // with the party; asks for the commanders that were open
void GmHeroCommanderOnHeroAdded(uint32_t hero);
void GmHeroCommanderOnHeroRemoved(uint32_t hero);
const GmHeroSlot* GmHeroCommanderGetBySlot(uint32_t slot);  // null: it is free
AgentId GmHeroCommanderGetAgent(uint32_t hero);             // 0: it isn't in this map yet, or any more
constexpr uint32_t GmHeroCommanderGetPreference(uint32_t slot) { return slot < 3 ? 50 + slot : 90 + slot; }
constexpr UiEventCode<AgentId> kGmHeroRenumbered{0x10000182};

FrameProcedure GmAgentCommanderProc;
constexpr CtlMessage<void(AgentId)> GmAgentCommanderSetAgent{64};

FrameProcedure GmPetCommanderProc;  // the create parameter points to the agent
constexpr CtlMessage<AgentId()> GmPetCommanderGetAgent{64};

// For those who keep track of which are open.
constexpr UiEventCode<AgentId> kGmHeroCommanderOpened{0x10000181}, kGmHeroCommanderClosed{0x1000017F};
constexpr UiEventCode<AgentId> kGmPetCommanderOpened{0x100001AC}, kGmPetCommanderClosed{0x100001A9};
constexpr UiEventCode<AgentId, bool> kGmQueryHeroCommander{0x10000180}, kGmQueryPetCommander{0x100001AA};
constexpr UiEventCode<AgentId, uint32_t> kGmQueryPetNumber{0x100001A2};  // in a list of the party, for its title
