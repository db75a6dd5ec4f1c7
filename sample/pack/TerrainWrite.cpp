#include "sample/pack/TerrainWrite.h"

#include <cmath>
#include <map>
#include <numeric>

#include "Engine/Services/MsChunk.h"
#include "Engine/Terrain/Terrain.h"
#include "Engine/Terrain/TrnCodecHeight.h"
#include "Engine/Terrain/TrnCodecShadow.h"
#include "sample/pack/Lines.h"

namespace {

// A stream of bits, the highest bit of each value first.
class Bits {
public:
    void Put(uint32_t value, uint32_t width) {
        for (uint32_t place = width; place-- > 0; ++m_count) {
            const uint32_t bit = value >> place & 1;
            if (m_count % 8 == 0) bytes.push_back(0);
            bytes.back() |= uint8_t(bit << (7 - m_count % 8));
        }
    }
    std::vector<uint8_t> bytes;

private:
    size_t m_count = 0;
};

// Returns how many bits numbers up to `most` need.
uint32_t WidthOf(uint32_t most) { return MathLog2Floor(most) + 1; }

// Heights.

// Stores numbers as offsets from the lowest one.
struct Field {
    explicit Field(const std::vector<int32_t>& values) {
        if (values.empty()) return;
        base = std::ranges::min(values);
        width = WidthOf(uint32_t(std::ranges::max(values) - base));
        if (base != int16_t(base) || width > 16) Refuse("the land is too high");
    }
    void PutHeader(Bits& bits) const {
        bits.Put(uint32_t(base), 16);
        bits.Put(width - 1, 4);
    }
    void Put(Bits& bits, int32_t value) const { bits.Put(uint32_t(value - base), width); }

    int32_t base = 0;
    uint32_t width = 1;
};

// Canonical Huffman codes for the differences between a tile's heights. A tile has so few heights that no code can get
// longer than the format allows.
class Huffman {
public:
    explicit Huffman(const std::vector<uint32_t>& text) {
        std::map<uint32_t, uint32_t> counts;
        for (uint32_t symbol : text) ++counts[symbol];
        std::multimap<uint32_t, std::vector<uint32_t>> trees;  // the symbols of each tree, by their frequency
        for (const auto& [symbol, count] : counts) trees.insert({count, {symbol}});
        if (trees.size() == 1) m_codes[text[0]].length = 1;  // even a single symbol needs a bit
        while (trees.size() > 1) {
            auto first = trees.extract(trees.begin()), second = trees.extract(trees.begin());
            first.key() += second.key();
            first.mapped().insert(first.mapped().end(), second.mapped().begin(), second.mapped().end());
            for (uint32_t symbol : first.mapped()) ++m_codes[symbol].length;  // one more bit says which tree it was in
            trees.insert(std::move(first));
        }
    }

