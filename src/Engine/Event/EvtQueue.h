// The queue of a context's events, oldest first. Any thread may add events. The context reads them in passes, and a
// pass sees only the events that were queued when it began. Each event is copied once, into a chunk, and read from
// there.
#pragma once

#include <list>
#include <memory>

#include "Base/rtl/Lock.h"
#include "Engine/Event/Evt.h"

struct EvtRecord {
    EvtType type;
    bool isFromLiveSession;  // first queued in a normal session, not during a replay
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
    std::list<EvtChunk> spares;  // empty chunks for reuse, so that steady traffic allocates nothing
    bool isLiveSession = true;   // the value of EvtRecord::isFromLiveSession for new events
    bool isClosed = false;       // the quit event was added; no event can follow it
};

// Adds an event. Its data are the bytes of all pieces, one after the other. Returns false if the queue is closed.
bool EvtQueueAdd(EvtQueue& queue, EvtType type, EvtPiece first = {}, std::initializer_list<EvtPiece> more = {});
bool EvtQueueAddMarked(EvtQueue& queue, EvtType type, bool isFromLiveSession, EvtPiece first = {},
                       std::initializer_list<EvtPiece> more = {});
bool EvtQueueIsEmpty(EvtQueue& queue);

// One pass over the queue. Events that it leaves unread come first in the next pass.
class EvtQueueIter {
public:
    explicit EvtQueueIter(EvtQueue& queue);
    EvtQueueIter(const EvtQueueIter&) = delete;
    ~EvtQueueIter();

    bool Next(EvtRecord& record);  // `record.data` is valid until the next call
    void PutBack();                // marks the latest event from Next as unread

private:
    void RecycleFirstChunk();

    EvtQueue& m_queue;
    std::list<EvtChunk> m_chunks;
    uint32_t m_latestOffset = 0;  // where the latest event from Next begins in the first chunk
};
