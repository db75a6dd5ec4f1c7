// The bridge from the windows to the events.
#pragma once

#include "Engine/Event/EvtQueue.h"
#include "Platform/OsInput.h"

void EvtPumpWindowMessages(EvtQueue& events);  // all input that waits becomes events
void EvtOsInputToEvents(const OsInputRecord& record, EvtQueue& events);
void EvtOsTrack(const EvtRecord& event);  // keeps the state that EvtInput.h tells
