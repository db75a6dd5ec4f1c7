// A guild's cape, spread out flat. It is twice as tall as wide, and ignores the mouse.
#pragma once

#include "Client/Guild/GuCli.h"
#include "Engine/Controls/CtlApi.h"

struct UiTabard {
    uint32_t team = 0;                // 0: none; otherwise its colours replace those of the guild
    const GuildCape* cape = nullptr;  // without a cape and a team, nothing is shown
};
FrameProcedure UiTabardProc;  // creation parameter: a UiTabard*, or nothing
enum UiTabardStyle : uint32_t {
    kUiTabardIsOwn = 0x400,  // always shows the cape of the player's guild
    kUiTabardIsFine = 0x800,
    kUiTabardHasFolds = 0x1000,
};
constexpr CtlMessage<void(UiTabard)> UiTabardSet{64};
