#include "sample/pack/Terrain.h"

#include <functional>
#include <map>

#include "Engine/Terrain/Terrain.h"
#include "sample/pack/Lines.h"
#include "sample/pack/Noise.h"
#include "sample/pack/TerrainWrite.h"

namespace {

Vec2 Between(Vec2 from, Vec2 to, float share) { return from + (to - from) * share; }

// A line through points, with its corners rounded off.
class Curve {
public:
    explicit Curve(std::vector<Vec2> points) : m_points(std::move(points)) {
        for (int round = 0; round < 2; ++round) {
            std::vector<Vec2> finer = {m_points.front()};
            for (size_t i = 1; i < m_points.size(); ++i)
                for (float share : {0.25f, 0.75f}) finer.push_back(Between(m_points[i - 1], m_points[i], share));
            finer.push_back(m_points.back());
            m_points = finer;
        }
    }

    struct Nearest {
        Vec2 point;
        float distance = INFINITY;
        bool isOnTheRight;
    };
    Nearest Find(Vec2 place) const {
        Nearest nearest;
        float smallestSquare = INFINITY;
        for (size_t i = 1; i < m_points.size(); ++i) {
            const Vec2 from = m_points[i - 1], to = m_points[i];
            float share;
            const float square = MathDistSqPointSegment2dT(place, from, to, share);
            if (square < smallestSquare) {
                smallestSquare = square;
                nearest = {Between(from, to, share), std::sqrt(square), Vec2Cross(to - from, place - from) < 0};
            }
        }
        return nearest;
    }

private:
    std::vector<Vec2> m_points;
};

class Landscaper : LineReader {
public:
    explicit Landscaper(const Vec4& rect) {
        auto cellsOf = [](float length) {
            if (!(length > 0 && length <= 63 * kTrnChunkSize) || std::fmod(length, kTrnChunkSize) != 0)
                Refuse("a terrain's sides are 1 to 63 times 3072");
            return uint32_t(length / kTrnCellSize);
        };
        m_layer.rect = rect;
        m_layer.columns = cellsOf(rect.z - rect.x);
        m_layer.rows = cellsOf(rect.w - rect.y);
        m_layer.sampleZ.assign(m_layer.columns * m_layer.rows, -100);  // 100 above the sea
        m_layer.types.resize(m_layer.sampleZ.size());
    }

    TerrainLayer Compile(const std::string& source, std::span<const TerrainShadowCaster> casters) {
        ParseLines(source);
        if (m_layer.grounds.empty()) Refuse("a terrain needs a ground");
        TerrainWriteBytes(m_layer, m_settings, casters);
        return std::move(m_layer);
    }

private:
    void ParseLine(const std::string& word, const std::string&) override {
        using L = Landscaper;
        static const std::map<std::string, void (L::*)()> kCommands = {
            {"sun", &L::ReadSun},    {"view", &L::ReadView},  {"shine", &L::ReadShine}, {"ground", &L::ReadGround},
            {"seed", &L::ReadSeed},  {"level", &L::AddLevel}, {"rough", &L::AddRough},  {"hill", &L::AddHill},
            {"ridge", &L::AddRidge}, {"coast", &L::AddCoast}, {"flat", &L::AddFlat},    {"path", &L::AddPath},
            {"block", &L::AddBlock}, {"cover", &L::AddCover}};
        const auto command = kCommands.find(word);
        if (command == kCommands.end()) Refuse("no such line: " + word);
        ++m_seed;  // each line gets its own noise
        (this->*command->second)();
    }

    float ReadWithin(float least, float most) {
        const float value = Read();
        if (value < least || value > most) Refuse("a number is out of its range");
        return value;
    }
    float ReadLength() { return ReadWithin(1, kMapMaxCoordinate); }
    Vec2 ReadPlace() { return {Read(), Read()}; }
    Curve ReadCurve() {
        std::vector<Vec2> points = {ReadPlace(), ReadPlace()};
        while (HasMoreWords()) points.push_back(ReadPlace());
        return Curve(points);
    }
    uint8_t ReadType() {
        const auto name = Read<std::string>();
        const auto found = std::ranges::find(m_layer.grounds, name);
        if (found == m_layer.grounds.end()) Refuse("no such ground: " + name);
        return uint8_t(found - m_layer.grounds.begin());
    }

    void ReadSun() { m_settings.sun = ReadWithin(1, 90); }
    void ReadView() { m_settings.viewChunks = uint32_t(ReadWithin(3, 63)); }
    void ReadShine() { m_settings.shine = {.height = ReadLength(), .scale = 200, .strength = ReadWithin(0, 1)}; }
    void ReadSeed() { m_seed = 1000 * Read<uint32_t>(); }  // so far apart that the next lines' seeds differ, too
    void ReadGround() {
        constexpr size_t kMostGrounds = 63;  // the game's texture atlas has no room for more
        if (m_layer.grounds.size() == kMostGrounds) Refuse("too many grounds");
        m_layer.grounds.push_back(Read<std::string>());
        m_layer.textures.push_back(Read<uint32_t>());
        m_settings.groundSurfaces.push_back(uint8_t(ReadWithin(0, 127)));
    }

