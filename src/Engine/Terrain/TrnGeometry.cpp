#include "Engine/Terrain/TrnGeometry.h"

#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Terrain/TrnTerrain.h"

namespace {

constexpr uint32_t kStatsLayer = 5;  // the ground's number in the statistics
constexpr GridRect kChunkCells = {0, 0, kTrnChunkCells, kTrnChunkCells};

// Returns an upward vector at a right angle to the ground. Its length is 2 on level ground, and larger on slopes.
Vec3 TrnVertexNormal(const TrnMap& map, uint32_t column, uint32_t row) {
    const TrnHeightsAround z(map.heights, column, row);
    return {(z.east - z.west) / kTrnCellSize, (z.north - z.south) / kTrnCellSize, -2};
}

void TrnFillLodVertices(std::vector<TrnLodVertex>& vertices, TrnChunkPlace place, const TrnMap& map) {
    // Texture coordinates run from the centre of the first texel to that of the last one, at the texture's finest
    // level. It has 1024 texels, so this counts in half texels.
    auto ramp = [](uint32_t cell) { return (1 + 2046 * float(cell) / kTrnChunkCells) / 2048; };
    for (const auto [x, y] : g_trnTables.vertices) {
        const uint32_t column = place.FirstColumn() + x, row = place.FirstRow() + y;
        vertices.push_back({map.Point(column, row), TrnVertexNormal(map, column, row), {ramp(x), ramp(y)}});
    }
}

void TrnFillHighDetailVertices(std::vector<TrnHighDetailVertex>& vertices, std::span<const TrnLodVertex> samples,
                               TrnChunkPlace place, const TrnTerrain& terrain) {
    RandomPm variants = TrnTexVariantSeed(place);
    kChunkCells.ForEach([&](uint32_t x, uint32_t y) {
        const TrnCellCoords layers = TrnTexBlendHiCell(
            terrain.tex.atlas, TrnTexCellLayers(terrain.map, place.FirstColumn() + x, place.FirstRow() + y, variants));
        for (uint32_t corner = 0; corner < 4; ++corner) {
            const TrnVertex at = {uint8_t(x + corner % 2), uint8_t(y + corner / 2)};
            const TrnLodVertex& sample = samples[g_trnTables.VertexNumber(at)];
            // These `coords` go from 0 to 1. TrnFillLodVertices leaves out half a texel at the edges.
            vertices.push_back({sample.position,
                                sample.normal,
                                layers[corner],
                                {float(at.x) / kTrnChunkCells, float(at.y) / kTrnChunkCells}});
        }
    });
}

std::vector<uint16_t> QuadIndices(uint32_t quads) {
    std::vector<uint16_t> indices;
    for (uint32_t quad = 0; quad < quads; ++quad)
        for (uint32_t corner : {0, 1, 2, 2, 1, 3}) indices.push_back(uint16_t(4 * quad + corner));
    return indices;
}

HGrModel CreateInWorld(std::span<const GrModelPartDesc> parts) {
    HGrModel model = GrModelCreate(parts);
    GrTransPush(kGrStackWorld);
    GrTransLoadIdentity(kGrStackWorld);
    GrModelSetTransform(model, 0);
    GrTransPop(kGrStackWorld);
    return model;
}

// Maps the chunk to its share of a texture that covers the whole terrain. The texture is shifted by half a cell to the
// south-east.
void TrnChunkSetTextureTransform(const TrnChunk& chunk, const TrnMap& map) {
    constexpr float kHalfCell = 0.5f / kTrnChunkCells;
    const Vec3 share = {1 / float(map.chunks.columns), 1 / float(map.chunks.rows), 0};
    const Vec3 start = {float(chunk.place.column) - kHalfCell, float(chunk.place.row) - kHalfCell, 0};
    GrTransLoadIdentity(kGrStackTexture);
    GrTransTranslate(kGrStackTexture, start * share);
    GrTransScale(kGrStackTexture, share);
    GrModelCaptureTransform(chunk.model, 0);
}

// Shows developers where chunks end, with pairs of fences that lean apart like a V.
class Fences {
public:
    Fences(const TrnMap& map, TrnChunkPlace place) : m_map(map), m_place(place) {}

    void AlongRow(uint32_t y) { Add({0, uint8_t(y)}, {1, 0}); }
    void AlongColumn(uint32_t x) { Add({uint8_t(x), 0}, {0, 1}); }
    bool IsEmpty() const { return m_points.empty(); }
    HGrGeoset Geoset() const {
        const auto count = uint32_t(m_points.size());
        return GrGeosetCreate(kGrFvfPosition, count, m_points.data(), QuadIndices(count / 4));
    }

private:
    void Add(TrnVertex start, TrnVertex step) {
        constexpr float kHeight = 50, kHalfWidth = 12;
        for (float side : {-kHalfWidth, kHalfWidth}) {
            const Vec3 toTop = {side * step.y, side * step.x, -kHeight};  // leans to one side
            for (uint32_t cell = 0; cell < kTrnChunkCells; ++cell)
                for (uint32_t i : {cell, cell + 1}) {
                    const Vec3 foot = m_map.Point(m_place.FirstColumn() + start.x + i * step.x,
                                                  m_place.FirstRow() + start.y + i * step.y);
                    m_points.push_back(foot);
                    m_points.push_back(foot + toTop);
                }
        }
    }

