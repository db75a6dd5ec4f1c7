// Finds the nearest entry of a palette for every RGB 565 colour at once. A coarse grid narrows each search to the
// entries near the colour.

#include <algorithm>

#include "Engine/Image/Pixel.h"

namespace {

constexpr uint32_t kEntries = 256;

// The grid has 15 cells along each channel. They overlap: cell n covers the values 16 n to 16 n + 31, so its centre is
// 16 n + 16. The value 36, for example, is in cells 1 and 2, and nearer to the centre of cell 1.
constexpr uint32_t kStep = 16, kCells = 15;
uint32_t CenterOf(uint32_t cell) { return kStep * (cell + 1); }
uint32_t FirstCellWith(uint32_t value) { return std::max(value / kStep, 1u) - 1; }
uint32_t LastCellWith(uint32_t value) { return std::min(value / kStep, kCells - 1); }
uint32_t NearestCell(uint32_t value) { return std::clamp((value + kStep / 2) / kStep, 1u, kCells) - 1; }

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
                    uint32_t center = ImgArgb(0, CenterOf(red), CenterOf(green), CenterOf(blue));
                    cell.entries.push_back(NearestToCenter(center));
                }
    }

    uint8_t Nearest(uint32_t color) {
        const Cell& cell =
            At(NearestCell(ImgRedOf(color)), NearestCell(ImgGreenOf(color)), NearestCell(ImgBlueOf(color)));
        return *std::min_element(cell.entries.begin(), cell.entries.end(), [&](uint8_t a, uint8_t b) {
            return Distance(m_palette[a], color) < Distance(m_palette[b], color);
        });
    }

private:
    Cell& At(uint32_t red, uint32_t green, uint32_t blue) { return m_cells[(red * kCells + green) * kCells + blue]; }
    void AddToCellsAround(uint32_t entry) {
        uint32_t color = m_palette[entry];
        for (uint32_t red = FirstCellWith(ImgRedOf(color)); red <= LastCellWith(ImgRedOf(color)); ++red)
            for (uint32_t green = FirstCellWith(ImgGreenOf(color)); green <= LastCellWith(ImgGreenOf(color)); ++green)
                for (uint32_t blue = FirstCellWith(ImgBlueOf(color)); blue <= LastCellWith(ImgBlueOf(color)); ++blue)
                    At(red, green, blue).entries.push_back(uint8_t(entry));
    }
    uint8_t NearestToCenter(uint32_t center) const {
        uint32_t nearest = 0;
        int distance = INT32_MAX;
        // Of several entries at the same distance, this takes the last one, and Nearest the first. With another choice,
        // converted pictures would get other colours than before.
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
        std::fill_n(map->entries, ImgPalMap::kColors, map->entries[ImgPalMap::kTransparent]);
        return map;
    }
    Grid grid(palette);
    for (uint32_t color = 0; color < ImgPalMap::kColors; ++color)
        map->entries[color] = grid.Nearest(ImgPixelCodec<kImgRgb565>::Load(uint16_t(color)));
    return map;
}
