#include "Engine/Terrain/TrnTexLight.h"

#include "Engine/Image/Pixel.h"

namespace {

// How much of each texel of one cell is in shadow.
class CellShade {
public:
    CellShade(const TrnShadowImage& image, uint32_t cellX, uint32_t cellY, uint32_t level)
        : m_bits(1 << level), m_isSoftened(level < 2) {
        for (uint32_t y = 0; y < m_rows.size(); ++y) {
            // The image has a border of one cell, so its cell at this place is the north-western neighbour.
            const uint8_t* bytes = &image.rows[cellY * kTrnShadowCellSide + y][cellX];
            m_rows[y] = uint32_t(bytes[0] << 16 | bytes[1] << 8 | bytes[2]);
            m_hasAny |= m_rows[y] != 0;
        }
    }

    uint32_t Darken(uint32_t light, int32_t x, int32_t y) const {
        if (!m_hasAny) return light;
        uint32_t dark = Count(x, y), whole = uint32_t(m_bits * m_bits);
        if (m_isSoftened) {  // texels are so small that single shadow bits would show
            auto row = [&](int32_t at) { return Count(x - 1, at) + 2 * Count(x, at) + Count(x + 1, at); };
            dark = row(y - 1) + 2 * row(y) + row(y + 1);
            whole *= 16;  // the sum of the nine weights
        }
        return (whole - dark) * light / whole;
    }

private:
    uint32_t Count(int32_t x, int32_t y) const {
        constexpr int32_t kCell = kTrnShadowCellSide;
        const int32_t firstRow = kCell + y * m_bits, bitsToTheEast = 2 * kCell - (x + 1) * m_bits;
        const uint32_t mask = (1u << m_bits) - 1;
        uint32_t count = 0;
        for (int32_t row = firstRow; row < firstRow + m_bits; ++row)
            count += uint32_t(std::popcount(m_rows[size_t(row)] >> bitsToTheEast & mask));
        return count;
    }

    int32_t m_bits;  // the width of a texel in shadow bits
    bool m_isSoftened, m_hasAny = false;
    std::array<uint32_t, 3 * kTrnShadowCellSide> m_rows;  // the shadow bits of the cell and the eight around it
};

void LightCell(TrnLightTexels& light, uint32_t x, uint32_t y, const TrnMap& map, TrnChunkPlace place,
               const TrnShadowImage& shadows) {
    const uint32_t column = place.FirstColumn() + x, row = place.FirstRow() + y;
    const int32_t northWest = map.intensity.At(column, row), northEast = map.intensity.At(column + 1, row);
    const int32_t southWest = map.intensity.At(column, row + 1), southEast = map.intensity.At(column + 1, row + 1);
    const CellShade shade(shadows, x, y, light.level);
    const int32_t side = 8 >> light.level;
    for (int32_t r = 0; r < side; ++r)
        for (int32_t c = 0; c < side; ++c) {
            const int32_t sum =
                r + c <= side
                    ? side * northWest + c * (northEast - northWest) + r * (southWest - northWest)
                    : side * southEast - (side - r) * (southEast - northEast) - (side - c) * (southEast - southWest);
            light.At(x * uint32_t(side) + uint32_t(c), y * uint32_t(side) + uint32_t(r)) =
                uint8_t(shade.Darken(uint32_t((sum + side / 2) / side), c, r));
        }
}

// Encodes the alpha half of a DXT5 block. Also stores the averages of each 2 x 2 texels in `light`, where the next
// level finds them. If the blocks are encoded row by row, this only overwrites texels that aren't needed any more.
uint64_t TrnTexEncodeLightBlock(TrnLightTexels& light, uint32_t blockX, uint32_t blockY) {
    constexpr uint64_t kIndices[] = {0, 2, 3, 4, 5, 6, 7, 1};  // the block's alphas from the largest to the smallest
    std::array<uint32_t, 16> texels;
    for (uint32_t i = 0; i < texels.size(); ++i) texels[i] = light.At(4 * blockX + i % 4, 4 * blockY + i / 4);
    const auto [least, most] = std::ranges::minmax(texels);
    const uint32_t scale = most > least ? 0x70000 / (most - least) : 0;  // 7 steps, in units of 1 / 0x10000
    uint64_t alphas = (255 - least) | (255 - most) << 8;
    for (uint32_t i = 0; i < texels.size(); ++i)
        alphas |= kIndices[((texels[i] - least) * scale + 0x8000) >> 16] << (16 + 3 * i);

    for (uint32_t i = 0; i < 4; ++i) {
        const uint32_t at = i / 2 * 8 + i % 2 * 2;
        light.At(2 * blockX + i % 2, 2 * blockY + i / 2) =
            uint8_t((texels[at] + texels[at + 1] + texels[at + 4] + texels[at + 5]) / 4);
    }
    return alphas;
}

}  // namespace

void TrnTexLightPass(TrnLightTexels& light, uint32_t firstRow, uint32_t endRow, const TrnMap& map, TrnChunkPlace place,
                     const TrnShadowImage& shadows) {
    const TrnDarkCells& darkCells = map.shadows[map.ChunkIndex(place)].darkCells;
    GridRect{0, firstRow, kTrnChunkCells, endRow}.ForEach([&](uint32_t x, uint32_t y) {
        // Cells in full shadow keep their initial darkness.
        if (!darkCells.Get(x, y)) LightCell(light, x, y, map, place, shadows);
    });
}

ImgPicture TrnTexLightEncode(TrnLightTexels& light, uint16_t shadowColor) {
    ImgPicture picture(kImgDxt5, {light.side, light.side});
    for (uint32_t level = 0; level < picture.levelCount; ++level) {
        const uint32_t blocks = ((light.side >> level) + 3) / 4;
        uint8_t* to = picture.levels[level];
        GridRect{0, 0, blocks, blocks}.ForEach([&](uint32_t x, uint32_t y) {
            ImgStore(to, TrnTexEncodeLightBlock(light, x, y));
            ImgStore(to + 8, uint64_t(shadowColor) << 16 | shadowColor);
            to += 16;
        });
    }
    return picture;
}
