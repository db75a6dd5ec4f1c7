// Memory for many small records of one type. A pool allocates it in chunks and reuses freed blocks, the latest first.
// The chunks are only freed all at once. A pool has no lock.
#pragma once

#include <algorithm>
#include <memory>
#include <utility>

#include "Base/rtl/Mem.h"

template <class T>
class Pool {
public:
    Pool() = default;
    Pool(const Pool&) = delete;
    Pool& operator=(const Pool&) = delete;
    ~Pool() { FreeAllMemory(); }

    template <class... Args>
    T* Alloc(Args&&... args) {
        if (!m_free) Refill();
        Block* block = std::exchange(m_free, m_free->nextFree);
        return new (block) T(MemMake<T>(std::forward<Args>(args)...));
    }
    void Free(T* element) {
        std::destroy_at(element);
        m_free = new (element) Block{m_free};
    }
    // Frees the memory of all elements, even of those in use, without calling their destructors.
    void FreeAllMemory() {
        while (m_chunks) MemFree(std::exchange(m_chunks, m_chunks->next));
        m_free = nullptr;
        m_chunkBlocks = 0;
    }

private:
    union Block {
        Block* nextFree;
        alignas(T) std::byte element[sizeof(T)];
    };
    struct alignas(std::max_align_t) Chunk {
        Chunk* next;
    };

    // The first chunk has about 256 bytes. Each further one is twice as large, up to 32 KB or 512 blocks,
    // whichever is more.
    void Refill() {
        constexpr uint32_t kFewest = std::max<uint32_t>(1, 256 / sizeof(Block));
        constexpr uint32_t kMost = std::max<uint32_t>(512, 32768 / sizeof(Block));
        m_chunkBlocks = std::clamp(2 * m_chunkBlocks, kFewest, kMost);
        auto* chunk = static_cast<Chunk*>(
            // passes the function's name instead of the file's, because it includes the type
            MemAlloc(sizeof(Chunk) + m_chunkBlocks * sizeof(Block), 0, __PRETTY_FUNCTION__, 0));
        m_chunks = new (chunk) Chunk{m_chunks};
        auto* blocks = reinterpret_cast<Block*>(chunk + 1);
        for (uint32_t i = 0; i < m_chunkBlocks; ++i) m_free = new (&blocks[i]) Block{m_free};
    }

    Block* m_free = nullptr;
    Chunk* m_chunks = nullptr;
    uint32_t m_chunkBlocks = 0;  // in the latest chunk
};
