// The windows in which the player meets others: their talk, the target, and the blows that one takes.
#pragma once

#include "Engine/Agent/Agent.h"
#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

// A talk with a character or an object, which takes one answer. The create parameter points to a ChCliSpeech.
FrameProcedure GmNpcProc;

FrameProcedure GmAgentSelectionProc;  // the target, and its health
FrameProcedure GmDmgMonitorProc;      // the skills that have just hurt

// These two are children of a UiFrameQueue.
FrameProcedure GmNoticeListProc;  // the server's notices
// A line that somebody speaks, with a portrait. The create parameter points to a ChCliBlurb.
FrameProcedure GmAgentDialogueProc;
constexpr uint32_t kGmDialogueFacesLeft = 0x400;  // a style: the portrait is at the right

// For developers: what each agent plays.
struct GmAnimRow {
    AgentId agent;
    CodedString name, sequence, animation;
};
constexpr UiEventCode<GmAnimRow> kGmAnimPlays{0x10000015};
constexpr UiEventCode<AgentId> kGmAnimAgentGone{0x10000016};
FrameProcedure GmAnimProc;
constexpr CtlMessage<void(GmAnimRow)> GmAnimShow{64};