    void PutTable(Bits& bits) {
        std::vector<uint32_t> symbols, counts(kTrnLongestCode);
        // The table only says how many codes of each length there are, so codes are numbered from the shortest.
        for (uint32_t length = 1, next = 0; length <= kTrnLongestCode; ++length, next *= 2)
            for (auto& [symbol, code] : m_codes) {
                if (code.length != length) continue;
                code.bits = next++;
                symbols.push_back(symbol);
                ++counts[length - 1];
            }
        const uint32_t width = WidthOf(std::ranges::max(counts));
        bits.Put(width - 1, 8);
        for (uint32_t count : counts) bits.Put(count, width);
        for (uint32_t symbol : symbols) bits.Put(symbol, kTrnSymbolBits);
    }
    void Put(Bits& bits, uint32_t symbol) { bits.Put(m_codes[symbol].bits, m_codes[symbol].length); }

private:
    struct Code {
        uint32_t bits, length;
    };
    std::map<uint32_t, Code> m_codes;
};

// Returns the mean of 4 x 4 heights, and 15 differences from which the game can restore them.
std::array<float, 16> TransformBlock(std::span<const float> tile, uint32_t x, uint32_t y) {
    std::array<float, 16> block;
    for (uint32_t i = 0; i < block.size(); ++i) block[i] = tile[(y + i / 4) * kTileSide + x + i % 4];
    auto reduce = [&](uint32_t first, uint32_t step) {
        const float a = block[first], b = block[first + step], c = block[first + 2 * step], d = block[first + 3 * step];
        const float reduced[] = {(a + b + c + d) / 4, (c + d - a - b) / 4, (b - a) / 2, (d - c) / 2};
        for (uint32_t i = 0; i < 4; ++i) block[first + i * step] = reduced[i];
    };
    for (uint32_t row = 0; row < 4; ++row) reduce(4 * row, 1);
    for (uint32_t column = 0; column < 4; ++column) reduce(column, 4);
    return block;
}

std::vector<uint8_t> EncodeTile(std::span<const float> tile) {
    std::vector<int32_t> means, differences, escapes;
    for (uint32_t y = 0; y < kTileSide; y += 4)
        for (uint32_t x = 0; x < kTileSide; x += 4) {
            const std::array<float, 16> block = TransformBlock(tile, x, y);
            means.push_back(int32_t(std::lrint(block[0])));
            for (uint32_t i = 1; i < block.size(); ++i) differences.push_back(int32_t(std::lrint(block[i])));
        }
    std::vector<uint32_t> symbols;
    for (int32_t difference : differences) {
        const int64_t symbol = int64_t(difference) + kTrnSymbolZero;
        const bool hasSymbol = symbol >= 0 && symbol < kTrnSymbolEscape;
        symbols.push_back(hasSymbol ? uint32_t(symbol) : kTrnSymbolEscape);
        if (!hasSymbol) escapes.push_back(difference);
    }

    const Field meanField(means), escapeField(escapes);
    Huffman codes(symbols);
    Bits bits;
    meanField.PutHeader(bits);
    escapeField.PutHeader(bits);
    codes.PutTable(bits);
    for (size_t i = 0; i < symbols.size(); ++i) {
        constexpr size_t kBlockDifferences = 15;
        if (i % kBlockDifferences == 0) meanField.Put(bits, means[i / kBlockDifferences]);
        codes.Put(bits, symbols[i]);
        if (symbols[i] == kTrnSymbolEscape) escapeField.Put(bits, differences[i]);
    }
    return bits.bytes;
}

// Calls `visit` with the indices of each tile's samples in the layer's grids. A tile has the samples of one chunk.
template <class Visit>
void ForEachTile(const TerrainLayer& layer, Visit visit) {
    GridRect{0, 0, layer.columns / kTileSide, layer.rows / kTileSide}.ForEach([&](uint32_t column, uint32_t row) {
        std::array<uint32_t, kTileArea> samples;
        for (uint32_t i = 0; i < kTileArea; ++i)
            samples[i] = (row * kTileSide + i / kTileSide) * layer.columns + column * kTileSide + i % kTileSide;
        visit(samples);
    });
}

void WriteHeights(MsWriter& out, TerrainLayer& layer) {
    ForEachTile(layer, [&](const auto& samples) {
        std::array<float, kTileArea> tile;
        for (uint32_t i = 0; i < kTileArea; ++i) tile[i] = layer.sampleZ[samples[i]];
        const std::vector<uint8_t> bytes = EncodeTile(tile);
        ByteCursor cursor = bytes;
        EdCheck(TrnHeightDecode(cursor, tile));  // the heights as the game will read them
        for (uint32_t i = 0; i < kTileArea; ++i) layer.sampleZ[samples[i]] = tile[i];
        out.Bytes(bytes);
    });
}

void WriteTable(MsWriter& out, const std::vector<uint8_t>& values) {
    const uint32_t width = WidthOf(std::ranges::max(values));
    Bits bits;
    bits.Put(uint32_t(values.size()), 8);
    bits.Put(width, 3);
    for (uint8_t value : values) bits.Put(value, width);
    out.Bytes(bits.bytes);
}

// Shadows: one picture of the whole map, with the same border that the pictures of its chunks have. The light comes
// from the west.
class Shadows {
public:
    Shadows(const TerrainLayer& layer, float elevation)
        : m_layer(layer),
          m_fall(std::tan(elevation)),
          m_width((layer.columns + 2) * kTrnShadowCellSide),
          m_height((layer.rows + 2) * kTrnShadowCellSide),
          m_isDark(size_t(m_width) * m_height) {
        for (uint32_t y = 0; y < m_height; ++y) {
            // The altitude of the lowest ray of sunlight that passes over all hills so far. Altitudes count downwards.
            float lowestRay = INFINITY;
            for (uint32_t x = 0; x < m_width; ++x) {
                const float ground = layer.GroundZ(PlaceOf(x, y));
                lowestRay = std::min(lowestRay + m_fall * kStep, ground);
                m_isDark[y * m_width + x] = ground > lowestRay + kGrazing;
            }
        }
    }

