// A table of records with small numbers. Either the server chooses a record's number (Put), or the table does
// (AddAndNumber). Records keep their addresses.
//
//     for (uint32_t cursor = 0; Member* member = members.Next(cursor);) ...
#pragma once

#include <memory>
#include <vector>

#include "Base/rtl/Types.h"

template <class T>
class SlotTable {
public:
    uint32_t End() const { return uint32_t(m_slots.size()); }  // all slots in use are below this
    T* Get(uint32_t slot) const { return slot < End() ? m_slots[slot].get() : nullptr; }

    // A record that is already in the slot keeps its address, and gets the new contents.
    T& Put(uint32_t slot, T record) {
        if (T* old = Get(slot)) {
            *old = std::move(record);
            return *old;
        }
        if (slot >= End()) m_slots.resize(slot + size_t(1));
        m_slots[slot] = std::make_unique<T>(std::move(record));
        return *m_slots[slot];
    }
    void Erase(uint32_t slot) { m_slots[slot].reset(); }  // for records from Put

    // Whether AddAndNumber may take another record: in a freed slot, or because there are fewer than `most`. Slot 0
    // doesn't count.
    bool HasRoom(uint32_t most = 0x10000) const { return !m_freed.empty() || End() <= most; }
    // Stores the record in a free slot, and the slot's index in `number`. The slot that was freed last is reused first.
    // Slot 0 is never used.
    T& AddAndNumber(T record, uint32_t T::*number) {
        const uint32_t slot = m_freed.empty() ? std::max(End(), 1u) : m_freed.back();
        record.*number = slot;
        if (!m_freed.empty()) m_freed.pop_back();
        return Put(slot, std::move(record));
    }
    // For records from AddAndNumber, which may use the slot again.
    void EraseForReuse(uint32_t slot) {
        Erase(slot);
        m_freed.push_back(slot);
    }
    void Clear() { *this = {}; }

    // Returns the first record from `cursor` on, and moves `cursor` past it. Null: there are no more.
    T* Next(uint32_t& cursor) const {
        while (cursor < End())
            if (T* record = m_slots[cursor++].get()) return record;
        return nullptr;
    }
    template <class Test>
    T* Find(Test test) const {
        for (const auto& record : m_slots)
            if (record && test(*record)) return record.get();
        return nullptr;
    }
    template <class Test>
    uint32_t Count(Test test) const {
        uint32_t count = 0;
        for (const auto& record : m_slots)
            if (record && test(*record)) ++count;
        return count;
    }

private:
    std::vector<std::unique_ptr<T>> m_slots;
    std::vector<uint32_t> m_freed;
};
