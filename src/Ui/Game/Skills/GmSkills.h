// The windows in which skills are chosen, used and watched, and the bar of weapon sets. Effects: GmEffect.h.
#pragma once

#include "Engine/Agent/Agent.h"
#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrMouse.h"

// The eight skills of the own character or of a hero.
FrameProcedure GmSkBarProc;
enum GmSkBarStyle : uint32_t {
    kSkBarAlwaysHasTips = 0x400,
    kSkBarOpensDeck = 0x800,  // in towns: with a click; and it is dim while the deck builder is open
    kSkBarIsActive = 0x1000,  // in the field a click uses the skill
    kSkBarHasBackground = 0x2000,
    kSkBarIsOneRow = 0x4000,
};
constexpr CtlMessage<Vec2()> SkBarGetCellSize{64};
constexpr CtlMessage<void(AgentId)> SkBarSetAgent{65};

uint32_t GmSkAcceptTakingOff(const FrameDragMsg& drag);  // the answer of places where a skill leaves its bar

// Of the own character: on the chosen target, on itself or on the automatic target, whichever the skill takes first.
void GmSkUseSkillSlot(AgentId agent, uint32_t slot);

FrameProcedure GmSkWarmupProc;        // the own character's activations,
FrameProcedure GmSkMonitorGroupProc;  // and those of the target

FrameProcedure GmWeaponBarProc;
constexpr CtlMessage<void(uint32_t)> WeaponBarSelect{64};
constexpr CtlMessage<void(bool)> WeaponBarCycle{65};  // true: forward

// Create parameter: an AgentId*, whom to begin with; or nothing.
FrameProcedure GmDeckBuilderProc;
constexpr UiEventCode<AgentId> kGmDeckBuilderShows{0x10000189};  // 0: it has closed
constexpr UiEventCode<void, AgentId> kGmQueryDeckBuilder{0x1000018A};

// Dialogs that the server opens. Their create parameters point to the records of the notices that tell so.
FrameProcedure GmSkTomeProc;
FrameProcedure GmSkPlaceProc;
FrameProcedure GmSkCaptureProc;