    void Add(const TerrainShadowCaster& caster) {
        const float reach = std::hypot(caster.half.x, caster.half.y), foot = m_layer.GroundZ(caster.place);
        // Looks further than the shadow would reach on level ground: the shadow is longer where the ground falls away.
        const float length = 3 * caster.high / std::max(m_fall, 0.1f);
        const GridRect area = {BitOf(caster.place.x - reach - m_layer.rect.x),
                               BitOf(m_layer.rect.w - caster.place.y - reach),
                               BitOf(caster.place.x + reach + length - m_layer.rect.x) + 1,
                               BitOf(m_layer.rect.w - caster.place.y + reach) + 1};
        // Converts vectors to a space in which the caster extends from -1 to 1.
        const float cosine = std::cos(caster.angle), sine = std::sin(caster.angle);
        auto toCaster = [&](Vec2 way, float up) {
            return Vec3{(cosine * way.x + sine * way.y) / caster.half.x,
                        (cosine * way.y - sine * way.x) / caster.half.y, 2 * up / (caster.high - caster.low)};
        };
        const Vec3 toSun = toCaster({-1, 0}, m_fall);
        area.Intersection({0, 0, m_width, m_height}).ForEach([&](uint32_t x, uint32_t y) {
            const Vec2 place = PlaceOf(x, y);
            const Vec3 start =
                toCaster(place - caster.place, foot - m_layer.GroundZ(place) - (caster.low + caster.high) / 2);
            if (caster.isRound ? HitsBall(start, toSun) : HitsCube(start, toSun)) m_isDark[y * m_width + x] = true;
        });
    }

    void WriteChunk(MsWriter& out, uint32_t column, uint32_t row) const {
        constexpr uint32_t kCell = kTrnShadowCellSide, kChunk = kTrnChunkCells * kCell;
        TrnShadowImage image;
        GridRect{0, 0, kTrnShadowSide, kTrnShadowSide}.ForEach([&](uint32_t x, uint32_t y) {
            if (m_isDark[(row * kChunk + y) * m_width + column * kChunk + x]) image.Set(x, y);
        });
        // A cell is only marked as entirely dark if the cells around it are dark, too. Otherwise the shadow would lose
        // its soft edge there.
        TrnDarkCells full;
        GridRect{0, 0, kTrnChunkCells, kTrnChunkCells}.ForEach([&](uint32_t x, uint32_t y) {
            // Each byte is a row of a cell. The image has a border, so the cell itself is the middle one of three.
            auto isDark = [x](const auto& bytes) { return (bytes[x] & bytes[x + 1] & bytes[x + 2]) == 0xFF; };
            if (std::ranges::all_of(std::span(image.rows).subspan(y * kCell, 3 * kCell), isDark)) full.Set(x, y);
        });
        const std::vector<uint8_t> runs = TrnCodecShadowEncode(image);
        out.U32(runs.size()).Bytes(runs).Put(full);
    }

private:
    static constexpr float kStep = kTrnCellSize / kTrnShadowCellSide;
    // Slopes that the light almost touches get no shadow: their shading makes them dark enough.
    static constexpr float kGrazing = 6;

