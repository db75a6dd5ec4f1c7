// The tree behind BTree: nodes of pointers to the items, which others own.
#pragma once

#include "Base/rtl/Array.h"

struct BTreeNode;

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
