#include "Engine/Archive/ArchiveStream.h"

#include <cstring>

#include "Base/compress/CmpIo.h"
#include "Base/rtl/Array.h"
#include "Engine/Archive/ArchiveFormat.h"

namespace {

struct Tail {
    bool isSound;
    uint32_t length;  // the length of the unpacked contents; 0: they aren't packed
};
constexpr Tail kDamaged = {false, 0};

Tail ReadTail(ExeFileBuffer& stored) {
    if (stored.tailRecordsLength > stored.length) return kDamaged;
    Tail tail = {true, 0};
    for (uint32_t at = stored.length - stored.tailRecordsLength; at < stored.length;) {
        uint32_t left = stored.length - at;
        StreamTailCompression found = {};  // records of other types may be shorter or longer
        std::memcpy(&found, stored.Data() + at, std::min<size_t>(left, sizeof found));
        auto [size, type] = found.record;
        if (size < sizeof found.record || size > left) return kDamaged;
        if (type >= kStreamTailMustUnderstand) {
            if (type != kStreamTailCompression || size != sizeof found || found.length > kExeFileMostBytes)
                return kDamaged;
            tail.length = found.length;
        }
        at += size;
    }
    return tail;
}

}  // namespace

ExeFileRef<ExeFileBuffer> ArchivePackStream(const void* data, uint32_t size) {
    Array<uint8_t> packed;
    packed.SetCount(size);
    uint32_t packedSize = CmpCompress(packed, {static_cast<const uint8_t*>(data), size});
    if (packedSize + sizeof(StreamTailCompression) > size) return ExeFileBuffer::CreateCopy(data, size);
    return ArchiveWrapStream({packed.Data(), packedSize}, size);
}

ExeFileRef<ExeFileBuffer> ArchiveWrapStream(std::span<const uint8_t> packed, uint32_t size) {
    StreamTailCompression tail = {{sizeof tail, kStreamTailCompression}, size};
    ExeFileRef<ExeFileBuffer> stored = ExeFileBuffer::Create(uint32_t(packed.size() + sizeof tail), sizeof tail);
    MemCopy(stored->Data(), packed.data(), packed.size());
    MemCopy(stored->Data() + packed.size(), &tail, sizeof tail);
    return stored;
}

ExeFileRef<ExeFileBuffer> ArchiveUnpackStream(ExeFileBuffer& stored) {
    Tail tail = ReadTail(stored);
    if (!tail.isSound) {
        ExeFileRef<ExeFileBuffer> damaged = ExeFileBuffer::Create(0);
        damaged->EmptyAndFail();
        return damaged;
    }
    uint32_t bodySize = stored.length - stored.tailRecordsLength;
    if (tail.length == 0) return ExeFileBuffer::CreateCopy(stored.Data(), bodySize);
    ExeFileRef<ExeFileBuffer> contents = ExeFileBuffer::Create(tail.length);
    bool isUnpacked = CmpDecompress({contents->Data(), tail.length}, {stored.Data(), bodySize});
    if (!isUnpacked) contents->EmptyAndFail();
    return contents;
}
