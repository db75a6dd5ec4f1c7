#include "Client/Agent/AgNotify.h"

#include <utility>

#include "Client/Agent/AgWorld.h"

void AgNotify::Register(AgentId id, AgOwner owner) {
    EdCheck(id && owner.handler);
    if (id >= m_owners.size()) m_owners.resize(id + 1);
    m_owners[id] = owner;
}

void AgNotify::Post(AgNotifyCode code, const AgAgent& agent, const AgAgent* other, uint32_t parameter) {
    AgentId id = agent.State().id;
    if (!m_world.server.Find(id)) return;
    AgNotifyRecord notification = {code, id, agent.State().kind, RecordOf(id)};
    notification.parameter = parameter;
    if (other) {
        notification.other = other->State().id;
        if (!m_world.server.Find(notification.other)) return;
        notification.otherKind = other->State().kind;
        notification.otherRecord = RecordOf(notification.other);
    }
    m_queue.push_back(notification);
}

void AgNotify::DeliverQueued() {
    if (m_queue.empty() || std::exchange(m_isDelivering, true)) return;
    for (const AgNotifyRecord& notification : std::exchange(m_queue, {})) {
        m_owners[notification.agent].handler(notification);
        if (notification.code != AgNotifyCode::kRemoved) continue;
        m_owners[notification.agent] = {};
        m_world.Delete(notification.agent);
    }
    m_isDelivering = false;
}

void AgNotify::DeliverUntilEmpty() {
    while (!m_queue.empty() && !m_isDelivering) DeliverQueued();
}
