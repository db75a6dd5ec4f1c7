// The directory of an open archive: which file each id names. Several ids may name one file.
#pragma once

#include "Base/rtl/Array.h"
#include "Engine/Archive/ArchiveFormat.h"

struct ArchiveDirectory {
    struct Links {  // between slots
        uint32_t nextInBucket;
        uint32_t nextOfFile;
        uint32_t prevOfFile;
    };

    Array<ArchiveDirSlot> slots;  // as they are stored
    Array<Links> links;           // one for each slot
    Array<uint32_t> freeSlots;
    Array<uint32_t> buckets;  // the first slot of each, by id
    Array<uint32_t> files;    // the first slot of each, by base
};

bool ArchiveDirLoad(ArchiveDirectory& directory, const Array<ArchiveDirSlot>& slots);  // false: an id names two files

uint32_t ArchiveDirFind(const ArchiveDirectory& directory, uint32_t fileId);  // the file's base, or 0
void ArchiveDirInsert(ArchiveDirectory& directory, uint32_t fileId, uint32_t base);
// `freedBase` is the base that no id names any longer, or 0.
bool ArchiveDirRemove(ArchiveDirectory& directory, uint32_t fileId, uint32_t& freedBase);
void ArchiveDirRemoveAllFor(ArchiveDirectory& directory, uint32_t base);

// The lowest and the highest id that name a file; both are 0 when none does.
struct ArchiveIdRange {
    uint32_t lowest;
    uint32_t highest;
};
ArchiveIdRange ArchiveDirIdRange(const ArchiveDirectory& directory, uint32_t base);
