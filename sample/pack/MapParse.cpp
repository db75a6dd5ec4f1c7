#include <cmath>

#include "Engine/Archive/File.h"
#include "Engine/Map/Layers/MapLight.h"
#include "Engine/Map/Props/Props.h"
#include "sample/pack/Lines.h"
#include "sample/pack/MapSource.h"

namespace {

class MapParser final : LineReader {
public:
    MapParser(MapSource& map, const MapFolder& folder) : m_map(map), m_folder(folder) {}
    using LineReader::ParseLines;

private:
    using Options = std::map<std::string, std::function<void()>>;
    using Prop = MapSource::Prop;

    void ParseLine(const std::string& word, const std::string& line) override {
        static const std::map<std::string, void (MapParser::*)()> kLines = {
            {"area", &MapParser::ReadArea},
            {"include", &MapParser::ReadInclude},
            {"model", &MapParser::ReadModel},
            {"prop", &MapParser::ReadProp},
            {"row", &MapParser::ReadRow},
            {"scatter", &MapParser::ReadScatter},
            {"walkable", &MapParser::ReadWalkSeedPoint},
            {"wall", &MapParser::ReadWall},
            {"point", &MapParser::ReadMissionPoint},
            {"preview", &MapParser::ReadPreview},
            {"weather", &MapParser::ReadWeather},
            {"light", &MapParser::ReadLight},
            {"haze", &MapParser::ReadHaze},
            {"sky", &MapParser::ReadSky},
            {"deck", &MapParser::ReadDeck},
            {"grade", &MapParser::ReadGrade},
            {"wind", &MapParser::ReadWind},
            {"water", &MapParser::ReadWater},
            {"region", &MapParser::ReadRegion},
            {"lamp", &MapParser::ReadLamp},
            {"foam", &MapParser::ReadFoam},
            {"mirror", &MapParser::ReadReflectionProbe},
            {"occluder", &MapParser::ReadOccluder},
            {"sounds", &MapParser::ReadDefaultSounds},
            {"sound", &MapParser::ReadSound},
            {"mesh", &MapParser::ReadMesh},
            {"hole", &MapParser::ReadMeshLoop},
        };
        if (auto known = kLines.find(word); known != kLines.end()) return (this->*known->second)();

        if (word == "growth" || word == "group" || word == "plant" || word == "zone") {
            m_map.zoneLines += line + '\n';
            SkipRest();
            return;
        }

        // TerrainCompile checks these lines later. Empty lines are added so that its errors give the right line
        // numbers, at least until lines are included.
        if (word == "sun") m_map.sunAngle = Read() * kMathDegree;
        std::string& lines = m_map.landscapeLines;
        const size_t nextLine = std::ranges::count(lines, '\n') + 1;
        if (!m_includes && nextLine < m_lineNumber) lines.append(m_lineNumber - nextLine, '\n');
        lines += line + '\n';
        SkipRest();
    }

    // Values and options.
    Vec2 ReadVec2() { return {Read(), Read()}; }
    Vec3 ReadVec3() { return {Read(), Read(), Read()}; }
    uint32_t ReadFileId() { return CheckFileId(Read<uint32_t>()); }
    EnvFileName ReadFileName() { return FileIdToName(ReadFileId()).text; }
    float ReadWithin(float least, float most) {
        const float value = Read();
        if (value < least || value > most)
            Refuse((std::ostringstream() << value << " is not within " << least << " and " << most).str());
        return value;
    }
    float ReadShare() { return ReadWithin(0, 1); }
    float ReadDistance(float least = 0) { return ReadWithin(least, 1e6); }  // 1e6 is farther than any map reaches
    // Reads a bearing. Except for props, the game's angles count counter-clockwise from east.
    float ReadHeading() { return (90 - Read()) * kMathDegree; }
    GrColorBytes ReadColor() {
        const auto text = Read<std::string>();
        if (text.size() != 6 || text.find_first_not_of("0123456789ABCDEFabcdef") != text.npos)
            Refuse("no such colour: " + text);
        const auto rgb = std::stoul(text, nullptr, 16);
        return {uint8_t(rgb), uint8_t(rgb >> 8), uint8_t(rgb >> 16)};
    }
    std::array<uint8_t, 4> ReadColorAndOpacity() {
        const GrColorBytes color = ReadColor();
        return {color.blue, color.green, color.red, uint8_t(std::lround(ReadShare() * 255))};
    }
    std::vector<Vec2> ReadPoints(size_t least) {
        constexpr size_t kMost = 255;  // files count them in a byte
        std::vector<Vec2> points;
        while (HasNumber()) points.push_back(ReadVec2());
        if (points.size() < least || points.size() > kMost) Refuse("too few points, or too many");
        return points;
    }
    void ReadOptions(const Options& options) {
        for (std::string word; m_words >> word;) {
            auto option = options.find(word);
            if (option == options.end()) Refuse("this line has no " + word);
            option->second();
        }
    }

