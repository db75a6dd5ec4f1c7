// Views that log each call, and leave it to the test when deferred callbacks run.
#pragma once

#include <cxxabi.h>

#include <cstring>
#include <sstream>
#include <utility>

#include "Client/AgentViews.h"

class NotingViews : public AgentViews {
public:
    NotingViews() { SetViews(this); }
    ~NotingViews() override { SetViews(nullptr); }

    std::string Take() { return std::exchange(m_log, {}).str(); }
    std::vector<void (*)()> deferred;

private:
    void Note(const char* what, const auto&... values) {
        m_log << what;
        ((m_log << ' ' << values), ...);
        m_log << "; ";
    }
    // Logs the record's type and its members.
    void NoteRecord(AgentId agent, const auto& any) {
        std::visit(
            [&]<class Record>(const Record& record) {
                char* type = abi::__cxa_demangle(typeid(Record).name(), nullptr, nullptr, nullptr);
                const char* name = strrchr(type, ':') + 1;
                if constexpr (std::is_same_v<Record, AvEffect::Aura>)
                    Note(name, agent, record.aura, record.isOn);
                else if constexpr (std::is_same_v<Record, AvEffect::MeterChange>)
                    Note(name, agent, record.source, record.meter, record.delta, record.skill);
                else if constexpr (std::is_same_v<Record, AvAction::Animate>)
                    Note(name, agent, record.sequence, record.flags, record.variant);
                else if constexpr (requires { record.viewSlot; })
                    Note(name, agent, record.viewSlot);
                else if constexpr (requires { record.grade; })
                    Note(name, agent, record.sequence, record.grade);
                else
                    Note(name, agent);
                free(type);
            },
            any);
    }

    void AvCreateCharacter(AgentId agent, uint32_t) override { Note("Create", agent); }
    void AvDestroyCharacter(AgentId agent) override { Note("Destroy", agent); }
    void AvSetLevel(AgentId agent, uint32_t level) override { Note("Level", agent, level); }
    void AvSetControlledAgent(AgentId agent) override { Note("Follow", agent); }
    void AvQueueCharAction(AgentId agent, const AvCharAction& action) override { NoteRecord(agent, action); }
    void AvQueueCharEffect(AgentId agent, const AvCharEffect& effect) override { NoteRecord(agent, effect); }
    void AvQueueCharEffectOrRecord(AgentId agent, const AvCharChange& change) override { NoteRecord(agent, change); }
    void AvDefer(void (*callback)()) override { deferred.push_back(callback); }
    void AvCreateGadget(AgentId agent, uint32_t type) override { Note("CreateGadget", agent, type); }
    void AvDestroyGadget(AgentId agent) override { Note("DestroyGadget", agent); }
    void AvGadgetPlayActivate(AgentId agent, uint32_t) override { Note("Activate", agent); }
    void AvGadgetPlayIdle(AgentId agent, uint32_t) override { Note("Idle", agent); }
    void AvGadgetSetUntargetable(AgentId agent, bool is) override { Note("Untargetable", agent, is); }

    std::ostringstream m_log;
};
