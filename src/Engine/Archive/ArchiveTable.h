// The table of an open archive: an entry for each stream, and the space that the streams take.
#pragma once

#include "Engine/Archive/ArchiveAllocator.h"

struct ArchiveTable {
    ArchiveAllocator space;
    Array<MftEntry> entries;  // as they are stored; the first one holds an MftHead
    Array<uint32_t> freeEntries;
};

void ArchiveTableClear(ArchiveTable& table);
void ArchiveTableCreate(ArchiveTable& table);  // for a new archive
// Whether an entry can be that of the header, the directory or the table itself. These have a single stream without
// tail records.
bool ArchiveTableIsReserved(const ArchiveTable& table, uint32_t index);
bool ArchiveTableAnyUsed(const ArchiveTable& table);         // whether the archive has any files
uint32_t ArchiveTableCheckValue(const ArchiveTable& table);  // CRC-32 of all entries except the table's own

// A file has a chain of entries, one for each of its streams. The index of the first one is the file's base, which
// identifies the file.
uint32_t ArchiveTableFind(const ArchiveTable& table, uint32_t base, uint8_t stream);  // returns the entry's index, or 0
uint32_t ArchiveTableAlloc(ArchiveTable& table, uint32_t base, uint8_t stream);       // base 0: a new file
void ArchiveTableFreeChain(ArchiveTable& table, uint32_t base);
void ArchiveTableFreeEntry(ArchiveTable& table, uint32_t index);
uint32_t ArchiveTableBaseOf(const ArchiveTable& table, uint32_t index);  // 0: the entry belongs to no file

// Gives an entry a new extent, and frees its old one. Returns the new offset.
uint64_t ArchiveTableAssign(ArchiveTable& table, uint32_t index, uint32_t size, uint32_t tailRecordsLength,
                            uint32_t check);
