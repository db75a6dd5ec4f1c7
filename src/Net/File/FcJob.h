// One file on its way into the archive.
#pragma once

#include "Base/rtl/Hash.h"
#include "Net/File/DnBloat.h"
#include "Net/File/FcStream.h"
#include "Net/File/FcVersions.h"

struct FcJob : FcVersion {
    FcJob(FcVersion version, uint32_t group, uint32_t olderId) : FcVersion(version), group(group), olderId(olderId) {}
    ~FcJob();

    // Under the store's lock.
    HashNode<FcJob> node;
    Link<FcJob> link;
    uint32_t group;
    uint32_t olderId;         // the version that the server may send the difference to; 0: none
    uint32_t heldBytes = 0;   // that wait in memory
    bool hasArrived = false;  // from now on the rest belongs to the one thread that stores files

    // Where it has come to. A file is parked, unpacked, or both.
    bool isParked = false;  // its bytes, as they came, are in the archive
    bool isUnpacked = false;
    FcDownload download;
    Array<uint8_t> packed;  // the same file as it came, if that isn't a difference
    ExeFileStream* parked = nullptr;
    ExeFileStream* older = nullptr;
    DnBloatJob expansion = nullptr;
};

// Puts what has come into the archive, to be stored at another time, perhaps by another run of the program.
void FcJobPark(FcJob& job, ExeFileArchive* archive);
void FcJobReset(FcJob& job, ExeFileArchive* archive);          // forgets what has come
bool FcJobIsParked(ExeFileArchive* archive, uint32_t fileId);  // by an earlier job

enum class FcJobResult {
    kStored,
    kWaits,       // for the disk, or there is more to expand: go on soon
    kMainThread,  // go on there
    kTooHeavy,    // go on when the computer has time
    kDamaged,     // fetch it again
    kUnusable,    // it came as the server has it, but can't be expanded
};
struct FcJobTerms {
    bool isMainThread;
    bool sparesComputer;  // one light step at a time
};
FcJobResult FcJobRun(FcJob& job, ExeFileArchive* archive, const FcJobTerms& terms);

// With a file that comes, but can't be stored.
struct FcLimit {
    uint32_t failures;  // after which it counts as missing,
    uint32_t pauseMs;   // and for how long: then whoever asks for it may find it mended
};
class FcPatience {
public:
    bool Fail(const FcLimit& limit, uint32_t now);  // true: it is over. Further failures lengthen the pause
    bool IsOver(uint32_t now) const { return now - m_sinceMs < m_pauseMs; }
    bool MayEnd() const { return m_pauseMs != UINT32_MAX; }  // the pause

private:
    uint32_t m_failures = 0;
    uint32_t m_sinceMs = 0;
    uint32_t m_pauseMs = 0;
};
