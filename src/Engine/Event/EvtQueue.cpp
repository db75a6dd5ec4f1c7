#include "Engine/Event/EvtQueue.h"

#include <algorithm>
#include <cstring>

#include "Base/rtl/EdAssert.h"

namespace {

// Precedes each event's data. Its size is chosen so that the bytes after an EvtMessage are aligned.
struct Header {
    uint16_t type : 15;
    uint16_t isFromLiveSession : 1;
    uint16_t size;
};
constexpr uint32_t kAlignment = 8;
static_assert((sizeof(Header) + sizeof(EvtMessage)) % kAlignment == 0);

constexpr uint32_t kChunkSize = 8192;
constexpr uint32_t kChunkStep = 1024;

constexpr uint32_t RoundUp(uint32_t size, uint32_t step) { return (size + step - 1) / step * step; }

EvtChunk& ChunkWithRoom(EvtQueue& queue, uint32_t size) {
    auto hasRoom = [&](const EvtChunk& chunk) { return chunk.capacity - chunk.written >= size; };
    if (!queue.chunks.empty() && hasRoom(queue.chunks.back())) return queue.chunks.back();
    auto spare = std::find_if(queue.spares.begin(), queue.spares.end(), hasRoom);
    if (spare != queue.spares.end())
        queue.chunks.splice(queue.chunks.end(), queue.spares, spare);
    else
        queue.chunks.emplace_back(std::max(kChunkSize, RoundUp(size, kChunkStep)));
    return queue.chunks.back();
}

}  // namespace

bool EvtQueueAdd(EvtQueue& queue, EvtType type, EvtPiece first, std::initializer_list<EvtPiece> more) {
    return EvtQueueAddMarked(queue, type, queue.isLiveSession, first, more);
}

bool EvtQueueAddMarked(EvtQueue& queue, EvtType type, bool isFromLiveSession, EvtPiece first,
                       std::initializer_list<EvtPiece> more) {
    uint64_t size = first.size;
    for (const EvtPiece& piece : more) size += piece.size;
    EdCheck(size <= UINT16_MAX);
    uint32_t total = RoundUp(sizeof(Header) + uint32_t(size), kAlignment);

    OsLockGuard hold(queue.lock);
    if (queue.isClosed) return false;
    queue.isClosed = type == EvtType::kQuit;
    EvtChunk& chunk = ChunkWithRoom(queue, total);
    std::byte* to = &chunk.bytes[chunk.written];
    auto put = [&](const void* data, size_t length) {
        if (length) std::memcpy(to, data, length);
        to += length;
    };
    Header header{.type = uint16_t(type), .isFromLiveSession = isFromLiveSession, .size = uint16_t(size)};
    put(&header, sizeof header);
    put(first.data, first.size);
    for (const EvtPiece& piece : more) put(piece.data, piece.size);
    chunk.written += total;
    return true;
}

bool EvtQueueIsEmpty(EvtQueue& queue) {
    OsLockGuard hold(queue.lock);
    return queue.chunks.empty();
}

EvtQueueIter::EvtQueueIter(EvtQueue& queue) : m_queue(queue) {
    OsLockGuard hold(queue.lock);
    // After a burst of events, frees the chunks that it needed.
    while (queue.spares.size() > queue.chunks.size()) queue.spares.pop_back();
    m_chunks.swap(queue.chunks);
}

EvtQueueIter::~EvtQueueIter() {
    // The queue must not get an empty chunk back, because EvtQueueIsEmpty would take it for events.
    if (!m_chunks.empty() && m_chunks.front().read == m_chunks.front().written) RecycleFirstChunk();
    OsLockGuard hold(m_queue.lock);
    m_queue.chunks.splice(m_queue.chunks.begin(), m_chunks);
}

bool EvtQueueIter::Next(EvtRecord& record) {
    while (!m_chunks.empty() && m_chunks.front().read == m_chunks.front().written) RecycleFirstChunk();
    if (m_chunks.empty()) return false;
    EvtChunk& chunk = m_chunks.front();
    m_latestOffset = chunk.read;
    Header header;
    std::memcpy(&header, &chunk.bytes[chunk.read], sizeof header);
    record = {.type = EvtType(header.type),
              .isFromLiveSession = header.isFromLiveSession != 0,
              .size = header.size,
              .data = &chunk.bytes[chunk.read] + sizeof header};
    chunk.read += RoundUp(sizeof header + header.size, kAlignment);
    return true;
}

void EvtQueueIter::PutBack() {
    EdCheck(!m_chunks.empty());
    m_chunks.front().read = m_latestOffset;
}

void EvtQueueIter::RecycleFirstChunk() {
    EvtChunk& chunk = m_chunks.front();
    chunk.read = chunk.written = 0;
    OsLockGuard hold(m_queue.lock);
    m_queue.spares.splice(m_queue.spares.end(), m_chunks, m_chunks.begin());
}
