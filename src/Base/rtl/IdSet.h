// A set of 32-bit ids in one open table. Id 0 marks an empty place and is never held.
#pragma once

#include <span>

#include "Base/rtl/Array.h"

class IdSet {
public:
    uint32_t Count() const { return m_count; }
    uint32_t SlotCount() const { return m_slots.Count(); }

    void Reserve(uint32_t count);                    // before the first Insert; a set that holds ids ignores it
    bool Insert(uint32_t id);                        // false when it was there
    void InsertMany(std::span<const uint32_t> ids);  // makes room itself
    void Assign(std::span<const uint32_t> ids);
    bool Contains(uint32_t id) const;
    void Clear();  // keeps the room

private:
    uint32_t SlotOf(uint32_t id) const;

    Array<uint32_t> m_slots;  // a power of two
    uint32_t m_count = 0;
};
