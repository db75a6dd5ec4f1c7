// The doll of an agent: the own character, a hero, a pet or anybody else in view. It follows what the agent wears, and
// takes what is dropped on it: an item is put on, stored gold taken out.
#pragma once

#include "Ui/Controls/GmDoll.h"

FrameProcedure GmAgentDollProc;
enum GmAgentDollStyle : uint32_t {
    kGmAgentDollHasGlow = 0x400,
    kGmAgentDollHasBorder = 0x800,
    kGmAgentDollHasTip = 0x1000,  // with the name
};

constexpr CtlMessage<void(AgentId)> GmAgentDollSetAgent{78};  // 0: nobody
constexpr CtlMessage<void(GrArgb)> GmAgentDollSetGlow{79};
constexpr CtlMessage<void(bool)> GmAgentDollSetHighlighted{80}, GmAgentDollSetSelected{81};
constexpr CtlMessage<void(GmDollInteraction)> GmAgentDollSetInteraction{82};
constexpr CtlMessage<void(const GuildCape*)> GmAgentDollSetCape{83};  // to try on; null: the agent's own
constexpr CtlMessage<void(GmDollView)> GmAgentDollSetPreset{84};

enum GmAgentDollNotify : uint32_t { kGmAgentDollPressed = 8, kGmAgentDollHovered };  // as those of GmDollNotify
