#include "Engine/Terrain/TrnTexBlend.h"

#include "Engine/Graphics/GrImage.h"
#include "Engine/Image/Dxt.h"

namespace {

constexpr uint32_t kDxt1Bytes = 8;
constexpr uint64_t kOpaque = UINT64_MAX;
constexpr uint64_t kLowIndexBits = 0x55555555;

// Swaps the colours if necessary: a DXT1 block only has four colours if the first is the larger number. The indices
// then trade 0 for 1 and 2 for 3. Equal colours can't be ordered, so every texel gets index 0: 3 would be transparent.
uint64_t PackColors(uint64_t first, uint64_t second, uint64_t indices) {
    if (first < second) return second | first << 16 | (indices ^ kLowIndexBits) << 32;
    return first | second << 16 | (first == second ? 0 : indices << 32);
}

template <class Channel>
TrnTexel Combine(TrnTexel a, TrnTexel b, Channel channel) {
    return {uint8_t(channel(a.blue, b.blue)), uint8_t(channel(a.green, b.green)), uint8_t(channel(a.red, b.red))};
}

TrnTexels DecodeColors(uint64_t block) {  // a DXT1 block, or the second half of a DXT3 block
    auto split = [](uint64_t color) {
        return TrnTexel{uint8_t(color & 31), uint8_t(color >> 5 & 63), uint8_t(color >> 11 & 31)};
    };
    auto third = [](uint32_t near, uint32_t far) { return (2 * near + far + 1) / 3; };
    const TrnTexel first = split(block), second = split(block >> 16);
    const TrnTexel palette[] = {first, second, Combine(first, second, third), Combine(second, first, third)};
    TrnTexels texels;
    for (uint32_t i = 0; i < texels.size(); ++i) texels[i] = palette[block >> (32 + 2 * i) & 3];
    return texels;
}

// Blends DXT3 blocks, the lowest first, into a DXT1 block. They are only decoded if they really mix.
uint64_t TrnTexCompositeBlock(std::span<const uint8_t* const> blocks) {
    auto alphasOf = [](const uint8_t* block) { return ImgLoad<uint64_t>(block); };
    size_t lowest = blocks.size() - 1;  // the lowest block that can be seen
    while (lowest > 0 && alphasOf(blocks[lowest]) != kOpaque) --lowest;
    const auto colors = ImgLoad<uint64_t>(blocks[lowest] + 8);
    const auto above = blocks.subspan(lowest + 1);
    const bool isAlone = std::ranges::all_of(above, [&](const uint8_t* block) { return alphasOf(block) == 0; });
    // Packs the colours again, because in a DXT3 block they may have any order.
    if (isAlone) return PackColors(colors & 0xFFFF, colors >> 16 & 0xFFFF, colors >> 32);

    TrnTexels texels = DecodeColors(colors);
    for (const uint8_t* block : above) {
        const uint64_t alphas = alphasOf(block);
        if (alphas == 0) continue;
        const TrnTexels over = DecodeColors(ImgLoad<uint64_t>(block + 8));
        for (uint32_t i = 0; i < texels.size(); ++i) {
            const uint32_t alpha = 17 * uint32_t(alphas >> 4 * i & 15);
            texels[i] = Combine(over[i], texels[i], [alpha](uint32_t a, uint32_t b) {
                return (alpha * a + (255 - alpha) * b) * 258 >> 16;  // nearly the same as / 255
            });
        }
    }
    return TrnTexEncodeBC1(texels);
}

// Averages four blocks of the next finer level, which is `finerSide` blocks wide. If it has only one block, this counts
// as all four.
uint64_t TrnTexDownsampleEncodeBlock(const uint8_t* finer, uint32_t finerSide, uint32_t x, uint32_t y) {
    TrnTexels texels;
    for (uint32_t quarter = 0; quarter < 4; ++quarter) {
        const uint32_t right = quarter % 2, down = quarter / 2;
        const uint32_t block = finerSide == 1 ? 0 : (2 * y + down) * finerSide + 2 * x + right;
        const TrnTexels fine = DecodeColors(ImgLoad<uint64_t>(finer + block * kDxt1Bytes));
        for (uint32_t i = 0; i < 4; ++i) {
            const uint32_t at = i / 2 * 8 + i % 2 * 2;  // the first of 2 x 2 texels
            const TrnTexel upper = Combine(fine[at], fine[at + 1], std::plus());
            const TrnTexel lower = Combine(fine[at + 4], fine[at + 5], std::plus());
            const uint32_t row = 2 * down + i / 2, column = 2 * right + i % 2;
            texels[4 * row + column] = Combine(upper, lower, [](uint32_t a, uint32_t b) { return (a + b) / 4; });
        }
    }
    return TrnTexEncodeBC1(texels);
}

constexpr uint32_t kMostSlots = 64, kSlotSide = kTrnTextureSize.width;
constexpr uint32_t kAtlasLevels = 6;  // in smaller levels, the pictures would run into each other

ImgPoint SlotOrigin(const TrnAtlas& atlas, uint32_t slot) {
    return {slot % atlas.columns * kSlotSide, slot / atlas.columns * kSlotSide};
}

}  // namespace

