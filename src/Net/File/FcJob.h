// One file on its way into the archive.
#pragma once

#include "Base/rtl/Hash.h"
#include "Net/File/DnBloat.h"
#include "Net/File/FcStream.h"
#include "Net/File/FcVersions.h"

struct FcJob : FcVersion {
    FcJob(FcVersion version, uint32_t group, uint32_t olderId) : FcVersion(version), group(group), olderId(olderId) {}
    ~FcJob();

    // Guarded by the store's lock.
    HashNode<FcJob> node;
    Link<FcJob> link;
    uint32_t group;
    uint32_t olderId;         // an older version, so that the server may send only the difference; 0: none
    uint32_t heldBytes = 0;   // received bytes that wait in memory
    bool hasArrived = false;  // once set, the members below belong to the thread that stores files

    // How far the file has got. Both flags can be set.
    bool isParked = false;  // its bytes have been put into the archive, to be stored properly later
    bool isUnpacked = false;
    FcDownload download;
    Array<uint8_t> packed;  // the file as it arrived; empty if only the difference from an older version arrived
    ExeFileStream* parked = nullptr;
    ExeFileStream* older = nullptr;
    DnBloatJob expansion = nullptr;
};

// Puts the received bytes into the archive, so that the file can be stored later, even by another run of the program.
void FcJobParkBytes(FcJob& job, ExeFileArchive* archive);
void FcJobReset(FcJob& job, ExeFileArchive* archive);                // forgets the received bytes
bool FcJobHasParkedBytes(ExeFileArchive* archive, uint32_t fileId);  // whether an earlier job has parked the file

enum class FcJobResult {
    kStored,
    kWaits,       // the disk is busy, or there is more to expand: go on soon
    kGameThread,  // the game thread has to do the next step
    kTooHeavy,    // go on when the computer isn't busy
    kDamaged,     // fetch the file again
    kUnusable,    // the file is intact, but can't be expanded
};
struct FcJobTerms {
    bool isGameThread;
    bool sparesComputer;  // one light step at a time
};
FcJobResult FcJobRun(FcJob& job, ExeFileArchive* archive, const FcJobTerms& terms);

// When to go on without a file that arrives, but can't be stored.
struct FcFailureLimit {
    uint32_t failures;      // the file counts as missing after this many failures
    uint32_t givenUpForMs;  // how long the file then counts as missing; the server may repair it meanwhile
};
// Counts the failures with one file.
class FcFailuresOfFile {
public:
    // Returns true if the file counts as missing from now on. After further failures, it does so for longer.
    bool Add(const FcFailureLimit& limit, uint32_t now);
    // Whether the file counts as missing at this time.
    bool HasGivenUp(uint32_t now) const { return now - m_givenUpAtMs < m_givenUpForMs; }
    // False: the file counts as missing for the rest of the run.
    bool MayRecover() const { return m_givenUpForMs != UINT32_MAX; }

private:
    uint32_t m_failures = 0;
    uint32_t m_givenUpAtMs = 0;
    uint32_t m_givenUpForMs = 0;
};
