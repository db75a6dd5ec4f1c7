#include "sample/pack/Picture.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <map>
#include <numbers>
#include <sstream>
#include <vector>

#include "Base/rtl/RtlMath.h"
#include "Engine/Image/Image.h"
#include "sample/pack/Content.h"
#include "sample/pack/Lines.h"

namespace {

constexpr uint32_t kPixelsPerUnit = 2;  // a unit is a pixel of the interface at its normal size

struct Color {
    float r, g, b;  // 0 to 255
    float a;        // 0 to 1
};

float Length(Vec2 p) { return std::hypot(p.x, p.y); }

struct Box {
    float x0, y0, x1, y1;
};
struct Plate {
    Box Bounds() const { return {x, y, x + width, y + height}; }
    float x, y, width, height, radius;
};

float Mix(float from, float to, float share) { return from + (to - from) * share; }
Color Mix(const Color& from, const Color& to, float share) {
    return {Mix(from.r, to.r, share), Mix(from.g, to.g, share), Mix(from.b, to.b, share), Mix(from.a, to.a, share)};
}
float Smooth(float share) { return share * share * (3 - 2 * share); }

// The distance from a shape's edge, negative inside.
float Distance(Vec2 p, const Plate& plate) {
    // How far the place is outside the rectangle whose corners are the centres of the plate's rounded corners.
    const float x = std::abs(p.x - plate.x - plate.width / 2) - plate.width / 2 + plate.radius;
    const float y = std::abs(p.y - plate.y - plate.height / 2) - plate.height / 2 + plate.radius;
    return std::hypot(std::max(x, 0.0f), std::max(y, 0.0f)) + std::min(std::max(x, y), 0.0f) - plate.radius;
}
float Distance(Vec2 p, Vec2 from, Vec2 to) {
    const Vec2 along = to - from, way = p - from;
    const float share = std::clamp(Vec2Dot(way, along) / std::max(Vec2Dot(along, along), 1e-6f), 0.0f, 1.0f);
    return Length({way.x - along.x * share, way.y - along.y * share});
}

// The distance from a polygon's edge, negative inside.
float Distance(Vec2 p, const std::vector<Vec2>& points) {
    float nearest = 1e6f;
    bool isInside = false;
    for (size_t i = 0; i < points.size(); ++i) {
        const Vec2 from = points[i], to = points[(i + 1) % points.size()];
        nearest = std::min(nearest, Distance(p, from, to));
        // A place is inside if an odd number of edges are to the right of it, at the same height.
        const bool isAtHeight = (from.y > p.y) != (to.y > p.y);
        if (isAtHeight && p.x < Mix(from.x, to.x, (p.y - from.y) / (to.y - from.y))) isInside = !isInside;
    }
    return isInside ? -nearest : nearest;
}
Box BoundsOf(const std::vector<Vec2>& points) {
    Box box = {points[0].x, points[0].y, points[0].x, points[0].y};
    for (Vec2 p : points)
        box = {std::min(box.x0, p.x), std::min(box.y0, p.y), std::max(box.x1, p.x), std::max(box.y1, p.y)};
    return box;
}

// Random numbers that are the same in every run.
class Random {
public:
    float Next() {  // from 0 to 1
        m_state = m_state * 1664525 + 1013904223;
        return float(m_state >> 8) / float(1 << 24);
    }

private:
    uint32_t m_state = 1;
};

// A smooth curve between -1 and 1, with a wave for each unit of x.
float Noise(float x) {
    auto at = [](float i) {
        uint32_t hash = uint32_t(int32_t(i)) * 0x9E3779B1u;
        hash = (hash ^ hash >> 15) * 0x85EBCA77u;
        return float((hash ^ hash >> 13) & 0xFFFF) / 0x8000 - 1;
    };
    const float before = std::floor(x), share = Smooth(x - before);
    return Mix(at(before), at(before + 1), share);
}

// The height of a rough line through the points. It gets smooth towards its ends, so that lines can meet there.
float Skyline(const std::vector<Vec2>& points, float roughness, float x) {
    constexpr float kSmoothEnd = 32;
    roughness *= std::clamp(std::min(x - points.front().x, points.back().x - x) / kSmoothEnd, 0.0f, 1.0f);
    size_t next = 1;
    while (next + 1 < points.size() && points[next].x < x) ++next;
    const Vec2 from = points[next - 1], to = points[next];
    float y = Mix(from.y, to.y, Smooth((x - from.x) / (to.x - from.x)));
    const float seed = points[0].y;  // gives lines at different heights different shapes
    for (float wave = 64; wave >= 1; wave /= 2, roughness /= 2) y += roughness * Noise(x / wave + seed * wave);
    return y;
}

// How high a row of firs rises above the ground.
float Firs(float width, float x) {
    const float place = x / width, tree = std::floor(place);
    const float fromTrunk = std::abs(place - tree - 0.5f) * 2;  // 0 to 1
    // Neighbouring trees differ, because they are more than a wave of the noise apart.
    const float slimness = 1.5f + Noise(tree * 3.7f);
    return width * (1 - fromTrunk) * slimness;
}

bool WriteBlocks(const ImgPicture& picture, uint32_t firstLevel, Array<uint8_t>& file) {
    ImgMipGenerate(picture, 1, picture.levelCount);
    const ImgPicture blocks(kImgDxt5, ImgCalcLevelSize(picture.size, firstLevel));
    ImgBltConvert(blocks, ImgGetLevel(picture, firstLevel, picture.levelCount - firstLevel));
    return ImgDdsWrite(blocks, file);
}

class Painter : LineReader {
public:
    explicit Painter(const std::filesystem::path& folder) : m_folder(folder) {
        ReadColors(folder.parent_path());
        ReadColors(folder);
    }

