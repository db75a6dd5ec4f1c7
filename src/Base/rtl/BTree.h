// An ordered set of small records. Iteration begins at the last record and runs backwards. FindBy searches by a
// criterion of the caller's, such as the best fit.
//
//     int ByOffset(const Extent& key, const Extent& item);  // negative when the key comes first, 0 when they are equal
//     BTree<Extent, ByOffset> extents;
#pragma once

#include <type_traits>

#include "Base/rtl/BTreeIndex.h"
#include "Base/rtl/Pool.h"

template <class T, int (*Compare)(const T& key, const T& item)>
class BTree {
    static_assert(std::is_trivially_destructible_v<T>);  // Clear frees the items without calling their destructors

public:
    using Iter = BTreeIndex::Iter;

    bool IsEmpty() const { return m_index.IsEmpty(); }
    // Adds the item even if there is an equal one.
    void Insert(const T& item) { m_index.Insert(m_items.Alloc(item), CompareItems); }
    void Remove(const T& key) {  // does nothing if the key is absent; fatal if the tree is empty
        if (void* item = m_index.Remove(&key, CompareItems)) m_items.Free(static_cast<T*>(item));
    }
    void Clear() {
        m_index.Clear();
        m_items.FreeAllMemory();
    }

    const T* Find(const T& key) const { return static_cast<const T*>(m_index.Find(&key, CompareItems)); }

    // Searches down the tree, and calls `compare(item)` for items on the way, always in the same order. `compare`
    // returns a negative number if the wanted item comes before `item`, 0 if `item` is the wanted one, and otherwise a
    // positive number. It may also remember the best item so far.
    template <class Wanted>
    const T* FindBy(const Wanted& compare) const {
        auto call = [](const void* wanted, const void* item) -> int {
            return (*static_cast<const Wanted*>(wanted))(*static_cast<const T*>(item));
        };
        return static_cast<const T*>(m_index.Find(&compare, call));
    }

    // Go through the records from the last to the first. Return null at the end. To stop earlier, call IterStop.
    const T* IterLast(Iter& iter) { return static_cast<const T*>(m_index.IterLast(iter)); }
    const T* IterPrev(Iter& iter) { return static_cast<const T*>(m_index.IterPrev(iter)); }
    void IterStop(Iter& iter) { m_index.IterStop(iter); }

private:
    static int CompareItems(const void* key, const void* item) {
        return Compare(*static_cast<const T*>(key), *static_cast<const T*>(item));
    }

    Pool<T> m_items;
    BTreeIndex m_index;
};
