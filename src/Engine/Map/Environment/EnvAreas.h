// A map's weather as its file has it, and what that comes to at a place.
#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Engine/Map/Environment/EnvSettings.h"
#include "Engine/Services/MapParams.h"
#include "Engine/Services/Partition.h"

constexpr int32_t kEnvBase = -1;  // in place of an area's index

// A circle with a soft rim, or a polygon with a soft edge.
struct EnvTaggedEnv {
    EnvSettings settings;
    uint32_t parts = 0;  // EnvPart
    Vec2 center = {};
    float innerReach = 0, outerReach = 0;  // squared; for a polygon the first is the width of its edge
    std::vector<Vec2> polygon;
    bool isExcluded = false;  // it is only there for others to take its settings
    PartitionRecord place;
};
std::optional<float> EnvTaggedWeight(const EnvTaggedEnv& area, Vec2 point);  // nothing: outside

struct EnvAreas {
    EnvSettings& Of(int32_t index) { return index == kEnvBase ? base : tagged[index].settings; }
    const EnvSettings& Of(int32_t index) const { return index == kEnvBase ? base : tagged[index].settings; }

    EnvSettings base;
    std::vector<EnvTaggedEnv> tagged;
    std::unordered_map<uint32_t, int32_t> indexOfTag;
};

constexpr uint32_t kEnvMagic = 0x92991030, kEnvVersion = 16;
constexpr uint32_t kEnvHasHazeOffset = 0x10000;  // in the version: any of its upper bits
enum EnvTag : uint8_t { kEnvTables = 8, kEnvTagBase = 8, kEnvTagAreas = 9, kEnvTagTags = 11, kEnvTagPolygons = 12 };
std::optional<EnvAreas> EnvDataImport(ByteCursor data, MapFileList files);

// Pictures can't be averaged: sky and clouds show the two environments that weigh most, and fade between them.
struct EnvSourceWeight {
    int32_t index;
    float weight;
};
class EnvSources {
public:
    void Clear() { m_sources.clear(); }
    void AddWeight(int32_t index, float weight);
    void ScaleWeights(float total);
    // Keeps the strongest two, the stronger first. True: they aren't those of last time, or something has changed.
    bool Choose();
    void Invalidate() { m_chosen.clear(); }
    std::span<const EnvSourceWeight> Get() const { return m_sources; }

private:
    std::vector<EnvSourceWeight> m_sources;
    std::vector<int32_t> m_chosen;
};

// `present` are the areas that the viewer is in. What they leave of the weight 1 goes to the base.
EnvSettings EnvBlend(const EnvAreas& areas, std::span<const EnvSourceWeight> present, EnvSources& sky,
                     EnvSources& clouds);
