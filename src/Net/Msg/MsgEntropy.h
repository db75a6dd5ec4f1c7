// Random bytes that nobody can guess, for any thread: keys and proofs rest on them.
#pragma once

#include <span>
#include <type_traits>

#include "Base/rtl/Types.h"

// Fills the bytes, at most 20 of them. What they hold before goes into the pool that all of this comes from.
void MsgEntropyGather(std::span<uint8_t> bytes);

template <class T>
T MsgEntropyMake() {
    static_assert(std::is_trivially_copyable_v<T>);
    T value{};
    MsgEntropyGather({reinterpret_cast<uint8_t*>(&value), sizeof value});
    return value;
}
