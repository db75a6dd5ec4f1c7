// Reads the tables of an archive from its file and checks them against each other.
#pragma once

#include "Engine/Archive/ArchiveValidate.h"

// Reads from the archive's file, and tries again if the disk fails: the second time may succeed.
bool ArchiveRead(ExeArchive& archive, void* to, uint64_t offset, uint32_t size);

// Reads the header into `archive`, and checks it. Returns kRepaired if it is valid, but the archive needs a repair.
ArchiveCondition ArchiveLoadHeader(ExeArchive& archive, uint64_t fileSize);

struct ArchiveTablePlace {  // where a table is in the file
    uint64_t offset;
    uint64_t size;
    uint32_t generation = 0;  // filled in when the table is loaded
};
bool ArchiveIsTableHead(const MftHead& head);
bool ArchiveLoadTablesAt(ExeArchive& archive, ArchiveTablePlace& place, uint64_t fileSize);
