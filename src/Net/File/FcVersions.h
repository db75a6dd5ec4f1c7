// The versions of files in the data archive. The one in use has two names there, its file id and its base id. An older
// one is kept under the same names with the highest bit set, until the new one is stored: the servers send only the
// difference.
#pragma once

#include "Engine/Archive/ExeFile.h"
#include "Net/File/FcDep.h"

bool FcVersionIsInUse(ExeFileArchive* archive, FcVersion version);
// Makes way for a version. The result is the file id of an older one that is kept, or 0.
uint32_t FcVersionReplace(ExeFileArchive* archive, FcVersion version);
void FcVersionUse(ExeFileArchive* archive, FcVersion version);     // once it is stored; the older one goes
void FcVersionGiveUp(ExeFileArchive* archive, FcVersion version);  // the older one, if there is any, is used again

// Sets aside all files of which the dependency list names another version.
void FcVersionsReplaceAll(ExeFileArchive* archive);
// Removes the files that only the old list knows.
void FcVersionsRemoveDropped(ExeFileArchive* archive, std::span<const uint8_t> oldList,
                             std::span<const uint8_t> newList);
