#include "Engine/Sound/Device/SndParams.h"

#include <cmath>

int32_t SndVolumeToMb(float volume) {
    EdCheck(volume >= 0 && volume <= 1);
    return volume < 0.01f ? kSndSilence : int32_t(2000 * std::log10(double(volume)));
}

float SndMbToVolume(int32_t mb) { return float(std::pow(10.0, mb / 2000.0)); }

void SndEnvelope::Add(float value, uint32_t time) {
    if (!points.empty() && time < points.back().time) return;
    if (points.empty() && time) points.push_back({value, 0});  // constant up to the first point
    points.push_back({value, time});
}

float SndEnvelope::Advance(uint32_t ms) {
    EdCheck(!points.empty());
    elapsed += ms;
    while (!IsOver() && elapsed >= points[current + 1].time) ++current;
    if (IsOver()) return points.back().value;
    const Point &from = points[current], &to = points[current + 1];
    return from.value + float(elapsed - from.time) / float(to.time - from.time) * (to.value - from.value);
}
