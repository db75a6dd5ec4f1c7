// What the interface remembers while the program runs, whichever screen is shown.
#pragma once

#include "Net/Client/Gc.h"
#include "Settings/StartupOptions.h"

struct UiContext {
    StartupOptionsBlock options;
    GcId account = {}, character = {};  // the account that logged in last, and the character that was played last
    // When the player logged in, and when the player was last told about the time played. Both are values of
    // TimeGetMinutes.
    uint32_t loginMinute = 0, noticeMinute = 0;
};

void UiContextCreate(const StartupOptionsBlock& options);  // also creates the windows' GmContext
void UiContextDestroy();
UiContext& UiContextGet();
// These functions forget what was kept for the previous account or character.
void UiContextSetSession(const GcId& account);
void UiContextSetCharacter(const GcId& character);