    void ReadArea() {
        const Vec4 rect = m_map.rect = {Read(), Read(), Read(), Read()};
        for (float corner : {rect.x, rect.y, rect.z, rect.w})
            if (std::fmod(corner, kMapChunkSize) != 0) Refuse("a map's corners are multiples of 3072");
    }
    void ReadInclude() {
        const auto name = Read<std::string>();
        if (!m_folder.include) Refuse("can't include " + name);
        IncludeLines(name, m_folder.include(name));
    }

    // Props.
    void ReadPropOptions(Prop& prop, Options more = {}) {
        constexpr std::pair<const char*, PropFlags> kFlags[] = {
            {"passable", kPropHasNoCollision},
            {"see-through", kPropNeverBlocksSight},
            {"always-visible", kPropIsAlwaysVisible},
            {"mirrors", kPropMirrors},
            {"bends", kPropBendsPicture},
            {"lamplit", kPropOnlyPointLights},
        };
        for (const auto& [name, flag] : kFlags) more[name] = [&prop, flag = flag] { prop.flags |= flag; };
        more.insert({
            {"facing", [&] { prop.bearing = Read() * kMathDegree; }},
            {"scale", [&] { prop.scale = ReadWithin(0.01f, 2); }},
            {"lift", [&] { prop.lift = Read(); }},
            {"at", [&] { prop.heightAboveSea = Read(); }},
            {"lean", [&] { prop.lean = ReadVec2() * kMathDegree; }},
            {"id", [&] { prop.id = Read<uint16_t>(); }},
            {"texture", [&] { prop.texture = ReadFileId(); }},
        });
        ReadOptions(more);
    }
    void ReadModel() {
        const auto name = Read<std::string>();
        Prop prop = {ReadFileId()};
        auto readShadow = [&] {
            const auto shape = Read<std::string>();
            if (shape != "box" && shape != "round") Refuse("a shadow is a box, or round");
            prop.shadows.push_back(
                {.place = {}, .half = ReadVec2() * 0.5f, .low = Read(), .high = Read(), .isRound = shape == "round"});
        };
        ReadPropOptions(prop, {{"shadow", readShadow}, {"lamp", [&] { prop.lamp = ReadLampAt({0, 0, Read()}); }}});
        m_models[name] = prop;
    }
    Prop ReadKnownModel() {
        const auto name = Read<std::string>();
        if (!m_models.contains(name)) Refuse("no such model: " + name);
        return m_models[name];
    }
    void ReadProp() {
        Prop prop = ReadKnownModel();
        prop.place = ReadVec2();
        ReadPropOptions(prop);
        m_map.props.push_back(prop);
    }
    void ReadRow() {
        Prop prop = ReadKnownModel();
        const auto count = uint32_t(ReadWithin(2, 10000));
        const Vec2 first = ReadVec2(), way = ReadVec2() - first;
        prop.bearing = std::atan2(way.x, way.y);
        ReadPropOptions(prop);
        for (uint32_t i = 0; i < count; ++i) {
            prop.place = first + way * (float(i) / float(count - 1));
            m_map.props.push_back(prop);
        }
    }
    void ReadScatter() {
        MapSource::Scatter scatter = {ReadKnownModel(), uint32_t(ReadWithin(1, 60000)), {ReadVec2(), Read()}};
        ReadPropOptions(scatter.prop, {{"apart", [&] { scatter.apart = Read(); }},
                                       {"on", [&] { scatter.grounds.push_back(Read<std::string>()); }},
                                       {"sizes", [&] { scatter.sizes = ReadVec2(); }}});
        m_map.scatters.push_back(scatter);
    }

