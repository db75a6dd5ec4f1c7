// Overhead frames: names, party markers, numbers and speech that follow agents over the screen. They are children of
// the game view, and hide while their agent is out of sight.
//
//     const AtSpeech speech = {agent, text};
//     FrameCreate(view, 0, id, AtCreateMonolog, UserWord(&speech));
//
// Names, markers and bubbles stack up where they would cover each other. What floats steps aside when it appears, and
// destroys its own frame when its time is up, as a bubble does.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "View/Stage/AvNotices.h"

void AtStartup();
void AtShutdown();  // those that are left go
void AtUpdate();    // once a frame, with the camera on the transform stacks

// Each create parameter points to the record that is named.
FrameProcedure AtCreateName;  // AvNamePlate
constexpr CtlMessage<void(AvNamePlate)> AtNameChange{0x1000001C};

struct AtPartyMarker {
    uint32_t player;
    uint32_t count;  // of its party; below 2 the player's name is shown
    GrArgb color;
};
FrameProcedure AtCreateParty;

FrameProcedure AtCreateFloat;        // AvFloatingText
FrameProcedure AtCreateModelNumber;  // AvModelFloat
FrameProcedure AtCreateModelText;    // AvModelFloat

struct AtSpeech {
    AgentId agent;
    CodedString text;
    uint32_t ms = 0;  // 0: as long as it takes to read
    bool isShort = false;
};
FrameProcedure AtCreateMonolog;
