// The store: takes in what the servers send, unpacks, checks and expands it, and puts it into the data archive, where
// the base id then names the new version. Files are stored in the order in which they were asked for, so that a file is
// never there before those that it needs. Most of the work is done on the timer thread.
#pragma once

#include "Base/rtl/Prop.h"
#include "Engine/Archive/ExeFile.h"
#include "Net/File/FcDep.h"
#include "Net/File/FcStream.h"

void FcArchiveStart(ExeFileArchive* archive, PropContext* timerContext);  // on the game thread
void FcArchiveStop();                                                     // keeps what isn't stored for the next run

enum class FcFileState {
    kStored,   // the archive has this version, or the game has to go on without it
    kMissing,  // it is now expected
    kPending,  // it has come, but isn't stored yet
};
// `olderId` gets a version that the archive has instead, or 0.
FcFileState FcArchiveCheckFile(uint32_t group, FcVersion version, uint32_t& olderId);
bool FcArchiveLacks(FcVersion version);  // the game goes on without it, but it may still come
void FcArchiveForget(uint32_t fileId);   // nobody expects it any more. What has come already is stored all the same
void FcArchiveDataArrived(FcDownload&& download, uint32_t olderId);
bool FcArchiveIsFull();  // so much has come that it should be stored before more is asked for

// Files of groups below `storeFrom` are put into the archive as they came, to be stored later.
void FcArchiveSetThreshold(uint32_t storeFrom, bool sparesComputer);
void FcArchiveDemoteAll();       // to group 0
void FcArchiveCleanup();         // when there is a new dependency list
bool FcArchivePumpMainThread();  // true: a file was stored

// What it calls, without its lock.
void FcPump(bool hasStored);
void FcFetchAgain(FcVersion version);  // what came was damaged
FcDepError FcDependencyListArrived(std::span<const uint8_t> list);
