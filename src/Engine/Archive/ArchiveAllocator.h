// Allocates the space of the archive's file, in whole sectors. The tables on the disk still refer to space that was
// just freed, so it isn't used again until newer tables are on the disk.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/BTree.h"
#include "Engine/Archive/ArchiveFormat.h"

struct ArchiveExtent {
    uint64_t offset;
    uint64_t size;
};
int ArchiveExtentBySize(const ArchiveExtent& key, const ArchiveExtent& item);
int ArchiveExtentByOffset(const ArchiveExtent& key, const ArchiveExtent& item);

struct ArchiveAllocator {
    uint32_t sectorSize = kArchiveSectorSize;
    uint64_t end = 0;  // all space from here on is free
    // The free extents before `end`. They never touch each other.
    BTree<ArchiveExtent, ArchiveExtentBySize> bySize;
    BTree<ArchiveExtent, ArchiveExtentByOffset> byOffset;  // the same extents as in `bySize`
    Array<ArchiveExtent> pendingFrees;                     // freed since the last commit began
    Array<ArchiveExtent> committingFrees;                  // usable again when the last commit is on disk
};

uint64_t ArchiveAllocExtent(ArchiveAllocator& allocator, uint64_t size);  // returns the extent's offset
void ArchiveFreeExtent(ArchiveAllocator& allocator, uint64_t offset, uint64_t size);
// Space that was freed before ArchiveBeginCommitFrees can be used again after ArchiveReleaseFrees. Call the first one
// when a commit begins, and the second one when the commit is on disk.
void ArchiveBeginCommitFrees(ArchiveAllocator& allocator);
void ArchiveReleaseFrees(ArchiveAllocator& allocator);

void ArchiveAllocatorReset(ArchiveAllocator& allocator);
// Sets up the free space between the extents in use, which are sorted by offset. Returns false if two of them overlap,
// or if one reaches beyond the end of the file.
bool ArchiveBuildFreeSpace(ArchiveAllocator& allocator, uint32_t sectorSize, const Array<ArchiveExtent>& used,
                           uint64_t fileSize);
