// The data of the agent world, for its own files, its tests and its viewer.
#pragma once

#include <array>
#include <memory>

#include "Base/rtl/Prop.h"
#include "Engine/Agent/AgNotify.h"
#include "Engine/Agent/AgTrack.h"

struct AgView {
    AgWorld& world;
    const bool isClient;
    AgTimer timer;
    AgMap everybody;
    AgMap obstacles;  // the agents that can stop others
    // Indexed by id; removed agents stay here until their owners have been notified.
    std::vector<std::unique_ptr<AgAgent>> agents;

    AgAgent* FindEvenRemoved(AgentId id) const { return id < agents.size() ? agents[id].get() : nullptr; }
    AgAgent* Find(AgentId id) const {
        AgAgent* agent = FindEvenRemoved(id);
        return agent && !agent->IsRemoved() ? agent : nullptr;
    }
    AgAgent& operator[](AgentId id) const {
        EdCheck(FindEvenRemoved(id));
        return *agents[id];
    }
};

// The speed of the client view's clock. This clock runs a little faster or slower, to stay just behind the server's. If
// no ticks come from the server, the clock slows down until it stops.
struct AgPace {
    int32_t behindMs = 0;  // how far the client view was behind the server view at the last tick
    uint32_t sinceTickMs = 0;
    uint32_t remainder = 0;   // elapsed time that is still to be used, in 32nds of a ms
    double fractionMs = 0;    // the part of the frame time that doesn't make a whole ms yet
    bool wasStalled = false;  // ticks were missing in the previous frame; the server is told whenever this changes

    uint32_t Scale(uint32_t elapsedMs);
};

struct AgWorld {
    AgView server = {*this, false}, client = {*this, true};
    AgNotify notify{*this};
    AgTracks tracks{*this};
    AgPace pace;
    std::array<AgKindCreator, uint32_t(AgKind::kLast) + 1> creators = {};
    Vec4 bounds = {};
    uint32_t agentCount = 0;
    bool isResyncRequested = false;

    Vec2 Clamp(Vec2 point) const;
    void Create(AgAgentState state, AgKindEntry owner);
    void Delete(AgentId id);
    void Advance(AgView& view, uint32_t ms);
    void Tick(uint32_t elapsedMs);
    void SetClock(uint32_t now);
};

inline AgWorld& AgGetWorld() { return *reinterpret_cast<AgWorld*>(PropGet(kPropAgents)); }

void AgMsgRegister();
void AgSendStalled(bool isStalled);
