#include "Download/DnTrack.h"

#include <algorithm>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Time.h"

namespace {

constexpr uint32_t kEnd = 4096;                // a full bar, as kDnBarFull; reached only when everything is stored
constexpr uint32_t kCommitMs = 5000;           // how often the archive commits the files that have arrived
constexpr uint32_t kUsualFileSize = 15 << 10;  // assumed bytes per file, until enough sizes are known
constexpr uint32_t kFileSizeSamples = 32;      // how many files are enough for that
constexpr uint32_t kReserve = 128 << 10;       // bytes to expect in addition, as some files may turn out to need others

struct Estimate {
    uint32_t doneFiles;  // FcProgress::doneFiles at the latest estimate: files that are stored, or not wanted any more
    uint32_t ms;         // the time of the latest estimate
    uint32_t skipped;    // files that didn't have to be fetched
    uint64_t bytes;      // how many received bytes `position` stands for
    uint32_t position;
};

struct Sample {
    uint64_t bytes;
    uint32_t ms;
};
struct Rate {
    Sample samples[8];  // a ring buffer
    uint32_t next;      // counts up; the remainder is the index of the oldest sample, which is replaced next
};

uint32_t s_flags;
FcProgress s_baseline;    // the progress at DnTrackStart
uint32_t s_lastCommitMs;  // when the archive was last committed
Estimate s_estimate;
Rate s_rate;

void CountSkipped(const FcProgress& progress, uint32_t now) {
    constexpr uint32_t kMsPerFile = 10;  // no file can be fetched and stored faster
    const uint32_t newlyDone = progress.doneFiles - s_estimate.doneFiles;
    const uint32_t mostFetched = (now - s_estimate.ms) / kMsPerFile;
    if (newlyDone > mostFetched) s_estimate.skipped += newlyDone - mostFetched;
    s_estimate.doneFiles = progress.doneFiles;
    s_estimate.ms = now;
}

uint64_t EstimateBytesLeft(const FcProgress& progress, uint64_t received) {
    int64_t transferred = int64_t(progress.arrivedFiles - s_baseline.arrivedFiles) -
                          int64_t(progress.filesWithoutTransfer - s_baseline.filesWithoutTransfer);
    int64_t bytesPerFile = kUsualFileSize;
    if (transferred > 0) {
        // Leaves out the current file. If most of it came before DnTrackStart, the difference is negative.
        const int64_t measured = std::max<int64_t>(int64_t(received) - progress.currentFileReceived, 0) / transferred;
        // The fewer files have been measured, the less their size counts.
        bytesPerFile +=
            (measured - kUsualFileSize) * std::min<int64_t>(transferred, kFileSizeSamples) / kFileSizeSamples;
    }
    uint64_t files = progress.totalFiles - progress.arrivedFiles;
    if (files && progress.currentFileSize) --files;  // of the current file, only the missing part is added
    return files * uint64_t(bytesPerFile) + (files ? kReserve : 0) + progress.currentFileSize -
           progress.currentFileReceived;
}

// Moves the progress bar. Each of its remaining steps stands for an equal share of the bytes that are still expected.
// The bar is never more than one file ahead of what is stored.
uint32_t EstimatePosition(const FcProgress& progress, uint32_t now) {
    Estimate& estimate = s_estimate;
    if ((s_flags & kDnTrackBarStopped) || progress.mayGrow) return estimate.position;
    if (progress.doneFiles == progress.totalFiles) estimate.position = kEnd;
    if (estimate.position == kEnd) return kEnd;  // a full bar stays full, even if more files are requested
    EdCheck(progress.arrivedFiles <= progress.totalFiles);

    CountSkipped(progress, now);
    const uint64_t received = progress.totalReceived - s_baseline.totalReceived;
    const uint64_t left = EstimateBytesLeft(progress, received);
    const uint32_t uncounted = estimate.skipped + s_baseline.doneFiles;  // files that don't move the bar
    const uint32_t files = progress.totalFiles - uncounted;
    // One file ahead of what is stored, rounded to the nearest step.
    const uint32_t limit = files ? ((progress.doneFiles - uncounted + 1) * kEnd + files / 2) / files : kEnd;
    constexpr uint32_t kMostUnfinished = kEnd - 1;
    while (estimate.position < std::min(limit, kMostUnfinished)) {
        uint64_t notShown = received - estimate.bytes, stepsLeft = kMostUnfinished - estimate.position;
        uint64_t bytesPerStep = (notShown + left + stepsLeft - 1) / stepsLeft;  // rounded up
        if (notShown < bytesPerStep) break;
        estimate.bytes += bytesPerStep;
        ++estimate.position;
    }
    return estimate.position;
}

uint32_t MeasureRate(uint64_t bytes, uint32_t now) {
    auto at = [](uint32_t index) -> Sample& { return s_rate.samples[index % std::size(s_rate.samples)]; };
    const uint64_t bytesBefore = at(s_rate.next - 1).bytes;
    if (bytes > bytesBefore) at(s_rate.next++) = {bytes, now};

    uint64_t ms = 0, sum = 0, count = 0;
    const uint32_t oldest = s_rate.next, newest = oldest + uint32_t(std::size(s_rate.samples)) - 1;
    for (uint32_t i = oldest; i != newest; ++i) {
        if (!at(i).bytes) continue;  // not measured yet
        ++count;
        ms += at(i + 1).ms - at(i).ms;
        sum += at(i + 1).bytes - at(i).bytes;
    }
    if (!count) return 0;
    // If no data has arrived for an unusually long time, this pause counts as well, so that the rate falls.
    uint64_t pause = now - at(newest).ms, longestUsual = ms * 2 / count;
    if (pause > longestUsual) ms += pause - longestUsual;
    return ms ? uint32_t((ms / 2 + sum * 1000) / ms) : 0;
}

bool IsConnected(FcStatus status) { return status == FcStatus::kServing || status == FcStatus::kDone; }

}  // namespace

