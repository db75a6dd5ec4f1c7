// The table of an open archive: an entry for each stream, and the space that the streams take.
#pragma once

#include "Engine/Archive/ArchiveAllocator.h"

struct ArchiveTable {
    ArchiveAllocator space;
    Array<MftEntry> entries;  // as they are stored; the first is the head
    Array<uint32_t> freeEntries;
};

void ArchiveTableClear(ArchiveTable& table);
void ArchiveTableCreate(ArchiveTable& table);                            // of a new archive
bool ArchiveTableIsReserved(const ArchiveTable& table, uint32_t index);  // as the archive's own entries must be
bool ArchiveTableAnyUsed(const ArchiveTable& table);                     // by a file
uint32_t ArchiveTableCheckValue(const ArchiveTable& table);              // over all entries but the table's own

// A file is a chain of entries, one for each of its streams, and known by the first, its base.
uint32_t ArchiveTableFind(const ArchiveTable& table, uint32_t base, uint8_t stream);  // the entry, or 0
uint32_t ArchiveTableAlloc(ArchiveTable& table, uint32_t base, uint8_t stream);       // base 0: a new file
void ArchiveTableFreeChain(ArchiveTable& table, uint32_t base);
void ArchiveTableFreeEntry(ArchiveTable& table, uint32_t index);
uint32_t ArchiveTableBaseOf(const ArchiveTable& table, uint32_t index);  // 0: the entry belongs to no file

// Gives an entry a new extent; its old one is given back. Returns the offset.
uint64_t ArchiveTableAssign(ArchiveTable& table, uint32_t index, uint32_t size, uint32_t tailLength, uint32_t check);
