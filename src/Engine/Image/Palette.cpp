// Finds the nearest entry of a palette for every RGB 565 colour at once. A coarse grid of overlapping cells narrows
// each search to the entries near the colour.

#include <algorithm>

#include "Engine/Image/Pixel.h"

namespace {

constexpr uint32_t kEntries = 256;
constexpr uint32_t kCells = 15;  // cells per side of the grid; cell n covers the channel values 16 n to 16 n + 31

int Distance(uint32_t a, uint32_t b) {
    auto square = [](int x) { return x * x; };
    return square(int(ImgRedOf(a)) - int(ImgRedOf(b))) + square(int(ImgGreenOf(a)) - int(ImgGreenOf(b))) +
           square(int(ImgBlueOf(a)) - int(ImgBlueOf(b)));
}

struct Cell {
    std::vector<uint8_t> entries;
};

class Grid {
public:
    explicit Grid(const uint32_t* palette) : m_palette(palette), m_cells(kCells * kCells * kCells) {
        for (uint32_t i = 0; i < kEntries; ++i)
            if (ImgAlphaBitOf(palette[i])) AddToCellsAround(i);
        for (uint32_t red = 0; red < kCells; ++red)
            for (uint32_t green = 0; green < kCells; ++green)
                for (uint32_t blue = 0; blue < kCells; ++blue) {
                    Cell& cell = At(red, green, blue);
                    if (!cell.entries.empty()) continue;
                    uint32_t center = ImgArgb(0, 16 * red + 16, 16 * green + 16, 16 * blue + 16);
                    cell.entries.push_back(NearestToCenter(center));
                }
    }

    uint8_t Nearest(uint32_t color) {
        // The cell whose centre is nearest.
        auto home = [](uint32_t value) { return std::clamp((value + 8) >> 4, 1u, kCells) - 1; };
        const Cell& cell = At(home(ImgRedOf(color)), home(ImgGreenOf(color)), home(ImgBlueOf(color)));
        return *std::min_element(cell.entries.begin(), cell.entries.end(), [&](uint8_t a, uint8_t b) {
            return Distance(m_palette[a], color) < Distance(m_palette[b], color);
        });
    }

private:
    Cell& At(uint32_t red, uint32_t green, uint32_t blue) { return m_cells[(red * kCells + green) * kCells + blue]; }
    void AddToCellsAround(uint32_t entry) {
        auto first = [](uint32_t value) { return std::max(value / 16, 1u) - 1; };
        auto last = [](uint32_t value) { return std::min(value / 16, kCells - 1); };
        uint32_t color = m_palette[entry];
        for (uint32_t red = first(ImgRedOf(color)); red <= last(ImgRedOf(color)); ++red)
            for (uint32_t green = first(ImgGreenOf(color)); green <= last(ImgGreenOf(color)); ++green)
                for (uint32_t blue = first(ImgBlueOf(color)); blue <= last(ImgBlueOf(color)); ++blue)
                    At(red, green, blue).entries.push_back(uint8_t(entry));
    }
    uint8_t NearestToCenter(uint32_t center) const {
        uint32_t nearest = 0;
        int distance = INT32_MAX;
        // On a tie, the last entry wins here, but the first one in Nearest.
        for (uint32_t i = 0; i < kEntries; ++i)
            if (ImgAlphaBitOf(m_palette[i]) && Distance(m_palette[i], center) <= distance) {
                distance = Distance(m_palette[i], center);
                nearest = i;
            }
        return uint8_t(nearest);
    }

    const uint32_t* m_palette;
    std::vector<Cell> m_cells;
};

}  // namespace

bool ImgPalHasAlpha(const uint32_t* palette) {
    return std::any_of(palette, palette + kEntries, [](uint32_t color) { return ImgAlphaOf(color) != 255; });
}

std::unique_ptr<ImgPalMap> ImgPalMapCreate(const uint32_t* palette) {
    auto map = std::make_unique<ImgPalMap>();
    const uint32_t* transparent = std::min_element(
        palette, palette + kEntries, [](uint32_t a, uint32_t b) { return ImgAlphaOf(a) < ImgAlphaOf(b); });
    map->entries[ImgPalMap::kTransparent] = uint8_t(transparent - palette);

    if (std::none_of(palette, palette + kEntries, ImgAlphaBitOf)) {
        std::fill_n(map->entries, ImgPalMap::kTransparent, map->entries[ImgPalMap::kTransparent]);
        return map;
    }
    Grid grid(palette);
    for (uint32_t color = 0; color < ImgPalMap::kTransparent; ++color)
        map->entries[color] = grid.Nearest(ImgPixelCodec<kImgRgb565>::Load(uint16_t(color)));
    return map;
}
