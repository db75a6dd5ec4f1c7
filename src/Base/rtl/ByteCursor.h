// Reads records from files, chunks and messages, which may be damaged. A record that is longer than the rest of the
// data counts as missing. Records needn't be aligned.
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

using ByteCursor = std::span<const uint8_t>;  // the bytes that haven't been read yet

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

// Returns a record's bytes, to write them into a file or a message.
template <class T>
ByteCursor ByteCursorOf(const T& record) {
    static_assert(std::is_trivially_copyable_v<T>);
    return {reinterpret_cast<const uint8_t*>(&record), sizeof record};
}

// Returns the number that a reader gets for the four letters at the start of a file or a chunk.
constexpr uint32_t ByteCursorTag(const char (&letters)[5]) {
    return uint32_t(letters[0] | letters[1] << 8 | letters[2] << 16 | letters[3] << 24);
}

// Take the next text from a list of null-terminated texts. Return nothing if the next text has no terminator.
std::optional<std::u16string> StrListNext(ByteCursor& cursor);
std::optional<std::string> StrListNextA(ByteCursor& cursor);
