#include "sample/pack/Zones.h"

#include <memory>

#include "Engine/Archive/File.h"
#include "Engine/Map/Zones/ZnAtlas.h"
#include "Engine/Map/Zones/ZnFormat.h"
#include "Engine/Map/Zones/Zones.h"
#include "Engine/Services/MsChunk.h"
#include "Engine/Terrain/Terrain.h"
#include "sample/pack/Lines.h"

using namespace IZones;

namespace {

struct Plant {
    uint32_t model;
    float share = 1;
    uint32_t flags = 0;
    uint32_t sizeClass = 8;  // 128 x 128 (SizeOfClass)
};
struct PlantGroup {
    float size;
    float clearance = 0, density = 1, variation = 0;
    uint32_t fadeClass = 1;  // 0 to 2: the plants fade over 500, 1000 or 2000 units
    Distribution spread = Distribution::kRandom;
    std::vector<Plant> plants;
};
struct Growth {
    std::string name;
    std::vector<PlantGroup> groups;
    bool isUsed = false;
};
struct PlantZone {
    size_t growth;
    uint32_t seed;
    float height;
    std::vector<Vec2> corners;
};

template <class T>
T Named(const std::map<std::string, T>& known, const std::string& word) {
    auto found = known.find(word);
    if (found == known.end()) Refuse("no such word here: " + word);
    return found->second;
}

class ZonesCompiler final : LineReader {
public:
    ZonesLayer Compile(const std::string& source) {
        ParseLines(source);
        m_out.U32(kMagic).U8(kVersion);
        m_out.Record(kTagDefinitions, [&] {
            m_out.U32(std::ranges::count(m_growths, true, &Growth::isUsed));
            for (size_t i = 0; i < m_growths.size(); ++i)
                if (m_growths[i].isUsed) WriteGrowth(i);
        });
        // The game copies the slots and the end mark unchanged into a form whose records have lengths.
        MsWriter withLengths(m_bytes, MsForm::kBloated);
        withLengths.Record(kTagSlots, [&] { WriteSlots(); });
        m_out.Record(kTagZones, [&] {
            m_out.U32(m_zones.size());
            for (const PlantZone& zone : m_zones) {
                m_out.U32(zone.growth + 1)
                    .U8(zone.seed)
                    .U16(std::lround((-zone.height - kHeightOfCode0) / kHeightPerCode));
                m_out.U32(zone.corners.size()).PutEach(zone.corners);
            }
        });
        withLengths.EmptyRecord(kMsTagEnd);
        return {{m_bytes.begin(), m_bytes.end()}, m_models, m_shadows};
    }

private:
    void ParseLine(const std::string& word, const std::string&) override {
        using Reader = void (ZonesCompiler::*)();
        const auto read = Named<Reader>({{"growth", &ZonesCompiler::ReadGrowth},
                                         {"group", &ZonesCompiler::ReadGroup},
                                         {"plant", &ZonesCompiler::ReadPlant},
                                         {"zone", &ZonesCompiler::ReadZone}},
                                        word);
        (this->*read)();
    }

    void ReadGrowth() { m_growths.push_back({Read<std::string>()}); }

    void ReadGroup() {
        if (m_growths.empty()) Refuse("a group belongs to a growth");
        PlantGroup& group = m_growths.back().groups.emplace_back(PlantGroup{Read()});
        for (std::string word; m_words >> word;) {
            if (word == "fade")
                group.fadeClass = Read<uint32_t>();
            else if (word == "spread")
                group.spread = Named<Distribution>({{"random", Distribution::kRandom},
                                                    {"mottled", Distribution::kMottled},
                                                    {"patches", Distribution::kPatches},
                                                    {"small-patches", Distribution::kSmallPatches},
                                                    {"rows", Distribution::kRows}},
                                                   Read<std::string>());
            else {
                float* value = Named<float*>(
                    {{"density", &group.density}, {"clear", &group.clearance}, {"vary", &group.variation}}, word);
                *value = Read();
            }
        }
        if (group.size < 0 || group.variation < 0 || group.variation > 0.5f) Refuse("no such size");
    }

    void ReadPlant() {
        static const std::map<std::string, uint32_t> kFlags = {{"anywhere", kPlantAtAnyHeight},
                                                               {"floats", kPlantFloats},
                                                               {"below", kPlantBelow},
                                                               {"deep", kPlantDeepBelow},
                                                               {"gentle", kPlantOnGentleGround},
                                                               {"cliffs", kPlantOnCliffs},
                                                               {"barren", kPlantOnBarrenGround},
                                                               {"lush", kPlantOnLushGround},
                                                               {"passable", kPlantNeverBlocks},
                                                               {"tilts", kPlantTilts},
                                                               {"tilts-a-little", kPlantTiltsALittle},
                                                               {"shrinks", kPlantOnlyShrinks}};
        if (m_growths.empty() || m_growths.back().groups.empty()) Refuse("a plant belongs to a group");
        Plant& plant = m_growths.back().groups.back().plants.emplace_back(Plant{Read<uint32_t>()});
        for (std::string word; m_words >> word;) {
            if (word == "share")
                plant.share = Read();
            else if (word == "shadow")
                m_shadows[plant.model] = ReadShadow();
            else if (word == "picture")
                plant.sizeClass = ReadSizeClass();
            else
                plant.flags |= Named(kFlags, word);
        }
    }
    TerrainShadowCaster ReadShadow() {
        const float radius = Read() / 2;
        return {.place = {}, .half = {radius, radius}, .low = Read(), .high = Read(), .isRound = true};
    }
    uint32_t ReadSizeClass() {
        const ImgSize size = {Read<uint32_t>(), Read<uint32_t>()};
        for (uint32_t sizeClass = 0; sizeClass <= kLargestSlotClass; ++sizeClass)
            if (SizeOfClass(sizeClass) == size) return sizeClass;
        Refuse("a picture is square or twice as wide, in powers of two from 8 to 512");
    }

