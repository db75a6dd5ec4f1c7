#include "Base/rtl/Random.h"
#include "Base/rtl/Riff.h"
#include "Engine/Archive/File.h"
#include "Engine/Map/Layers/MapParamsLayer.h"
#include "Engine/Map/MapData.h"
#include "Engine/Map/Props/PropsFormat.h"
#include "Engine/Map/Sight/StFormat.h"
#include "sample/pack/Lines.h"
#include "sample/pack/MapSource.h"
#include "sample/pack/Zones.h"

namespace {

constexpr float kTurn = 2 * std::numbers::pi_v<float>;
using Prop = MapSource::Prop;

float Distance(Vec2 a, Vec2 b) { return std::hypot(a.x - b.x, a.y - b.y); }

// Coasts have the water on their left, so those around lakes run counter-clockwise.
bool IsLake(std::span<const Vec2> coast) {
    float area = 0;
    for (size_t i = 1; i < coast.size(); ++i) area += Vec2Cross(coast[i - 1] - coast[0], coast[i] - coast[0]);
    return coast.front() == coast.back() && area > 0;
}

void Scatter(const MapSource::Scatter& scatter, const TerrainLayer& terrain, std::vector<Prop>& props) {
    constexpr float kDry = -10;               // the ground's z at 10 above the sea
    constexpr uint32_t kSpread = 2654435761;  // a large odd number: places near each other get very different seeds
    RandomPm random;  // seeded by the place, so that changes elsewhere on the map don't move these props
    RandomSeed(random, uint32_t(std::lround(scatter.disc.center.x * 31 + scatter.disc.center.y)) * kSpread +
                           scatter.prop.model);
    uint32_t missing = scatter.count;
    for (uint32_t tries = 200 * missing; missing && tries; --tries) {
        Prop prop = scatter.prop;
        const float angle = kTurn * RandomNextFloat(random),
                    distance = scatter.disc.radius * std::sqrt(RandomNextFloat(random));
        prop.place = scatter.disc.center + Vec2{distance * std::cos(angle), distance * std::sin(angle)};
        prop.bearing = kTurn * RandomNextFloat(random);
        prop.scale *= std::lerp(scatter.sizes.x, scatter.sizes.y, RandomNextFloat(random));
        auto isNear = [&](const Prop& other) { return Distance(other.place, prop.place) < scatter.apart; };
        if (terrain.GroundZ(prop.place) > kDry) continue;
        if (scatter.apart > 0 && std::ranges::any_of(props, isNear)) continue;
        if (!scatter.grounds.empty() && !std::ranges::count(scatter.grounds, terrain.GroundName(prop.place))) continue;
        props.push_back(prop);
        --missing;
    }
    if (missing)
        Refuse("there is no room to scatter " + std::to_string(scatter.count) + " of " +
               std::to_string(scatter.prop.model));
}

// Returns a prop's z, which counts downwards in the game.
float ZOf(const Prop& prop, const TerrainLayer& terrain) {
    return (prop.heightAboveSea ? -*prop.heightAboveSea : terrain.GroundZ(prop.place)) - prop.lift;
}

// Adds the scattered props to the map, and compiles the ground. These props need the ground, but the ground needs the
// shadows of all props. So the ground is compiled twice.
TerrainLayer MakeGround(MapSource& map, const ZonesLayer& zones) {
    const TerrainLayer bare = TerrainCompile(map.landscapeLines, map.rect);
    for (const MapSource::Scatter& scatter : map.scatters) Scatter(scatter, bare, map.props);
    std::vector<TerrainShadowCaster> casters = ZonesFindShadows(zones, bare);
    for (const Prop& prop : map.props)
        for (const TerrainShadowCaster& shadow : prop.shadows) {
            const float foot = bare.GroundZ(prop.place) - ZOf(prop, bare);  // the prop's height above the ground
            casters.push_back({.place = prop.place,
                               .half = shadow.half * prop.scale,
                               .low = foot + shadow.low * prop.scale,
                               .high = foot + shadow.high * prop.scale,
                               .angle = -prop.bearing,
                               .isRound = shadow.isRound});
        }
    return casters.empty() ? bare : TerrainCompile(map.landscapeLines, map.rect, casters);
}

// Writes a DDS file with a picture for each side of a cube.
void WriteCubeMap(MsWriter& out, const MapSource::ReflectionProbe& probe) {
    constexpr uint32_t kSide = 32;
    // "DDS ", and the format's header for a whole cube with 32 bits for each texel.
    constexpr uint32_t kHeader[32] = {0x20534444, 124,      0x100F, kSide, kSide,      4 * kSide, 0,     0, 0,  0,    0,
                                      0,          0,        0,      0,     0,          0,         0,     0, 32, 0x41, 0,
                                      32,         0xFF0000, 0xFF00, 0xFF,  0xFF000000, 0x1008,    0xFE00};
    out.Put(kHeader);
    for (uint32_t face = 0; face < 6; ++face)
        for (uint32_t texel = 0; texel < kSide * kSide; ++texel) {
            const float u = (float(texel % kSide) + 0.5f) * 2 / kSide - 1,
                        v = 1 - (float(texel / kSide) + 0.5f) * 2 / kSide;
            // The sides in the order +x, -x, +y, -y, +z, -z. Only the height of a direction matters.
            const float zs[] = {-u, u, -v, v, 1, -1};
            const float z = zs[face] / std::sqrt(1 + u * u + v * v);
            const bool isAbove = z < 0;
            const GrColorBytes far = isAbove ? probe.above : probe.below;
            const float steepness = isAbove ? 1.6f : 6;  // the horizon fades slowly upwards, and fast downwards
            const float share = std::min(std::abs(z) * steepness, 1.0f);
            for (auto channel : {&GrColorBytes::blue, &GrColorBytes::green, &GrColorBytes::red})
                out.U8(std::lround(std::lerp(float(probe.horizon.*channel), float(far.*channel), share)));
            out.U8(255);
        }
}

class Writer {
public:
    explicit Writer(MapSource map)
        : m_map(std::move(map)), m_zones(ZonesCompile(m_map.zoneLines)), m_terrain(MakeGround(m_map, m_zones)) {}

