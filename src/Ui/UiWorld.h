// The map that the screens stand in front of: how it comes and goes, and what the login server learns of the character
// in it.
#pragma once

#include "Client/Mission/MsCli.h"
#include "Ui/Characters/UiChSummary.h"

bool UiWorldLoad(const MsMapLoad& load);  // and draws it to all sides, so that the first pictures are quick
void UiWorldUnload();                     // also without one

// Brings the summary up to date with the own character, and sends it if that has changed it. kMapNone: the character
// stays where it is.
void UiWorldSendSummary(UiChSummary& summary, uint32_t map, uint32_t serverValue);
