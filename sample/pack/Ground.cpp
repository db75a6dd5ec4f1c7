// Numbers without a name were chosen by eye.
#include "sample/pack/Ground.h"

#include <map>
#include <vector>

#include "Engine/Terrain/TrnTexFile.h"
#include "sample/pack/Lines.h"
#include "sample/pack/Noise.h"

namespace {

// Each quadrant of the texture has a picture of this many texels, surrounded by a rim.
constexpr uint32_t kQuadrant = kTrnTextureSize.width / 2, kRim = 8, kSide = kQuadrant - 2 * kRim;

Vec3 Mix(const Vec3& from, const Vec3& to, float share) { return from + (to - from) * share; }

// Each point of a lattice has several random values. These are their uses.
enum Value : uint32_t { kBrightness, kShiftX, kShiftY, kFormX, kFormY, kTone, kChance, kSize, kValues };

// Random values at the points of a grid over a cell. On the cell's border, they are the same in all four pictures and
// on opposite sides, and symmetrical about the middle of each side. So any two pictures fit beside each other, even
// turned.
struct Lattice {
    float At(int32_t x, int32_t y, Value value = kBrightness) const {  // -1 to 1
        // The border's noise has a seed of its own. The next four seeds are for the four pictures.
        const uint32_t borderSeed = (seed * kValues + value) * 5;
        if (!IsShared(x, y)) return NoiseAt(x, y, borderSeed + picture + 1);
        auto folded = [&](int32_t i) { return std::min(i, count - i); };
        return NoiseAt(folded(x), folded(y), borderSeed);
    }
    float Share(int32_t x, int32_t y, Value value) const { return At(x, y, value) / 2 + 0.5f; }  // 0 to 1
    float Smooth(Vec2 place) const {
        // Large stains fade on the border: repeated in every cell, they would form a visible grid in the distance.
        const float onBorder = NoiseSmoothstep(4, 30, float(count));
        return NoiseBetween(place * float(count),
                            [&](int32_t x, int32_t y) { return At(x, y) * (IsShared(x, y) ? onBorder : 1); });
    }
    // Adds two layers of finer noise, each with a seed of its own. Their numbers of steps aren't multiples of
    // `count`, so that the grids' points don't coincide.
    float Clouds(Vec2 place) const {
        return 0.55f * Smooth(place) + 0.4f * Lattice{2 * count + 1, seed + 100, picture}.Smooth(place) +
               0.3f * Lattice{4 * count + 1, seed + 200, picture}.Smooth(place);
    }

    // Calls `visit` for the feature at each grid point near `place`. `way` leads from the feature to `place`, in steps
    // of the grid. Features lie up to `scatter` steps beside their grid points.
    template <class Visit>
    void ForEachNear(Vec2 place, int32_t reach, float scatter, Visit visit) const {
        const Vec2 at = place * float(count);
        const auto left = int32_t(at.x), top = int32_t(at.y);
        for (int32_t y = std::max(top + 1 - reach, 0); y <= std::min(top + reach, count); ++y)
            for (int32_t x = std::max(left + 1 - reach, 0); x <= std::min(left + reach, count); ++x) {
                float aside = scatter;
                if (IsShared(x, y)) {  // a feature on the border has to fit its other half, which may be turned by 180°
                    const int32_t along = x % count + y % count;  // one of the two is 0
                    if (along == 0 || 2 * along == count)         // a corner, or the middle of a side
                        aside = 0;
                    else if (2 * along > count)
                        aside = -aside;
                }
                visit(x, y,
                      Vec2{at.x - float(x) - aside * At(x, y, kShiftX), at.y - float(y) - aside * At(x, y, kShiftY)});
            }
    }