    std::string Run(const MapFolder& folder) {
        Add(MapLayer::kHeader, [](MsWriter& out, auto&) { out.U32(kMapHeaderMagic).U32(kMapHeaderVersion); });
        Add(MapLayer::kParams, &Writer::WriteParams);
        Add(MapLayer::kProps, &Writer::WriteProps);
        Add(MapLayer::kCollision, &Writer::WriteWalls);
        if (!m_zones.models.empty()) Add(MapLayer::kZones, &Writer::WriteZones);
        Add(MapLayer::kTerrain, [&](MsWriter& out, auto&) { out.PutEach(m_terrain.bytes); });
        if (!m_map.walkSeedPoints.empty()) AddPaths(folder);

        AddList(MapLayer::kTerrain, m_terrain.textures);  // listed only now: AddPaths would try to load these textures
        // Only a header. Clients compute what blocks the view.
        Add(MapLayer::kSight, [](MsWriter& out, auto&) { out.U32(kStMagic).U32(kStVersion).EmptyRecord(kMsTagEnd); });
        Add(MapLayer::kCubeMap, &Writer::WriteReflectionProbes);
        Add(MapLayer::kMission, &Writer::WriteMission);
        Add(MapLayer::kEnvironment, [&](MsWriter&, MapLayerOut& layer) { layer = MapWriteWeather(m_map); });
        Add(MapLayer::kLight, &Writer::WriteLamps);
        if (m_map.foam) Add(MapLayer::kShore, &Writer::WriteFoam);
        Add(MapLayer::kSound, &Writer::WriteSounds);
        Add(MapLayer::kOccluders, &Writer::WriteOccluders);
        if (!m_map.mesh.empty())
            Add(MapLayer::kPathEngine,
                [&](MsWriter&, MapLayerOut& layer) { PeMesh::Write(m_map.meshHeight, m_map.mesh, layer.bytes); });
        const Array<uint8_t> file = File();
        return {file.begin(), file.end()};
    }

private:
    template <class Write>
    void Add(MapLayer type, Write write) {
        MapLayerOut layer;
        MsWriter out(layer.bytes);
        if constexpr (std::is_member_pointer_v<Write>)
            (this->*write)(out, layer);
        else
            write(out, layer);

        const uint32_t dataId = MapChunkId(type, MsForm::kStripped);
        RiffBeginChunk(m_riff, dataId).Append(layer.bytes);
        RiffEndChunk(m_riff, dataId);
        AddList(type, layer.files);
    }

    void AddList(MapLayer type, std::span<const uint32_t> files) {
        if (files.empty()) return;
        std::vector<std::u16string> names;
        for (uint32_t file : files) names.push_back(FileIdToName(file).text);
        const uint32_t listId = MapChunkId(type, MsForm::kStripped, MapChunk::kDependencies);
        MapPathWrite(names, RiffBeginChunk(m_riff, listId));
        RiffEndChunk(m_riff, listId);
    }

    Array<uint8_t> File() const {
        Array<uint8_t> bytes;
        RiffWrite(m_riff, bytes);
        return bytes;
    }

