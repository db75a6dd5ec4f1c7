// Small integer ids for objects. Other modules keep an id instead of a pointer, and every look-up checks it. Freed ids
// are used again, the latest first. Id 0 is the null id.
#pragma once

#include "Base/rtl/Array.h"

template <class T>
class IdMgr {
public:
    IdMgr() { m_slots.Add(nullptr); }

    uint32_t Add(T* object) {
        EdCheck(object);
        if (m_freed.IsEmpty()) {
            m_slots.Add(object);
            return m_slots.Count() - 1;
        }
        uint32_t id = m_freed.Last();
        m_freed.RemoveLast();
        m_slots[id] = object;
        return id;
    }
    T* Get(uint32_t id) const {  // null for id 0; a freed or unknown id is fatal
        T* object = m_slots[id];
        EdCheck(object || id == 0);
        return object;
    }
    bool IsTaken(uint32_t id) const { return id < m_slots.Count() && m_slots[id]; }
    // Puts another object behind an id that is in use.
    void Replace(uint32_t id, T* object) {
        EdCheck(object && Get(id));
        m_slots[id] = object;
    }
    void Free(uint32_t id) {
        EdCheck(Get(id));
        m_slots[id] = nullptr;
        m_freed.Add(id);
    }

private:
    Array<T*> m_slots = Array<T*>(64);              // index = id; slot 0 stays null
    Array<uint32_t> m_freed = Array<uint32_t>(64);  // a stack
};
