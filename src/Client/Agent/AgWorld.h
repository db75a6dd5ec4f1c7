// The data of the agent world, for its own files, its tests and its viewer.
#pragma once

#include <array>
#include <memory>

#include "Base/rtl/Prop.h"
#include "Client/Agent/AgNotify.h"
#include "Client/Agent/AgTrack.h"

struct AgView {
    AgWorld& world;
    const bool isClient;
    AgTimer timer;
    AgMap everybody;
    AgMap blockers;                                // the agents that can stop others
    std::vector<std::unique_ptr<AgAgent>> agents;  // by id; removed agents stay until their owners have been notified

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

// The speed of the client view's clock. It runs a little faster or slower, to stay just behind the server's. If the
// server's ticks stop, it slows down until it stops, too.
struct AgClockRate {
    int32_t behindMs = 0;  // at the last tick
    uint32_t sinceTickMs = 0;
    uint32_t remainder = 0;   // in 32nds of a ms
    double fractionMs = 0;    // frame time that isn't a whole ms yet
    bool wasStalled = false;  // in the last frame; the server is told of each change

    uint32_t AdvanceAndScale(uint32_t elapsedMs);
};

struct AgWorld {
    AgView server = {*this, false}, client = {*this, true};
    AgNotify notify{*this};
    AgTracks tracks{*this};
    AgClockRate clockRate;
    std::array<AgKindCreator, uint32_t(AgKind::kLast) + 1> creators = {};
    Vec4 bounds = {};
    uint32_t agentCount = 0;
    bool hasMismatchedPaths = false;  // the server has different ones, so differing positions aren't logged

    Vec2 Clamp(Vec2 point) const;
    void Create(AgAgentState state, AgOwner owner);
    void Delete(AgentId id);
    void AdvanceView(AgView& view, uint32_t ms);
    void OnServerTick(uint32_t elapsedMs);
    void RebaseClocks(uint32_t now);
};

inline AgWorld& AgGetWorld() { return *reinterpret_cast<AgWorld*>(PropGet(kPropAgents)); }

void AgMsgRegister();
void AgSendTicksStalled(bool areStalled);