    // Walking.
    void ReadWalkSeedPoint() { m_map.walkSeedPoints.push_back(ReadVec2()); }
    void ReadMesh() {
        m_map.meshHeight = Read();
        ReadMeshLoop();
    }
    void ReadMeshLoop() {
        PeLoop& loop = m_map.mesh.emplace_back();
        for (Vec2 corner : ReadPoints(3)) loop.push_back({MathRoundInt(corner.x), MathRoundInt(corner.y)});
    }
    void ReadWall() { m_map.walls.push_back(ReadPoints(2)); }
    void ReadMissionPoint() {
        const auto list = uint32_t(ReadWithin(0, kMapMissionLists - 1));
        MapMissionPoint point = {Read(), Read()};
        ReadOptions(
            {{"facing", [&] { point.heading = ReadHeading(); }}, {"value", [&] { point.value = Read<uint32_t>(); }}});
        m_map.mission.lists[list].push_back(point);
    }
    void ReadPreview() {
        for (Vec3* point : {&m_map.mission.preview.eye, &m_map.mission.preview.target})
            *point = ReadVec3() * Vec3{1, 1, -1};  // the game's z counts downwards
    }

    // Weather. Each line replaces all the settings of its part.
    void ReadWeather() { m_map.weathers.push_back({Read<std::string>()}); }
    // Returns the settings of the last weather, and notes that it sets this part of them.
    EnvSettings& Change(EnvPart part) {
        if (m_map.weathers.empty()) Refuse("this belongs to a weather");
        m_map.weathers.back().parts |= part;
        return m_map.weathers.back().settings;
    }
    void ReadLight() {
        Change(kEnvLight).light = {.ambientColor = ReadColor(),
                                   .ambientIntensity = ReadShare(),
                                   .mainColor = ReadColor(),
                                   .mainIntensity = ReadShare()};
    }
    void ReadHaze() {
        EnvHazeSettings& haze = Change(kEnvHaze).haze;
        haze = {.color = ReadColor(), .start = ReadDistance(), .end = ReadDistance()};
        // heightLow has the lower z, and so the greater height.
        ReadOptions({{"mist", [&] { haze.heightLow = Read(), haze.heightHigh = Read(); }}});
    }
    void ReadSky() {
        EnvSkySettings& sky = Change(kEnvSky).sky;
        sky = {.hazeHeight = 0.2f, .texture = ReadFileName()};
        auto readClouds = [&](size_t i) {
            sky.clouds[i] = ReadFileName();
            sky.scrollSpeeds[i] = ReadWithin(-1, 1);
        };
        ReadOptions({{"clouds", [&] { readClouds(0); }},
                     {"dome", [&] { readClouds(1), sky.cloudDomeScale = ReadShare(); }},
                     {"sun", [&] { sky.sunTexture = ReadFileName(), sky.sunSize = ReadShare(); }},
                     {"horizon", [&] { sky.hazeHeight = ReadShare(), sky.hazeLift = ReadShare(); }}});
    }
    void ReadDeck() {
        EnvCloudSettings& deck = Change(kEnvClouds).clouds;
        deck = {.texture = ReadFileName()};
        deck.height = ReadDistance();
        ReadOptions({{"opacity", [&] { deck.opacity = ReadShare(); }},
                     {"band", [&] { deck.hillFadeRange = ReadShare(); }},
                     {"tiling", [&] { deck.tiling = ReadWithin(1, 16); }},
                     {"drift", [&] { deck.drift = ReadShare(); }}});
    }
    void ReadGrade() {
        EnvGradeSettings& grade = Change(kEnvGrading).grading;
        grade = {};
        ReadOptions({{"glow", [&] { grade.amount = ReadShare(); }},
                     {"colors", [&] { grade.ownColors = ReadShare(); }},
                     {"tint", [&] { grade.tint = ReadColor(), grade.tintShare = ReadShare(); }}});
    }
    void ReadWind() {
        EnvWindSettings& wind = Change(kEnvWind).wind;
        wind = {.azimuth = ReadHeading(), .strength = ReadWithin(0, 1000)};
        ReadOptions({{"gust", [&] { wind.gust = ReadShare(); }}});
    }
    void ReadWater() {
        enum { kSwell, kWaves, kPattern = 4, kFresnel = 6, kGlint };  // indices in EnvWaterSettings::values
        EnvWaterSettings& water = Change(kEnvWater).water;
        water = {};
        water.colors[0] = ReadColorAndOpacity();
        auto readValues = [&](size_t first, size_t count) {
            while (count--) water.values[first++] = Read();
        };
        ReadOptions({
            {"level", [&] { water.level = Read(); }},
            {"swell", [&] { readValues(kSwell, 1); }},
            {"waves", [&] { readValues(kWaves, 3); }},
            {"pattern",
             [&] {
                 water.textures[0] = ReadFileName(), water.colors[1] = ReadColorAndOpacity(), readValues(kPattern, 2);
             }},
            {"slopes", [&] { water.textures[1] = ReadFileName(); }},
            {"fresnel", [&] { readValues(kFresnel, 1); }},
            {"glint", [&] { readValues(kGlint, 2); }},
            {"kind", [&] { water.kind = uint32_t(ReadWithin(0, kEnvWaterKinds - 1)); }},
            {"mirrors", [&] { water.flags = uint32_t(ReadWithin(0, kEnvMirrorsAll)); }},
        });
    }
    void ReadRegion() {
        const auto name = Read<std::string>();
        auto weather = std::ranges::find(m_map.weathers, name, &MapSource::Weather::name);
        if (weather == m_map.weathers.end()) Refuse("no such weather: " + name);
        MapSource::Region region = {size_t(weather - m_map.weathers.begin())};
        if (HasNumber()) {
            region.center = ReadVec2();
            region.inner = ReadDistance();
            region.outer = ReadDistance();
        }
        ReadOptions({{"edge", [&] { region.inner = ReadDistance(), region.polygon = ReadPoints(3); }},
                     {"nowhere", [&] { region.isNowhere = true; }},
                     {"tag", [&] { region.tag = Read<uint16_t>(); }}});
        const bool hasArea = !region.polygon.empty() || region.outer >= std::max(region.inner, 1.0f);
        const bool isUsable = region.isNowhere ? region.tag.has_value() : hasArea;
        if (!isUsable) Refuse("a region has two radii, the smaller first; or an edge; or lies nowhere and has a tag");
        m_map.regions.push_back(region);
    }

