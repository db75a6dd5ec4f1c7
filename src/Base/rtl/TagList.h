// A doubly linked list of pointers, for values that are in several lists or have no link of their own.
// It never frees the values.
//
//     for (auto* node = list.First(); node; node = node->next) Use(node->value);
#pragma once

#include <algorithm>
#include <utility>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Mem.h"

template <class T>
class TagList {
public:
    struct Node {
        T* value;
        Node* next;
        Node* prev;
    };

    TagList() = default;
    TagList(const TagList&) = delete;
    TagList& operator=(const TagList&) = delete;
    ~TagList() { Clear(); }

    uint32_t Count() const { return m_count; }
    Node* First() const { return m_first; }
    Node* Last() const { return m_last; }

    Node* InsertLast(T* value) { return Insert(value, m_last); }
    Node* Insert(T* value, Node* after) {  // `after` null: puts the value last
        if (!m_free) Refill();
        Node* node = std::exchange(m_free, m_free->next);
        Node* prev = after ? after : m_last;
        *node = {value, prev ? prev->next : nullptr, prev};
        Join(prev, node);
        Join(node, node->next);
        ++m_count;
        return node;
    }
    void Remove(Node* node) {
        EdCheck(node);
        Join(node->prev, node->next);
        node->next = std::exchange(m_free, node);
        --m_count;
    }
    void Clear() {
        while (m_blocks) MemFree(std::exchange(m_blocks, m_blocks->next));
        m_first = m_last = m_free = nullptr;
        m_count = 0;
        m_blockNodes = 0;
    }

private:
    struct Block {
        Block* next;
    };

    // Makes two nodes neighbours. Null: the other one becomes the list's first or last.
    void Join(Node* before, Node* after) {
        if (before)
            before->next = after;
        else
            m_first = after;
        if (after)
            after->prev = before;
        else
            m_last = before;
    }

    // The first block has 21 nodes, or 512 bytes. Each further one has twice as many nodes, up to 2730, or 64 KB.
    void Refill() {
        m_blockNodes = std::clamp(2 * m_blockNodes, 21u, 2730u);
        auto* block = static_cast<Block*>(MemAlloc(sizeof(Block) + m_blockNodes * sizeof(Node)));
        m_blocks = new (block) Block{m_blocks};
        auto* nodes = reinterpret_cast<Node*>(block + 1);
        for (uint32_t i = m_blockNodes; i--;) m_free = new (&nodes[i]) Node{nullptr, m_free, nullptr};
    }

    Node* m_first = nullptr;
    Node* m_last = nullptr;
    Node* m_free = nullptr;
    Block* m_blocks = nullptr;
    uint32_t m_count = 0;
    uint32_t m_blockNodes = 0;  // in the latest block
};
