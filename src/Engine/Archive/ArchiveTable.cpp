#include "Engine/Archive/ArchiveTable.h"

#include <bit>

#include "Base/rtl/Crc.h"

namespace {

void CheckIsBase(const ArchiveTable& table, uint32_t index) {
    const MftEntry& entry = table.entries[index];
    EdCheck(index >= kMftFirstFile && (entry.flags & kMftUsed) && (entry.flags & kMftBase));
}

}  // namespace

void ArchiveTableClear(ArchiveTable& table) {
    ArchiveAllocatorReset(table.space);
    table.entries.Clear();
    table.freeEntries.Clear();
}

void ArchiveTableCreate(ArchiveTable& table) {
    ArchiveTableClear(table);
    table.space.sectorSize = kArchiveSectorSize;
    table.entries.SetCount(kMftFirstFile);
    table.entries[0] = std::bit_cast<MftEntry>(MftHead{.magic = kMftMagic, .count = kMftFirstFile});
    for (uint32_t index : {kMftHeader, kMftDirectory, kMftTable}) table.entries[index].flags = kMftUsed | kMftBase;
}

bool ArchiveTableIsReserved(const ArchiveTable& table, uint32_t index) {
    const MftEntry& entry = table.entries[index];
    return entry.tailRecordsLength == 0 && (entry.flags & kMftUsed) && (entry.flags & kMftBase) && entry.stream == 0 &&
           entry.next == 0;
}

bool ArchiveTableAnyUsed(const ArchiveTable& table) {
    return std::any_of(table.entries.begin() + kMftFirstFile, table.entries.end(),
                       [](const MftEntry& entry) { return (entry.flags & kMftUsed) != 0; });
}

uint32_t ArchiveTableCheckValue(const ArchiveTable& table) {
    const MftEntry* own = &table.entries[kMftTable];
    uint32_t check = CrcCompute(0, table.entries.Data(), kMftTable * sizeof(MftEntry));
    return CrcCompute(check, own + 1, (table.entries.end() - own - 1) * sizeof(MftEntry));
}

uint32_t ArchiveTableFind(const ArchiveTable& table, uint32_t base, uint8_t stream) {
    CheckIsBase(table, base);
    uint32_t index = base;
    while (index && table.entries[index].stream != stream) index = table.entries[index].next;
    return index;
}

uint32_t ArchiveTableAlloc(ArchiveTable& table, uint32_t base, uint8_t stream) {
    EdCheck(!base || !ArchiveTableFind(table, base, stream));
    uint32_t index;
    if (table.freeEntries.IsEmpty()) {
        index = table.entries.Count();
        table.entries.Add();
    } else {
        index = table.freeEntries.Last();
        table.freeEntries.RemoveLast();
    }
    MftEntry& entry = table.entries[index];
    entry = {.flags = uint8_t(base ? kMftUsed : kMftUsed | kMftBase), .stream = stream};
    if (base) entry.next = std::exchange(table.entries[base].next, index);  // becomes the file's second stream
    return index;
}

void ArchiveTableFreeEntry(ArchiveTable& table, uint32_t index) {
    MftEntry& entry = table.entries[index];
    EdCheck(index >= kMftFirstFile && (entry.flags & kMftUsed));
    if (entry.size) ArchiveFreeExtent(table.space, entry.offset, entry.size);
    entry = {};
    if (index + 1 < table.entries.Count())
        table.freeEntries.Add(index);
    else
        table.entries.RemoveLast();  // the stored table gets shorter
}

void ArchiveTableFreeChain(ArchiveTable& table, uint32_t base) {
    CheckIsBase(table, base);
    for (uint32_t index = base; index;) {
        uint32_t next = table.entries[index].next;
        ArchiveTableFreeEntry(table, index);
        index = next;
    }
}

// Entries only name the next stream. So this searches for the previous one until it gets to the first.
uint32_t ArchiveTableBaseOf(const ArchiveTable& table, uint32_t index) {
    while (!(table.entries[index].flags & kMftBase)) {
        uint32_t previous = kMftFirstFile;
        while (previous < table.entries.Count() && table.entries[previous].next != index) ++previous;
        if (previous == table.entries.Count()) return 0;
        index = previous;
    }
    return index;
}

uint64_t ArchiveTableAssign(ArchiveTable& table, uint32_t index, uint32_t size, uint32_t tailRecordsLength,
                            uint32_t check) {
    MftEntry& entry = table.entries[index];
    EdCheck(index >= kMftHeader && (entry.flags & kMftUsed) && tailRecordsLength <= size);
    if (entry.size) ArchiveFreeExtent(table.space, entry.offset, entry.size);
    entry.offset = size ? ArchiveAllocExtent(table.space, size) : 0;
    entry.size = size;
    entry.tailRecordsLength = uint16_t(tailRecordsLength);
    entry.check = check;
    return entry.offset;
}