    // Lamps, coasts, reflections and sounds.
    MapSource::Lamp ReadLampAt(const Vec3& place) {
        constexpr float kStrongest = 29;  // the byte for the intensity has room for this
        return {.place = place,
                .color = ReadColor(),
                .intensity = ReadWithin(kMapLightLeastIntensity, kStrongest),
                .near = ReadDistance(),
                .far = ReadDistance()};
    }
    void ReadLamp() { m_map.lamps.push_back(ReadLampAt(ReadVec3())); }
    void ReadFoam() {
        MapSource::Foam& foam = m_map.foam.emplace(MapSource::Foam{ReadFileId()});
        ReadOptions({{"height", [&] { foam.height = Read(); }},
                     {"opacity", [&] { foam.opacity = ReadShare(); }},
                     {"waves", [&] { foam.frequency = Read(); }}});
    }
    void ReadReflectionProbe() {
        m_map.reflectionProbes.push_back(
            {.place = ReadVec3(), .above = ReadColor(), .horizon = ReadColor(), .below = ReadColor()});
    }
    void ReadOccluder() {
        m_map.occluders.push_back({.from = ReadVec2(), .to = ReadVec2(), .low = Read(), .high = Read()});
    }
    void ReadDefaultSounds() {
        MapSource::Sound& sounds = m_map.defaultSounds;
        ReadOptions(
            {{"around", [&] { sounds.ambience = ReadFileId(); }}, {"music", [&] { sounds.music = ReadFileId(); }}});
    }
    void ReadSound() {
        MapSource::Sound sound = {.center = ReadVec2(), .inner = ReadDistance(1)};
        sound.musicOuter = sound.outer = ReadDistance(sound.inner);
        ReadOptions(
            {{"around", [&] { sound.ambience = ReadFileId(); }},
             {"music", [&] { sound.music = ReadFileId(), sound.musicOuter = ReadWithin(sound.inner, sound.outer); }}});
        m_map.sounds.push_back(sound);
    }

    MapSource& m_map;
    const MapFolder& m_folder;
    std::map<std::string, Prop> m_models;
};

}  // namespace

MapSource MapParse(const std::string& source, const MapFolder& folder) {
    MapSource map;
    for (std::vector<MapMissionPoint>& list : map.mission.lists) list.clear();  // each begins with a default point
    MapParser(map, folder).ParseLines(source);
    if (map.rect.x >= map.rect.z || map.rect.y >= map.rect.w) Refuse("a map needs an area");
    return map;
}
