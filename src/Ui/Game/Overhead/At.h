// Overhead frames: names, party markers, numbers and speech that follow agents across the screen. They are children of
// the game view, and are hidden while their agent is out of sight.
//
//     const AtSpeech speech = {agent, text};
//     FrameCreate(view, 0, id, AtCreateMonolog, UserWord(&speech));
//
// Names, markers and bubbles stack up where they would cover each other. Floating numbers and texts step aside when
// they appear. Like bubbles, they destroy their own frame when their time is up.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "View/Stage/AvNotices.h"

void AtStartup();
void AtShutdown();  // destroys the remaining overhead frames
void AtUpdate();    // call this once per rendered frame, with the camera on the transform stacks

// The creation parameter points to the record that is named behind each procedure, or declared above it.
FrameProcedure AtCreateName;  // AvNamePlate
constexpr CtlMessage<void(AvNamePlate)> AtNameChange{0x1000001C};

struct AtPartyMarker {
    uint32_t player;
    uint32_t count;  // members of the player's party; below 2, the player's professions are shown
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
    bool cutsLongText = false;
};
FrameProcedure AtCreateMonolog;
