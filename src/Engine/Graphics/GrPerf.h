// Performance counters of the graphics layer, with a second of history, and graphs that are drawn over the picture.
#pragma once

#include <initializer_list>
#include <span>

#include "Engine/Graphics/GrTypes.h"

enum GrPerfCounter : uint32_t {
    kGrPerfRenderCalls,
    kGrPerfMatrices,
    kGrPerfDraws,
    kGrPerfGlyphPages,
    kGrPerfFrames,
    kGrPerfLights,
    kGrPerfTextureSetsFirstPass,
    kGrPerfTextureSets,
    kGrPerfModels,
    kGrPerfParticles,
    kGrPerfPartsSeen,  // all parts of the visible models
    kGrPerfPartsQueued,
    kGrPerfTriangles,
    kGrPerfVertices,
    kGrPerfHardwareVertices,
    kGrPerfSoftwareVertices,
    kGrPerfTextureBytes,  // included in kGrPerfVideoBytes
    kGrPerfVideoBytes,
    kGrPerfCounters,
};
void GrPerfAddCount(uint32_t counter, uint32_t amount);

// kAverage is per frame, over the last second. Only kThisFrame includes the current frame.
enum class GrPerfStatistic : uint32_t { kAverage, kThisFrame, kLastFrame, kLastSecond, kTotal };
// For the frame rate, ask for kGrPerfFrames and kLastSecond.
uint32_t GrPerfGetCounter(GrPerfCounter counter, GrPerfStatistic statistic);

struct GrPerfSeries {
    const char16_t* name;
    GrArgb color;
};
HGrPerfGraph GrPerfGraphCreate(const char16_t* title, std::span<const GrPerfSeries> series, float min, float max,
                               std::span<const char16_t* const> toggles = {});
void GrPerfGraphAddSample(HGrPerfGraph graph, std::span<const float> values);  // one value for each series