    Vec2 PlaceOf(uint32_t x, uint32_t y) const {
        return {m_layer.rect.x + (float(x) + 0.5f) * kStep - kTrnCellSize,
                m_layer.rect.w - (float(y) + 0.5f) * kStep + kTrnCellSize};
    }
    static uint32_t BitOf(float distance) { return uint32_t(std::max((distance + kTrnCellSize) / kStep, 0.0f)); }

    static bool HitsBall(const Vec3& start, const Vec3& way) {
        const float nearest = std::max(-Vec3Dot(start, way) / Vec3Dot(way, way), 0.0f);
        return Vec3LengthSquared(start + way * nearest) <= 1;
    }
    static bool HitsCube(const Vec3& start, const Vec3& way) {
        float enters = 0, leaves = INFINITY;
        for (float Vec3::*axis : {&Vec3::x, &Vec3::y, &Vec3::z}) {
            const float a = (-1 - start.*axis) / way.*axis, b = (1 - start.*axis) / way.*axis;
            enters = std::max(enters, std::min(a, b));
            leaves = std::min(leaves, std::max(a, b));
        }
        return enters <= leaves && enters < INFINITY;  // infinite: runs past the cube, parallel to a side
    }

    const TerrainLayer& m_layer;
    float m_fall;  // how far a ray falls per unit to the east
    uint32_t m_width, m_height;
    std::vector<bool> m_isDark;
};

}  // namespace

void TerrainWriteBytes(TerrainLayer& layer, const TerrainSettings& settings,
                       std::span<const TerrainShadowCaster> casters) {
    constexpr uint8_t kAmbient = 70, kDiffuse = 89;
    constexpr float kStraightAbove = 254;  // the code for 90 degrees
    const uint32_t columns = layer.columns / kTrnChunkCells, rows = layer.rows / kTrnChunkCells;
    TrnDeliveredHeader header = {.lastChunkRow = uint8_t(rows - 1),
                                 .lastChunkColumn = uint8_t(columns - 1),
                                 .sunElevation = uint8_t(std::lrint(settings.sun * kStraightAbove / 90)),
                                 .ambient = kAmbient,
                                 .diffuse = kDiffuse};
    header.radius = settings.viewChunks & 63;          // the field has six bits
    std::vector<uint8_t> order(layer.grounds.size());  // later grounds are drawn over earlier ones
    std::iota(order.begin(), order.end(), 0);

    Array<uint8_t> bytes;
    MsWriter out(bytes);
    out.U32(kTrnDataMagic).U32(kTrnDataVersion).Record(kTrnTagHeader, [&] { out.Put(header); });
    out.Record(kTrnTagHeights, [&] { WriteHeights(out, layer); });
    out.Record(kTrnTagTypes, [&] {
        ForEachTile(layer, [&](const auto& samples) {
            for (uint32_t sample : samples) out.U8(layer.types[sample]);
        });
    });
    out.Record(kTrnTagTypeLayers, [&] { WriteTable(out, order); });
    out.Record(kTrnTagTypeSurfaces, [&] { WriteTable(out, settings.groundSurfaces); });
    const std::vector<uint8_t> cellVariants(layer.types.size() / 4);  // two bits for each sample, all 0
    out.Record(kTrnTagCellVariants, [&] { out.Bytes(cellVariants); });
    out.Record(kTrnTagShadows, [&] {
        Shadows shadows(layer, settings.sun * kMathDegree);
        for (const TerrainShadowCaster& caster : casters) shadows.Add(caster);
        GridRect{0, 0, columns, rows}.ForEach(
            [&](uint32_t column, uint32_t row) { shadows.WriteChunk(out, column, row); });
    });
    constexpr uint8_t kSpare = 0;
    if (settings.shine.strength != 0) out.Record(kTrnTagShine, [&] { out.U8(kSpare).Put(settings.shine); });
    out.EmptyRecord(kMsTagEnd);
    layer.bytes.assign(bytes.begin(), bytes.end());
}
