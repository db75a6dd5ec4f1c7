// The directory of an open archive: which file each id names. Several ids may name one file. Inside the archive, a file
// is identified by its base: the index of its first entry in the archive's table.
#pragma once

#include "Base/rtl/Array.h"
#include "Engine/Archive/ArchiveFormat.h"

struct ArchiveDirectory {
    struct Links {  // each slot is in two lists: that of its hash bucket, and that of its file
        uint32_t nextInBucket;
        uint32_t nextOfFile;
        uint32_t prevOfFile;
    };

    Array<ArchiveDirSlot> slots;  // as stored
    Array<Links> links;           // one for each slot
    Array<uint32_t> freeSlots;
    Array<uint32_t> buckets;      // a hash table by id: the first slot of each bucket
    Array<uint32_t> firstOfFile;  // the first slot of each file; the index is the file's base
};

bool ArchiveDirLoad(ArchiveDirectory& directory, const Array<ArchiveDirSlot>& slots);  // false: an id names two files

uint32_t ArchiveDirFind(const ArchiveDirectory& directory, uint32_t fileId);  // returns the file's base; 0: no such id
void ArchiveDirInsert(ArchiveDirectory& directory, uint32_t fileId, uint32_t base);
// Removes an id. Returns false if there is none. If the file has no id left, `freedBase` becomes the file's base,
// otherwise 0.
bool ArchiveDirRemove(ArchiveDirectory& directory, uint32_t fileId, uint32_t& freedBase);
void ArchiveDirRemoveAllFor(ArchiveDirectory& directory, uint32_t base);

// The lowest and the highest id of a file; both are 0 if it has none.
struct ArchiveIdRange {
    uint32_t lowest;
    uint32_t highest;
};
ArchiveIdRange ArchiveDirIdRange(const ArchiveDirectory& directory, uint32_t base);
