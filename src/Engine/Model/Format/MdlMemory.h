// Memory for the long lists of a model file: keys, vertices, indices. Records hold them as spans; copies of a record
// share the memory, and the last one frees it.
#pragma once

#include <algorithm>
#include <memory>
#include <memory_resource>
#include <ranges>
#include <span>
#include <vector>

class MdlMemory {
public:
    template <class T>
    std::span<T> Make(size_t count) {
        static_assert(std::is_trivially_destructible_v<T>, "their destructors would never run");
        if (!count) return {};
        auto* values = static_cast<T*>(m_blocks->allocate(count * sizeof(T), alignof(T)));
        std::uninitialized_value_construct_n(values, count);
        return {values, count};
    }
    template <std::ranges::sized_range Range>
    auto Copy(const Range& range) {
        using T = std::ranges::range_value_t<Range>;
        std::span<T> copy = Make<T>(std::ranges::size(range));
        std::ranges::copy(range, copy.begin());
        return std::span<const T>(copy);
    }
    // Keeps the memory of `other` alive, for spans that point there.
    void Keep(const MdlMemory& other) { m_kept.push_back(other.m_blocks); }

private:
    std::vector<std::shared_ptr<void>> m_kept;
    std::shared_ptr<std::pmr::memory_resource> m_blocks = std::make_shared<std::pmr::monotonic_buffer_resource>();
};
