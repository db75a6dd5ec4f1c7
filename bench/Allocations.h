// Counts the program's allocations. For one file of a benchmark.
#pragma once

#include <cstdint>
#include <cstdlib>

static uint64_t s_allocations = 0;
#ifndef __SANITIZE_ADDRESS__  // which counts for itself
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
