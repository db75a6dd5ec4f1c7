// Counts the program's allocations. Only one file of a benchmark may include this, because it replaces malloc.
#pragma once

#include <cstdint>
#include <cstdlib>

static uint64_t s_allocations = 0;
#ifndef __SANITIZE_ADDRESS__  // a sanitizer needs its own malloc: the count stays 0
extern "C" void* __libc_malloc(size_t size);
extern "C" void* __libc_realloc(void* block, size_t size);
extern "C" void* malloc(size_t size) {
    ++s_allocations;
    return __libc_malloc(size);
}
extern "C" void* realloc(void* block, size_t size) {
    ++s_allocations;
    return __libc_realloc(block, size);
}
#endif
