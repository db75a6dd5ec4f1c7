// A set of 32-bit ids: a hash table with open addressing. 0 marks an empty slot, so it can't be in the set.
#pragma once

#include <span>

#include "Base/rtl/Array.h"

class IdSet {
public:
    uint32_t Count() const { return m_count; }
    uint32_t SlotCount() const { return m_slots.Count(); }

    void Reserve(uint32_t count);  // does nothing once the set holds ids, so call this before the first Insert
    bool Insert(uint32_t id);      // false: it is 0, or the set had it already
    void InsertMany(std::span<const uint32_t> ids);  // makes room for all of them first
    void Assign(std::span<const uint32_t> ids);
    bool Contains(uint32_t id) const;
    void Clear();  // keeps the memory

private:
    uint32_t SlotOf(uint32_t id) const;

    Array<uint32_t> m_slots;  // their number is a power of two
    uint32_t m_count = 0;
};