    // Computes the paths from the layers so far, as clients will, and adds their checksum.
    void AddPaths(const MapFolder& folder) {
        const Array<uint8_t> file = File();
        if (folder.provide) folder.provide(MapFindNeededFiles(file));
        BloatContext context;
        MapPathStore store;
        MsProgress progress;
        Array<uint8_t> expanded;
        constexpr char16_t kNameInLog[] = u"new";
        std::optional<uint32_t> checksum;
        if (MapDataBloat(kNameInLog, file, MapKind::kClient, MsForm::kBloated, context, progress, expanded))
            checksum = PathBuildAndComputeChecksum(MapGatherPathSources(context, store), m_map.walkSeedPoints);
        if (!checksum) Refuse("no paths can be made of this; do outlines or walls cross a link?");
        Add(MapLayer::kPath, [&](MsWriter&, MapLayerOut& layer) {
            PathWriteUnexpandedLayer(m_map.walkSeedPoints, *checksum, layer.bytes);
        });
    }

    Vec3 OnGround(Vec2 place, float height) const { return {place.x, place.y, m_terrain.GroundZ(place) - height}; }
    // Writes lengths as whole numbers.
    static void Whole(MsWriter& out, std::initializer_list<float> lengths) {
        for (float length : lengths) out.U32(std::lround(length));
    }

    void WriteParams(MsWriter& out, MapLayerOut&) {
        out.U32(kMapParamsMagic).U8(kMapParamsVersion).Put(m_map.rect);
        out.U32(kMapVersionNewest << kMapVersionShift).Put(MapId{});
    }

    void WriteZones(MsWriter& out, MapLayerOut& layer) {
        out.PutEach(m_zones.bytes);
        layer.files = m_zones.models;
    }

    void WriteProps(MsWriter& out, MapLayerOut& layer) {
        if (m_map.props.size() > UINT16_MAX) Refuse("too many props");
        std::vector<std::array<uint16_t, 2>> ids, textures;
        out.U32(kPropsMagic).U8(kPropsVersion).U8(kPropsTagProps).U16(m_map.props.size());
        for (uint16_t number = 0; const Prop& prop : m_map.props) {
            out.U16(layer.Index(prop.model)).Put(prop.place).F32(ZOf(prop, m_terrain));
            // A positive angle leans a prop backwards.
            for (float angle : {-prop.lean.x, prop.lean.y, prop.bearing}) out.U8(std::lround(angle / kTurn * 256));
            out.U8(std::clamp(std::lround((prop.scale - kPropLeastScale) / kPropScaleStep), 0l, 255l));
            out.U8(prop.flags).U8(0);  // no footprint
            if (prop.id) ids.push_back({*prop.id, number});
            if (prop.texture) textures.push_back({number, layer.Index(prop.texture)});
            ++number;
        }
        out.U8(kPropsTagIds).U16(ids.size()).PutEach(ids);
        constexpr uint8_t kReserved = 0;
        if (!textures.empty()) out.U8(kPropsTagTextures).U8(kReserved).U16(textures.size()).PutEach(textures);
        out.EmptyRecord(kMsTagEnd);
    }

    void WriteWalls(MsWriter& out, MapLayerOut&) {
        size_t corners = 0;
        for (const std::vector<Vec2>& wall : m_map.walls) corners += wall.size();
        out.U32(kCollisionMagic).U8(kCollisionVersion).U16(m_map.walls.size()).U16(corners);
        for (const std::vector<Vec2>& wall : m_map.walls) {
            out.U8(wall.size());
            for (Vec2 corner : wall) {
                Whole(out, {corner.x, corner.y});
                out.U8(0);  // no CollisionFlags: closed from both sides
            }
        }
    }

    void WriteReflectionProbes(MsWriter& out, MapLayerOut&) {
        constexpr uint8_t kTagSamples = 0;
        out.U32(kCubeMapMagic).U32(kCubeMapVersion).U8(kTagSamples).U16(m_map.reflectionProbes.size());
        for (const MapSource::ReflectionProbe& probe : m_map.reflectionProbes) {
            Array<uint8_t> file;
            MsWriter picture(file);
            WriteCubeMap(picture, probe);
            out.U32(file.Count()).Put(OnGround({probe.place.x, probe.place.y}, probe.place.z));
            out.U32(kCubeMapIsForFigures).Bytes(file);
        }
        out.EmptyRecord(kMsTagEnd);
    }

    void WriteMission(MsWriter& out, MapLayerOut&) {
        out.U32(kMapMissionMagic).U8(kMapMissionVersion).Put(m_map.mission.preview);
        for (uint32_t list = 0; list < kMapMissionLists; ++list) {
            out.U16(m_map.mission.lists[list].size());
            for (const MapMissionPoint& point : m_map.mission.lists[list]) {
                if (list == kMapMissionLists - 1) {  // these points have neither a heading nor a value
                    out.F32(point.x).F32(point.y);
                    continue;
                }
                Whole(out, {point.x, point.y});
                constexpr float kStepsPerTurn = 254;  // -127 to 127
                out.U8(std::lround(std::remainder(point.heading, kTurn) / kTurn * kStepsPerTurn)).U32(point.value);
            }
        }
    }

