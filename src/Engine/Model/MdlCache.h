// Caches the records of loaded files, by name. A record stays for a while after its last user has released it.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "Base/rtl/Hash.h"
#include "Base/rtl/Time.h"

template <class Record>
class MdlCache {
public:
    // Returns the record of a file. A new record is empty except for its name.
    std::shared_ptr<Record> Get(const char16_t* name, bool& isNew) {
        std::shared_ptr<Entry>& entry = m_entries[name];
        if (!entry) entry = std::make_shared<Entry>();
        std::shared_ptr<Record> record = entry->held.lock();
        isNew = !record && !entry->idle;
        if (record) return record;
        if (isNew) {
            entry->idle = std::make_unique<Record>();
            entry->idle->name = name;
        }
        // When nobody uses the record any more, it isn't deleted, but goes back to its entry, if that still exists.
        record = {entry->idle.release(), [weak = std::weak_ptr(entry)](Record* released) {
                      std::unique_ptr<Record> unused(released);
                      if (const std::shared_ptr<Entry> home = weak.lock()) {
                          home->idle = std::move(unused);
                          home->idleSince = TimeGetMs();
                      }
                  }};
        entry->held = record;
        return record;
    }
    bool Has(const char16_t* name) const { return m_entries.contains(name); }
    // Lets the next Get make a new record. The old one stays only as long as somebody uses it.
    void Forget(const char16_t* name) { m_entries.erase(name); }

    void Sweep() {
        constexpr int32_t kIdleMs = 1000;
        const uint32_t now = TimeGetMs();
        RemoveIdle([&](const Entry& entry) { return int32_t(now - entry.idleSince) > kIdleMs; });
    }
    void Flush() {
        // Repeated, because removing a record may release others that it used.
        while (RemoveIdle([](const Entry&) { return true; })) {
        }
    }

private:
    struct Entry {
        std::weak_ptr<Record> held;    // the record while it is in use
        std::unique_ptr<Record> idle;  // the record while nobody uses it
        uint32_t idleSince = 0;
    };
    struct IgnoringCase {
        size_t operator()(const std::u16string& name) const {
            return HashTraits<const char16_t*>::Compute(name.c_str());
        }
        bool operator()(const std::u16string& a, const std::u16string& b) const {
            return HashTraits<const char16_t*>::Equal(a.c_str(), b.c_str());
        }
    };

    template <class Condition>
    size_t RemoveIdle(Condition condition) {
        return std::erase_if(m_entries, [&](const auto& e) { return e.second->idle && condition(*e.second); });
    }

    std::unordered_map<std::u16string, std::shared_ptr<Entry>, IgnoringCase, IgnoringCase> m_entries;
};
