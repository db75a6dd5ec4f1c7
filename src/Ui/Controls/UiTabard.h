// A guild's cape, lying flat and twice as high as wide. The mouse doesn't see it.
#pragma once

#include "Client/Guild/GuCli.h"
#include "Engine/Controls/CtlApi.h"

struct UiTabard {
    uint32_t team = 0;                // its colours take the place of the guild's
    const GuildCape* cape = nullptr;  // without both, nothing is shown
};
FrameProcedure UiTabardProc;  // create parameter: a UiTabard*, or nothing
enum UiTabardStyle : uint32_t {
    kUiTabardIsOwn = 0x400,  // it follows the cape of the player's guild
    kUiTabardIsFine = 0x800,
    kUiTabardHasFolds = 0x1000,
};
constexpr CtlMessage<void(UiTabard)> UiTabardSet{64};
