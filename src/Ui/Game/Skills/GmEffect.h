// A strip with icons for the effects on an agent. With kEffectsAreUpkeep, it shows the effects that the agent maintains
// on others.
#pragma once

#include "Client/Agent/Agent.h"
#include "Engine/Controls/CtlApi.h"

FrameProcedure GmEffectProc;
enum GmEffectStyle : uint32_t {
    kEffectsFillRoom = 0x400,  // the strip takes all the room that it gets, and new icons appear more gently
    kEffectsAreUpkeep = 0x800,
    kEffectsHaveLargeIcons = 0x1000,  // has no effect: the size of the cells decides
};
constexpr CtlMessage<void(AgentId)> EffectsWatch{64};
constexpr CtlMessage<void(float)> EffectsSetCellSize{65};  // the default is 52
