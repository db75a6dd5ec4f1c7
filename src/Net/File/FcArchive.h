// The store: unpacks, checks and expands the files that the servers send, and puts them into the data archive, where
// the base id then names the new version. Files are stored in the order in which they were requested, so that a file is
// never there before those that it depends on. Most of the work is done on the timer thread.
#pragma once

#include "Base/rtl/Prop.h"
#include "Engine/Archive/ExeFile.h"
#include "Net/File/FcDep.h"
#include "Net/File/FcStream.h"

void FcArchiveStart(ExeFileArchive* archive, PropContext* timerContext);  // on the game thread
void FcArchiveStop();  // files that aren't stored yet are kept for the next run

enum class FcFileState {
    kStored,   // the archive has this version, or the game has to go on without it
    kMissing,  // the file must be fetched; the store expects it from now on
    kArrived,  // the file has arrived, but isn't stored yet
};
// `olderId` gets the file id of an older version in the archive, or 0.
FcFileState FcArchiveCheckFile(uint32_t group, FcVersion version, uint32_t& olderId);
// Whether the file is missing because it kept arriving damaged. A new request may succeed.
bool FcArchiveFileHasFailed(FcVersion version);
// Call this when the file is no longer wanted. If it has already arrived, it is stored all the same.
void FcArchiveStopExpecting(uint32_t fileId);
void FcArchiveDataArrived(FcDownload&& download, uint32_t olderId);
bool FcArchiveIsOverloaded();  // files that have arrived should be stored before more are requested

// Files of groups below `minGroupToUnpack` are put into the archive as they arrive, and unpacked later.
void FcArchiveSetThreshold(uint32_t minGroupToUnpack, bool sparesComputer);
void FcArchiveDemoteAll();          // moves all files to group 0
void FcArchiveCleanup();            // sets aside files that have a different version in the new dependency list
bool FcArchiveStoreOnGameThread();  // returns whether a file was stored

// The store calls these functions of FcApi.cpp, without holding its lock.
void FcContinueRequests(bool hasStored);  // requests more files; with `hasStored`, also ends requests that are complete
void FcFetchAgain(FcVersion version);     // called when a file has arrived damaged
FcDepError FcDependencyListArrived(std::span<const uint8_t> list);
