// What lies on an agent, as a strip of icons; or, in its other mode, what the agent keeps up on others.
#pragma once

#include "Engine/Agent/Agent.h"
#include "Engine/Controls/CtlApi.h"

FrameProcedure GmEffectProc;
enum GmEffectStyle : uint32_t {
    kEffectsFillRoom = 0x400,  // and arrive more gently
    kEffectsAreUpkeep = 0x800,
    kEffectsHaveLargeIcons = 0x1000,
};
constexpr CtlMessage<void(AgentId)> EffectsWatch{64};
constexpr CtlMessage<void(float)> EffectsSetCellSize{65};  // 52 at first
