// The map behind the game's windows: loads and unloads it, and keeps the login server's summary of the character up to
// date.
#pragma once

#include "Client/Mission/MsCli.h"

// Loads the map, and draws it once in every direction, so that the first pictures that the player sees aren't slow.
// Returns false if the map can't be loaded.
bool UiWorldLoad(const MsMapLoad& load);
void UiWorldUnload();  // works without a map, too

// Updates the character's summary in the account's list, and sends it to the login server if it has changed. `nextMap`
// is where the character goes now, and `serverValue` comes with it. With kMapNone, the character stays where it is, and
// `serverValue` isn't used.
void UiWorldUpdateAndSendSummary(uint32_t nextMap, uint32_t serverValue);