    std::string Paint(const std::string& source) {
        ParseLines(source);
        return Finish();
    }
    std::string PaintDress(const std::string& source, uint32_t fileIndex) {
        ParseLines(source);
        m_isPacked = true;
        const bool isHalfSize = fileIndex % 2 == 1;
        m_isMask = fileIndex >= 2;
        return Finish(isHalfSize ? 1 : 0);
    }

private:
    void ReadColors(const std::filesystem::path& folder) {
        if (!std::filesystem::exists(folder / "colors")) return;
        std::istringstream lines(ContentRead(folder / "colors"));
        for (std::string line; std::getline(lines, line);) {
            std::istringstream words(line);
            std::string name, color;
            if (words >> name >> color && name[0] != '#') m_colors[name] = color;
        }
    }

    void ParseLine(const std::string& word, const std::string&) override {
        static const std::map<std::string, void (Painter::*)()> kCommands = {
            {"courses", &Painter::AddCourses}, {"color", &Painter::NameColor}, {"include", &Painter::Include},
            {"size", &Painter::ReadSize},      {"at", &Painter::ReadOrigin},   {"shadow", &Painter::AddShadow},
            {"plate", &Painter::AddPlate},     {"rim", &Painter::AddRim},      {"line", &Painter::AddLine},
            {"arc", &Painter::AddArc},         {"glow", &Painter::AddGlow},    {"stars", &Painter::AddStars},
            {"shape", &Painter::AddShape},     {"land", &Painter::AddLand},    {"grain", &Painter::SetGrain},
            {"oval", &Painter::AddOval},       {"weave", &Painter::AddWeave},  {"dyed", &Painter::ReadDyed},
            {"packed", &Painter::SetPacked},   {"mask", &Painter::SetMask}};
        const auto command = kCommands.find(word);
        if (command == kCommands.end()) Refuse("no such line: " + word);
        const bool hasSize = !m_pixels.empty(), isSize = word == "size";
        const bool mayComeFirst = isSize || word == "color" || word == "include";
        if ((hasSize && isSize) || (!hasSize && !mayComeFirst)) Refuse("the size comes first, and once");
        (this->*command->second)();
    }

    Plate ReadPlate() {
        const auto x = Read(), y = Read(), width = Read(), height = Read(), radius = Read();
        return {x, y, width, height, radius};
    }
    Color ReadColor() { return FindColor(Read<std::string>()); }
    Color FindColor(const std::string& text, uint32_t depth = 0) const {
        constexpr uint32_t kDeepest = 20;
        if (depth > kDeepest) Refuse("this colour's name stands for itself: " + text);
        const size_t slash = text.find('/');
        const std::string name = text.substr(0, slash);
        const float opacity = slash == text.npos ? 1 : std::stof(text.substr(slash + 1)) / 100;
        if (auto known = m_colors.find(name); known != m_colors.end()) {
            Color color = FindColor(known->second, depth + 1);
            color.a *= opacity;
            return color;
        }
        if (name.size() != 6 || name.find_first_not_of("0123456789ABCDEF") != name.npos)
            Refuse("no such colour: " + name);
        const int rgb = std::stoi(name, nullptr, 16);
        return {float(rgb >> 16), float(rgb >> 8 & 255), float(rgb & 255), opacity};
    }

