#include "Engine/Event/EvtRec.h"

#include <cstring>
#include <iterator>

#include "Base/rtl/Log.h"
#include "Base/rtl/Product.h"
#include "Host/HostFile.h"
#include "Platform/Path.h"

namespace {

constexpr char kMagic[4] = {'r', 't', 'v', 'e'};

struct FileHeader {
    char magic[4];
    uint32_t build;
};

// The sizes of the events' data, by type. If the size varies, the entry is the size of the head, negated; the head's
// last 32 bits then hold the size of the rest.
constexpr int32_t kSizes[] = {
    4,   4,  4,   12, -16, 4,   0,  16, 0,   0,  // 0 to 9
    -32, 0,  -32, 12, 12,  -16, 0,  12, -36, 4,  // 10 to 19
    12,  12, 0,   24, 24,  0,   24, 24, 24,  8,  // 20 to 29
    -12, 0,  8,   0,  8,   4,   8,               // 30 to 36
};
constexpr uint32_t kTypes = std::size(kSizes);
static_assert(kTypes == uint32_t(EvtType::kFrameCheck) + 1);

constexpr uint8_t kLiveBit = 0x80;

template <class T>
bool Take(EvtCursor& cursor, T& value) {
    if (cursor.size() < sizeof value) return false;
    std::memcpy(&value, cursor.data(), sizeof value);
    cursor = cursor.subspan(sizeof value);
    return true;
}

bool IsWhole(const EvtRecord& record) {
    int32_t size = kSizes[uint32_t(record.type)];
    if (size >= 0) return record.size == uint32_t(size);
    auto headSize = uint32_t(-size);
    uint32_t restSize;
    if (record.size < headSize) return false;
    std::memcpy(&restSize, static_cast<const std::byte*>(record.data) + headSize - sizeof restSize, sizeof restSize);
    return restSize == record.size - headSize;
}

}  // namespace

bool EvtRecorderAdd(EvtRecorder& recorder, const EvtRecord& record) {
    auto type = uint32_t(record.type);
    EdCheck(type < kTypes && IsWhole(record));
    auto size = uint16_t(record.size);
    uint32_t sizeBytes = kSizes[type] < 0 ? sizeof size : 0;  // only stored if it varies
    uint32_t headBytes = 1 + sizeBytes;                       // begins with the type
    if (recorder.records.Count() + headBytes + size > recorder.limit) return false;
    recorder.records.Add(std::byte(type | (record.isFromLiveSession ? kLiveBit : 0)));
    recorder.records.Append({reinterpret_cast<const std::byte*>(&size), sizeBytes});
    recorder.records.Append({static_cast<const std::byte*>(record.data), size});
    return true;
}

bool EvtRecorderWriteFile(const EvtRecorder& recorder, const char16_t* path) {
    FileHeader header{.magic = {}, .build = BuildNumber()};
    std::memcpy(header.magic, kMagic, sizeof kMagic);
    std::string name = PathToHost(path);
    HostFileDelete(name);  // an old file would keep its permissions, and perhaps bytes after the new end
    HostFile file;
    if (HostFileOpen(name, HostFileAccess::kSecret, file)) return false;
    auto write = [&](const void* data, uint32_t size, uint64_t offset) {
        return HostFileWrite(file.descriptor, data, size, offset) == int64_t(size);
    };
    bool isWhole =
        write(&header, sizeof header, 0) && write(recorder.records.Data(), recorder.records.Count(), sizeof header);
    return HostFileClose(file.descriptor) == 0 && isWhole;
}

bool EvtRecordReadHeader(EvtCursor& cursor, uint32_t& build) {
    FileHeader header;
    build = 0;
    if (!Take(cursor, header) || std::memcmp(header.magic, kMagic, sizeof kMagic)) return false;
    build = header.build;
    return build == BuildNumber();
}

bool EvtRecordRead(EvtCursor& cursor, EvtRecord& record) {
    EvtCursor rest = cursor;
    uint8_t first;
    if (!Take(rest, first)) return false;
    auto refuse = [] {
        LogPrintf(kLogProblem, "Event log file invalid");
        return false;
    };
    uint32_t type = first & ~kLiveBit;
    if (type >= kTypes) return refuse();
    uint16_t size;
    if (kSizes[type] >= 0)
        size = uint16_t(kSizes[type]);
    else if (!Take(rest, size))
        return false;
    if (rest.size() < size) return false;
    record = {.type = EvtType(type), .isFromLiveSession = (first & kLiveBit) != 0, .size = size, .data = rest.data()};
    if (!IsWhole(record)) return refuse();
    cursor = rest.subspan(size);
    return true;
}