RandomPm TrnTexVariantSeed(TrnChunkPlace place) {
    RandomPm variants;
    RandomSeed(variants, place.row ^ place.column << 16);
    return variants;
}

TrnCellLayers TrnTexCellLayers(const TrnMap& map, uint32_t column, uint32_t row, RandomPm& variants) {
    struct Corner {
        uint8_t layer, type, bit;
    } corners[4];
    for (uint32_t i = 0; i < 4; ++i) {
        const uint8_t type = map.types.At(column + i % 2, row + i / 2);
        corners[i] = {map.typeLayers[type], type, uint8_t(1 << i)};
    }
    // Don't replace this sort: its order decides which of two types in the same layer is shown.
    for (uint32_t i = 0; i < 3; ++i)
        for (uint32_t j = i + 1; j < 4; ++j)
            if (corners[i].layer > corners[j].layer) std::swap(corners[i], corners[j]);

    // Takes a random number even if it isn't needed, so that the other cells don't depend on this one's variant.
    const uint32_t random = RandomNext(variants) & 3, variant = map.CellVariant(column, row);
    const uint32_t picture = variant != 0 ? variant : random;
    TrnCellLayers cell = {};
    cell.layers[0] = {corners[0].type, kTrnPlainShapes[picture]};
    cell.count = 1;
    for (uint32_t i = 1; i < 4; ++i) {
        if (corners[i].layer != corners[i - 1].layer) {
            if (cell.count == cell.layers.size()) break;
            cell.layers[cell.count++].type = corners[i].type;
        }
        if (cell.count > 1) cell.layers[cell.count - 1].corners |= corners[i].bit;
    }
    return cell;
}

uint64_t TrnTexEncodeBC1(const TrnTexels& texels) {
    // The two colours are those of the darkest and the brightest texel. Among equals, the column decides, then the row.
    std::array<uint32_t, 16> lumas;
    uint32_t lowest = UINT32_MAX, highest = 0;
    for (uint32_t i = 0; i < texels.size(); ++i) {
        lumas[i] = texels[i].blue + 5u * texels[i].green + 3u * texels[i].red;
        const uint32_t key = 16 * lumas[i] + i % 4 * 4 + i / 4;
        lowest = std::min(lowest, key);
        highest = std::max(highest, key);
    }
    auto colorOf = [&](uint32_t key) {
        const uint32_t row = key % 4, column = key / 4 % 4;
        const TrnTexel texel = texels[4 * row + column];
        return uint32_t(texel.red << 11 | texel.green << 5 | texel.blue);
    };

    constexpr uint32_t kFlatRange = 6;             // blocks with less contrast get a single colour
    constexpr uint32_t kIndices[] = {0, 2, 3, 1};  // the palette's colours from the darkest to the brightest
    uint32_t indices = 0;
    const uint32_t darkest = lowest / 16, range = highest / 16 - darkest;
    if (range > kFlatRange) {
        // Scales the range to the 3 steps of the palette, in units of 1 / 65536. `half` is half a step, for rounding.
        const uint32_t scale = 3 * 65536 / range, half = 32768 / scale;
        for (uint32_t i = 0; i < texels.size(); ++i)
            indices |= kIndices[(lumas[i] - darkest + half) * scale >> 16] << 2 * i;
    }
    return PackColors(colorOf(lowest), colorOf(highest), indices);
}

