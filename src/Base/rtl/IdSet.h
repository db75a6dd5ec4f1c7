// A set of 32-bit ids: a hash table with open addressing. The set can't contain the id 0, which marks an empty slot.
#pragma once

#include <span>

#include "Base/rtl/Array.h"

class IdSet {
public:
    uint32_t Count() const { return m_count; }
    uint32_t SlotCount() const { return m_slots.Count(); }

    void Reserve(uint32_t count);  // call this before the first Insert; it does nothing when the set already has ids
    bool Insert(uint32_t id);      // false: the set already had the id
    void InsertMany(std::span<const uint32_t> ids);  // makes room for all these ids first
    void Assign(std::span<const uint32_t> ids);
    bool Contains(uint32_t id) const;
    void Clear();  // keeps the memory

private:
    uint32_t SlotOf(uint32_t id) const;

    Array<uint32_t> m_slots;  // the number of slots is a power of two
    uint32_t m_count = 0;
};