    // The feature to whose area a place belongs, and the distance from the place to the edge of that area.
    struct Plot {
        int32_t x, y;
        float room;
    };
    Plot PlotAt(Vec2 place, float scatter) const {
        Plot plot = {};
        Vec2 nearest = {9, 9};  // the way from the nearest feature; longer than any until one is found
        ForEachNear(place, 2, scatter, [&](int32_t x, int32_t y, Vec2 way) {
            if (Vec2Dot(way, way) < Vec2Dot(nearest, nearest)) {
                plot = {.x = x, .y = y};
                nearest = way;
            }
        });
        // Takes a smooth minimum of the distances to all neighbours' areas, which rounds the corners. An area ends
        // halfway to the neighbour: that distance is the fraction below.
        constexpr float kSharpness = 24;
        float closeness = 0;
        ForEachNear(place, 2, scatter, [&](int32_t x, int32_t y, Vec2 way) {
            if (x == plot.x && y == plot.y) return;
            closeness += std::exp(-kSharpness * (Vec2Dot(way, way) - Vec2Dot(nearest, nearest)) /
                                  (2 * Vec2Length(way - nearest)));
        });
        plot.room = -std::log(closeness) / kSharpness;
        return plot;
    }

    bool IsShared(int32_t x, int32_t y) const { return x % count == 0 || y % count == 0; }
    float Pixel() const { return float(count) / kSide; }  // the width of a texel, in steps of the grid
    // Returns how much of a texel lies inside a shape, from how far its middle is inside.
    float Coverage(float depth) const { return std::clamp(0.5f + depth / Pixel(), 0.0f, 1.0f); }

    int32_t count;  // steps along a cell's side
    uint32_t seed, picture;
};

class Painter : LineReader {
public:
    std::string Paint(const std::string& source) {
        ParseLines(source);
        ImgPicture pixels(kImgArgb8888, kTrnTextureSize, 1), blocks(kImgDxt3, kTrnTextureSize, 1);
        uint8_t* to = pixels.levels[0];
        for (uint32_t y = 0; y < kTrnTextureSize.height; ++y)
            for (uint32_t x = 0; x < kTrnTextureSize.width; ++x) {
                const uint32_t picture = y / kQuadrant * 2 + x / kQuadrant, column = Inside(x), row = Inside(y);
                const Vec3& color = m_pixels[(picture * kSide + row) * kSide + column];
                // Blue, green, red and opacity.
                for (float value : {color.z, color.y, color.x, 255 * Cover(picture, PlaceOf(column, row))})
                    *to++ = uint8_t(std::lrint(std::clamp(value, 0.0f, 255.0f)));
            }
        ImgBltConvert(blocks, pixels);
        Array<uint8_t> file;
        if (!ImgVttxWrite(blocks, file)) Refuse("it can't be written");
        return {file.begin(), file.end()};
    }

private:
    void ParseLine(const std::string& word, const std::string&) override {
        static const std::map<std::string, void (Painter::*)()> kCommands = {
            {"fill", &Painter::Fill},          {"clouds", &Painter::AddClouds}, {"blades", &Painter::AddBlades},
            {"pebbles", &Painter::AddPebbles}, {"slabs", &Painter::AddSlabs},   {"cracks", &Painter::AddCracks},
            {"grain", &Painter::AddGrain},     {"edge", &Painter::ReadEdge}};
        const auto command = kCommands.find(word);
        if (command == kCommands.end()) Refuse("no such line: " + word);
        ++m_seed;  // gives each line its own noise
        (this->*command->second)();
    }

    int32_t ReadCount() {
        const auto count = Read<int32_t>();
        if (count < 1 || count > int32_t(kSide)) Refuse("that many don't fit into a cell");
        return count;
    }
    Vec3 ReadColor() {
        const auto text = Read<std::string>();
        if (text.size() != 6 || text.find_first_not_of("0123456789ABCDEF") != text.npos)
            Refuse("no such colour: " + text);
        const int rgb = std::stoi(text, nullptr, 16);
        return {float(rgb >> 16), float(rgb >> 8 & 255), float(rgb & 255)};
    }