    void WriteLamps(MsWriter& out, MapLayerOut&) {
        std::vector<MapSource::Lamp> lamps = m_map.lamps;
        for (MapSource::Lamp& lamp : lamps) lamp.place = OnGround({lamp.place.x, lamp.place.y}, lamp.place.z);
        for (const Prop& prop : m_map.props) {
            if (!prop.lamp) continue;
            lamps.push_back(*prop.lamp);
            lamps.back().place = {prop.place.x, prop.place.y, ZOf(prop, m_terrain) - prop.lamp->place.z * prop.scale};
        }
        out.U32(kMapLightMagic).U8(kMapLightVersion).U16(lamps.size());
        for (const MapSource::Lamp& lamp : lamps) {
            Whole(out, {lamp.place.x, lamp.place.y, lamp.place.z, lamp.near, lamp.far});
            out.Put(lamp.color).U8(std::lround((lamp.intensity - kMapLightLeastIntensity) / kMapLightIntensityStep));
        }
    }

    void WriteFoam(MsWriter& out, MapLayerOut& layer) {
        constexpr size_t kTooShort = 8;  // points
        const MapSource::Foam& foam = *m_map.foam;
        std::vector<std::vector<Vec2>> coasts = MapTraceCoasts(m_terrain, foam.height);
        std::erase_if(coasts, [](std::span<const Vec2> coast) { return coast.size() <= kTooShort || IsLake(coast); });
        out.U32(kShoreMagic).U32(kShoreVersion).U32(coasts.size());
        for (const std::vector<Vec2>& coast : coasts) {
            const bool isClosed = coast.front() == coast.back();
            std::vector<Vec2> points;  // the coast without very short segments, whose foam would overlap
            for (Vec2 point : coast)
                if (points.empty() || Distance(points.back(), point) >= kTrnCellSize / 3) points.push_back(point);
            if (isClosed) points.pop_back();  // lies on the first point, or very close to it
            out.U32(isClosed).F32(-foam.height).F32(foam.opacity).F32(foam.frequency);
            out.U32(points.size()).PutEach(points).U32(layer.Index(foam.texture));
        }
        MsWriter(layer.bytes, MsForm::kBloated).EmptyRecord(kMsTagEnd);  // with a length, even in delivered maps
    }

    void WriteSounds(MsWriter& out, MapLayerOut& layer) {
        auto writeFiles = [&](const MapSource::Sound& sound) {
            for (uint32_t file : {sound.ambience, sound.music}) out.U16(layer.Index(file));
        };
        out.U32(kMapSoundMagic).U32(kMapSoundVersion).U8(kMapSoundTagDefaults);
        writeFiles(m_map.defaultSounds);
        out.U8(kMapSoundTagZones).U16(m_map.sounds.size());
        for (const MapSource::Sound& sound : m_map.sounds) {
            writeFiles(sound);
            Whole(out, {sound.center.x, sound.center.y, sound.inner, sound.outer, sound.musicOuter});
        }
        out.EmptyRecord(kMsTagEnd);
    }

    void WriteOccluders(MsWriter& out, MapLayerOut&) {
        constexpr uint8_t kTagOccluders = 0;
        out.U32(kOccludersMagic).U32(kOccludersVersion).U8(kTagOccluders).U16(m_map.occluders.size());
        for (uint32_t id = 0; const auto& [from, to, low, high] : m_map.occluders) {
            const float foot = m_terrain.GroundZ((from + to) * 0.5f);
            const GrQuad quad = {{{from.x, from.y, foot - low},
                                  {to.x, to.y, foot - low},
                                  {to.x, to.y, foot - high},
                                  {from.x, from.y, foot - high}}};
            out.U8(std::size(quad.corners)).U32(id++).Put(quad);
        }
        out.EmptyRecord(kMsTagEnd);
    }

    MapSource m_map;
    ZonesLayer m_zones;
    const TerrainLayer m_terrain;
    Owned<HRiff> m_riff{RiffCreate(kRiffMap)};
};

}  // namespace

std::string MapCompile(const std::string& source, const MapFolder& folder) {
    return Writer(MapParse(source, folder)).Run(folder);
}

std::string MapCompileMinimap(const std::string& source, const MapFolder& folder) {
    MapSource map = MapParse(source, folder);
    auto zones = ZonesCompile(map.zoneLines);
    const TerrainLayer terrain = MakeGround(map, zones);
    return MapDrawMinimap(map, terrain);
}