    void ReadSize() {
        m_width = Read<uint32_t>() * kPixelsPerUnit;
        m_height = Read<uint32_t>() * kPixelsPerUnit;
        if (!m_width || !m_height || m_width > 4096 || m_height > 4096) Refuse("no such size");
        m_pixels.resize(size_t(m_width) * m_height);
        m_dyed.resize(m_pixels.size());
    }
    void NameColor() {
        const auto name = Read<std::string>();
        m_colors[name] = Read<std::string>();
    }
    void Include() {
        std::filesystem::path path = m_folder / Read<std::string>();
        if (!path.has_extension()) path.replace_extension("txt");
        IncludeLines(path.filename(), ContentRead(path));
    }
    void ReadOrigin() {
        m_origin.x = Read();
        m_origin.y = Read();
        if (!(m_words >> m_scale)) m_scale = 1;
        m_words.clear();  // lets the line be refused if the scale isn't a number
        if (m_scale <= 0) Refuse("no such scale");
    }

    // Draws `colorAt` over the picture, in `box` and up to `margin` around it. Clear pixels also get a colour, because
    // scaling mixes the colours of neighbouring pixels.
    template <class ColorAt>
    void Add(const Box& box, float margin, ColorAt colorAt) {
        auto toPixel = [](float place, uint32_t most) {
            return uint32_t(std::clamp(place * kPixelsPerUnit, 0.0f, float(most)));
        };
        const float around = margin + 1;  // with room for edges that cover only part of a pixel
        const uint32_t left = toPixel(m_origin.x + m_scale * (box.x0 - around), m_width);
        const uint32_t right = toPixel(m_origin.x + m_scale * (box.x1 + around), m_width);
        const uint32_t top = toPixel(m_origin.y + m_scale * (box.y0 - around), m_height);
        const uint32_t bottom = toPixel(m_origin.y + m_scale * (box.y1 + around), m_height);
        for (uint32_t y = top; y < bottom; ++y)
            for (uint32_t x = left; x < right; ++x) {
                const Vec2 place = {(float(x) + 0.5f) / kPixelsPerUnit, (float(y) + 0.5f) / kPixelsPerUnit};
                const Color over = colorAt({(place.x - m_origin.x) / m_scale, (place.y - m_origin.y) / m_scale});
                Color& pixel = m_pixels[size_t(y) * m_width + x];
                float& dyed = m_dyed[size_t(y) * m_width + x];
                dyed = Mix(dyed, m_dyeShare, over.a);
                const float showsThrough = pixel.a * (1 - over.a), opacity = over.a + showsThrough;
                if (opacity <= 0) {
                    pixel = over;
                    continue;
                }
                auto mix = [&](float lower, float upper) { return (upper * over.a + lower * showsThrough) / opacity; };
                pixel = {mix(pixel.r, over.r), mix(pixel.g, over.g), mix(pixel.b, over.b), opacity};
            }
    }
    // Fades the colour where a shape covers only part of the pixel. `distance` is how far the pixel is outside the
    // shape.
    Color Covered(Color color, float distance) const {
        color.a *= std::clamp(0.5f - distance * m_scale * kPixelsPerUnit, 0.0f, 1.0f);
        return color;
    }

    void AddShadow() {
        const Plate plate = ReadPlate();
        const float reach = Read(), darkness = Read() / 100;
        Add(plate.Bounds(), reach, [=](Vec2 p) {
            const float nearness = std::clamp(1 - Distance(p, plate) / reach, 0.0f, 1.0f);
            return Color{0, 0, 0, darkness * nearness * nearness};
        });
    }
    void AddPlate() {
        const Plate plate = ReadPlate();
        const Color top = ReadColor();
        const Color bottom = HasMoreWords() ? ReadColor() : top;
        Add(plate.Bounds(), 0, [=, this](Vec2 p) {
            const float down = std::clamp((p.y - plate.y) / plate.height, 0.0f, 1.0f);
            return Covered(Mix(top, bottom, down), Distance(p, plate));
        });
    }
    void AddRim() {
        const Plate plate = ReadPlate();
        const Color color = ReadColor();
        Add(plate.Bounds(), 0,
            // The line is one unit wide, and lies inside the edge.
            [=, this](Vec2 p) { return Covered(color, std::abs(Distance(p, plate) + 0.5f) - 0.5f); });
    }
    std::vector<Vec2> ReadPoints() {
        std::vector<Vec2> points;
        for (float x; m_words >> x;) points.push_back({x, Read()});
        m_words.clear();  // lets the line be refused if it goes on with something else
        if (points.size() < 2) Refuse("a line needs two points");
        return points;
    }
    void AddLine() {
        const float width = Read();
        const Color color = ReadColor();
        const std::vector<Vec2> points = ReadPoints();
        Add(BoundsOf(points), width, [&](Vec2 p) {
            float nearest = 1e6f;
            for (size_t i = 1; i < points.size(); ++i)
                nearest = std::min(nearest, Distance(p, points[i - 1], points[i]));
            return Covered(color, nearest - width / 2);
        });
    }
    void AddArc() {
        const float width = Read();
        const Color color = ReadColor();
        const Vec2 center = {Read(), Read()};
        const float radius = Read(), start = Read(), end = Read();
        const Box box = {center.x - radius, center.y - radius, center.x + radius, center.y + radius};
        Add(box, width, [=, this](Vec2 p) {
            const Vec2 way = p - center;
            float angle = std::atan2(way.y, way.x) * 180 / std::numbers::pi_v<float>;
            if (angle < start) angle += 360 * std::ceil((start - angle) / 360);
            if (angle > end) return Color{color.r, color.g, color.b, 0};
            return Covered(color, std::abs(Length(way) - radius) - width / 2);
        });
    }

