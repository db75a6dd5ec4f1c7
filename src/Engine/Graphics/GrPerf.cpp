#include "Engine/Graphics/GrPerf.h"

#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "Base/rtl/Time.h"
#include "Engine/Graphics/GrId.h"
#include "Engine/Graphics/GrInt.h"

namespace {

using Counters = std::array<uint32_t, kGrPerfCounters>;
struct Sample {
    Counters counters;
    uint32_t time;
};

Counters s_totals;                     // since the start, with the current frame
std::vector<Sample> s_history = {{}};  // one sample per frame; never empty

class CIGrPerfGraph : public GrIdObject {
public:
    CIGrPerfGraph() : GrIdObject(GrIdType::kPerfGraph) {}

    std::u16string title;
    std::vector<std::u16string> seriesNames, toggleNames;
    std::vector<GrArgb> seriesColors;
    float min, max;
    uint32_t toggles = 0;  // set by the back-end
};

}  // namespace

void GrPerfAddCount(uint32_t counter, uint32_t amount) {
    EdCheck(counter < kGrPerfCounters);
    s_totals[counter] += amount;
}

uint32_t GrPerfGetCounter(GrPerfCounter counter, GrPerfStatistic statistic) {
    EdCheck(counter < kGrPerfCounters);
    const Counters &oldest = s_history.front().counters, &newest = s_history.back().counters;
    switch (statistic) {
        case GrPerfStatistic::kAverage: {
            uint32_t frames = newest[kGrPerfFrames] - oldest[kGrPerfFrames];
            EdCheck(frames > 0);
            return (newest[counter] - oldest[counter] + frames / 2) / frames;
        }
        case GrPerfStatistic::kThisFrame: return s_totals[counter] - newest[counter];
        case GrPerfStatistic::kLastFrame:
            return s_history.size() < 2 ? 0 : newest[counter] - s_history[s_history.size() - 2].counters[counter];
        case GrPerfStatistic::kLastSecond: return newest[counter] - oldest[counter];
        case GrPerfStatistic::kTotal: return newest[counter];
    }
    EdAssert("");
}

// The history begins with the newest sample that is at least a second old.
void GrPerfEndFrame() {
    ++s_totals[kGrPerfFrames];
    uint32_t now = TimeGetMs();
    s_history.push_back({s_totals, now});
    while (s_history.size() > 2 && now - s_history[1].time >= 1000) s_history.erase(s_history.begin());
}

HGrPerfGraph GrPerfGraphCreate(const char16_t* title, std::span<const GrPerfSeries> series, float min, float max,
                               std::span<const char16_t* const> toggles) {
    EdCheck(title && !series.empty() && toggles.size() <= 32);
    auto* graph = new CIGrPerfGraph;
    graph->title = title;
    for (const GrPerfSeries& one : series) {
        graph->seriesNames.push_back(one.name);
        graph->seriesColors.push_back(one.color);
    }
    graph->toggleNames.assign(toggles.begin(), toggles.end());
    graph->min = min;
    graph->max = max;
    return HandleCreate<HGrPerfGraph>(graph, "HGrPerfGraph", HandleKey("grpg"));
}

void GrPerfGraphAddSample(HGrPerfGraph handle, std::span<const float> values) {
    auto& graph = GrObject<CIGrPerfGraph>(GrIdType::kPerfGraph, handle);
    EdCheck(values.size() == graph.seriesNames.size());
    auto& command =
        GrDeviceGetBuffer(GrDeviceGetCurrentId(), kGrBufferDrawing).Add<GrCmdPerfSample>(values.size_bytes());
    command.graph = {graph.Id()};
    command.count = uint32_t(values.size());
    std::copy(values.begin(), values.end(), GrTail<float>(command));
}

GrPerfGraphInfo GrPerfGraphDescribe(GrPerfGraphId id) {
    if (!GrIdExists(GrIdType::kPerfGraph, id.value)) return {};
    auto& graph = GrIdGet<CIGrPerfGraph>(id);
    return {graph.title, graph.seriesNames, graph.seriesColors, graph.min, graph.max, graph.toggleNames, graph.toggles};
}

void GrPerfGraphSetToggles(GrPerfGraphId id, uint32_t toggles) { GrIdGet<CIGrPerfGraph>(id).toggles = toggles; }
