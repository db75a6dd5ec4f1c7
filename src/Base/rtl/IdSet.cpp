#include "Base/rtl/IdSet.h"

#include <bit>

void IdSet::Reserve(uint32_t count) {
    if (m_count) return;
    m_slots.Clear();
    m_slots.SetCount(std::bit_ceil(2 * count));
}

bool IdSet::Insert(uint32_t id) {
    if (!id) return false;
    uint32_t& slot = m_slots[SlotOf(id)];
    if (slot == id) return false;
    // One slot must stay empty, because every search for a missing id ends at an empty slot.
    EdCheck(m_count + 1 < m_slots.Count());
    slot = id;
    ++m_count;
    return true;
}

void IdSet::InsertMany(std::span<const uint32_t> ids) {
    const bool fits = 3 * (m_count + ids.size()) < 2 * size_t(m_slots.Count());  // leaves a third of the slots empty
    if (fits) {
        for (uint32_t id : ids) Insert(id);
        return;
    }
    Array<uint32_t> all;
    all.Reserve(m_count + uint32_t(ids.size()));
    for (uint32_t id : m_slots)
        if (id) all.Add(id);
    all.Append(ids);
    Assign(all);
}

void IdSet::Assign(std::span<const uint32_t> ids) {
    m_count = 0;  // first of all, because Reserve does nothing if the set holds ids
    Reserve(uint32_t(ids.size()));
    for (uint32_t id : ids) Insert(id);
}

bool IdSet::Contains(uint32_t id) const { return m_count && id && m_slots[SlotOf(id)] == id; }

void IdSet::Clear() {
    m_count = 0;
    MemZero(m_slots.Data(), m_slots.Count() * sizeof(uint32_t));
}

// Returns the slot that holds the id, or the empty slot where it would go.
uint32_t IdSet::SlotOf(uint32_t id) const {
    uint32_t mask = m_slots.Count() - 1;
    uint32_t slot = id & mask;
    while (m_slots[slot] && m_slots[slot] != id) slot = (slot + 1) & mask;
    return slot;
}
