// A queue in one ring buffer, which grows in steps, so pushing and popping rarely allocate.
#pragma once

#include <memory>
#include <utility>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Mem.h"

// Returns the capacity to which a queue should grow from `capacity`, so that `needed` elements fit. Queues grow in
// steps of `step` elements. If `step` is 0, they double up to 32 elements; then the function sets `step`.
uint32_t FifoGrowCapacity(uint32_t needed, uint32_t capacity, uint32_t& step);

template <class T>
class Fifo {
public:
    explicit Fifo(uint32_t growthStep = 0) : m_step(growthStep) {}
    Fifo(Fifo&& other) noexcept { Swap(other); }
    Fifo& operator=(Fifo other) noexcept {
        Swap(other);
        return *this;
    }
    ~Fifo() {
        Clear();
        MemFree(m_data);
    }

    uint32_t Count() const { return m_count; }
    uint32_t Capacity() const { return m_capacity; }
    bool IsEmpty() const { return m_count == 0; }

    void Push(T value) {
        Reserve(m_count + 1);
        new (&At(m_count)) T(std::move(value));
        ++m_count;
    }
    T Pop() {
        T value = std::move(Front());
        DropFront();
        return value;
    }
    T& Front() {
        EdCheck(m_count > 0);
        return At(0);
    }

    // Removes surplus elements at the front, or adds missing ones at the back. Before that, makes room for at least
    // `minCapacity` elements.
    void Resize(uint32_t minCapacity, uint32_t newCount) {
        Reserve(minCapacity > newCount ? minCapacity : newCount);
        while (m_count > newCount) DropFront();
        for (; m_count < newCount; ++m_count) new (&At(m_count)) T();
    }
    void Clear() {
        while (m_count) DropFront();
    }
    void Swap(Fifo& other) noexcept {
        std::swap(m_data, other.m_data);
        std::swap(m_capacity, other.m_capacity);
        std::swap(m_first, other.m_first);
        std::swap(m_count, other.m_count);
        std::swap(m_step, other.m_step);
    }

private:
    T& At(uint32_t index) {
        uint32_t toEnd = m_capacity - m_first;
        return m_data[index < toEnd ? m_first + index : index - toEnd];
    }
    void DropFront() {
        std::destroy_at(&At(0));
        if (++m_first == m_capacity) m_first = 0;
        --m_count;
    }
    void Reserve(uint32_t needed) {
        if (needed <= m_capacity) return;
        uint32_t capacity = FifoGrowCapacity(needed, m_capacity, m_step);
        T* data = static_cast<T*>(MemAlloc(size_t(capacity) * sizeof(T)));
        for (uint32_t i = 0; i < m_count; ++i) {
            new (&data[i]) T(std::move(At(i)));
            std::destroy_at(&At(i));
        }
        MemFree(m_data);
        m_data = data;
        m_capacity = capacity;
        m_first = 0;
    }

    T* m_data = nullptr;
    uint32_t m_capacity = 0;
    uint32_t m_first = 0;
    uint32_t m_count = 0;
    uint32_t m_step = 0;
};
