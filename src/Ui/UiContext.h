// What the interface remembers while the program runs, whichever screen is shown.
#pragma once

#include "Net/Client/Gc.h"
#include "Settings/StartupOptions.h"

struct UiContext {
    StartupOptionsBlock options;
    GcId account = {}, character = {};  // the last account that logged in, and the last character that played
    // When the player logged in, and was last told how long they have been playing. Both are values of TimeGetMinutes.
    // They stay the same if the player logs out, and in to the same account again.
    uint32_t loginMinute = 0, noticeMinute = 0;
};

void UiContextCreate(const StartupOptionsBlock& options);  // also creates the windows' GmContext
void UiContextDestroy();
UiContext& UiContextGet();
// These two forget what was kept for the previous account or character.
void UiContextSetSession(const GcId& account);
void UiContextResetIfOtherCharacter(const GcId& character);
