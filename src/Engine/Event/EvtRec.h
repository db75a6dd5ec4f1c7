// Recordings: every event that a context dispatched, in order. A file has a header and then the records back to back.
#pragma once

#include <span>

#include "Base/rtl/Array.h"
#include "Engine/Event/EvtQueue.h"

struct EvtRecorder {
    Array<std::byte> records{4096};
    uint32_t limit = 5 << 20;
};

bool EvtRecorderAdd(EvtRecorder& recorder, const EvtRecord& record);           // false: it is full
bool EvtRecorderWriteFile(const EvtRecorder& recorder, const char16_t* path);  // for its owner's eyes only

using EvtCursor = std::span<const std::byte>;                  // what is still to be read
bool EvtRecordReadHeader(EvtCursor& cursor, uint32_t& build);  // false: another build's, or no recording at all (0)
bool EvtRecordRead(EvtCursor& cursor, EvtRecord& record);  // false: the end, or what follows is cut or makes no sense
