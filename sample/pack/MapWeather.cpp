// Writes a map's weather layer. Each part of the settings has a table. Its first record belongs to the map's own
// weather, and the others to the weathers that change this part.
#include "Engine/Archive/File.h"
#include "Engine/Map/Environment/EnvAreas.h"
#include "sample/pack/MapSource.h"

namespace {

constexpr float kTurn = 2 * std::numbers::pi_v<float>;

struct RecordWriter : MsWriter {
    explicit RecordWriter(MapLayerOut& itsLayer) : MsWriter(itsLayer.bytes), layer(itsLayer) {}

    void Shares(std::initializer_list<float> shares) {
        for (float share : shares) U8(std::min(std::lround(share * 256), 255l));
    }
    void Angle(float radians) { U8(std::lround(radians / kTurn * 256)); }
    void Whole(std::initializer_list<float> lengths) {
        for (float length : lengths) U32(std::lround(length));
    }
    void Name(const EnvFileName& name) { U16(layer.Index(FileNameGetId(name.c_str()))); }

    MapLayerOut& layer;
};
using Out = RecordWriter&;
using Settings = const EnvSettings&;

void WriteClouds(Out out, Settings in) {
    out.Shares({in.clouds.opacity, in.clouds.hillFadeRange});
    out.Whole({in.clouds.height});
    out.Shares({(in.clouds.tiling - 1) / 15, in.clouds.drift});  // the tiling goes from 1 to 16
    out.Name(in.clouds.texture);
}
void WriteGrading(Out out, Settings in) {
    out.Shares({in.grading.amount, in.grading.ownColors, in.grading.tintShare});
    out.Put(in.grading.tint);
}
void WriteHaze(Out out, Settings in) {
    out.Put(in.haze.color);
    out.Whole({in.haze.start, in.haze.end, in.haze.heightLow, in.haze.heightHigh});
}
void WriteLight(Out out, Settings in) {
    out.Put(in.light.ambientColor);
    out.Shares({in.light.ambientIntensity});
    out.Put(in.light.mainColor);
    out.Shares({in.light.mainIntensity});
}
void WriteExtraFile(Out out, Settings in) { out.Name(in.extraFile); }
void WriteSky(Out out, Settings in) {
    const EnvSkySettings& sky = in.sky;
    out.Shares({sky.cloudDomeScale});
    for (const EnvFileName& name : {sky.texture, sky.clouds[0], sky.clouds[1], sky.sunTexture}) out.Name(name);
    out.Shares({sky.hazeHeight});
    for (float speed : sky.scrollSpeeds)  // from -1 to 1
        out.U16(std::min(std::lround((speed + 1) * 32768), 0xFFFFl));
    out.Shares({sky.sunSize, sky.hazeLift});
}
void WriteWater(Out out, Settings in) {
    out.U8(in.water.kind).U32(in.water.flags).F32(in.water.level).Put(in.water.values).Put(in.water.colors);
    for (const EnvFileName& name : in.water.textures) out.Name(name);
}
void WriteWind(Out out, Settings in) {
    out.Angle(in.wind.azimuth);
    out.Angle(in.wind.elevation);
    out.Shares({in.wind.gust, in.wind.strength / 1000});
}

// The index of a table is its tag in the file.
constexpr struct {
    EnvPart part;
    void (*write)(Out out, Settings in);
} kTables[kEnvTables] = {
    {kEnvClouds, WriteClouds},       {kEnvGrading, WriteGrading}, {kEnvHaze, WriteHaze},   {kEnvLight, WriteLight},
    {kEnvExtraFile, WriteExtraFile}, {kEnvSky, WriteSky},         {kEnvWater, WriteWater}, {kEnvWind, WriteWind},
};

// Writes the number of elements for which `isWanted` is true, and then each of these elements.
template <class T, class Wanted, class Write>
void WriteList(Out out, uint8_t tag, const std::vector<T>& all, Wanted isWanted, Write write) {
    out.U8(tag).U16(std::ranges::count_if(all, isWanted));
    for (size_t i = 0; i < all.size(); ++i)
        if (isWanted(all[i])) write(all[i], i);
}

}  // namespace

MapLayerOut MapWriteWeather(const MapSource& map) {
    using Weather = MapSource::Weather;
    using Region = MapSource::Region;
    std::vector<Weather> weathers = map.weathers;
    if (weathers.empty()) weathers.emplace_back();
    weathers[0].parts = kEnvAllParts;

    MapLayerOut layer;
    RecordWriter out(layer);
    out.U32(kEnvMagic).U32(kEnvHasHazeLift | kEnvVersion);
    // Each weather's record in each table. 0, the map's own, stays where the weather changes nothing.
    std::vector<std::array<uint16_t, kEnvTables>> indices(weathers.size());
    for (uint8_t table = 0; table < kEnvTables; ++table) {
        uint16_t next = 0;
        WriteList(
            out, table, weathers, [&](const Weather& weather) { return weather.parts & kTables[table].part; },
            [&](const Weather& weather, size_t i) {
                kTables[table].write(out, weather.settings);
                indices[i][table] = next++;
            });
    }
    out.U8(kEnvTagBase).Put(indices[0]);
    out.Angle(map.sunAngle);

    WriteList(
        out, kEnvTagAreas, map.regions, [](const Region&) { return true; },
        [&](const Region& region, size_t) {
            out.Put(indices[region.weather]);
            out.Whole({region.center.x, region.center.y, region.inner, region.outer});
        });
    WriteList(
        out, kEnvTagTags, map.regions, [](const Region& region) { return region.tag.has_value(); },
        [&](const Region& region, size_t i) { out.U16(*region.tag).U16(i).U8(region.isNowhere); });
    WriteList(
        out, kEnvTagPolygons, map.regions, [](const Region& region) { return !region.polygon.empty(); },
        [&](const Region& region, size_t i) { out.U8(region.polygon.size()).U16(i).PutEach(region.polygon); });
    out.EmptyRecord(kMsTagEnd);
    return layer;
}
