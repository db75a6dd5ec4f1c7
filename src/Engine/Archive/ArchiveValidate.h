// Checks an archive when it is opened, loads its tables, and drops what is damaged.
#pragma once

#include "Engine/Archive/ExeArchive.h"

enum class ArchiveCondition {
    kSound,
    kRepaired,    // in memory; the tables on disk are still the old ones
    kNoArchive,   // or nothing in it could be saved
    kUnreadable,  // the disk failed: the archive may be whole
};
ArchiveCondition ExeArchiveValidate(ExeArchive& archive, uint64_t fileSize, ArchiveProgress progress);
