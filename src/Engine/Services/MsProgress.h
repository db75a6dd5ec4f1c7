// The progress of loading, from 0 to 1. Each step gets a share of its caller's range, and doesn't need to know the
// whole range.
//
//     for (Layer& layer : layers) {
//         MsProgressShare share(progress, 1.0f / layers.size());
//         Load(layer, progress);
//     }
#pragma once

#include <vector>

#include "Base/rtl/Types.h"

using MsProgressCallback = void (*)(uint32_t code, UserWord callerValue, float position);

struct MsProgress {
    struct Range {
        float start, end;
    };
    MsProgressCallback callback = nullptr;
    UserWord callerValue = 0;
    float position = 0;
    float rangeStart = 0;  // where the next share begins
    float lastReported = 0;
    std::vector<Range> ranges = {{0, 1}};
};

void MsProgressPush(MsProgress& progress, float share);
void MsProgressPop(MsProgress& progress);  // advances to the end of the share, and reports the progress
void MsProgressReport(MsProgress& progress, uint32_t code = 0);
// Advances to this fraction of the innermost range, and reports the progress.
void MsProgressAdvance(MsProgress& progress, float done);
void MsProgressRestart(MsProgress& progress);  // moves back to the start of the range, for another try

class MsProgressShare {
public:
    MsProgressShare(MsProgress& progress, float share) : m_progress(progress) { MsProgressPush(progress, share); }
    MsProgressShare(const MsProgressShare&) = delete;
    ~MsProgressShare() { MsProgressPop(m_progress); }

private:
    MsProgress& m_progress;
};