    void AddShape() {
        const Color color = ReadColor();
        const std::vector<Vec2> points = ReadPoints();
        Add(BoundsOf(points), 0, [&](Vec2 p) { return Covered(color, Distance(p, points)); });
    }

    void AddOval() {
        const Color color = ReadColor();
        const Vec2 center = {Read(), Read()}, reach = {Read(), Read()};
        Add({center.x - reach.x, center.y - reach.y, center.x + reach.x, center.y + reach.y}, 0, [=, this](Vec2 p) {
            const Vec2 way = p - center;
            // Nearly the distance from the edge, which would be hard to compute.
            return Covered(color, (Length({way.x / reach.x, way.y / reach.y}) - 1) * std::min(reach.x, reach.y));
        });
    }

    // Fabric.
    void AddWeave() {
        const float strength = Read() / 100, width = Read() * kPixelsPerUnit, height = Read() * kPixelsPerUnit;
        constexpr float kRowDistance = 131.7f;  // lets each row take its noise from another place
        for (size_t i = 0; i < m_pixels.size(); ++i) {
            const float x = float(i % m_width) / width, y = float(i / m_width) / height, row = std::floor(y);
            const float light =
                1 + strength * Mix(Noise(x + row * kRowDistance), Noise(x + (row + 1) * kRowDistance), Smooth(y - row));
            m_pixels[i].r *= light;
            m_pixels[i].g *= light;
            m_pixels[i].b *= light;
        }
    }
    void ReadDyed() { m_dyeShare = Read() / 100; }
    void SetPacked() { m_isPacked = true; }
    void SetMask() { m_isMask = true; }
    void SetGrain() { m_hasGrain = true; }

    void AddCourses() {
        const float columns = Read(), rows = Read(), joint = Read();
        constexpr float kMostStones = 1000;
        if (columns > kMostStones || rows > kMostStones) Refuse("a picture can't show that many stones");
        const Color one = ReadColor(), other = ReadColor();
        const float width = float(m_width) / kPixelsPerUnit / columns, height = float(m_height) / kPixelsPerUnit / rows;
        Random random;
        for (float row = 0; row < rows; ++row) {
            // Every second row is shifted by half a stone.
            const float shift = std::fmod(row, 2.0f) / 2 + 0.2f * random.Next();
            for (float column = 0; column < columns; ++column) {
                const Color color = Mix(one, other, random.Next());
                // The upper edge is darker, as if the row above threw a shadow on it.
                const Color shaded = {color.r * 0.88f, color.g * 0.88f, color.b * 0.9f, color.a};
                // Draws each stone twice: what goes beyond the right edge comes in again on the left.
                for (float wrapped : {column, column - columns}) {
                    const Plate plate = {.x = (wrapped + shift) * width,
                                         .y = row * height + joint / 2,
                                         .width = width - joint,
                                         .height = height - joint,
                                         .radius = joint};
                    Add(plate.Bounds(), 0, [=, this](Vec2 p) {
                        return Covered(Mix(shaded, color, std::clamp((p.y - plate.y) / height, 0.0f, 1.0f)),
                                       Distance(p, plate));
                    });
                }
            }
        }
    }

