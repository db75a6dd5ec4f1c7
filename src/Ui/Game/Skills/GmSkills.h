// The windows in which the player chooses, uses and watches skills, and the bar of weapon sets. GmEffect.h has the
// effects.
#pragma once

#include "Engine/Agent/Agent.h"
#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrMouse.h"

// A bar with the eight skills of the player's character or of a hero.
FrameProcedure GmSkBarProc;
enum GmSkBarStyle : uint32_t {
    kSkBarAlwaysHasTips = 0x400,
    // In towns, a click opens the deck builder, and the bar is dim while the deck builder is open.
    kSkBarOpensDeck = 0x800,
    kSkBarIsActive = 0x1000,  // in the field, a click uses the skill
    kSkBarHasBackground = 0x2000,
    kSkBarIsOneRow = 0x4000,
};
constexpr CtlMessage<Vec2()> SkBarGetCellSize{64};
constexpr CtlMessage<void(AgentId)> SkBarSetAgent{65};

// Returns a GmDropAnswer. Meant for places that remove a skill from its bar if the skill is dropped there.
uint32_t GmSkAcceptTakingOff(const FrameDragMsg& drag);

// Uses a skill of the player's character. Its target is the first of these that suits the skill: the selected target,
// the character itself, or the automatic target.
void GmSkUseSkillSlot(AgentId agent, uint32_t slot);

FrameProcedure GmSkWarmupProc;        // shows the skills that the player's character is activating
FrameProcedure GmSkMonitorGroupProc;  // shows the skills that the target is activating

FrameProcedure GmWeaponBarProc;
constexpr CtlMessage<void(uint32_t)> WeaponBarSelect{64};
constexpr CtlMessage<void(bool)> WeaponBarCycle{65};  // true: selects the next set; false: selects the previous one

// The create parameter is null, or points to the AgentId with which the window begins.
FrameProcedure GmDeckBuilderProc;
// The agent that the deck builder shows. 0: the deck builder has closed.
constexpr UiEventCode<AgentId> kGmDeckBuilderShows{0x10000189};
constexpr UiEventCode<void, AgentId> kGmQueryDeckBuilder{0x1000018A};

// The server opens these dialogs. The create parameter points to the record of the notice that asks for the dialog.
FrameProcedure GmSkTomeProc;
FrameProcedure GmSkPlaceProc;
FrameProcedure GmSkCaptureProc;
