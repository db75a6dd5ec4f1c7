// A job takes one file into the archive.
#pragma once

#include "Base/rtl/Hash.h"
#include "Net/File/DnBloat.h"
#include "Net/File/FcStream.h"
#include "Net/File/FcVersions.h"

struct FcJob : FcVersion {
    FcJob(FcVersion version, uint32_t group, uint32_t olderId) : FcVersion(version), group(group), olderId(olderId) {}
    ~FcJob();

    // The members from here to `hasArrived` are guarded by the store's lock.
    HashNode<FcJob> node;
    Link<FcJob> link;
    uint32_t group;
    uint32_t olderId;         // an older version, so that the server may send only the difference; 0: none
    uint32_t heldBytes = 0;   // received bytes that wait in memory
    bool hasArrived = false;  // when this is true, the members below belong to the thread that stores files

    // The state of the file. It can be parked, unpacked, or both. The bytes of a parked file are already in the
    // archive, but the file still has to be stored properly.
    bool isParked = false;
    bool isUnpacked = false;
    FcDownload download;
    Array<uint8_t> packed;  // the file as it arrived; empty if only the difference to an older version arrived
    ExeFileStream* parked = nullptr;
    ExeFileStream* older = nullptr;
    DnBloatJob expansion = nullptr;
};

// Puts the received bytes into the archive, so that the file can be stored later, even by another run of the program.
void FcJobPark(FcJob& job, ExeFileArchive* archive);
void FcJobReset(FcJob& job, ExeFileArchive* archive);          // forgets the received bytes
bool FcJobIsParked(ExeFileArchive* archive, uint32_t fileId);  // returns whether an earlier job has parked the file

enum class FcJobResult {
    kStored,
    kWaits,       // the disk is busy, or the file isn't fully expanded: run the job again soon
    kMainThread,  // the next step has to run on the main thread
    kTooHeavy,    // the next step has to wait until the computer isn't busy
    kDamaged,     // the file has to be fetched again
    kUnusable,    // the file is intact, but can't be expanded
};
struct FcJobTerms {
    bool isMainThread;
    bool sparesComputer;  // the job does one light step at a time
};
FcJobResult FcJobRun(FcJob& job, ExeFileArchive* archive, const FcJobTerms& terms);

// Says when the game goes on without a file that arrives, but can't be stored.
struct FcLimit {
    uint32_t failures;  // the file counts as missing after this many failures
    uint32_t pauseMs;   // the file counts as missing for this long; by then, the server may have repaired it
};
// Counts how often one file has failed.
class FcPatience {
public:
    // Returns true if the file counts as missing now. Further failures lengthen the pause.
    bool Fail(const FcLimit& limit, uint32_t now);
    // Returns whether the file counts as missing.
    bool IsOver(uint32_t now) const { return now - m_sinceMs < m_pauseMs; }
    // False: the file counts as missing for the rest of the run.
    bool MayEnd() const { return m_pauseMs != UINT32_MAX; }

private:
    uint32_t m_failures = 0;
    uint32_t m_sinceMs = 0;
    uint32_t m_pauseMs = 0;
};
