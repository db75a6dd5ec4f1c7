// Windows about other agents: conversations, the target, and the skills that have hurt the player.
#pragma once

#include "Client/Agent/Agent.h"
#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

// A conversation with a character or an object. The player picks one answer. The creation parameter points to a
// ChCliDialogueSpeech.
FrameProcedure GmConversationProc;

FrameProcedure GmTargetProc;      // the target, and its health
FrameProcedure GmDmgMonitorProc;  // the skills that have just hurt the player

// GmServerNoticesProc and GmDialogueLineProc are children of a UiFrameQueue.
FrameProcedure GmServerNoticesProc;  // the server's notices
// A line that somebody speaks, with a portrait. The creation parameter points to a ChCliBlurb.
FrameProcedure GmDialogueLineProc;
constexpr uint32_t kGmDialogueFacesLeft = 0x400;  // a style: the portrait is on the right

// For developers: the animation that each agent plays.
struct GmAnimRow {
    AgentId agent;
    CodedString name, sequence, animation;
};
constexpr UiEventCode<GmAnimRow> kGmAnimStarted{0x10000015};
constexpr UiEventCode<AgentId> kGmAnimAgentGone{0x10000016};
FrameProcedure GmAnimProc;
constexpr CtlMessage<void(GmAnimRow)> GmAnimShow{64};  // for the row whose notice opened the window
