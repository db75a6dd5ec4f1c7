#include "Engine/Archive/ArchiveDirectory.h"

#include <bit>

namespace {

constexpr uint32_t kNone = 0xFFFFFFFF;
constexpr uint32_t kMinBuckets = 512;

// Returns the first slot of the file's bucket.
template <class Directory>
auto& Bucket(Directory& directory, uint32_t fileId) {
    return directory.buckets[fileId & (directory.buckets.Count() - 1)];
}

void LinkToBucket(ArchiveDirectory& directory, uint32_t slot) {
    uint32_t& first = Bucket(directory, directory.slots[slot].fileId);
    directory.links[slot].nextInBucket = first;
    first = slot;
}

void GrowBuckets(ArchiveDirectory& directory) {
    // A power of two, for Bucket, and at least kMinBuckets.
    uint32_t count = std::bit_floor(directory.slots.Count() + kMinBuckets);
    if (count <= directory.buckets.Count()) return;
    directory.buckets.SetCount(count);
    std::fill(directory.buckets.begin(), directory.buckets.end(), kNone);
    for (uint32_t slot = 0; slot < directory.slots.Count(); ++slot)
        if (directory.slots[slot].fileId) LinkToBucket(directory, slot);
}

uint32_t AddSlot(ArchiveDirectory& directory) {
    directory.slots.Add();
    directory.links.Add();
    GrowBuckets(directory);
    return directory.slots.Count() - 1;
}

uint32_t FindSlot(const ArchiveDirectory& directory, uint32_t fileId) {
    EdCheck(fileId != 0);
    if (directory.slots.IsEmpty()) return kNone;
    uint32_t slot = Bucket(directory, fileId);
    while (slot != kNone && directory.slots[slot].fileId != fileId) slot = directory.links[slot].nextInBucket;
    return slot;
}

uint32_t FirstSlotOf(const ArchiveDirectory& directory, uint32_t base) {
    return base < directory.firstOfFile.Count() ? directory.firstOfFile[base] : kNone;
}

void FillSlot(ArchiveDirectory& directory, uint32_t slot, ArchiveDirSlot value) {
    directory.slots[slot] = value;
    LinkToBucket(directory, slot);

    while (directory.firstOfFile.Count() <= value.base) directory.firstOfFile.Add(kNone);
    uint32_t& first = directory.firstOfFile[value.base];
    directory.links[slot].prevOfFile = kNone;
    directory.links[slot].nextOfFile = first;
    if (first != kNone) directory.links[first].prevOfFile = slot;
    first = slot;
}

void EmptySlot(ArchiveDirectory& directory, uint32_t slot) {
    ArchiveDirectory::Links links = directory.links[slot];
    uint32_t* at = &Bucket(directory, directory.slots[slot].fileId);
    while (*at != slot) at = &directory.links[*at].nextInBucket;
    *at = links.nextInBucket;

    if (links.nextOfFile != kNone) directory.links[links.nextOfFile].prevOfFile = links.prevOfFile;
    if (links.prevOfFile != kNone)
        directory.links[links.prevOfFile].nextOfFile = links.nextOfFile;
    else
        directory.firstOfFile[directory.slots[slot].base] = links.nextOfFile;

    directory.slots[slot] = {};
    if (slot + 1 < directory.slots.Count()) {
        directory.freeSlots.Add(slot);
    } else {
        directory.slots.RemoveLast();
        directory.links.RemoveLast();
    }
}

}  // namespace

bool ArchiveDirLoad(ArchiveDirectory& directory, const Array<ArchiveDirSlot>& slots) {
    directory = {};
    for (const ArchiveDirSlot& value : slots) {
        uint32_t slot = AddSlot(directory);
        if (!value.fileId)
            directory.freeSlots.Add(slot);
        else if (ArchiveDirFind(directory, value.fileId))
            return false;
        else
            FillSlot(directory, slot, value);
    }
    return true;
}

uint32_t ArchiveDirFind(const ArchiveDirectory& directory, uint32_t fileId) {
    uint32_t slot = FindSlot(directory, fileId);
    return slot == kNone ? 0 : directory.slots[slot].base;
}

void ArchiveDirInsert(ArchiveDirectory& directory, uint32_t fileId, uint32_t base) {
    EdCheck(base >= kMftFirstFile && !ArchiveDirFind(directory, fileId));
    uint32_t slot;
    if (directory.freeSlots.IsEmpty()) {
        slot = AddSlot(directory);
    } else {
        slot = directory.freeSlots.Last();
        directory.freeSlots.RemoveLast();
    }
    FillSlot(directory, slot, {fileId, base});
}

bool ArchiveDirRemove(ArchiveDirectory& directory, uint32_t fileId, uint32_t& freedBase) {
    freedBase = 0;
    uint32_t slot = FindSlot(directory, fileId);
    if (slot == kNone) return false;
    uint32_t base = directory.slots[slot].base;
    EmptySlot(directory, slot);
    if (FirstSlotOf(directory, base) == kNone) freedBase = base;
    return true;
}

void ArchiveDirRemoveAllFor(ArchiveDirectory& directory, uint32_t base) {
    while (FirstSlotOf(directory, base) != kNone) EmptySlot(directory, FirstSlotOf(directory, base));
}

ArchiveIdRange ArchiveDirIdRange(const ArchiveDirectory& directory, uint32_t base) {
    ArchiveIdRange range = {};
    for (uint32_t slot = FirstSlotOf(directory, base); slot != kNone; slot = directory.links[slot].nextOfFile) {
        uint32_t id = directory.slots[slot].fileId;
        if (!range.lowest || id < range.lowest) range.lowest = id;
        if (id > range.highest) range.highest = id;
    }
    return range;
}
