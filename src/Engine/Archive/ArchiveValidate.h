// Checks an archive when it is opened, loads its tables, and drops damaged files.
#pragma once

#include "Engine/Archive/ExeArchive.h"

enum class ArchiveCondition {
    kSound,
    kRepaired,    // in memory; the tables on disk are still the old ones
    kNoArchive,   // not an archive, or no intact table was found in it
    kUnreadable,  // the disk failed, but the archive may be undamaged
};
ArchiveCondition ExeArchiveValidate(ExeArchive& archive, uint64_t fileSize, ArchiveProgress progress);
