// EnvAreas.h: blends the weather of areas.
#include <algorithm>
#include <cmath>

#include "Engine/Map/Environment/EnvAreas.h"
#include "Engine/Services/Polygon.h"

namespace {

// Visits all numbers that can be blended, always in the same order. `of(part)` returns the settings from which this
// part is taken.
template <class SettingsOf, class Visit>
void ForBlendedNumbers(SettingsOf of, Visit visit) {
    auto all = [&](auto&... numbers) { (visit(numbers), ...); };
    auto color = [&](auto& bytes) { all(bytes.blue, bytes.green, bytes.red); };

    auto& grading = of(kEnvGrading).grading;
    all(grading.amount, grading.ownColors, grading.tintShare);
    color(grading.tint);
    auto& haze = of(kEnvHaze).haze;
    all(haze.start, haze.end, haze.heightLow, haze.heightHigh);
    color(haze.color);
    auto& light = of(kEnvLight).light;
    all(light.ambientIntensity, light.mainIntensity);
    color(light.ambientColor);
    color(light.mainColor);
    auto& sky = of(kEnvSky).sky;
    all(sky.cloudDomeScale, sky.hazeLift, sky.hazeHeight, sky.scrollSpeeds[0], sky.scrollSpeeds[1], sky.sunSize);
    auto& water = of(kEnvWater).water;
    for (auto& value : water.values) visit(value);
    for (auto& bytes : water.colors) all(bytes[0], bytes[1], bytes[2], bytes[3]);
    auto& wind = of(kEnvWind).wind;
    all(wind.azimuth, wind.elevation, wind.gust, wind.strength);
}

// A weighted mean. The sums are in double precision, so that a value that all sources share comes out exactly, and
// doesn't count as a change.
class Mean {
public:
    template <class SettingsOf>
    void Add(SettingsOf of, float weight) {
        auto sum = m_sums.begin();
        ForBlendedNumbers(of, [&](auto number) { *sum++ += double(number) * weight; });
        m_total += weight;
    }
    void Store(EnvSettings& settings) const {
        auto sum = m_sums.begin();
        ForBlendedNumbers([&](EnvPart) -> EnvSettings& { return settings; },
                          [&]<class Number>(Number& number) {
                              double mean = *sum++ / m_total;
                              number = Number(std::is_integral_v<Number> ? std::nearbyint(mean) : mean);
                          });
    }

private:
    std::array<double, 48> m_sums = {};  // one for each number that ForBlendedNumbers visits
    double m_total = 0;
};

const EnvSettings& Strongest(const EnvAreas& areas, std::span<const EnvSourceWeight> present, EnvPart part) {
    EnvSourceWeight best = {kEnvBase, -1};
    for (const EnvSourceWeight& source : present)
        if (areas.local[source.index].parts & part && source.weight > best.weight) best = source;
    return areas.Of(best.index);
}

}  // namespace

std::optional<float> EnvTaggedWeight(const EnvTaggedEnv& area, Vec2 point) {
    if (area.polygon.empty()) {
        Vec2 way = point - area.center;
        float distanceSq = Vec2Dot(way, way);
        if (!(distanceSq <= area.outerReachSq)) return {};  // also for a NaN
        if (distanceSq <= area.innerReachSq) return 1;
        return (area.outerReachSq - distanceSq) / (area.outerReachSq - area.innerReachSq);
    }
    if (!PolygonContainsPoint(point, area.polygon)) return {};
    if (area.innerReachSq == 0) return 1;
    float nearestSq = area.innerReachSq;
    Vec2 last = area.polygon.back();
    for (Vec2 corner : area.polygon) {
        nearestSq = std::fmin(nearestSq, MathDistSqPointSegment2d(point, last, corner));
        last = corner;
    }
    return nearestSq / area.innerReachSq;
}

void EnvSources::AddWeight(int32_t index, float weight) {
    auto known = std::ranges::find(m_sources, index, &EnvSourceWeight::index);
    if (known == m_sources.end())
        m_sources.push_back({index, weight});
    else
        known->weight += weight;
}

void EnvSources::DivideWeights(float total) {
    for (EnvSourceWeight& source : m_sources) source.weight /= total;
}

bool EnvSources::KeepStrongestTwo() {
    EdCheck(!m_sources.empty());
    // Moves the strongest sources to the front. Of two equal ones, the earlier comes first.
    constexpr ptrdiff_t kMost = 2;
    for (auto next = m_sources.begin(); next != m_sources.end() && next - m_sources.begin() < kMost; ++next) {
        const auto strongest = std::ranges::max_element(next, m_sources.end(), {}, &EnvSourceWeight::weight);
        std::rotate(next, strongest, strongest + 1);
    }
    if (std::ssize(m_sources) > kMost) {
        m_sources.resize(kMost);
        DivideWeights(m_sources[0].weight + m_sources[1].weight);
    }
    if (std::ranges::equal(m_sources, m_previousIndices, {}, &EnvSourceWeight::index)) return false;
    m_previousIndices.clear();
    for (const EnvSourceWeight& source : m_sources) m_previousIndices.push_back(source.index);
    return true;
}

EnvSettings EnvBlend(const EnvAreas& areas, std::span<const EnvSourceWeight> present, EnvSources& sky,
                     EnvSources& clouds) {
    sky.Clear();
    clouds.Clear();
    Mean mean;
    auto add = [&](int32_t index, uint32_t parts, float weight) {
        auto indexOf = [&](EnvPart part) { return parts & part ? index : kEnvBase; };
        mean.Add([&](EnvPart part) -> const EnvSettings& { return areas.Of(indexOf(part)); }, weight);
        sky.AddWeight(indexOf(kEnvSky), weight);
        clouds.AddWeight(indexOf(kEnvClouds), weight);
    };
    float total = 0;
    for (const auto& [index, weight] : present) {
        add(index, areas.local[index].parts, weight);
        total += weight;
    }
    if (total < 1) {
        add(kEnvBase, kEnvAllParts, 1 - total);
    } else {
        sky.DivideWeights(total);
        clouds.DivideWeights(total);
    }

    EnvSettings result = areas.base;
    mean.Store(result);
    result.clouds = Strongest(areas, present, kEnvClouds).clouds;
    result.sky.sunTexture = Strongest(areas, present, kEnvSky).sky.sunTexture;
    const EnvWaterSettings& water = Strongest(areas, present, kEnvWater).water;
    result.water.kind = water.kind;
    result.water.flags = water.flags;
    result.water.level = water.level;
    for (size_t i = 0; i < std::size(water.textures); ++i)
        if (!water.textures[i].empty()) result.water.textures[i] = water.textures[i];
    return result;
}
