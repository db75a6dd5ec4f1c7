#include "Engine/Archive/ArchiveAllocator.h"

namespace {

int Order(uint64_t a, uint64_t b) { return a < b ? -1 : a > b ? 1 : 0; }

uint64_t RoundUp(const ArchiveAllocator& allocator, uint64_t size) {
    return (size + allocator.sectorSize - 1) & ~uint64_t(allocator.sectorSize - 1);
}

void AddFree(ArchiveAllocator& allocator, const ArchiveExtent& extent) {
    allocator.bySize.Insert(extent);
    allocator.byOffset.Insert(extent);
}
void RemoveFree(ArchiveAllocator& allocator, const ArchiveExtent& extent) {
    allocator.bySize.Remove(extent);
    allocator.byOffset.Remove(extent);
}

// Makes an extent usable again. Merges it with the free extents that it touches, or with the free space at the end.
void Release(ArchiveAllocator& allocator, ArchiveExtent extent) {
    auto touches = [&extent](const ArchiveExtent& free) {
        uint64_t end = extent.offset + extent.size;
        uint64_t freeEnd = free.offset + free.size;
        if (end < free.offset) return -1;
        if (freeEnd < extent.offset) return 1;
        EdCheck(end == free.offset || freeEnd == extent.offset);
        return 0;
    };
    while (const ArchiveExtent* found = allocator.byOffset.FindBy(touches)) {
        ArchiveExtent neighbour = *found;
        RemoveFree(allocator, neighbour);
        extent = {std::min(extent.offset, neighbour.offset), extent.size + neighbour.size};
    }
    if (extent.offset + extent.size < allocator.end)
        AddFree(allocator, extent);
    else
        allocator.end = extent.offset;
}

}  // namespace

int ArchiveExtentBySize(const ArchiveExtent& key, const ArchiveExtent& item) {
    return key.size != item.size ? Order(key.size, item.size) : Order(key.offset, item.offset);
}
int ArchiveExtentByOffset(const ArchiveExtent& key, const ArchiveExtent& item) {
    return Order(key.offset, item.offset);
}

uint64_t ArchiveAllocExtent(ArchiveAllocator& allocator, uint64_t size) {
    EdCheck(size > 0);
    size = RoundUp(allocator, size);
    ArchiveExtent best = {};
    // Finds the smallest extent that is large enough. The search never stops early: after an extent that fits, it goes
    // on among those before it. If several fit exactly, this takes the last one found, which has the lowest offset. If
    // the smallest ones are larger than needed, it takes the first one found.
    allocator.bySize.FindBy([&best, size](const ArchiveExtent& free) {
        if (free.size < size) return 1;
        if (!best.size || free.size == size || free.size < best.size) best = free;
        return -1;
    });
    if (!best.size) {
        allocator.end += size;
        return allocator.end - size;
    }
    RemoveFree(allocator, best);
    if (best.size > size) AddFree(allocator, {best.offset + size, best.size - size});
    return best.offset;
}

void ArchiveFreeExtent(ArchiveAllocator& allocator, uint64_t offset, uint64_t size) {
    allocator.pendingFrees.Add(ArchiveExtent{offset, RoundUp(allocator, size)});
}

void ArchiveBeginCommitFrees(ArchiveAllocator& allocator) {
    allocator.committingFrees.Append(allocator.pendingFrees.Data(), allocator.pendingFrees.Count());
    allocator.pendingFrees.Clear();
}

void ArchiveReleaseFrees(ArchiveAllocator& allocator) {
    for (const ArchiveExtent& extent : allocator.committingFrees) Release(allocator, extent);
    allocator.committingFrees.Clear();
}

void ArchiveAllocatorReset(ArchiveAllocator& allocator) {
    allocator.end = 0;
    allocator.bySize.Clear();
    allocator.byOffset.Clear();
    allocator.pendingFrees.Clear();
    allocator.committingFrees.Clear();
}

bool ArchiveBuildFreeSpace(ArchiveAllocator& allocator, uint32_t sectorSize, const Array<ArchiveExtent>& used,
                           uint64_t fileSize) {
    ArchiveAllocatorReset(allocator);
    allocator.sectorSize = sectorSize;
    for (const ArchiveExtent& extent : used) {
        if (extent.offset < allocator.end || extent.size > fileSize || extent.offset > fileSize - extent.size)
            return false;
        if (extent.offset > allocator.end) AddFree(allocator, {allocator.end, extent.offset - allocator.end});
        allocator.end = extent.offset + RoundUp(allocator, extent.size);
    }
    return true;
}
