// The B-tree behind BTree. Its nodes hold pointers to the items, but don't own them.
#pragma once

#include "Base/rtl/Array.h"

struct BTreeNode;

class BTreeIndex {
public:
    using Compare = int (*)(const void* wanted, const void* item);

    // One iteration, which runs backwards. It ends after the first item, or with IterStop. Until then, the tree can't
    // be changed.
    struct Iter {
        Iter() = default;
        Iter(const Iter&) = delete;
        ~Iter() { IterStop(*this); }

        struct Place {
            BTreeNode* node;
            uint32_t position;  // the item's position in the node, counted from 1
        };
        BTreeIndex* tree = nullptr;
        Array<Place> path;  // from the root down
    };

    BTreeIndex() = default;
    BTreeIndex(const BTreeIndex&) = delete;
    ~BTreeIndex() { Clear(); }

    bool IsEmpty() const { return !m_root; }
    void Insert(void* item, Compare compare);
    void* Remove(const void* key, Compare compare);  // returns the removed item, or null
    const void* Find(const void* wanted, Compare compare) const;
    void Clear();

    const void* IterLast(Iter& iter);
    static const void* IterPrev(Iter& iter);
    static void IterStop(Iter& iter);

private:
    BTreeNode* m_root = nullptr;
    uint32_t m_iterations = 0;  // iterations that haven't ended
};
