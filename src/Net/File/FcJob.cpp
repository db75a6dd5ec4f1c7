#include "Net/File/FcJob.h"

#include <algorithm>

#include "Base/compress/CmpIo.h"
#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Crc.h"
#include "Base/rtl/Log.h"
#include "Net/File/DnBloat.h"
#include "Net/File/FcApi.h"
#include "Net/File/FcArchive.h"

namespace {

constexpr uint8_t kParkedStream = 255;  // the number of the stream that holds a file's parked bytes

// Stored behind the bytes of a parked file (FcJob.h).
struct ParkedTail {
    uint32_t checksum;
    uint32_t size;
    uint32_t packedSize;  // 0: the bytes are unpacked
};

// The contents of an open stream, which are released at the end of the block. Without a stream they are empty.
class Contents {
public:
    explicit Contents(ExeFileStream* stream) {
        uint32_t size = 0;
        if (stream) m_data = ExeFileArchiveGetData(stream, size);
        bytes = {static_cast<const uint8_t*>(m_data), size};
    }
    Contents(const Contents&) = delete;
    ~Contents() {
        if (m_data) ExeFileReleaseData(m_data);
    }

    ByteCursor bytes;

private:
    const void* m_data = nullptr;
};

void CloseStream(ExeFileStream*& stream) {
    if (stream) ExeFileArchiveCloseFile(std::exchange(stream, nullptr));
}

bool ReadParked(FcJob& job) {
    Contents contents(job.parked);
    CloseStream(job.parked);  // `contents` stays valid
    ParkedTail tail;
    if (contents.bytes.size() < sizeof tail) return false;
    ByteCursor data = contents.bytes.first(contents.bytes.size() - sizeof tail);
    ByteCursor end = contents.bytes.subspan(data.size());
    ByteCursorTake(end, tail);
    job.isUnpacked = tail.packedSize == 0;
    job.download = {job.fileId, tail.size, job.isUnpacked ? tail.size : tail.packedSize, tail.checksum, {}};
    if (!job.download.IsPlausible() || job.download.packedSize > data.size()) return false;
    job.download.data.Append(data.first(job.download.packedSize));
    return true;
}

// Unpacks a file and checks it. Returns false if it isn't what the server announced.
bool Unpack(FcJob& job, ByteCursor older) {
    FcDownload& download = job.download;
    if (download.packedSize != download.size) {
        Array<uint8_t> unpacked;
        unpacked.SetCount(download.size);
        if (!CmpDecompress(unpacked, download.data, older)) {
            LogPrintf(kLogProblem, "[FcArchive] CmpDecompress failed on %#x:%#x -> %#x", job.olderId, job.baseId,
                      job.fileId);
            return false;
        }
        if (older.empty()) job.packed = std::move(download.data);
        download.data = std::move(unpacked);
    }
    uint32_t check = CrcCompute(0, download.data.Data(), download.size);
    if (CrcCompute(check, &job.fileId, sizeof job.fileId) != download.checksum) {
        LogPrintf(kLogProblem, "[FcArchive] checksum failed %#x:%#x -> %#x", job.olderId, job.baseId, job.fileId);
        return false;
    }
    job.isUnpacked = true;
    return true;
}

// Checks a new dependency list, and removes the files that it no longer has. A list that can't be read must never get
// into the archive, because the next start would find it there.
bool ApplyNewList(ExeFileArchive* archive, ByteCursor list, ByteCursor older) {
    Array<FcVersion> files;
    if (FcDepError error = FcDepParsePairs(list, files); error != FcDepError::kNone) {
        LogPrintf(kLogProblem, "Dependency list: error %u", uint32_t(error));
        return false;
    }
    if (!older.empty()) FcVersionsRemoveDropped(archive, older, list);
    return true;
}

// Stores the file. An expanded file is always packed. Any other is only packed if the servers have packed it: they do
// so where it is worth it, and packing takes longer than writing.
void Store(const FcJob& job, ExeFileArchive* archive, const Array<uint8_t>& expanded) {
    const FcDownload& download = job.download;
    ExeFileStream* file = ExeFileArchiveOpenFile(archive, job.fileId, 0, kFileWrite);
    if (!expanded.IsEmpty())
        ExeFileArchiveSetData(file, expanded.Data(), expanded.Count());
    else if (!job.packed.IsEmpty())
        ExeFileArchiveSetPackedData(file, job.packed, download.size);
    else
        ExeFileArchiveSetData(file, download.data.Data(), download.size,
                              download.packedSize == download.size ? uint32_t(kExeFileUnpacked) : 0);
    ExeFileArchiveCloseFile(file);
    FcVersionMakeCurrent(archive, job);
}

}  // namespace

