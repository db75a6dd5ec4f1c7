#include "Base/rtl/Mem.h"

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <new>
#include <thread>

#include "Base/rtl/EdAssert.h"

namespace {

// The header of each block. It is as large as the strictest alignment, so that the block is aligned as well.
struct alignas(std::max_align_t) Header {
    size_t size;
};

Header* HeaderOf(const void* block) { return static_cast<Header*>(const_cast<void*>(block)) - 1; }

// Only a mistake, such as a negative difference, can lead to a block this large.
void CheckSize(size_t size, const char* file, int line) { EdCheck(size < 0x7FFFFFFF, file, line); }

std::atomic<std::thread::id> s_outOfMemoryThread;

// If `new` finds the heap exhausted, the program ends as it does in MemAlloc. The variable only
// makes this call happen before main().
[[maybe_unused]] const std::new_handler s_previousHandler = std::set_new_handler([] { MemOutOfMemory("new", 0); });

}  // namespace

void* MemAlloc(size_t size, uint32_t flags, const char* file, int line) {
    CheckSize(size, file, line);
    size_t total = sizeof(Header) + size;
    auto* header = static_cast<Header*>(flags & kMemZero ? std::calloc(1, total) : std::malloc(total));
    if (!header) MemOutOfMemory(file, line);
    header->size = size;
    return header + 1;
}

void* MemRealloc(void* block, size_t size, const char* file, int line) {
    if (!block) return MemAlloc(size, 0, file, line);
    CheckSize(size, file, line);
    auto* header = static_cast<Header*>(std::realloc(HeaderOf(block), sizeof(Header) + size));
    if (!header) MemOutOfMemory(file, line);
    header->size = size;
    return header + 1;
}

void MemFree(void* block) {
    if (block) std::free(HeaderOf(block));
}

size_t MemSize(const void* block) { return HeaderOf(block)->size; }

void* MemDup(const void* data, size_t size, const char* file, int line) {
    return MemCopy(MemAlloc(size, 0, file, line), data, size);
}

void MemOutOfMemory(const char* file, int line) {
    std::thread::id self = std::this_thread::get_id();
    std::thread::id reporting;  // nobody; the exchange replaces this if a thread reports already
    const bool isFirst = s_outOfMemoryThread.compare_exchange_strong(reporting, self);
    if (!isFirst) {
        if (reporting == self) std::_Exit(1);                         // the report itself ran out of memory
        for (;;) std::this_thread::sleep_for(std::chrono::hours(1));  // another thread reports and ends the process
    }
    EdAssert("Out of memory", file, line);
}

int MemCompare(const void* a, const void* b, size_t size) {
    int difference = size ? std::memcmp(a, b, size) : 0;
    if (difference == 0) return 0;
    return difference < 0 ? -1 : 1;
}

size_t MemMove(void* to, const void* from, size_t size) {
    if (size) std::memmove(to, from, size);
    return size;
}

void* MemCopy(void* to, const void* from, size_t size) {
    if (size) std::memcpy(to, from, size);
    return to;
}

void MemFill(void* to, int value, size_t size) {
    if (size) std::memset(to, value, size);
}

void MemZero(void* to, size_t size) { MemFill(to, 0, size); }