    void ReadZone() {
        auto growth = std::ranges::find(m_growths, Read<std::string>(), &Growth::name);
        if (growth == m_growths.end()) Refuse("no such growth");
        growth->isUsed = true;
        PlantZone zone = {
            .growth = size_t(growth - m_growths.begin()), .seed = Read<uint32_t>(), .height = Read(), .corners = {}};
        std::vector<Vec2>& corners = zone.corners;
        while (HasMoreWords()) corners.push_back({Read(), Read()});
        if (corners.size() < 3 || corners.size() > kMostCorners) Refuse("too few corners, or too many");
        float doubleArea = 0;
        for (size_t i = 0; i < corners.size(); ++i)
            doubleArea += Vec2Cross(corners[i], corners[(i + 1) % corners.size()]);
        if (doubleArea > 0) std::ranges::reverse(corners);  // the game wants them clockwise
        m_zones.push_back(zone);
    }

    // Also lists the models, in the order in which the written plants refer to them.
    void WriteGrowth(size_t index) {
        const std::vector<PlantGroup>& groups = m_growths[index].groups;
        std::vector<uint32_t> counts, flags;
        std::vector<float> thresholds;
        for (const PlantGroup& group : groups) {
            float all = 0, soFar = 0;
            for (const Plant& plant : group.plants) all += plant.share;
            for (const Plant& plant : group.plants) {
                const bool isGrass = LevelOfRadius(group.size) == 0;
                if (isGrass) m_slots.push_back({m_models.size(), plant.sizeClass});
                m_models.push_back(plant.model);
                soFar += plant.share;
                thresholds.push_back(soFar / all);
                flags.push_back(plant.flags);
            }
            counts.push_back(uint32_t(group.plants.size()));
        }
        constexpr uint16_t kNoName = 0;  // the game skips names
        m_out.U32(index + 1).U16(kNoName).U32(groups.size()).U32(flags.size());
        for (const PlantGroup& group : groups) m_out.U32(group.fadeClass);
        for (auto field : {&PlantGroup::size, &PlantGroup::clearance, &PlantGroup::density, &PlantGroup::variation})
            for (const PlantGroup& group : groups) m_out.F32(group.*field);
        for (const PlantGroup& group : groups) m_out.Put(group.spread);
        m_out.PutEach(counts).PutEach(thresholds).PutEach(flags);
    }

    void WriteSlots() {
        if (m_slots.size() > 255) Refuse("too many kinds of grass");
        m_out.U8(m_slots.size());
        for (Slot slot : m_slots) m_out.U32(slot.model);
        for (size_t i = 0; i < m_slots.size(); i += 2) {  // two slots share a byte
            uint32_t sizeClasses = m_slots[i].sizeClass;
            if (i + 1 < m_slots.size()) sizeClasses |= m_slots[i + 1].sizeClass << 4;
            m_out.U8(sizeClasses);
        }
    }

    std::vector<Growth> m_growths;
    std::vector<PlantZone> m_zones;

    struct Slot {
        size_t model;  // its index in m_models
        uint32_t sizeClass;
    };
    std::vector<Slot> m_slots;  // the pictures of grass
    std::vector<uint32_t> m_models;
    std::map<uint32_t, TerrainShadowCaster> m_shadows;
    Array<uint8_t> m_bytes;
    MsWriter m_out{m_bytes};
};

ByteCursor BytesOf(const std::string& bytes) { return {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}; }

std::vector<std::u16string> NamesOf(std::span<const uint32_t> files) {
    std::vector<std::u16string> names;
    for (uint32_t file : files) names.push_back(FileIdToName(file).text);
    return names;
}

}  // namespace

ZonesLayer ZonesCompile(const std::string& source) { return ZonesCompiler().Compile(source); }

std::vector<TerrainShadowCaster> ZonesFindShadows(const ZonesLayer& zones, const TerrainLayer& terrain) {
    if (zones.shadows.empty()) return {};
    const MapParams params = {terrain.rect};
    MsProgress progress;
    Array<uint8_t> ground, plants;
    if (!TrnDataBloatRun(params, BytesOf(terrain.bytes), progress, ground) ||
        !ZnBloat(params, BytesOf(zones.bytes), plants))
        Refuse("the game can't expand these zones");
    const TrnTerrainPtr land = TrnImport(params, ground, NamesOf(terrain.textures), progress);
    const std::unique_ptr<ZnLayer, void (*)(ZnLayer*)> layer(ZnImport(params, plants, NamesOf(zones.models)),
                                                             ZnDestroy);
    if (!land || !layer) Refuse("the game can't load these zones");
    ZnSetTerrain(layer.get(), land.get());

    std::vector<TerrainShadowCaster> casters;
    constexpr uint32_t kAboveGrass = 1;
    constexpr bool kSkipPassable = true;
    // Plants that block nobody can throw shadows, too.
    for (const ZnPlacement& plant : ZnCollectPlacements(layer.get(), kAboveGrass, !kSkipPassable)) {
        auto found = zones.shadows.find(FileNameGetId(plant.modelName));
        if (found == zones.shadows.end()) continue;
        const TerrainShadowCaster& shadow = found->second;
        casters.push_back({.place = {plant.position.x, plant.position.y},
                           .half = shadow.half * plant.scale,
                           .low = shadow.low * plant.scale,
                           .high = shadow.high * plant.scale,
                           .isRound = true});
    }
    return casters;
}
