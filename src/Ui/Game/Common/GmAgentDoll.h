// The doll of an agent: the player's character, a hero, a pet or any other character in view. It shows what the agent
// wears. Items that are dropped on it are put on, and gold that is dragged there from the storage is withdrawn.
#pragma once

#include "Ui/Controls/GmDoll.h"

FrameProcedure GmAgentDollProc;
enum GmAgentDollStyle : uint32_t {
    kGmAgentDollHasGlow = 0x400,
    kGmAgentDollHasBorder = 0x800,
    kGmAgentDollHasTip = 0x1000,  // a tooltip with the agent's name
};

constexpr CtlMessage<void(AgentId)> GmAgentDollSetAgent{78};  // 0: nobody
constexpr CtlMessage<void(GmDollGlow)> GmAgentDollSetGlow{79};
constexpr CtlMessage<void(bool)> GmAgentDollSetHighlighted{80}, GmAgentDollSetSelected{81};
constexpr CtlMessage<void(GmDollInteraction)> GmAgentDollSetInteraction{82};
constexpr CtlMessage<void(const GuildCape*)> GmAgentDollSetCape{83};  // to try on; null: the agent's own
constexpr CtlMessage<void(GmDollView)> GmAgentDollSetPreset{84};

// These notifications have the same data as those of GmDollNotify.
enum GmAgentDollNotify : uint32_t { kGmAgentDollPressed = 8, kGmAgentDollHovered };
