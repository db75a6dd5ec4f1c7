#include "Engine/Archive/ArchiveStream.h"

#include <cstring>

#include "Engine/Archive/ArchiveFormat.h"

namespace {

constexpr uint32_t kMaxLength = 0x7FFF0000;  // more than the heap gives out in one block

struct Tail {
    bool isSound;
    uint32_t length;  // of the contents before they were packed; 0: they weren't
};

Tail ReadTail(ExeFileBuffer& stored) {
    if (stored.tailLength > stored.length) return {};
    Tail tail = {true, 0};
    for (uint32_t at = stored.length - stored.tailLength; at < stored.length;) {
        uint32_t left = stored.length - at;
        ArchiveTailCompressed found = {};
        std::memcpy(&found, stored.Data() + at, std::min<size_t>(left, sizeof found));
        auto [size, type] = found.record;
        if (size < sizeof found.record || size > left) return {};
        if (type >= kArchiveTailRequired) {
            if (type != kArchiveTailCompressed || size != sizeof found || found.length > kMaxLength) return {};
            tail.length = found.length;
        }
        at += size;
    }
    return tail;
}

}  // namespace

ExeFileRef<ExeFileBuffer> ArchivePackStream(const void* data, uint32_t size) {
    return ExeFileBuffer::CreateCopy(data, size);
}

ExeFileRef<ExeFileBuffer> ArchiveUnpackStream(ExeFileBuffer& stored) {
    Tail tail = ReadTail(stored);
    uint32_t bodySize = stored.length - stored.tailLength;
    if (tail.isSound && tail.length == 0) return ExeFileBuffer::CreateCopy(stored.Data(), bodySize);
    ExeFileRef<ExeFileBuffer> contents = ExeFileBuffer::Create(tail.length);
    contents->Fail();
    return contents;
}