    // Returns which column of a picture is shown in this column of the texture; also works for rows. Each picture has a
    // rim, which mirrors it.
    static uint32_t Inside(uint32_t texel) {
        const uint32_t at = texel % kQuadrant;
        if (at < kRim) return kRim - 1 - at;
        if (at < kRim + kSide) return at - kRim;
        return 2 * kSide + kRim - 1 - at;
    }
    static Vec2 PlaceOf(uint32_t column, uint32_t row) {
        return {(float(column) + 0.5f) / kSide, (float(row) + 0.5f) / kSide};
    }

    // Calls `change` for each pixel of the four pictures, with its lattice of `count` steps and its place in the cell.
    template <class Change>
    void ChangePixels(int32_t count, Change change) {
        for (uint32_t i = 0; i < m_pixels.size(); ++i) {
            const uint32_t picture = i / (kSide * kSide), row = i / kSide % kSide, column = i % kSide;
            change(m_pixels[i], Lattice{count, m_seed, picture}, PlaceOf(column, row));
        }
    }

    void Fill() { std::ranges::fill(m_pixels, ReadColor()); }
    void AddClouds() {
        const int32_t count = ReadCount();
        const Vec3 color = ReadColor();
        const float opacity = Read() / 100;
        ChangePixels(count, [&](Vec3& pixel, const Lattice& lattice, Vec2 place) {
            pixel = Mix(pixel, color, opacity * NoiseSmoothstep(-0.5f, 0.5f, lattice.Clouds(place)));
        });
    }
    void AddGrain() {
        const int32_t count = ReadCount();
        const float strength = Read() / 100;
        ChangePixels(count, [&](Vec3& pixel, const Lattice& lattice, Vec2 place) {
            pixel *= 1 + strength * lattice.Smooth(place);
        });
    }
    void AddBlades() {
        const int32_t count = ReadCount();
        const Vec3 dark = ReadColor(), light = ReadColor();
        const float halfLength = Read() / 2, width = Read();
        constexpr float kLongestHalf = 10;
        if (halfLength > kLongestHalf) Refuse("blades can't be that long");
        ChangePixels(count, [&](Vec3& pixel, const Lattice& lattice, Vec2 place) {
            const auto reach = int32_t(halfLength + 1.5f);  // rounded up; blades can lie up to half a step aside
            lattice.ForEachNear(place, reach, 0.5f, [&](int32_t x, int32_t y, Vec2 way) {
                if (Vec2Dot(way, way) >= halfLength * halfLength) return;
                const Vec2 along = MathVec2Normalize({lattice.At(x, y, kFormX), lattice.At(x, y, kFormY)});
                const float toTip = Vec2Dot(way, along) / halfLength;  // -1 and 1 at the tips
                const float cover = lattice.Coverage(width / 2 - std::abs(Vec2Cross(way, along)));
                pixel = Mix(pixel, Mix(dark, light, lattice.Share(x, y, kTone)), cover * (1 - toTip * toTip));
            });
        });
    }
    void AddPebbles() {
        const int32_t count = ReadCount();
        const Vec3 dark = ReadColor(), light = ReadColor();
        const float radius = Read(), share = Read() / 100;
        ChangePixels(count, [&](Vec3& pixel, const Lattice& lattice, Vec2 place) {
            lattice.ForEachNear(place, 2, 0.45f, [&](int32_t x, int32_t y, Vec2 way) {
                // No pebbles on the border: they would repeat in every cell.
                if (lattice.IsShared(x, y) || lattice.Share(x, y, kChance) > share) return;
                const Vec2 squeezed = {way.x + 0.4f * lattice.At(x, y, kFormX) * way.y,
                                       way.y * (1 + 0.3f * lattice.At(x, y, kFormY))};
                const float size = radius * (0.45f + 0.55f * lattice.Share(x, y, kSize));
                const float out = Vec2Length(squeezed) / size;
                pixel *= 1 - 0.3f * NoiseSmoothstep(1.7f, 0.9f, out);  // a soft shadow, which fades outwards
                const Vec3 color = Mix(dark, light, lattice.Share(x, y, kTone)) * (1.08f - 0.25f * out * out);
                pixel = Mix(pixel, color, lattice.Coverage((1 - out) * size));
            });
        });
    }
    void AddSlabs() {
        const int32_t count = ReadCount();
        const Vec3 dark = ReadColor(), light = ReadColor();
        const float joint = Read() / 2, scatter = Read();
        ChangePixels(count, [&](Vec3& pixel, const Lattice& lattice, Vec2 place) {
            const Lattice::Plot plot = lattice.PlotAt(place, scatter);
            const float worn =
                0.78f + 0.22f * NoiseSmoothstep(0, 0.2f, plot.room - joint);  // darker towards the joints
            // Slabs on the border repeat in every cell, so they mustn't stand out.
            const float tone =
                0.5f + lattice.At(plot.x, plot.y, kTone) * (lattice.IsShared(plot.x, plot.y) ? 0.2f : 0.5f);
            pixel = Mix(pixel, Mix(dark, light, tone) * worn, lattice.Coverage(plot.room - joint));
        });
    }
    void AddCracks() {
        const int32_t count = ReadCount();
        const Vec3 color = ReadColor();
        const float width = Read(), darkness = Read() / 100;
        ChangePixels(count, [&](Vec3& pixel, const Lattice& lattice, Vec2 place) {
            const Lattice rough = {4 * count, m_seed + 300, lattice.picture};
            const float room = lattice.PlotAt(place, 0.5f).room + 0.09f * rough.Clouds(place);
            // Cracks open only in some places.
            const float open =
                NoiseSmoothstep(-0.3f, 0.4f, Lattice{count + 2, m_seed + 400, lattice.picture}.Smooth(place));
            pixel = Mix(pixel, color, darkness * open * NoiseSmoothstep(width + lattice.Pixel(), 0, std::abs(room)));
        });
    }
    void ReadEdge() {
        m_softness = std::clamp(Read(), 0.05f, 1.0f);
        m_fraying = Read();
    }

