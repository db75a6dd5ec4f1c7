// EnvAreas.h: reads a map's weather. The file has eight tables, one for each part of the settings. An environment
// consists of one index into each table.
#include "Engine/Map/Environment/EnvAreas.h"
#include "Engine/Services/MsChunk.h"
#include "Engine/Services/Polygon.h"

namespace {

constexpr float kPi = std::numbers::pi_v<float>;
constexpr uint16_t kNone = 0xFFFF;

struct RecordReader : MsReader {
    float Share() { return float(U8()) / 256; }
    float Angle() { return Share() * 2 * kPi; }
    float Length() { return float(U32()); }
    GrColorBytes Color() { return Get<GrColorBytes>(); }
    EnvFileName Name() {
        uint16_t index = U16();
        return index != kNone && Require(index < files.size()) ? files[index] : EnvFileName();
    }

    MapFileList files;
};

void ReadClouds(RecordReader& in, EnvSettings& to) {
    to.clouds = {in.Share(), in.Share(), in.Length(), in.Share() * 15 + 1, in.Share(), in.Name()};
}
void ReadGrading(RecordReader& in, EnvSettings& to) { to.grading = {in.Share(), in.Share(), in.Share(), in.Color()}; }
void ReadHaze(RecordReader& in, EnvSettings& to) {
    to.haze = {in.Color(), in.Length(), in.Length(), float(in.I32()), float(in.I32())};
}
void ReadLight(RecordReader& in, EnvSettings& to) { to.light = {in.Color(), in.Share(), in.Color(), in.Share()}; }
void ReadExtraFile(RecordReader& in, EnvSettings& to) { to.extraFile = in.Name(); }

void ReadSky(RecordReader& in, EnvSettings& to) {
    EnvSkySettings& sky = to.sky;
    sky.cloudDomeScale = in.Share();
    for (EnvFileName* name : {&sky.texture, &sky.clouds[0], &sky.clouds[1], &sky.sunTexture}) *name = in.Name();
    sky.hazeHeight = in.Share();
    for (float& speed : sky.scrollSpeeds) speed = float(in.U16()) / 32768 - 1;
    sky.sunSize = in.Share();
    sky.hazeLift = in.Rest().empty() ? 0 : in.Share();
}

void ReadWater(RecordReader& in, EnvSettings& to) {
    EnvWaterSettings& water = to.water;
    water.kind = in.U8();
    water.flags = in.U32() & kEnvMirrorsAll;
    water.level = in.F32();
    in.Require(water.kind < kEnvWaterKinds && std::abs(water.level) <= kMapMaxCoordinate);
    for (float& value : water.values) value = in.F32();
    for (auto& color : water.colors) color = in.Get<std::array<uint8_t, 4>>();
    for (EnvFileName& name : water.textures) name = in.Name();
}

void ReadWind(RecordReader& in, EnvSettings& to) {
    to.wind = {in.Angle(), in.Angle(), in.Share(), in.Share() * 1000};
    if (to.wind.elevation > kPi / 2) to.wind.elevation -= 2 * kPi;
}

constexpr struct {
    EnvPart part;
    uint32_t recordSize;
    void (*read)(RecordReader& in, EnvSettings& to);
} kTables[kEnvTables] = {
    {kEnvClouds, 10, ReadClouds}, {kEnvGrading, 6, ReadGrading},     {kEnvHaze, 19, ReadHaze},
    {kEnvLight, 8, ReadLight},    {kEnvExtraFile, 2, ReadExtraFile}, {kEnvSky, 15, ReadSky},
    {kEnvWater, 57, ReadWater},   {kEnvWind, 4, ReadWind},
};

class Importer {
public:
    Importer(ByteCursor data, MapFileList files) : m_in(data), m_files(files) {}

    std::optional<EnvAreas> Run() {
        ReadTables();
        m_in.ExpectTag(kEnvTagBase);
        ReadSettings(m_areas.base);
        m_areas.base.lightElevation = float(m_in.U8()) * 2 * kPi / 256;
        ReadList(kEnvTagAreas, &Importer::ReadArea);
        ReadList(kEnvTagTags, &Importer::ReadTag);
        if (m_in.NextIs(kEnvTagPolygons)) ReadList(kEnvTagPolygons, &Importer::ReadPolygon);
        if (!m_in.ExpectTag(kMsTagEnd)) return {};
        for (EnvTaggedEnv& area : m_areas.local)
            if (!area.polygon.empty()) PolygonCentroidRadius(area.polygon, area.center, area.outerReachSq);
        return std::move(m_areas);
    }

private:
    void ReadTables() {
        uint32_t magic = m_in.U32(), version = m_in.U32();
        m_in.Require(magic == kEnvMagic && (version & 0xFFFF) == kEnvVersion);
        bool hasHazeLift = version >= kEnvHasHazeLift;
        for (uint8_t tag = 0; tag < kEnvTables; ++tag) {
            m_in.ExpectTag(tag);
            Table& table = m_tables[tag];
            table.recordSize = kTables[tag].recordSize;
            if (kTables[tag].part == kEnvSky && hasHazeLift) ++table.recordSize;
            table.records = m_in.Take(m_in.U16() * table.recordSize);
        }
    }

    void ReadList(uint8_t tag, void (Importer::*read)()) {
        m_in.ExpectTag(tag);
        for (uint32_t count = m_in.U16(); count-- && m_in.Ok();) (this->*read)();
    }

    // Returns the parts that the environment has of its own: those whose index isn't 0.
    uint32_t ReadSettings(EnvSettings& settings) {
        uint32_t parts = 0;
        for (uint32_t i = 0; i < kEnvTables; ++i) {
            const auto& [records, size] = m_tables[i];
            size_t index = m_in.U16();
            if (!m_in.Require(index * size < records.size())) break;
            RecordReader record = {MsReader(records.subspan(index * size, size)), m_files};
            kTables[i].read(record, settings);
            m_in.Require(record.Ok());
            if (index) parts |= kTables[i].part;
        }
        return parts;
    }

    void ReadArea() {
        EnvTaggedEnv& area = m_areas.local.emplace_back();
        area.settings.lightElevation = m_areas.base.lightElevation;
        area.parts = ReadSettings(area.settings);
        area.center = {float(m_in.I32()), float(m_in.I32())};
        for (float* reach : {&area.innerReachSq, &area.outerReachSq}) {
            auto radius = float(m_in.U32());
            *reach = radius * radius;
        }
    }

    void ReadTag() {
        uint16_t tag = m_in.U16(), index = m_in.U16();
        bool isTemplate = m_in.U8() & 1;
        if (!m_in.Require(index == kNone || index < m_areas.local.size())) return;
        m_areas.indexOfTag[tag] = index == kNone ? kEnvBase : index;
        if (index != kNone) m_areas.local[index].isTemplate = isTemplate;
    }

    void ReadPolygon() {
        uint32_t count = m_in.U8(), index = m_in.U16();
        m_in.Require(count > 0 && index < m_areas.local.size());
        while (count-- && m_in.Ok()) {
            Vec2 corner = m_in.Point2();
            if (m_in.Require(MapIsInRange(corner))) m_areas.local[index].polygon.push_back(corner);
        }
    }

    struct Table {
        ByteCursor records;
        size_t recordSize;
    };
    MsReader m_in;
    MapFileList m_files;
    Table m_tables[kEnvTables] = {};
    EnvAreas m_areas;
};

}  // namespace

std::optional<EnvAreas> EnvDataImport(ByteCursor data, MapFileList files) { return Importer(data, files).Run(); }
