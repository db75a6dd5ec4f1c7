// What the interface keeps from its start to its end, whichever screen is shown.
#pragma once

#include "Net/Client/Gc.h"
#include "Settings/StartupOptions.h"

struct UiContext {
    StartupOptionsBlock options;
    GcId account = {}, character = {};  // that logged in last, and that played last
    uint32_t loginMinute = 0, noticeMinute = 0;
};

void UiContextCreate(const StartupOptionsBlock& options);  // with those of the windows
void UiContextDestroy();
UiContext& UiContextGet();
// What was kept for another one goes.
void UiContextSetSession(const GcId& account);
void UiContextSetCharacter(const GcId& character);
