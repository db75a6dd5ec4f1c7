// Overhead frames: names, party markers, numbers and speech that follow agents across the screen. The frames are
// children of the game view. A frame is hidden while its agent is out of sight.
//
//     const AtSpeech speech = {agent, text};
//     FrameCreate(view, 0, id, AtCreateMonolog, UserWord(&speech));
//
// Names, markers and bubbles stack up where they would cover each other. Floating numbers and texts step aside when
// they appear. Bubbles, floating numbers and floating texts destroy their own frames when their time is up.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "View/Stage/AvNotices.h"

void AtStartup();
void AtShutdown();  // destroys the remaining overhead frames
void AtUpdate();    // call this for each rendered picture, with the camera on the transform stacks

// The create parameter points to a record. Its type is named behind the procedure, or declared above the procedure.
FrameProcedure AtCreateName;  // shows an AvNamePlate
constexpr CtlMessage<void(AvNamePlate)> AtNameChange{0x1000001C};

struct AtPartyMarker {
    uint32_t player;
    uint32_t count;  // the number of players in the party; below 2, the marker shows the player's professions
    GrArgb color;
};
FrameProcedure AtCreateParty;

FrameProcedure AtCreateFloat;        // shows an AvFloatingText
FrameProcedure AtCreateModelNumber;  // shows the number of an AvModelFloat
FrameProcedure AtCreateModelText;    // shows the text of an AvModelFloat

struct AtSpeech {
    AgentId agent;
    CodedString text;
    uint32_t ms = 0;       // how long the speech stays; 0: as long as it takes to read it
    bool isShort = false;  // whether a long text is cut
};
FrameProcedure AtCreateMonolog;