void DnTrackStart(uint32_t flags) {
    FileArchiveSetAutoCommit(nullptr, false);  // instead, DnTrackCommitIfDue commits from time to time
    s_flags = flags;
    FcPumpMainThread();  // a file that can be stored now isn't part of the progress
    FcGetProgress(s_baseline);
    s_lastCommitMs = TimeGetRealMs();
    s_estimate = {.doneFiles = s_baseline.doneFiles, .ms = s_lastCommitMs, .skipped = 0, .bytes = 0, .position = 0};
    s_rate = {.samples = {}, .next = uint32_t(std::size(s_rate.samples))};  // not 0, as MeasureRate uses `next - 1`
}

void DnTrackStop() {
    FileArchiveSetAutoCommit(nullptr, true);
    s_flags = 0;
}

void DnTrackRelease() { s_flags &= ~kDnTrackBarStopped; }
bool DnTrackIsRestricted() { return s_flags & kDnTrackPlayerWaits; }

void DnTrackCommitIfDue() {
    const uint32_t now = TimeGetRealMs();
    if (now - s_lastCommitMs < kCommitMs) return;
    s_lastCommitMs = now;
    FileArchiveSetAutoCommit(nullptr, false);  // stays off, but the call commits what is pending
}

uint64_t DnTrackBytes(FcStatus status, const FcProgress& progress) {
    return IsConnected(status) ? progress.totalReceived - s_baseline.totalReceived : 0;
}

DnFigures DnTrackQuery(FcStatus status, const FcProgress& progress) {
    const bool isBarStopped = s_flags & kDnTrackBarStopped;
    if (!DnIsEnabled()) {
        const uint32_t position = isBarStopped ? 0 : kEnd, percent = position * 100 / kEnd;
        return {.hash = percent, .percent = percent, .position = position, .phase = DnPhase::kLoading, .filesLeft = -1};
    }
    const uint32_t now = TimeGetRealMs();
    DnTrackCommitIfDue();
    DnFigures figures{.phase = DnPhase::kConnecting, .bytes = DnTrackBytes(status, progress), .filesLeft = -1};
    figures.position = EstimatePosition(progress, now);
    figures.percent = figures.position * 100 / kEnd;
    // Measured in any case, because this also notes when the bytes arrived.
    const uint32_t rate = MeasureRate(progress.totalReceived - s_baseline.totalReceived, now);
    if (IsConnected(status)) {
        figures.bytesPerSecond = rate;
        if (progress.totalFiles != progress.arrivedFiles)
            figures.phase = DnPhase::kDownloading;
        else if (progress.totalFiles != progress.doneFiles)
            figures.phase = DnPhase::kUnpacking;
        else if (figures.position == kEnd)
            figures.phase = DnPhase::kLoading;
        if (!isBarStopped && !progress.mayGrow) figures.filesLeft = int32_t(progress.totalFiles - progress.doneFiles);
    } else if (status == FcStatus::kNoServer) {
        figures.phase = DnPhase::kFailed;
    }
    // A hash: a change of one figure always changes the sum, and several changes hardly ever cancel each other out.
    figures.hash = (figures.percent << 25) + (uint32_t(figures.phase) << 22) + uint32_t(figures.bytes) +
                   figures.bytesPerSecond + uint32_t(figures.filesLeft);
    return figures;
}
