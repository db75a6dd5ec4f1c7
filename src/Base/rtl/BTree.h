// An ordered set of small records. Reading runs from the last one back, and a search may look for something of its
// own, like the best fit.
//
//     int ByOffset(const Extent& key, const Extent& item);  // negative when the key comes first, 0 when they are equal
//     BTree<Extent, ByOffset> extents;
#pragma once

#include <type_traits>

#include "Base/rtl/Array.h"
#include "Base/rtl/Pool.h"

struct BTreeNode;

// The tree behind BTree: nodes of pointers to the items, which others own.
class BTreeIndex {
public:
    using Compare = int (*)(const void* wanted, const void* item);

    // One reading. The tree can't change before it ends: by itself at the first item, or with IterEnd.
    struct Iter {
        Iter() = default;
        Iter(const Iter&) = delete;
        ~Iter() { IterEnd(*this); }

        struct Place {
            BTreeNode* node;
            uint32_t position;  // of the item at hand, counted from 1
        };
        BTreeIndex* tree = nullptr;
        Array<Place> path;  // from the root down
    };

    BTreeIndex() = default;
    BTreeIndex(const BTreeIndex&) = delete;
    ~BTreeIndex() { Clear(); }

    bool IsEmpty() const { return !m_root; }
    void Insert(void* item, Compare compare);
    void* Remove(const void* key, Compare compare);  // the item that left, or null
    const void* Find(const void* wanted, Compare compare) const;
    void Clear();

    const void* IterBegin(Iter& iter);
    static const void* IterPrev(Iter& iter);
    static void IterEnd(Iter& iter);

private:
    BTreeNode* m_root = nullptr;
    uint32_t m_readings = 0;
};

template <class T, int (*Compare)(const T& key, const T& item)>
class BTree {
    static_assert(std::is_trivially_destructible_v<T>);  // Clear only drops the memory

public:
    using Iter = BTreeIndex::Iter;

    bool IsEmpty() const { return m_index.IsEmpty(); }
    void Insert(const T& item) { m_index.Insert(m_items.Alloc(item), CompareItems); }
    void Remove(const T& key) {  // an absent key changes nothing; an empty tree is fatal
        if (void* item = m_index.Remove(&key, CompareItems)) m_items.FreeBlock(static_cast<T*>(item));
    }
    void Clear() {
        m_index.Clear();
        m_items.Destroy();
    }

    const T* Find(const T& key) const { return static_cast<const T*>(m_index.Find(&key, CompareItems)); }

    // `compare(item)` tells how the wanted item lies to one that it is shown. It is shown those on one way down the
    // tree, always in the same order: a caller may choose among them.
    template <class Wanted>
    const T* FindBy(const Wanted& compare) const {
        auto call = [](const void* wanted, const void* item) -> int {
            return (*static_cast<const Wanted*>(wanted))(*static_cast<const T*>(item));
        };
        return static_cast<const T*>(m_index.Find(&compare, call));
    }

    // Null at the end. IterEnd ends a reading early.
    const T* IterBegin(Iter& iter) { return static_cast<const T*>(m_index.IterBegin(iter)); }
    const T* IterPrev(Iter& iter) { return static_cast<const T*>(m_index.IterPrev(iter)); }
    void IterEnd(Iter& iter) { m_index.IterEnd(iter); }

private:
    static int CompareItems(const void* key, const void* item) {
        return Compare(*static_cast<const T*>(key), *static_cast<const T*>(item));
    }

    Pool<T> m_items;
    BTreeIndex m_index;
};
