// The events that wait for a context, oldest first. Any thread adds; the context reads them in one pass that sees what
// was there when it began. Each event is copied once, into a chunk, and read where it stands.
#pragma once

#include <list>
#include <memory>

#include "Base/rtl/Lock.h"
#include "Engine/Event/Evt.h"

struct EvtRecord {
    EvtType type;
    bool isLive;  // it came from the world, not from a recording
    uint32_t size;
    const void* data;
};

struct EvtChunk {
    explicit EvtChunk(uint32_t capacity)
        : capacity(capacity), bytes(std::make_unique_for_overwrite<std::byte[]>(capacity)) {}

    uint32_t capacity;
    uint32_t written = 0;
    uint32_t read = 0;
    std::unique_ptr<std::byte[]> bytes;
};

struct EvtQueue {
    OsCriticalSection lock;
    std::list<EvtChunk> chunks;
    std::list<EvtChunk> spares;  // used again, so that steady traffic allocates nothing
    bool isLive = true;          // how events are marked that come without a mark
    bool isClosed = false;       // the quit event is the last one
};

// The event's data is the pieces, one behind the other. False: closed.
bool EvtQueueAdd(EvtQueue& queue, EvtType type, EvtPiece first = {}, std::initializer_list<EvtPiece> more = {});
bool EvtQueueAddMarked(EvtQueue& queue, EvtType type, bool isLive, EvtPiece first = {},
                       std::initializer_list<EvtPiece> more = {});
bool EvtQueueIsEmpty(EvtQueue& queue);

// One pass. What it leaves unread comes first in the next one.
class EvtQueueIter {
public:
    explicit EvtQueueIter(EvtQueue& queue);
    EvtQueueIter(const EvtQueueIter&) = delete;
    ~EvtQueueIter();

    bool Next(EvtRecord& record);  // its data lives until the next call
    void PutBack();                // the latest one counts as unread

private:
    void RecycleFirst();

    EvtQueue& m_queue;
    std::list<EvtChunk> m_chunks;
    uint32_t m_latest = 0;
};
