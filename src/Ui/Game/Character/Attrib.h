// A character's attributes, experience, titles and standings.
#pragma once

#include "Client/Char/ChCliProgress.h"
#include "Engine/Controls/CtlApi.h"

// The window about the player's character: level, experience, titles and standings, but no attributes.
FrameProcedure CharacterProgressProc;

// An agent's attributes, with buttons that raise and lower their ranks.
FrameProcedure AttribListProc;
constexpr uint32_t kAttribListHasNoBorder = 0x400;  // a style: no panel behind the list
constexpr CtlMessage<void(AgentId)> AttribListSetAgent{64};

// Pages of the window about the player's character.
FrameProcedure AttribTitlesProc;
FrameProcedure AttribStandingsProc;

struct AttribProgress {
    uint32_t value, maximum;
    bool operator==(const AttribProgress&) const = default;
};
AttribProgress AttribTitleProgress(const ChCliTitleTrack& track);  // progress towards the next tier
