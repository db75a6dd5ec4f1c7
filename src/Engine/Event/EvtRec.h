// Recordings: every event that a context dispatched, in order. The file is a header, followed by the records without
// gaps.
#pragma once

#include <span>

#include "Base/rtl/Array.h"
#include "Engine/Event/EvtQueue.h"

struct EvtRecorder {
    Array<std::byte> records{4096};  // the bytes of the file after its header
    uint32_t limit = 5 << 20;
};

bool EvtRecorderAdd(EvtRecorder& recorder, const EvtRecord& record);           // false: the recording is full
bool EvtRecorderWriteFile(const EvtRecorder& recorder, const char16_t* path);  // only the user can read the file

using EvtCursor = std::span<const std::byte>;  // the bytes that are still unread
// Returns false if the recording is from another build. If it isn't a recording at all, `build` is 0.
bool EvtRecordReadHeader(EvtCursor& cursor, uint32_t& build);
bool EvtRecordRead(EvtCursor& cursor, EvtRecord& record);  // false: the end, or the next record is cut off or invalid
