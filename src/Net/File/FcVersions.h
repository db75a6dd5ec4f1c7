// The versions of files in the data archive. The current version of a file has two names there: its file id and its
// base id. While a new version is fetched, the old version keeps its names, but with the highest bit set: the servers
// may send only the difference between the two versions.
#pragma once

#include "Engine/Archive/ExeFile.h"
#include "Net/File/FcDep.h"

bool FcVersionIsCurrent(ExeFileArchive* archive, FcVersion version);
// Makes way for a new version. An older version is set aside, and its file id returned. Returns 0 if there is none.
uint32_t FcVersionSetOldAside(ExeFileArchive* archive, FcVersion newVersion);
// Names a version that has just been stored, and removes the older one.
void FcVersionMakeCurrent(ExeFileArchive* archive, FcVersion version);
// Removes a version, and goes back to the older one if there is one.
void FcVersionReplaceByOld(ExeFileArchive* archive, FcVersion version);

// Sets aside all files that have a different version in the dependency list.
void FcVersionsSetOutdatedAside(ExeFileArchive* archive);
// Removes the files that are only in the old dependency list.
void FcVersionsRemoveDropped(ExeFileArchive* archive, std::span<const uint8_t> oldList,
                             std::span<const uint8_t> newList);
