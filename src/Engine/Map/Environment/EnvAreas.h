// A map's weather as stored in its file, and how it is blended at a point.
#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Engine/Map/Environment/EnvSettings.h"
#include "Engine/Services/MapParams.h"
#include "Engine/Services/Partition.h"

constexpr int32_t kEnvBase = -1;  // selects the base settings instead of an area

// An area with its own weather: a circle with a soft rim, or a polygon with a soft edge.
struct EnvTaggedEnv {
    EnvSettings settings;
    uint32_t parts = 0;  // bits of EnvPart: the settings that the area has of its own
    Vec2 center = {};
    // The area fades out: a circle between these two distances from its centre, a polygon within `innerReachSq` of its
    // edge.
    float innerReachSq = 0, outerReachSq = 0;
    std::vector<Vec2> polygon;
    bool isTemplate = false;  // the area only holds settings that EnvFade gives to other areas
    PartitionRecord place;
};
std::optional<float> EnvTaggedWeight(const EnvTaggedEnv& area, Vec2 point);  // nothing if `point` is outside

struct EnvAreas {
    EnvSettings& Of(int32_t index) { return index == kEnvBase ? base : local[index].settings; }
    const EnvSettings& Of(int32_t index) const { return index == kEnvBase ? base : local[index].settings; }

    EnvSettings base;
    std::vector<EnvTaggedEnv> local;  // the areas with settings of their own
    std::unordered_map<uint32_t, int32_t> indexOfTag;
};

constexpr uint32_t kEnvMagic = 0x92991030, kEnvVersion = 16;
constexpr uint32_t kEnvHasHazeLift = 0x10000;  // set in the version if skies have a `hazeLift`
constexpr uint8_t kEnvTables = 8;              // their tags are 0 to 7
// The tags of the other records. kEnvTagTags begins the list of the tags by which EnvFade finds areas.
enum EnvTag : uint8_t { kEnvTagBase = 8, kEnvTagAreas = 9, kEnvTagTags = 11, kEnvTagPolygons = 12 };
std::optional<EnvAreas> EnvDataImport(ByteCursor data, MapFileList files);

// Textures can't be averaged. So sky and clouds show those of the two environments with the greatest weights, and fade
// between them.
struct EnvSourceWeight {
    int32_t index;
    float weight;
};
class EnvSources {
public:
    void Clear() { m_sources.clear(); }
    void AddWeight(int32_t index, float weight);
    void DivideWeights(float total);
    // Keeps only the two greatest weights, the greater one first. Returns true if they belong to other environments
    // than last time, and after Invalidate().
    bool KeepStrongestTwo();
    void Invalidate() { m_previousIndices.clear(); }
    std::span<const EnvSourceWeight> Get() const { return m_sources; }

private:
    std::vector<EnvSourceWeight> m_sources;
    std::vector<int32_t> m_previousIndices;
};

// Blends the settings of `present`, the areas that the viewer is in. If their weights add up to less than 1, the base
// settings get the rest.
EnvSettings EnvBlend(const EnvAreas& areas, std::span<const EnvSourceWeight> present, EnvSources& sky,
                     EnvSources& clouds);