    const TrnMap& m_map;
    TrnChunkPlace m_place;
    std::vector<Vec3> m_points;
};

// A green frame on two sides of each chunk, and blue walls through the middle of the chunks that are second from the
// terrain's edge.
HGrModel CreateOutline(TrnChunkPlace place, const TrnMap& map) {
    auto isInside = [](uint32_t at, uint32_t count) { return at > 0 && at + 1 < count; };
    auto isSecond = [](uint32_t at, uint32_t count) { return at == 1 || at + 2 == count; };
    Fences frame(map, place), walls(map, place);
    frame.AlongRow(0);
    frame.AlongColumn(0);
    if (isSecond(place.column, map.chunks.columns) && isInside(place.row, map.chunks.rows))
        walls.AlongColumn(kTrnChunkCells / 2);
    if (isSecond(place.row, map.chunks.rows) && isInside(place.column, map.chunks.columns))
        walls.AlongRow(kTrnChunkCells / 2);

    auto glass = [](GrArgb color) {
        Owned texture(GrTextureCreateSolid(color));
        const GrMaterialStage stage = {
            .texture = texture, .op = kGrBlendByAlpha, .coordSet = kGrStageCoordsFromPosition};
        return Owned(GrMaterialCreate({&stage, 1}, kGrMaterialTwoSided | kGrMaterialKeepsDepth));
    };
    const Owned frameShape(frame.Geoset()), wallsShape(walls.IsEmpty() ? nullptr : walls.Geoset());
    const Owned green = glass(0x6000FF00), blue = glass(0x600F0FFF);
    const GrModelPartDesc parts[] = {{frameShape, green}, {wallsShape, blue}};
    return CreateInWorld({parts, walls.IsEmpty() ? 1u : 2u});
}

// Shows the pending geometry and material. They only fit together if both or neither are for high detail.
void ShowPending(TrnChunk& chunk) {
    TrnPending<HGrGeoset>& geometry = chunk.pendingGeometry;
    TrnPending<HGrMaterial>& material = chunk.pendingMaterial;
    if (geometry.handle && material.handle && geometry.isHighDetail == material.isHighDetail) {
        chunk.showsHighDetail = geometry.isHighDetail;
        if (!chunk.model) {  // a model can't begin without parts, although they are set again below
            const GrModelPartDesc part = {geometry.handle, material.handle};
            chunk.model.Reset(CreateInWorld({&part, 1}));
            GrModelSetLayer(chunk.model, kStatsLayer);
        }
    }
    if (!chunk.model) return;
    if (geometry.handle && geometry.isHighDetail == chunk.showsHighDetail) {
        chunk.geometry = std::move(geometry.handle);
        GrModelSetPartGeoset(chunk.model, 0, chunk.geometry);
    }
    if (material.handle && material.isHighDetail == chunk.showsHighDetail) {
        GrModelSetPartMaterial(chunk.model, 0, material.handle);
        material.handle.Reset();
    }
}

bool IsVisible(const TrnVisibleChunks& visible, TrnChunkPlace place) {
    if (visible.rows.empty()) return true;
    // Before the first column or row, these wrap to large numbers.
    const uint32_t bit = place.column - uint32_t(visible.firstColumn), row = place.row - uint32_t(visible.firstRow);
    return row < visible.rows.size() && bit < 32 && visible.rows[row] >> bit & 1;
}

}  // namespace

void TrnFillVertices(TrnChunkVertices& vertices, const TrnChunk& chunk, const TrnTerrain& terrain) {
    vertices.lod.clear();
    vertices.high.clear();
    TrnFillLodVertices(vertices.lod, chunk.place, terrain.map);
    if (chunk.detail != TrnDetail::kHigh) return;
    TrnFillHighDetailVertices(vertices.high, vertices.lod, chunk.place, terrain);
    vertices.lod.clear();
}

void TrnBuildGeometry(TrnChunk& chunk, const TrnChunkVertices& vertices) {
    static const std::vector<uint16_t> kCellIndices = QuadIndices(kTrnChunkCells * kTrnChunkCells);
    const bool isHigh = !vertices.high.empty();
    const uint32_t textureSets = isHigh ? 4 : 1;         // in TrnHighDetailVertex and in TrnLodVertex
    const GrFvf format = MakeFvf(true, textureSets, 0);  // with normals, without bones
    HGrGeoset geoset = isHigh
                           ? GrGeosetCreate(format, uint32_t(vertices.high.size()), vertices.high.data(), kCellIndices)
                           : GrGeosetCreate(format, uint32_t(vertices.lod.size()), vertices.lod.data(), {});
    chunk.pendingGeometry = {Owned(geoset), isHigh};
}

void TrnChunkCommit(TrnChunk& chunk, const TrnTerrain& terrain) {
    chunk.isCommitQueued = false;
    ShowPending(chunk);
    // Indices that don't fit what is shown are dropped. The next decimation makes new ones.
    const std::vector<uint16_t> indices = std::exchange(chunk.pendingIndices, {});
    if (!chunk.model) return;
    if (!indices.empty() && !chunk.showsHighDetail)
        GrGeosetSetIndices(chunk.geometry, indices, std::ranges::max(indices) + 1u);
    if (terrain.tex.mode == TrnTextureMode::kOverview) TrnChunkSetTextureTransform(chunk, terrain.map);
}

uint32_t TrnCollectModels(TrnTerrain& terrain, const TrnVisibleChunks& visible, std::vector<HGrModel>& models) {
    const size_t before = models.size();
    terrain.update.window.ForEach([&](uint32_t column, uint32_t row) {
        TrnChunk* chunk = IsVisible(visible, {column, row}) ? terrain.chunks.FindBuilt({column, row}) : nullptr;
        if (!chunk) return;
        if (terrain.showsOutlines != bool(chunk->outline))
            chunk->outline.Reset(terrain.showsOutlines ? CreateOutline(chunk->place, terrain.map) : nullptr);
        if (chunk->model) models.push_back(chunk->model);
        if (chunk->outline) models.push_back(chunk->outline);
    });
    return uint32_t(models.size() - before);
}
