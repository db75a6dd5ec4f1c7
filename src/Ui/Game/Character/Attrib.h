// What a character is and has achieved: its attributes, experience, titles and standings.
#pragma once

#include "Client/Char/ChCliProgress.h"
#include "Engine/Controls/CtlApi.h"

// The window about the own character.
UserWord AttribFrameProc(const FrameMsg& msg, void* data, void* result);

// An agent's attributes, with buttons that raise and lower their ranks.
UserWord AttribListProc(const FrameMsg& msg, void* data, void* result);
constexpr uint32_t kAttribListIsBare = 0x400;  // a style: without a panel behind it
constexpr CtlMessage<void(AgentId)> AttribListSetAgent{64};

// Two of the window's pages.
UserWord AttribTitlesProc(const FrameMsg& msg, void* data, void* result);
UserWord AttribStandingsProc(const FrameMsg& msg, void* data, void* result);

struct AttribProgress {
    uint32_t value, maximum;
    bool operator==(const AttribProgress&) const = default;
};
AttribProgress AttribTitleProgress(const ChCliTitleTrack& track);  // towards its next title
bool AttribTitleComesAfter(const ChCliTitleTrack& a, const ChCliTitleTrack& b);