    template <class Visit>
    void ForEachSample(Visit visit) const {
        GridRect{0, 0, m_layer.columns, m_layer.rows}.ForEach([&](uint32_t column, uint32_t row) {
            visit(row * m_layer.columns + column,
                  Vec2{m_layer.rect.x + float(column) * kTrnCellSize, m_layer.rect.w - float(row) * kTrnCellSize});
        });
    }
    // Sets the heights to change(place, height). Meanwhile HeightAt still returns the old ones.
    template <class Change>
    void Shape(Change change) {
        std::vector<float> newZ = m_layer.sampleZ;
        ForEachSample([&](uint32_t sample, Vec2 place) { newZ[sample] = -change(place, -newZ[sample]); });
        m_layer.sampleZ = std::move(newZ);
    }
    float HeightAt(Vec2 place) const { return -m_layer.GroundZ(place); }
    // `which` selects one of four kinds of noise that a line can use.
    float Waves(Vec2 place, float length, uint32_t which = 0, uint32_t octaves = 3) const {
        return NoiseWaves(place * (1 / length), 4 * m_seed + which, octaves);
    }
    // Moves a place a little, because nothing in nature is round or straight.
    Vec2 Bent(Vec2 place, float size) const {
        return place + Vec2{Waves(place, size, 1), Waves(place, size, 2)} * (0.22f * size);
    }
    // Returns the height of a mountain's flank as a fraction of its peak. `out` is 0 at the peak and 1 at the foot.
    // Gullies run down the flanks.
    float Mountain(Vec2 place, float size, float out) const {
        if (out >= 1) return 0;
        const float body = NoiseSmoothstep(1, 0, out);  // falls from 1 at the peak to 0 at the foot
        const float gullies = std::abs(Waves(place, 0.55f * size, 3, 4));
        return body - 0.9f * gullies * body * (1 - body);
    }

    void AddLevel() {
        Shape([level = Read()](Vec2, float) { return level; });
    }
    void AddRough() {
        const float rise = Read(), length = ReadLength();
        Shape([&](Vec2 place, float height) { return height + rise * Waves(place, length, 0, 4); });
    }
    void AddHill() {
        const Vec2 middle = ReadPlace();
        const float radius = ReadLength(), rise = Read();
        Shape([&](Vec2 place, float height) {
            if (Vec2Length(place - middle) > 1.5f * radius) return height;  // too far, wherever Bent moves the place
            return height + rise * Mountain(place, radius, Vec2Length(Bent(place, radius) - middle) / radius);
        });
    }
    void AddRidge() {
        const float halfWidth = ReadLength(), rise = Read();
        const Curve crest = ReadCurve();
        Shape([&](Vec2 place, float height) {
            const float share = Mountain(place, halfWidth, crest.Find(Bent(place, halfWidth)).distance / halfWidth);
            return height + rise * share * (1 + 0.3f * Waves(place, 1.5f * halfWidth));
        });
    }
    void AddCoast() {
        const float width = ReadLength(), depth = Read();
        const Curve waterline = ReadCurve();
        // The seabed begins with a shelf: on a steep slope, people would wade on until the water closes over them.
        constexpr float kChestHeight = 52;  // of a person
        const float shelfWidth = std::max(350.0f, 0.4f * width), shelfDepth = std::min(depth, kChestHeight);
        Shape([&](Vec2 place, float height) {
            const Curve::Nearest shore = waterline.Find(Bent(place, width));
            // The land keeps some slope at the waterline, otherwise waves would flicker through it.
            const float out = std::min(shore.distance / width, 1.0f);
            const float share = std::lerp(out, NoiseSmoothstep(0, 1, out), 0.6f);
            if (!shore.isOnTheRight) return share * height;
            const float nearness = std::max(1 - shore.distance / shelfWidth, 0.0f);
            // Beyond the shelf, the seabed falls to the full depth.
            const float drop = NoiseSmoothstep(shelfWidth, shelfWidth + width, shore.distance);
            return -std::min(share * depth, std::lerp(shelfDepth * (1 - nearness * nearness), depth, drop));
        });
    }
    void AddFlat() {
        const Vec2 middle = ReadPlace();
        const float radius = ReadLength(), level = Read();
        Shape([&](Vec2 place, float height) {
            return std::lerp(level, height, NoiseSmoothstep(radius, 1.5f * radius + 300, Vec2Length(place - middle)));
        });
    }
    void AddBlock() {
        const Vec2 low = ReadPlace(), high = ReadPlace();
        const float level = Read();
        Shape([&](Vec2 at, float height) {
            return at.x >= low.x && at.x <= high.x && at.y >= low.y && at.y <= high.y ? level : height;
        });
    }
    void AddPath() {
        const uint8_t type = ReadType();
        const float halfWidth = ReadLength();
        const Curve middle = ReadCurve();
        Shape([&](Vec2 place, float height) {
            const Curve::Nearest nearest = middle.Find(place);
            const float wild = NoiseSmoothstep(halfWidth, 2 * halfWidth + 200, nearest.distance);
            if (wild == 1) return height;
            float even = 0;  // the average height around the middle of the path
            for (Vec2 way : {Vec2{150, 0}, {-150, 0}, {0, 150}, {0, -150}}) even += HeightAt(nearest.point + way) / 4;
            return std::lerp(even, height, wild);
        });
        ForEachSample([&](uint32_t sample, Vec2 place) {
            if (middle.Find(place).distance <= halfWidth) m_layer.types[sample] = type;
        });
    }

