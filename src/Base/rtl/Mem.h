// The heap, and functions for bytes. Every allocation names the file and line that made it, so that the report of an
// exhausted heap can name the one that failed.
#pragma once

#include <type_traits>
#include <utility>

#include "Base/rtl/Types.h"

enum MemFlags : uint32_t { kMemZero = 2 };  // fills the block with zeros

// These never return null: an exhausted heap ends the program with the report "Out of memory".
void* MemAlloc(size_t size, uint32_t flags = 0, const char* file = __builtin_FILE(), int line = __builtin_LINE());
void* MemRealloc(void* block, size_t size, const char* file = __builtin_FILE(), int line = __builtin_LINE());
void* MemDup(const void* data, size_t size, const char* file = __builtin_FILE(), int line = __builtin_LINE());
void MemFree(void* block);  // null is fine
size_t MemSize(const void* block);

[[noreturn]] void MemOutOfMemory(const char* file, int line);

int MemCompare(const void* a, const void* b, size_t size);  // compares unsigned bytes, and returns -1, 0 or 1
size_t MemMove(void* to, const void* from, size_t size);    // the ranges may overlap; returns `size`
void* MemCopy(void* to, const void* from, size_t size);     // the ranges must not overlap; returns `to`
void MemFill(void* to, int value, size_t size);
void MemZero(void* to, size_t size);

// Makes a T from the arguments of a constructor or, for a plain struct, from its fields.
template <class T, class... Args>
T MemMake(Args&&... args) {
    if constexpr (std::is_constructible_v<T, Args...>)
        return T(std::forward<Args>(args)...);
    else  // for compilers that can't make a plain struct with parentheses
        return T{std::forward<Args>(args)...};
}