    // Returns how opaque this ground is where it borders on another. Each of the four pictures covers its part of the
    // cell and a little more, so that two of them join without a notch.
    float Cover(uint32_t picture, Vec2 place) const {
        constexpr float kRoundness = 1.15f;  // of the corners: 1 would be a straight line, and 2 a circle
        auto fromCorner = [](float x, float y) {
            return 1 - std::pow(std::pow(x, kRoundness) + std::pow(y, kRoundness), 1 / kRoundness);
        };
        // How deep inside its part of the cell the place is, for the southern half, the north-east corner, the western
        // half and the south-east corner.
        const float depths[] = {place.y, fromCorner(1 - place.x, place.y), 1 - place.x,
                                fromCorner(1 - place.x, 1 - place.y)};
        const float depth = depths[picture];
        // The edge doesn't fray at the depths 0 and 1: there, this ground is always clear or opaque.
        const float frays = NoiseSmoothstep(0, 0.2f, depth) * NoiseSmoothstep(1, 0.6f, depth);
        const float noise =
            0.7f * Lattice{4, 500, picture}.Clouds(place) + 0.3f * Lattice{37, 600, picture}.Smooth(place);
        constexpr float kEdge = 0.36f;  // the depth at which the ground is half opaque
        return NoiseSmoothstep(kEdge * (1 - m_softness), kEdge * (1 + m_softness), depth + m_fraying * frays * noise);
    }

    // The colours (red, green, blue) of the four pictures, one picture after another.
    std::vector<Vec3> m_pixels = std::vector<Vec3>(4 * kSide * kSide);
    uint32_t m_seed = 0;  // one for each line; noise for details has seeds from 100 on
    float m_softness = 0.6f, m_fraying = 0.5f;
};

}  // namespace

std::string GroundCompileTexture(const std::string& source) { return Painter().Paint(source); }
