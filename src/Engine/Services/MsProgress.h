// The progress of loading, from 0 to 1. Each step takes a share of its caller's range, and needn't know the whole.
//
//     for (Layer& layer : layers) {
//         MsProgressShare share(progress, 1.0f / layers.size());
//         Load(layer, progress);
//     }
#pragma once

#include <vector>

#include "Base/rtl/Types.h"

// `code` is whatever MsProgressReport was given. Loading a map always gives 0.
using MsProgressCallback = void (*)(uint32_t code, UserWord callerValue, float position);

struct MsProgress {
    struct Range {
        float start, end;
    };
    MsProgressCallback callback = nullptr;
    UserWord callerValue = 0;
    float position = 0;
    float nextStart = 0;     // where the next share begins: at the end of the one before
    float lastReported = 0;  // the position that the callback got last
    std::vector<Range> ranges = {{0, 1}};
};

void MsProgressPush(MsProgress& progress, float share);
void MsProgressPop(MsProgress& progress);  // moves to the share's end, and reports
void MsProgressReport(MsProgress& progress, uint32_t code = 0);
// Moves to the fraction `done` of the innermost range, and reports.
void MsProgressSetInRange(MsProgress& progress, float done);
void MsProgressRewindRange(MsProgress& progress);  // moves back to the start of the range, for another try

class MsProgressShare {
public:
    MsProgressShare(MsProgress& progress, float share) : m_progress(progress) { MsProgressPush(progress, share); }
    MsProgressShare(const MsProgressShare&) = delete;
    ~MsProgressShare() { MsProgressPop(m_progress); }

private:
    MsProgress& m_progress;
};
