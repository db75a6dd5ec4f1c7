#include "sample/pack/Picture.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <sstream>
#include <stdexcept>
#include <vector>

#include "Engine/Image/Image.h"
#include "sample/pack/Content.h"

namespace {

constexpr uint32_t kFineness = 2;

struct Color {
    float r, g, b, a;
};

struct Point {
    float x, y;
};
Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
float Dot(Point a, Point b) { return a.x * b.x + a.y * b.y; }
float Length(Point p) { return std::hypot(p.x, p.y); }

struct Box {
    float x0, y0, x1, y1;
};
struct Plate {
    Box Bounds() const { return {x, y, x + width, y + height}; }
    float x, y, width, height, radius;
};

// Distances from a shape's edge; inside, they are negative.
float Distance(Point p, const Plate& plate) {
    const float x = std::abs(p.x - plate.x - plate.width / 2) - plate.width / 2 + plate.radius;
    const float y = std::abs(p.y - plate.y - plate.height / 2) - plate.height / 2 + plate.radius;
    return std::hypot(std::max(x, 0.0f), std::max(y, 0.0f)) + std::min(std::max(x, y), 0.0f) - plate.radius;
}
float Distance(Point p, Point from, Point to) {
    const Point along = to - from, way = p - from;
    const float share = std::clamp(Dot(way, along) / std::max(Dot(along, along), 1e-6f), 0.0f, 1.0f);
    return Length({way.x - along.x * share, way.y - along.y * share});
}

class Painter {
public:
    explicit Painter(const std::filesystem::path& folder) {
        std::istringstream lines(ContentRead(folder / "colors"));
        for (std::string line; std::getline(lines, line);) {
            std::istringstream words(line);
            std::string name, color;
            if (words >> name >> color && name[0] != '#') m_colors[name] = color;
        }
    }

    std::string Paint(const std::string& source) {
        std::istringstream lines(source);
        for (std::string line; std::getline(lines, line);) {
            line.erase(std::min(line.find('#'), line.size()));
            m_words = std::istringstream(line);
            std::string word;
            if (!(m_words >> word)) continue;
            static const std::map<std::string, void (Painter::*)()> kCommands = {
                {"size", &Painter::ReadSize},  {"at", &Painter::ReadOrigin}, {"shadow", &Painter::AddShadow},
                {"plate", &Painter::AddPlate}, {"rim", &Painter::AddRim},    {"line", &Painter::AddLine},
                {"arc", &Painter::AddArc}};
            auto command = kCommands.find(word);
            if (command == kCommands.end()) throw std::runtime_error("no such line: " + word);
            if (m_pixels.empty() != (word == "size")) throw std::runtime_error("the size comes first, and once");
            (this->*command->second)();
            if (m_words >> word) throw std::runtime_error("too much on this line: " + word);
        }
        return Finish();
    }

private:
    template <class T = float>
    T Read() {
        T value;
        if (!(m_words >> value)) throw std::runtime_error("something is missing on this line");
        return value;
    }
    Plate ReadPlate() {
        const auto x = Read(), y = Read(), width = Read(), height = Read(), radius = Read();
        return {x, y, width, height, radius};
    }
    Color ReadColor() { return FindColor(Read<std::string>()); }
    Color FindColor(const std::string& text) const {
        const size_t slash = text.find('/');
        const std::string name = text.substr(0, slash);
        const float opacity = slash == text.npos ? 1 : std::stof(text.substr(slash + 1)) / 100;
        if (auto known = m_colors.find(name); known != m_colors.end()) {
            Color color = FindColor(known->second);
            color.a *= opacity;
            return color;
        }
        if (name.size() != 6 || name.find_first_not_of("0123456789ABCDEF") != name.npos)
            throw std::runtime_error("no such colour: " + name);
        const int rgb = std::stoi(name, nullptr, 16);
        return {float(rgb >> 16), float(rgb >> 8 & 255), float(rgb & 255), opacity};
    }

    void ReadSize() {
        m_width = Read<uint32_t>() * kFineness;
        m_height = Read<uint32_t>() * kFineness;
        if (!m_width || !m_height || m_width > 4096 || m_height > 4096) throw std::runtime_error("no such size");
        m_pixels.resize(size_t(m_width) * m_height);
    }
    void ReadOrigin() {
        m_origin.x = Read();
        m_origin.y = Read();
    }

