#include "Engine/Services/MsProgress.h"

#include "Base/rtl/EdAssert.h"

void MsProgressPush(MsProgress& progress, float share) {
    EdCheck(share >= 0 && share <= 1 && !progress.ranges.empty());
    MsProgress::Range outer = progress.ranges.back();
    progress.ranges.push_back({progress.nextStart, progress.nextStart + (outer.end - outer.start) * share});
}

void MsProgressPop(MsProgress& progress) {
    EdCheck(progress.ranges.size() >= 2);
    progress.position = progress.nextStart = progress.ranges.back().end;
    progress.ranges.pop_back();
    MsProgressReport(progress);
}

void MsProgressReport(MsProgress& progress, uint32_t code) {
    if (!progress.callback) return;
    progress.lastReported = progress.position;
    progress.callback(code, progress.callerValue, progress.position);
}

void MsProgressSetInRange(MsProgress& progress, float done) {
    MsProgress::Range range = progress.ranges.back();
    progress.position = range.start + (range.end - range.start) * done;
    MsProgressReport(progress);
}

void MsProgressRewindRange(MsProgress& progress) {
    progress.position = progress.nextStart = progress.ranges.back().start;
}
