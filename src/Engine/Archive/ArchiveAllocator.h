// The space of the archive's file, in whole sectors. An extent that is given back isn't handed out again before the
// commit that no longer needs it is on disk.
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
    uint64_t end = 0;  // everything from here on is free, and so are these extents, which never touch:
    BTree<ArchiveExtent, ArchiveExtentBySize> bySize;
    BTree<ArchiveExtent, ArchiveExtentByOffset> byOffset;  // the same ones
    Array<ArchiveExtent> pendingFrees;                     // given back since the last commit began,
    Array<ArchiveExtent> committingFrees;                  // and before
};

uint64_t ArchiveAllocExtent(ArchiveAllocator& allocator, uint64_t size);  // returns its offset
void ArchiveFreeExtent(ArchiveAllocator& allocator, uint64_t offset, uint64_t size);
void ArchiveBeginCommitFrees(ArchiveAllocator& allocator);
void ArchiveReleaseFrees(ArchiveAllocator& allocator);  // the commit is on disk

void ArchiveAllocatorReset(ArchiveAllocator& allocator);
// Starts from the extents in use, in the order of their offsets. False when two overlap or one passes the file's end.
bool ArchiveBuildFreeSpace(ArchiveAllocator& allocator, uint32_t sectorSize, const Array<ArchiveExtent>& used,
                           uint64_t fileSize);
