// Notifications for the owners of agents. They wait in a queue while agents are updated, and are delivered afterwards.
#pragma once

#include <vector>

#include "Client/Agent/Agent.h"

class AgAgent;
struct AgWorld;

class AgNotify {
public:
    explicit AgNotify(AgWorld& world) : m_world(world) {}

    void Register(AgentId id, AgOwner owner);
    void* RecordOf(AgentId id) const { return m_owners[id].record; }

    // Queues a notification, unless one of the agents has been removed.
    void Post(AgNotifyCode code, const AgAgent& agent, const AgAgent* other = nullptr, uint32_t parameter = 0);
    void DeliverQueued();      // notifications that the handlers post wait for the next call
    void DeliverUntilEmpty();  // also delivers what the handlers post

private:
    AgWorld& m_world;
    std::vector<AgOwner> m_owners;
    std::vector<AgNotifyRecord> m_queue;
    bool m_isDelivering = false;
};
