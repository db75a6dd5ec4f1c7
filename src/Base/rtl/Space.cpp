#include "Base/rtl/Space.h"

#include <functional>

#include "Base/rtl/Hash.h"
#include "Base/rtl/Lock.h"
#include "Base/rtl/PriQ.h"

namespace {

constexpr uint32_t kLargestKept = 65536;

struct Block {
    void* buffer = nullptr;
    uint32_t size = 0;
    HashNode<Block> node;
    PriQNode<Block, uint32_t> kept;  // queued while no caller has the buffer
};

struct Cache {
    ~Cache();

    OsCriticalSection lock;
    Hash<Block, &Block::node, &Block::buffer> blocks;  // all, also those that callers have
    PriQ<Block, &Block::kept, std::greater<>> kept;    // the largest on top, as it seldom has to grow
};
Cache s_cache;

void FreeBlock(Block* block) {
    MemFree(block->buffer);
    delete block;
}

Cache::~Cache() {
    while (Block* block = blocks.First()) {
        EdCheck(block->kept.IsQueued());  // fails if a caller still has the buffer
        kept.Remove(block);
        FreeBlock(block);
    }
}

}  // namespace

void* SpaceAlloc(uint32_t size, SpaceFill fill) {
    EdCheck(size > 0);
    OsLockGuard hold(s_cache.lock);
    Block* block = size <= kLargestKept && !s_cache.kept.IsEmpty() ? s_cache.kept.RemoveFirst() : new Block;
    if (block->size < size) {  // a new block, or a kept one that is too small
        block->node.Unlink();  // its key changes: the buffer
        MemFree(block->buffer);
        block->buffer = MemAlloc(size);
        block->size = size;
        s_cache.blocks.Insert(block);
    }
    void* buffer = block->buffer;
    hold.Leave();
    if (fill == SpaceFill::kZero) MemZero(buffer, size);
    return buffer;
}

void SpaceFree(void* buffer) {
    OsLockGuard hold(s_cache.lock);
    Block* block = s_cache.blocks.Find(buffer);
    EdCheck(block && !block->kept.IsQueued());
    if (block->size <= kLargestKept)
        s_cache.kept.Insert(block, block->size);
    else
        FreeBlock(block);
}