    // Nothing is seen farther from the box than `margin`. A clear pixel keeps a colour too, for what is blended with
    // its neighbours.
    template <class ColorAt>
    void Add(const Box& box, float margin, ColorAt colorAt) {
        auto toPixel = [](float place, uint32_t most) {
            return uint32_t(std::clamp(place * kFineness, 0.0f, float(most)));
        };
        const float around = margin + 1;
        const uint32_t left = toPixel(box.x0 + m_origin.x - around, m_width);
        const uint32_t right = toPixel(box.x1 + m_origin.x + around, m_width);
        const uint32_t bottom = toPixel(box.y1 + m_origin.y + around, m_height);
        for (uint32_t y = toPixel(box.y0 + m_origin.y - around, m_height); y < bottom; ++y)
            for (uint32_t x = left; x < right; ++x) {
                const Point place = {(float(x) + 0.5f) / kFineness, (float(y) + 0.5f) / kFineness};
                const Color over = colorAt(place - m_origin);
                Color& pixel = m_pixels[size_t(y) * m_width + x];
                const float below = pixel.a * (1 - over.a), all = over.a + below;
                if (all <= 0) {
                    pixel = over;
                    continue;
                }
                auto mix = [&](float lower, float upper) { return (upper * over.a + lower * below) / all; };
                pixel = {mix(pixel.r, over.r), mix(pixel.g, over.g), mix(pixel.b, over.b), all};
            }
    }
    static Color Covered(Color color, float distance) {
        color.a *= std::clamp(0.5f - distance * kFineness, 0.0f, 1.0f);
        return color;
    }

    void AddShadow() {
        const Plate plate = ReadPlate();
        const float reach = Read(), darkness = Read() / 100;
        Add(plate.Bounds(), reach, [=](Point p) {
            const float left = std::clamp(1 - Distance(p, plate) / reach, 0.0f, 1.0f);
            return Color{0, 0, 0, darkness * left * left};
        });
    }
    void AddPlate() {
        const Plate plate = ReadPlate();
        const Color top = ReadColor();
        std::string word;
        const Color bottom = m_words >> word ? FindColor(word) : top;
        m_words.clear();
        Add(plate.Bounds(), 0, [=](Point p) {
            const float down = std::clamp((p.y - plate.y) / plate.height, 0.0f, 1.0f);
            auto mix = [&](float from, float to) { return from + (to - from) * down; };
            return Covered({mix(top.r, bottom.r), mix(top.g, bottom.g), mix(top.b, bottom.b), mix(top.a, bottom.a)},
                           Distance(p, plate));
        });
    }
    void AddRim() {
        const Plate plate = ReadPlate();
        const Color color = ReadColor();
        Add(plate.Bounds(), 0, [=](Point p) { return Covered(color, std::abs(Distance(p, plate) + 0.5f) - 0.5f); });
    }
    void AddLine() {
        const float width = Read();
        const Color color = ReadColor();
        std::vector<Point> points;
        for (float x; m_words >> x;) points.push_back({x, Read()});
        m_words.clear();
        if (points.size() < 2) throw std::runtime_error("a line needs two points");
        Box box = {points[0].x, points[0].y, points[0].x, points[0].y};
        for (Point p : points)
            box = {std::min(box.x0, p.x), std::min(box.y0, p.y), std::max(box.x1, p.x), std::max(box.y1, p.y)};
        Add(box, width, [&](Point p) {
            float nearest = 1e6f;
            for (size_t i = 1; i < points.size(); ++i)
                nearest = std::min(nearest, Distance(p, points[i - 1], points[i]));
            return Covered(color, nearest - width / 2);
        });
    }
    void AddArc() {
        const float width = Read();
        const Color color = ReadColor();
        const Point center = {Read(), Read()};
        const float radius = Read(), start = Read(), end = Read();
        const Box box = {center.x - radius, center.y - radius, center.x + radius, center.y + radius};
        Add(box, width, [=](Point p) {
            const Point way = p - center;
            float angle = std::atan2(way.y, way.x) * 180 / std::numbers::pi_v<float>;
            while (angle < start) angle += 360;
            if (angle > end) return Color{color.r, color.g, color.b, 0};
            return Covered(color, std::abs(Length(way) - radius) - width / 2);
        });
    }

    std::string Finish() const {
        if (m_pixels.empty()) throw std::runtime_error("it has no size");
        ImgPicture picture(kImgArgb8888, {m_width, m_height}, 1);
        uint8_t* to = picture.levels[0];
        auto put = [&](float value) { *to++ = uint8_t(std::lrint(std::clamp(value, 0.0f, 255.0f))); };
        for (const Color& pixel : m_pixels) {
            put(pixel.b);
            put(pixel.g);
            put(pixel.r);
            put(pixel.a * 255);
        }
        Array<uint8_t> file;
        if (!ImgTgaWrite(picture, file)) throw std::runtime_error("it can't be written");
        return {reinterpret_cast<const char*>(file.Data()), file.Count()};
    }

    std::map<std::string, std::string> m_colors;
    std::istringstream m_words;
    uint32_t m_width = 0, m_height = 0;
    std::vector<Color> m_pixels;
    Point m_origin{};
};

}  // namespace

std::string PictureCompile(const std::filesystem::path& path) {
    return Painter(path.parent_path()).Paint(ContentRead(path));
}
