// A priority queue: a binary heap whose elements know their index, so that any of them can be removed early.
//
//     struct Timer { PriQNode<Timer, uint32_t> due; };
//     PriQ<Timer, &Timer::due, TimeBefore> timers;
//     timers.Insert(timer, now + 100);
#pragma once

#include "Base/rtl/Array.h"

// Times wrap around: one comes before another when their signed difference is negative.
struct TimeBefore {
    bool operator()(uint32_t a, uint32_t b) const { return int32_t(a - b) < 0; }
};

// An element's place in its queue. T, the type of the element, is only here because Link and HashNode have it, too.
template <class T, class Priority>
struct PriQNode {
    bool IsQueued() const { return queue != nullptr; }

    const void* queue = nullptr;
    uint32_t index = 0;
    Priority priority{};
};

// The parameter Before says which of two priorities comes first. The order of elements with equal priorities follows
// from SiftUp and SiftDown; path finding relies on it.
template <class T, auto Node, class Before>
class PriQ {
public:
    explicit PriQ(uint32_t growthStep = 64) : m_heap(growthStep) {}
    PriQ(const PriQ&) = delete;
    ~PriQ() { Clear(); }

    bool IsEmpty() const { return m_heap.IsEmpty(); }
    uint32_t Count() const { return m_heap.Count(); }
    T* First() const { return IsEmpty() ? nullptr : m_heap[0]; }
    T* operator[](uint32_t index) const { return m_heap[index]; }  // in heap order

    template <class Priority>
    void Insert(T* element, const Priority& priority) {
        EdCheck(!NodeOf(element).IsQueued());
        NodeOf(element).queue = this;
        NodeOf(element).priority = priority;
        m_heap.Add(element);
        SiftUp(m_heap.Count() - 1, element);
    }
    void Remove(T* element) {
        EdCheck(NodeOf(element).queue == this);
        uint32_t index = NodeOf(element).index;
        NodeOf(element).queue = nullptr;
        T* last = m_heap.Last();
        m_heap.RemoveLast();
        if (last == element) return;
        // The last element fills the gap, and moves up or down from there.
        index = SiftUp(index, last);
        SiftDown(index, last);
    }
    T* RemoveFirst() {
        T* first = m_heap[0];
        Remove(first);
        return first;
    }
    template <class Priority>
    void SetPriority(T* element, const Priority& priority) {
        Remove(element);
        Insert(element, priority);
    }
    void Clear() {
        for (T* element : m_heap) NodeOf(element).queue = nullptr;
        m_heap.Clear();
    }

private:
    static auto& NodeOf(T* element) { return element->*Node; }
    static bool ComesBefore(T* a, T* b) { return Before()(NodeOf(a).priority, NodeOf(b).priority); }

    void Put(uint32_t index, T* element) {
        m_heap[index] = element;
        NodeOf(element).index = index;
    }
    uint32_t SiftUp(uint32_t index, T* element) {
        while (index > 0) {
            uint32_t parent = (index - 1) / 2;
            if (!ComesBefore(element, m_heap[parent])) break;
            Put(index, m_heap[parent]);
            index = parent;
        }
        Put(index, element);
        return index;
    }
    void SiftDown(uint32_t index, T* element) {
        while (2 * index + 1 < m_heap.Count()) {
            uint32_t child = 2 * index + 1;
            if (child + 1 < m_heap.Count() && ComesBefore(m_heap[child + 1], m_heap[child])) ++child;
            if (ComesBefore(element, m_heap[child])) break;
            Put(index, m_heap[child]);
            index = child;
        }
        Put(index, element);
    }

    Array<T*> m_heap;
};
