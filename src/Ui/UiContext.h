// What the interface keeps from its start to its end, whichever screen is shown.
#pragma once

#include "Net/Client/Gc.h"
#include "Settings/StartupOptions.h"

struct UiContext {
    StartupOptionsBlock options;
    GcId account = {};  // that logged in last
    uint32_t loginMinute = 0, noticeMinute = 0;
};

void UiContextCreate(const StartupOptionsBlock& options);  // with those of the windows
void UiContextDestroy();
UiContext& UiContextGet();
void UiContextSetSession(const GcId& account);  // what was kept for another one goes
