// Reading bytes that come from outside: files, chunks, messages. What doesn't fit into the rest reads as missing, and
// records may lie at any address.
//
//     ByteCursor cursor = data;
//     if (!ByteCursorTake(cursor, header)) return false;
#pragma once

#include <cstring>
#include <optional>
#include <span>
#include <string>
#include <type_traits>

#include "Base/rtl/Types.h"

using ByteCursor = std::span<const uint8_t>;  // what is still to be read

template <class T>
bool ByteCursorTake(ByteCursor& cursor, T& record) {
    static_assert(std::is_trivially_copyable_v<T>);
    if (cursor.size() < sizeof(T)) return false;
    std::memcpy(&record, cursor.data(), sizeof(T));
    cursor = cursor.subspan(sizeof(T));
    return true;
}

inline bool ByteCursorTakeBytes(ByteCursor& cursor, size_t size, ByteCursor& bytes) {
    if (cursor.size() < size) return false;
    bytes = cursor.first(size);
    cursor = cursor.subspan(size);
    return true;
}

// The other way round: a record's bytes, as files and messages have them.
template <class T>
ByteCursor ByteCursorOf(const T& record) {
    static_assert(std::is_trivially_copyable_v<T>);
    return {reinterpret_cast<const uint8_t*>(&record), sizeof record};
}

// Four letters that mark a file or a chunk, as the word that is read there.
constexpr uint32_t ByteCursorTag(const char (&letters)[5]) {
    return uint32_t(letters[0] | letters[1] << 8 | letters[2] << 16 | letters[3] << 24);
}

// The next of the terminated texts that lie end to end; none when the rest has no terminator.
std::optional<std::u16string> StrListNext(ByteCursor& cursor);
std::optional<std::string> StrListNextA(ByteCursor& cursor);
