// A parsed map. Heights count upwards. The heights of things on the ground are only known after the terrain has been
// compiled.
#pragma once

#include <map>
#include <optional>

#include "Engine/Map/Environment/EnvSettings.h"
#include "Engine/Map/Layers/MapMission.h"
#include "Engine/Path/PeMesh.h"
#include "Engine/Services/MsChunk.h"
#include "sample/pack/Map.h"
#include "sample/pack/Terrain.h"

struct MapSource {
    struct Lamp {
        Vec3 place;
        GrColorBytes color;
        float intensity, near, far;
    };
    struct Prop {
        uint32_t model = 0;
        std::vector<TerrainShadowCaster> shadows;  // of an unrotated prop at the origin
        Vec2 place = {};
        float bearing = 0, scale = 1, lift = 0;  // the bearing is clockwise from north, in radians
        Vec2 lean = {};                          // forward and to the side, in radians
        std::optional<float> heightAboveSea;     // none: the prop stands on the ground
        std::optional<Lamp> lamp;                // placed relative to the prop
        std::optional<uint16_t> id;
        uint32_t texture = 0;  // replaces one of the model's; 0: none
        uint8_t flags = 0;     // PropFlags
    };
    struct Scatter {
        Prop prop;
        uint32_t count;
        Circle disc;
        float apart = 0;                   // the least distance to any other prop
        Vec2 sizes = {1, 1};               // each prop is scaled by a random factor between these two
        std::vector<std::string> grounds;  // where the props may stand; empty: anywhere
    };
    struct Weather {
        std::string name;
        EnvSettings settings;
        uint32_t parts = 0;  // EnvPart bits: the parts that the weather's lines set
    };
    struct Region {
        size_t weather;
        Vec2 center = {};
        float inner = 0, outer = 0;  // the radii of a disc; `inner` is also the width of a polygon's soft edge
        std::vector<Vec2> polygon;   // empty: the region is a disc
        std::optional<uint16_t> tag;
        bool isNowhere = false;
    };
    struct Foam {
        uint32_t texture;
        float height = 1, opacity = 0.8f, frequency = 0.2f;
    };
    struct ReflectionProbe {
        Vec3 place;
        GrColorBytes above, horizon, below;
    };
    struct Occluder {
        Vec2 from, to;
        float low, high;
    };
    struct Sound {
        Vec2 center = {};
        float inner = 0, outer = 0, musicOuter = 0;  // radii: full within `inner`, and silent beyond the outer one
        uint32_t ambience = 0, music = 0;            // files; `ambience` has the sounds of the surroundings
    };

    Vec4 rect = {};
    std::string landscapeLines;  // the lines for TerrainCompile, with the same line numbers as in the map
    float sunAngle = EnvSettings().lightElevation;
    std::vector<Prop> props;
    std::vector<Scatter> scatters;
    std::string zoneLines;  // the lines for plants

    std::vector<Vec2> walkSeedPoints;  // the points from which people can walk
    std::vector<std::vector<Vec2>> walls;
    float meshHeight = 0;
    std::vector<PeLoop> mesh;
    MapMission mission = MapMissionCreate();

    std::vector<Weather> weathers;
    std::vector<Region> regions;
    std::vector<Lamp> lamps;
    std::optional<Foam> foam;
    std::vector<ReflectionProbe> reflectionProbes;
    std::vector<Occluder> occluders;
    Sound defaultSounds;
    std::vector<Sound> sounds;
};
MapSource MapParse(const std::string& source, const MapFolder& folder);

// A layer that is being written.
struct MapLayerOut {
    static constexpr uint16_t kNoFile = 0xFFFF;

    // Returns the file's index in `files`, after adding the file if necessary. File 0 means none.
    uint16_t Index(uint32_t file) {
        if (!file) return kNoFile;
        auto found = std::ranges::find(files, file);
        if (found == files.end()) found = files.insert(found, file);
        return uint16_t(found - files.begin());
    }

    Array<uint8_t> bytes;
    std::vector<uint32_t> files;
};
MapLayerOut MapWriteWeather(const MapSource& map);
std::string MapDrawMinimap(const MapSource& map, const TerrainLayer& terrain);

// Returns the lines along which the ground has this height, with lower ground on their left. A closed line ends at its
// first point.
std::vector<std::vector<Vec2>> MapTraceCoasts(const TerrainLayer& terrain, float height);
