// The windows in which skills are chosen, used and watched, and the bar of weapon sets. Effects: GmEffect.h.
#pragma once

#include "Client/Agent/Agent.h"
#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrMouse.h"

// The eight skills of the player's character or of a hero.
FrameProcedure GmSkBarProc;
enum GmSkBarStyle : uint32_t {
    kSkBarAlwaysHasTips = 0x400,
    kSkBarOpensDeck = 0x800,  // in towns: a click opens the deck builder, and the bar is dim while that is open
    kSkBarIsActive = 0x1000,  // outside towns, a click uses the skill
    kSkBarHasBackground = 0x2000,
    kSkBarIsOneRow = 0x4000,
};
constexpr CtlMessage<Vec2()> SkBarGetCellSize{64};
constexpr CtlMessage<void(AgentId)> SkBarSetAgent{65};

// Answers a drag over a place where players can drop a skill to take it off its bar. Returns a GmDropAnswer.
uint32_t GmSkAnswerDropOffBar(const FrameDragMsg& drag);

// Uses a skill of the player's character: on the selected target, on the character itself or on the automatic target,
// whichever suits the skill first.
void GmSkUseSkillSlot(AgentId agent, uint32_t slot);

FrameProcedure GmSkWarmupProc;        // the skills that the player's character is activating
FrameProcedure GmSkTargetWarmupProc;  // the skills that the target is activating

FrameProcedure GmWeaponBarProc;
constexpr CtlMessage<void(uint32_t)> WeaponBarSelect{64};
constexpr CtlMessage<void(bool)> WeaponBarCycle{65};  // true: forward

// Creation parameter: null, or an AgentId* with the agent to begin with.
FrameProcedure GmDeckBuilderProc;
constexpr UiEventCode<AgentId> kGmDeckBuilderShows{0x10000189};             // 0: it has closed
constexpr UiEventCode<void, AgentId> kGmQueryDeckBuilderAgent{0x1000018A};  // the agent whose skills it shows

// Dialogs that the server opens. The creation parameter points to the record of the notice that asks for the dialog.
FrameProcedure GmSkTomeProc;
FrameProcedure GmSkChoosePlaceProc;
FrameProcedure GmSkCaptureProc;
