// A character's attributes, experience, titles and standings.
#pragma once

#include "Client/Char/ChCliProgress.h"
#include "Engine/Controls/CtlApi.h"

// The window that describes the player's character.
FrameProcedure AttribFrameProc;

// A list of an agent's attributes, with buttons that raise and lower the rank of each attribute.
FrameProcedure AttribListProc;
constexpr uint32_t kAttribListIsBare = 0x400;  // a style: no panel behind the list
constexpr CtlMessage<void(AgentId)> AttribListSetAgent{64};

// Two pages of the window that AttribFrameProc shows.
FrameProcedure AttribTitlesProc;
FrameProcedure AttribStandingsProc;

struct AttribProgress {
    uint32_t value, maximum;
    bool operator==(const AttribProgress&) const = default;
};
AttribProgress AttribTitleProgress(const ChCliTitleTrack& track);  // progress towards the next tier
