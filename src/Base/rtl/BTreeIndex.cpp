#include "Base/rtl/BTreeIndex.h"

#include <algorithm>

namespace {

// How many items a node has. Only the root may have fewer than kFewest.
constexpr uint32_t kMost = 16;
constexpr uint32_t kFewest = 8;

// An item of a node, with the child to its right.
struct Entry {
    void* item = nullptr;
    BTreeNode* right = nullptr;
};

}  // namespace

struct BTreeNode {
    bool IsLeaf() const { return !children[0]; }
    void* LastItem() const { return items[count - 1]; }

    void Put(uint32_t at, Entry entry) {
        std::copy_backward(items + at, items + count, items + count + 1);
        std::copy_backward(children + at + 1, children + count + 1, children + count + 2);
        items[at] = entry.item;
        children[at + 1] = entry.right;
        ++count;
    }
    Entry Take(uint32_t at) {
        Entry entry = {items[at], children[at + 1]};
        std::copy(items + at + 1, items + count, items + at);
        std::copy(children + at + 2, children + count + 1, children + at + 1);
        --count;
        return entry;
    }

    uint32_t count = 0;
    void* items[kMost] = {};
    BTreeNode* children[kMost + 1] = {};  // child n holds the items between items n - 1 and n
};

namespace {

struct SearchResult {
    uint32_t position;  // the number of items in the node that come before the wanted item, or are equal
    bool isEqual;
};

// Compares with the first item, then from the last one down. Callers of BTree::FindBy rely on this order.
SearchResult Search(const BTreeNode& node, const void* wanted, BTreeIndex::Compare compare) {
    if (compare(wanted, node.items[0]) < 0) return {0, false};
    for (uint32_t position = node.count; position; --position)
        if (int order = compare(wanted, node.items[position - 1]); order >= 0) return {position, order == 0};
    return {0, false};
}

// Splits a full node while adding an entry. Returns the middle entry, with the new right half as its child, for the
// parent.
Entry Split(BTreeNode* node, uint32_t position, Entry entry) {
    // Including the new entry, `node` keeps kFewest + 1 items. The last of them is the middle one.
    bool isNewOnLeft = position <= kFewest;
    uint32_t keep = isNewOnLeft ? kFewest : kFewest + 1;
    auto* right = new BTreeNode;
    std::copy(node->items + keep, node->items + kMost, right->items);
    std::copy(node->children + keep + 1, node->children + kMost + 1, right->children + 1);
    right->count = kMost - keep;
    node->count = keep;
    if (isNewOnLeft)
        node->Put(position, entry);
    else
        right->Put(position - keep, entry);
    Entry middle = node->Take(kFewest);
    right->children[0] = middle.right;
    return {middle.item, right};
}

// Returns the entry that is left to insert into the parent, if any.
Entry InsertBelow(BTreeNode* node, void* item, BTreeIndex::Compare compare) {
    uint32_t position = Search(*node, item, compare).position;
    Entry entry = {item, nullptr};
    if (!node->IsLeaf()) entry = InsertBelow(node->children[position], item, compare);
    if (!entry.item) return {};
    if (node->count == kMost) return Split(node, position, entry);
    node->Put(position, entry);
    return {};
}

void MergeWithNext(BTreeNode* parent, uint32_t at) {
    BTreeNode* left = parent->children[at];
    Entry between = parent->Take(at);
    BTreeNode* right = between.right;
    left->Put(left->count, {between.item, right->children[0]});
    for (uint32_t i = 0; i < right->count; ++i) left->Put(left->count, {right->items[i], right->children[i + 1]});
    delete right;
}

// Refills a child that has become too small: takes an item from a neighbour, by way of the parent, or merges the two.
void Refill(BTreeNode* parent, uint32_t at) {
    BTreeNode* child = parent->children[at];
    BTreeNode* left = at > 0 ? parent->children[at - 1] : nullptr;
    BTreeNode* right = at < parent->count ? parent->children[at + 1] : nullptr;
    if (left && left->count > kFewest) {
        Entry last = left->Take(left->count - 1);
        child->Put(0, {parent->items[at - 1], child->children[0]});
        child->children[0] = last.right;
        parent->items[at - 1] = last.item;
    } else if (right && right->count > kFewest) {
        child->Put(child->count, {parent->items[at], right->children[0]});
        Entry first = right->Take(0);
        right->children[0] = first.right;
        parent->items[at] = first.item;
    } else {
        MergeWithNext(parent, left ? at - 1 : at);
    }
}

void* RemoveBelow(BTreeNode* node, const void* key, BTreeIndex::Compare compare) {
    auto [position, isFound] = Search(*node, key, compare);
    if (node->IsLeaf()) return isFound ? node->Take(position - 1).item : nullptr;
    if (isFound) {  // swap the found item with the next one, which is in a leaf, and remove it there
        BTreeNode* leaf = node->children[position];
        while (!leaf->IsLeaf()) leaf = leaf->children[0];
        std::swap(node->items[position - 1], leaf->items[0]);
    }
    void* removed = RemoveBelow(node->children[position], key, compare);
    if (node->children[position]->count < kFewest) Refill(node, position);
    return removed;
}

void FreeNodes(BTreeNode* node) {
    if (!node) return;
    for (uint32_t i = 0; i <= node->count; ++i) FreeNodes(node->children[i]);
    delete node;
}

const void* DescendLast(BTreeIndex::Iter& iter, BTreeNode* node) {
    for (; node; node = node->children[node->count]) iter.path.Add(BTreeIndex::Iter::Place{node, node->count});
    return iter.path.Last().node->LastItem();
}

}  // namespace

