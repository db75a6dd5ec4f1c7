// A strip with an agent's name and professions, health, energy and conditions. A click on it makes the agent the
// target. The style says which parts the strip has.
//
//     HFrame health = FrameCreate(parent, kGmStatusHasHealth | kGmStatusHasNumbers, kHealth, GmAgentStatusProc);
//     GmAgentStatusSetAgent(health, ChCliGetOwnAgentId());
#pragma once

#include "Ui/Game/Common/GmAgentName.h"
#include "View/Agent/AvApi.h"

FrameProcedure GmAgentStatusProc;  // creation parameter: the agent, or 0
enum GmAgentStatusStyle : uint32_t {
    kGmStatusIsBrief = 0x400,  // leaves out the level and the icons for conditions
    kGmStatusIsThin = 0x800,   // a slim bar of the HUD, horizontal or vertical
    kGmStatusHasMenu = 0x1000,
    kGmStatusShowsSelection = 0x2000,
    kGmStatusHasEnergy = 0x4000,
    kGmStatusHasHealth = 0x8000,
    kGmStatusShowsAbsence = 0x10000,  // greyed while the agent is out of view
    kGmStatusHasNumbers = 0x20000,    // in place of the name
    kGmStatusHasTeamColor = 0x40000,
    kGmStatusIsFaint = 0x80000,
    // Treats the agent as a character, with full health while nothing is known about it.
    kGmStatusIsCharacter = 0x100000,
};
constexpr uint32_t kGmStatusBecameTarget = 6;  // a notification in towns: the agent is the new target; data: always 1

constexpr CtlMessage<void(AgentId)> GmAgentStatusSetAgent{64};
constexpr CtlMessage<void(bool)> GmAgentStatusSetActive{65};      // false: greyed, and no longer updated
constexpr CtlMessage<void(uint32_t)> GmAgentStatusSetPlayer{66};  // by player number
constexpr CtlMessage<void(bool)> GmAgentStatusSetSelected{67};
constexpr CtlMessage<void(CodedString)> GmAgentStatusSetName{68};
constexpr CtlMessage<void(GmProfessions)> GmAgentStatusSetProfessions{69};

// Only the icons for the agent's conditions and combo state. Creation parameter: the agent, or 0.
FrameProcedure GmAgentConditionsProc;
constexpr CtlMessage<void(AgentId)> GmAgentConditionsSetAgent{64};

// What a bar shows: an agent's health or energy.
struct GmBarReading {
    static constexpr uint32_t kFull = 2048;
    bool operator==(const GmBarReading&) const = default;
    uint32_t value = 0;
    uint32_t limit = kFull;  // the highest value that the meter can reach now
    uint32_t points = 0;
    int32_t arrows = 0;  // how fast the value rises; negative: falls
};
GmBarReading GmReadHealth(const AvMeter& meter);
GmBarReading GmReadHealthIgnoringDeepWound(const AvMeter& meter);
GmBarReading GmReadEnergy(const AvMeter& meter);
