// Reads the tables of an archive from its file and checks them against each other.
#pragma once

#include "Engine/Archive/ArchiveValidate.h"

// A disk that fails once may well answer the second time.
bool ArchiveRead(ExeArchive& archive, void* to, uint64_t offset, uint32_t size);

// Takes the header over. kRepaired: it is valid, but asks for a repair.
ArchiveCondition ArchiveCheckHeader(ExeArchive& archive, uint64_t fileSize);

struct ArchivePlace {  // of a table in the file
    uint64_t offset;
    uint64_t size;
    uint32_t generation = 0;  // filled in when the table is loaded
};
bool ArchiveIsTableHead(const MftHead& head);
bool ArchiveLoadTables(ExeArchive& archive, ArchivePlace& place, uint64_t fileSize);