FcJob::~FcJob() {
    CloseStream(parked);
    CloseStream(older);
}

void FcJobParkBytes(FcJob& job, ExeFileArchive* archive) {
    if (job.isParked || job.download.data.IsEmpty()) return;
    const FcDownload& download = job.download;
    ParkedTail tail = {download.checksum, download.size, job.isUnpacked ? 0 : download.packedSize};
    Array<uint8_t> bytes;
    uint32_t size = (download.data.Count() + 3) / 4 * 4;  // aligns the tail
    bytes.Reserve(size + sizeof tail);
    bytes.Append(download.data);
    bytes.SetCount(size);
    bytes.Append(ByteCursorOf(tail));
    ExeFileStream* parked = ExeFileArchiveOpenFile(archive, job.fileId, kParkedStream, kFileWrite);
    ExeFileArchiveSetData(parked, bytes.Data(), bytes.Count(), kExeFileUnpacked);
    ExeFileArchiveCloseFile(parked);
    job.isParked = true;
    job.download.data.Free();
}

void FcJobReset(FcJob& job, ExeFileArchive* archive) {
    CloseStream(job.parked);
    ExeFileArchiveRemove(archive, job.fileId);
    job.download = {};
    job.packed.Free();
    job.isParked = job.isUnpacked = job.hasArrived = false;
    job.olderId = 0;  // next time, all of the file is fetched
}

bool FcJobHasParkedBytes(ExeFileArchive* archive, uint32_t fileId) {
    return ExeFileArchiveHasStream(archive, fileId, kParkedStream);
}

FcJobResult FcJobRun(FcJob& job, ExeFileArchive* archive, const FcJobTerms& terms) {
    if (job.download.data.IsEmpty()) {
        if (!job.parked) job.parked = ExeFileArchiveOpenFile(archive, job.fileId, kParkedStream, kFileRead);
        if (job.parked && !ExeFileArchiveIsReady(job.parked)) return FcJobResult::kWaits;
        if (!job.parked || !ReadParked(job)) return FcJobResult::kDamaged;
    }
    if (!job.isUnpacked) {
        if (job.olderId && !job.older)
            job.older = ExeFileArchiveOpenFile(archive, job.olderId | kFcReplaced, 0, kFileRead);
        if (job.older && !ExeFileArchiveIsReady(job.older)) return FcJobResult::kWaits;
        Contents older(job.older);
        CloseStream(job.older);  // `older` stays valid
        bool isGood = Unpack(job, older.bytes);
        if (isGood && job.baseId == kFcDependencyList) isGood = ApplyNewList(archive, job.download.data, older.bytes);
        if (!isGood) return FcJobResult::kDamaged;
    }
    ByteCursor data = job.download.data;
    uint32_t needs = DnBloatNeedsMainThread(data);
    if (needs & kDnBloatMainThread && !terms.isGameThread) return FcJobResult::kGameThread;
    if (needs & kDnBloatHeavy && terms.sparesComputer) return FcJobResult::kTooHeavy;

    bool inSteps = terms.sparesComputer || job.expansion;
    if (!job.expansion) {
        job.isParked = false;
        ExeFileArchiveRemove(archive, job.fileId);  // comes before the expansion, which may store parts under this id
    }
    constexpr uint32_t kGrowthStep = 256;
    Array<uint8_t> expanded(kGrowthStep);
    bool isGood = DnBloatFile(job.fileId, data, expanded, inSteps ? &job.expansion : nullptr);
    if (job.expansion) return FcJobResult::kWaits;
    if (!isGood) return FcJobResult::kUnusable;
    Store(job, archive, expanded);
    if (job.baseId == kFcDependencyList) FcDependencyListArrived(data);
    return FcJobResult::kStored;
}

bool FcFailuresOfFile::Add(const FcFailureLimit& limit, uint32_t now) {
    constexpr uint32_t kLongestDoubledMs = 600'000;
    if (++m_failures < limit.failures) return false;
    m_givenUpForMs = std::max(limit.givenUpForMs, std::min(2 * m_givenUpForMs, kLongestDoubledMs));
    m_givenUpAtMs = now;
    return true;
}