    // Landscapes.
    void AddGlow() {
        const Color color = ReadColor();
        const Vec2 center = {Read(), Read()}, reach = {Read(), Read()};
        const Box box = {center.x - reach.x, center.y - reach.y, center.x + reach.x, center.y + reach.y};
        Add(box, 0, [=](Vec2 p) {
            const Vec2 way = p - center;
            const float nearness = std::max(0.0f, 1 - Length({way.x / reach.x, way.y / reach.y}));
            return Color{color.r, color.g, color.b, color.a * Smooth(nearness)};
        });
    }
    void AddStars() {  // fewer and fainter towards the bottom
        const Color color = ReadColor();
        const auto count = Read<uint32_t>();
        constexpr uint32_t kMostStars = 100000;
        if (count > kMostStars) Refuse("a picture can't show that many stars");
        const auto x = Read(), y = Read(), width = Read(), height = Read();
        Random random;
        for (uint32_t i = 0; i < count; ++i) {
            const float across = random.Next(), down = random.Next(), light = random.Next();
            const Vec2 center = {x + across * width, y + down * height};
            const float size = 0.35f + 0.5f * light * light * light,
                        opacity = color.a * (1 - down) * Mix(0.3f, 1, light);
            Add({center.x, center.y, center.x, center.y}, 2, [=](Vec2 p) {
                const float far = Length(p - center) / size;
                return Color{color.r, color.g, color.b, opacity * std::exp(-far * far)};
            });
        }
    }
    void AddLand() {
        const Color top = ReadColor(), low = ReadColor();
        const float ground = Read(), roughness = Read(), firs = Read();
        const std::vector<Vec2> points = ReadPoints();
        const float left = points.front().x, right = points.back().x;
        constexpr float kFarthest = 100000;
        if (!(-kFarthest < left && left < right && right < kFarthest)) Refuse("a skyline goes from left to right");
        std::vector<float> skyline;  // its y in each column of pixels
        for (float x = left; x <= right; x += 1.0f / kPixelsPerUnit)
            skyline.push_back(Skyline(points, roughness, x) - (firs > 0 ? Firs(firs, x) : 0));
        const float highest = *std::ranges::min_element(skyline);  // y counts downwards
        Add({left, highest, right, ground}, 0, [&](Vec2 p) {
            const float column = std::clamp((p.x - left) * kPixelsPerUnit, 0.0f, float(skyline.size() - 1));
            const float edge = std::max(skyline[size_t(column)] - p.y, p.y - ground);
            return Covered(Mix(top, low, std::clamp((p.y - highest) / (ground - highest), 0.0f, 1.0f)), edge);
        });
    }

    // Packed pictures begin with the level `firstLevel`: 1 halves their size.
    std::string Finish(uint32_t firstLevel = 0) const {
        if (m_pixels.empty()) Refuse("it has no size");
        if (m_isPacked && (!std::has_single_bit(m_width) || !std::has_single_bit(m_height)))
            Refuse("this picture's sides have to be powers of two, such as 64");
        const uint32_t levelLimit = m_isPacked ? 0 : 1;  // 0: all levels
        ImgPicture picture(kImgArgb8888, {m_width, m_height}, levelLimit);
        uint8_t* to = picture.levels[0];
        auto put = [&](float value) { *to++ = uint8_t(std::lrint(std::clamp(value, 0.0f, 255.0f))); };
        Random random;
        for (size_t i = 0; i < m_pixels.size(); ++i) {
            const Color pixel = m_isMask ? Color{255, 255, 255, m_dyed[i]} : m_pixels[i];
            const float grain = m_hasGrain ? random.Next() - 0.5f : 0;
            put(pixel.b + grain);
            put(pixel.g + grain);
            put(pixel.r + grain);
            put(pixel.a * 255);
        }
        Array<uint8_t> file;
        const bool isWritten = m_isPacked ? WriteBlocks(picture, firstLevel, file) : ImgTgaWrite(picture, file);
        if (!isWritten) Refuse("it can't be written");
        return {reinterpret_cast<const char*>(file.Data()), file.Count()};
    }

    const std::filesystem::path m_folder;
    std::map<std::string, std::string> m_colors;
    uint32_t m_width = 0, m_height = 0;
    std::vector<Color> m_pixels;
    Vec2 m_origin{};
    float m_scale = 1;
    std::vector<float> m_dyed;  // how much each pixel takes dyes
    float m_dyeShare = 0;
    bool m_hasGrain = false, m_isPacked = false, m_isMask = false;
};

}  // namespace

std::string PictureCompileDress(const std::filesystem::path& path, uint32_t fileIndex) {
    return Painter(path.parent_path()).PaintDress(ContentRead(path), fileIndex);
}

std::string PictureCompile(const std::filesystem::path& path) {
    return Painter(path.parent_path()).Paint(ContentRead(path));
}
