// Turns the windows' input into events.
#pragma once

#include "Engine/Event/EvtQueue.h"
#include "Platform/OsInput.h"

void EvtPumpWindowMessages(EvtQueue& events);  // turns all waiting input into events
void EvtOsInputToEvents(const OsInputRecord& record, EvtQueue& events);
void EvtOsTrack(const EvtRecord& event);  // updates the state that the functions of EvtInput.h return