    using Condition = std::function<bool(Vec2 place)>;
    Condition ReadCondition() {
        const auto word = Read<std::string>();
        auto frayedHeight = [this](Vec2 place) { return HeightAt(place) * (1 + 0.2f * Waves(place, 500)); };
        if (word == "below") return [=, limit = Read()](Vec2 place) { return frayedHeight(place) < limit; };
        if (word == "above") return [=, limit = Read()](Vec2 place) { return frayedHeight(place) > limit; };
        if (word == "steeper")
            return [this, limit = std::tan(Read() * kMathDegree)](Vec2 place) {
                auto rise = [&](Vec2 way) { return HeightAt(place + way) - HeightAt(place - way); };
                return Vec2Length({rise({kTrnCellSize, 0}), rise({0, kTrnCellSize})}) > 2 * kTrnCellSize * limit;
            };
        if (word == "within") {
            const Circle disc = {ReadPlace(), ReadLength()};
            return
                [this, disc](Vec2 place) { return Vec2Length(Bent(place, disc.radius) - disc.center) < disc.radius; };
        }
        if (word == "box") {
            const Vec4 box = {Read(), Read(), Read(), Read()};
            return [box](Vec2 at) { return at.x >= box.x && at.x <= box.z && at.y >= box.y && at.y <= box.w; };
        }
        if (word == "patches")  // converts percent for the noise, which is spread fairly evenly between -0.65 and 0.65
            return [this, limit = Read() / 100 * 1.3f - 0.65f](Vec2 place) { return Waves(place, 900, 3) < limit; };
        Refuse("no such condition: " + word);
    }
    void AddCover() {
        const uint8_t type = ReadType();
        std::vector<Condition> conditions;
        while (HasMoreWords()) conditions.push_back(ReadCondition());
        ForEachSample([&](uint32_t sample, Vec2 place) {
            if (std::ranges::all_of(conditions, [&](const Condition& holds) { return holds(place); }))
                m_layer.types[sample] = type;
        });
    }

    TerrainLayer m_layer;
    TerrainSettings m_settings;
    uint32_t m_seed = 0;
};

// Returns the place in cells from the north-west corner, limited to the area with samples.
Vec2 CellsTo(const TerrainLayer& layer, Vec2 place) {
    return {std::clamp((place.x - layer.rect.x) / kTrnCellSize, 0.0f, float(layer.columns - 1)),
            std::clamp((layer.rect.w - place.y) / kTrnCellSize, 0.0f, float(layer.rows - 1))};
}

}  // namespace

float TerrainLayer::GroundZ(Vec2 place) const {
    const Vec2 cells = CellsTo(*this, place);
    const uint32_t column = std::min(uint32_t(cells.x), columns - 2), row = std::min(uint32_t(cells.y), rows - 2);
    const float u = cells.x - float(column), v = cells.y - float(row);
    const float *north = &sampleZ[row * columns + column], *south = north + columns;
    // Each cell consists of two triangles, which meet between its north-east and south-west corners.
    return u + v <= 1 ? north[0] + u * (north[1] - north[0]) + v * (south[0] - north[0])
                      : south[1] + (1 - u) * (south[0] - south[1]) + (1 - v) * (north[1] - south[1]);
}

const std::string& TerrainLayer::GroundName(Vec2 place) const {
    const Vec2 cells = CellsTo(*this, place);
    return grounds[types[MathRoundUInt(cells.y) * columns + MathRoundUInt(cells.x)]];
}

TerrainLayer TerrainCompile(const std::string& source, const Vec4& rect, std::span<const TerrainShadowCaster> casters) {
    return Landscaper(rect).Compile(source, casters);
}