void TrnTexBlendLoRows(uint8_t* level, uint32_t cellLevel, uint32_t firstRow, uint32_t endRow, const TrnMap& map,
                       TrnChunkPlace place, TrnTextureList textures, RandomPm& variants) {
    const uint32_t side = 8 >> cellLevel;  // a cell's width in blocks
    GridRect{0, firstRow, kTrnChunkCells, endRow}.ForEach([&](uint32_t x, uint32_t y) {
        const TrnCellLayers cell = TrnTexCellLayers(map, place.FirstColumn() + x, place.FirstRow() + y, variants);
        std::array<const uint8_t*, 3> sources;
        for (uint32_t i = 0; i < cell.count; ++i) {
            const auto [type, corners] = cell.layers[i];
            const TrnTexFileEntry& texture = type < textures.size() ? textures[type] : textures[0];
            sources[i] = texture.CellBlocks(corners, cellLevel);
        }
        GridRect{x * side, y * side, (x + 1) * side, (y + 1) * side}.ForEach([&](uint32_t blockX, uint32_t blockY) {
            ImgStore(level + (blockY * kTrnChunkCells * side + blockX) * kDxt1Bytes,
                     TrnTexCompositeBlock({sources.data(), cell.count}));
            for (uint32_t i = 0; i < cell.count; ++i) sources[i] += kTrnDxt3Bytes;
        });
    });
}

void TrnTexBlendLoMips(const ImgView& picture, uint32_t firstLevel) {
    auto sideInBlocks = [&](uint32_t level) { return (ImgCalcLevelSize(picture.size, level).width + 3) / 4; };
    for (uint32_t level = firstLevel; level < picture.levelCount; ++level) {
        const uint32_t side = sideInBlocks(level), finerSide = sideInBlocks(level - 1);
        GridRect{0, 0, side, side}.ForEach([&](uint32_t x, uint32_t y) {
            ImgStore(picture.levels[level] + (y * side + x) * kDxt1Bytes,
                     TrnTexDownsampleEncodeBlock(picture.levels[level - 1], finerSide, x, y));
        });
    }
}

TrnAtlas::TrnAtlas(size_t textureCount) : textures(uint32_t(std::min<size_t>(textureCount, kMostSlots - 1))) {
    const uint32_t slots = std::bit_ceil(textures + 1);
    const uint32_t doublings = MathLog2Floor(slots);
    rows = 1u << doublings / 2;  // as many as columns, or half as many
    columns = slots / rows;
}

ImgPicture TrnTexPaintAtlas(const TrnAtlas& atlas, TrnTextureList textures) {
    constexpr uint64_t kGray = 0x84108410;  // both colours of a DXT3 block
    ImgPicture picture(kImgDxt3, {atlas.columns * kSlotSide, atlas.rows * kSlotSide}, kAtlasLevels);
    TrnTexFillBlocks(picture, 0, kGray);
    for (uint32_t i = 0; i < atlas.textures; ++i)
        GrImageBltRect(picture, SlotOrigin(atlas, i + 1), textures[i].full, {0, 0, kSlotSide, kSlotSide});
    return picture;
}

TrnCellCoords TrnTexBlendHiCell(const TrnAtlas& atlas, const TrnCellLayers& cell) {
    // Each picture has a mirrored border, so that texture filters don't reach into the next one. The coordinates begin
    // in the middle of a texel.
    constexpr float kQuadrant = kSlotSide / 2, kRim = 8.5f, kExtent = kQuadrant - 2 * kRim;
    const Vec2 texel = {1 / float(atlas.columns * kSlotSide), 1 / float(atlas.rows * kSlotSide)};
    TrnCellCoords coords;
    uint32_t pictures = 0;
    auto add = [&](Vec2 origin, float extent, bool isTurned) {
        if (pictures == coords[0].size()) return;  // the device blends only three
        for (uint32_t corner = 0; corner < 4; ++corner) {
            const Vec2 way = {float(corner % 2) * extent, float(corner / 2) * extent};
            const uint32_t cornerOfCell = isTurned ? 3 - corner : corner;
            coords[cornerOfCell][pictures] = (origin + way) * texel;
        }
        ++pictures;
    };
    for (const auto [type, corners] : std::span(cell.layers.data(), cell.count)) {
        const uint32_t texture = type < atlas.textures ? type : 0;
        const ImgPoint slot = SlotOrigin(atlas, texture + 1);  // slot 0 is blank
        for (const auto [number, isTurned] : TrnTexShapeOf(corners))
            add({float(slot.x) + float(number % 2) * kQuadrant + kRim,
                 float(slot.y) + float(number / 2) * kQuadrant + kRim},
                kExtent, isTurned);
    }
    // A cell always has three pictures. If it needs fewer, the others show the middle of the blank slot.
    while (pictures < coords[0].size()) add({kQuadrant, kQuadrant}, 1, false);
    return coords;
}