void BTreeIndex::Insert(void* item, Compare compare) {
    EdCheck(m_iterations == 0);
    if (!m_root) {
        m_root = new BTreeNode;
        m_root->Put(0, {item, nullptr});
        return;
    }
    Entry rest = InsertBelow(m_root, item, compare);
    if (!rest.item) return;
    // The old root was split. The new one holds its two halves, with the middle entry between them.
    auto* root = new BTreeNode;
    root->children[0] = m_root;
    root->Put(0, rest);
    m_root = root;
}

void* BTreeIndex::Remove(const void* key, Compare compare) {
    EdCheck(m_iterations == 0 && m_root);
    void* removed = RemoveBelow(m_root, key, compare);
    // Without items, the root has only one child, which replaces it. If there is none, the tree is empty.
    if (m_root->count == 0) delete std::exchange(m_root, m_root->children[0]);
    return removed;
}

const void* BTreeIndex::Find(const void* wanted, Compare compare) const {
    for (BTreeNode* node = m_root; node;) {
        auto [position, isEqual] = Search(*node, wanted, compare);
        if (isEqual) return node->items[position - 1];
        node = node->children[position];
    }
    return nullptr;
}

void BTreeIndex::Clear() {
    EdCheck(m_iterations == 0);
    FreeNodes(std::exchange(m_root, nullptr));
}

const void* BTreeIndex::IterLast(Iter& iter) {
    EdCheck(!iter.tree);
    if (!m_root) return nullptr;
    iter.tree = this;
    ++m_iterations;
    return DescendLast(iter, m_root);
}

const void* BTreeIndex::IterPrev(Iter& iter) {
    if (!iter.tree) return nullptr;
    auto& [node, position] = iter.path.Last();
    --position;
    if (!node->IsLeaf()) return DescendLast(iter, node->children[position]);
    while (!iter.path.IsEmpty() && iter.path.Last().position == 0) iter.path.RemoveLast();
    if (!iter.path.IsEmpty()) return iter.path.Last().node->items[iter.path.Last().position - 1];
    IterStop(iter);
    return nullptr;
}

void BTreeIndex::IterStop(Iter& iter) {
    if (!iter.tree) return;
    --iter.tree->m_iterations;
    iter.tree = nullptr;
    iter.path.Clear();
}
