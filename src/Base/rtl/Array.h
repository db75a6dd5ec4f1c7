// A growable array. All arrays grow by the same rule (ArrayGrowCapacity). An index out of range is fatal.
#pragma once

#include <algorithm>
#include <initializer_list>
#include <memory>
#include <span>
#include <type_traits>
#include <utility>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Mem.h"

// Returns the capacity to which an array should grow from `capacity`, so that `needed` elements fit. Long arrays grow
// in steps of `step` elements; the function doubles `step` from time to time.
uint32_t ArrayGrowCapacity(uint32_t needed, uint32_t capacity, uint32_t& step);

template <class T>
class Array {
public:
    Array() = default;
    explicit Array(uint32_t growthStep) : m_step(growthStep) {}  // empty, and without a buffer
    Array(std::initializer_list<T> values) {
        Reserve(uint32_t(values.size()));
        for (const T& value : values) Add(value);
    }
    Array(const Array& other) : m_step(other.m_step) { Append(other.Data(), other.Count()); }
    Array(Array&& other) noexcept { Swap(other); }
    Array& operator=(Array other) noexcept {
        Swap(other);
        return *this;
    }
    ~Array() { Free(); }

    uint32_t Count() const { return m_count; }
    uint32_t Capacity() const { return m_capacity; }
    bool IsEmpty() const { return m_count == 0; }
    T* Data() { return m_data; }
    const T* Data() const { return m_data; }
    T* begin() { return m_data; }
    T* end() { return m_data + m_count; }
    const T* begin() const { return m_data; }
    const T* end() const { return m_data + m_count; }

    T& operator[](uint32_t index) {
        EdCheck(index < m_count);
        return m_data[index];
    }
    const T& operator[](uint32_t index) const {
        EdCheck(index < m_count);
        return m_data[index];
    }
    T& Last() { return (*this)[m_count - 1]; }
    const T& Last() const { return (*this)[m_count - 1]; }

    template <class... Args>
    T& Add(Args&&... args) {
        if (m_count < m_capacity) return *new (&m_data[m_count++]) T(MemMake<T>(std::forward<Args>(args)...));
        // Makes the new element before the array moves, because the arguments may refer to elements of this array.
        T value = MemMake<T>(std::forward<Args>(args)...);
        Reserve(m_count + 1);
        return *new (&m_data[m_count++]) T(std::move(value));
    }
    void Append(const T* values, uint32_t count) {
        // The values can't be elements of this array, because Reserve may move those.
        EdCheck(count == 0 || values + count <= m_data || values >= m_data + m_count);
        Reserve(m_count + count);
        std::uninitialized_copy_n(values, count, m_data + m_count);
        m_count += count;
    }
    void Append(std::span<const T> values) { Append(values.data(), uint32_t(values.size())); }
    void Insert(uint32_t index, T value) {
        EdCheck(index <= m_count);
        Add(std::move(value));
        std::rotate(m_data + index, m_data + m_count - 1, m_data + m_count);
    }
    void RemoveAt(uint32_t index, uint32_t count = 1) {
        EdCheck(index <= m_count && count <= m_count - index);
        std::move(m_data + index + count, m_data + m_count, m_data + index);
        Truncate(m_count - count);
    }
    void RemoveLast() { RemoveAt(m_count - 1); }

    // Changes the number of elements. New ones are zero or default-constructed.
    void SetCount(uint32_t count) {
        if (count <= m_count) return Truncate(count);
        Reserve(count);
        std::uninitialized_value_construct_n(m_data + m_count, count - m_count);
        m_count = count;
    }
    // Makes room for `count` elements in all, so that adding them doesn't allocate.
    void Reserve(uint32_t count) {
        if (count > m_capacity) Reallocate(ArrayGrowCapacity(count, m_capacity, m_step));
    }
    void Clear() { Truncate(0); }  // keeps the buffer
    void Free() {
        Clear();
        MemFree(m_data);
        m_data = nullptr;
        m_capacity = 0;
    }
    void Swap(Array& other) noexcept {
        std::swap(m_data, other.m_data);
        std::swap(m_capacity, other.m_capacity);
        std::swap(m_count, other.m_count);
        std::swap(m_step, other.m_step);
    }

private:
    void Truncate(uint32_t count) {
        std::destroy(m_data + count, m_data + m_count);
        m_count = count;
    }
    void Reallocate(uint32_t capacity) {
        size_t size = size_t(capacity) * sizeof(T);
        if constexpr (std::is_trivially_copyable_v<T>) {
            m_data = static_cast<T*>(MemRealloc(m_data, size));
        } else {
            T* data = static_cast<T*>(MemAlloc(size));
            std::uninitialized_move_n(m_data, m_count, data);
            std::destroy_n(m_data, m_count);
            MemFree(m_data);
            m_data = data;
        }
        m_capacity = capacity;
    }

    T* m_data = nullptr;
    uint32_t m_capacity = 0;
    uint32_t m_count = 0;
    uint32_t m_step = 16;
};
