// Random bytes that nobody can predict, for keys and login proofs. Any thread can get them.
#pragma once

#include <span>
#include <type_traits>

#include "Base/rtl/Types.h"

// Fills up to 20 bytes. Their old contents are mixed into the entropy pool.
void MsgEntropyGather(std::span<uint8_t> bytes);

template <class T>
T MsgEntropyMake() {
    static_assert(std::is_trivially_copyable_v<T>);
    T value{};
    MsgEntropyGather({reinterpret_cast<uint8_t*>(&value), sizeof value});
    return value;
}
