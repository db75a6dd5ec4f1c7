#include "Engine/Map/Sight/MapVisDebug.h"

#include <cstring>
#include <numeric>

#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrDynaset.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Graphics/GrTrans.h"

namespace {

// Makes an RGB 565 colour darker and greyer: each part becomes a quarter of itself and an eighth of the others. Green
// counts half in the sums, because it has a bit more.
uint16_t Darken(uint16_t color) {
    const uint32_t r = color >> 11, g = color >> 5 & 63, b = color & 31;
    return uint16_t((g + 2 * b + 4 * r) / 16 << 11 | (g + r + b) / 4 << 5 | (g + 4 * b + 2 * r) / 16);
}

struct Vertex {
    Vec3 position;
    GrArgb color;
};

// Adds the edges of a box. Each edge is a triangle without area, drawn as a wire.
void AddEdges(const Vec3& low, const Vec3& high, GrArgb color, std::vector<Vertex>& vertices) {
    auto corner = [&](uint32_t i) {
        return Vertex{{i & 1 ? high.x : low.x, i & 2 ? high.y : low.y, i & 4 ? high.z : low.z}, color};
    };
    for (uint32_t i = 0; i < 8; ++i)
        for (uint32_t axis : {1, 2, 4})
            if (!(i & axis)) vertices.insert(vertices.end(), {corner(i), corner(i | axis), corner(i | axis)});
}

GrArgb ColorOf(const MapVis& vis, MapVis::Point cell) {
    constexpr MapVis::Point kMarked = {136, 129};  // a fixed cell, shown in cyan
    if (cell == vis.CameraCell()) return 0xFF0000FF;
    if (cell == kMarked) return 0xFF00FFFF;
    return vis.IsVisible(MapVis::kVisible, 0, cell) ? 0xFF00FF00 : 0xFFFF0000;
}

}  // namespace

void MapVisDebug::Build(const MapVis& vis, const TrnTerrain& terrain, float waterZ) {
    BuildOverview(vis, terrain, waterZ);
    BuildBoxes(vis, TrnGetRect(terrain));
}

// Paints a pixel for each cell around the middle of the window.
void MapVisDebug::BuildOverview(const MapVis& vis, const TrnTerrain& terrain, float waterZ) {
    constexpr int32_t kPixels = 256, kFirstCell = (MapVis::kWindowCells - kPixels) / 2;
    constexpr uint16_t kNoGround = 0x5555, kWater = 0x3391;
    const TiledGrid<float>& heights = TrnGetHeights(terrain);
    ImgPicture picture(kImgRgb565, {kPixels, kPixels}, 1);
    for (int32_t i = 0; i < kPixels * kPixels; ++i) {
        const MapVis::Point cell = {kFirstCell + i % kPixels, kFirstCell + i / kPixels};
        // Each cell is two samples wide. Numbers below 0 wrap around, so they are too large for the map, too.
        const auto x = uint32_t(vis.CornerSample().column + 2 * cell.column),
                   y = uint32_t(vis.CornerSample().row + 2 * cell.row);
        uint16_t color = kNoGround;
        if (x < heights.Width() && y < heights.Height())
            color =
                heights.At(x, y) >= waterZ ? kWater : TrnGetAverageColors(terrain)[TrnGetSampleTypes(terrain).At(x, y)];
        // Hidden cells are dark, and even darker if all cells around them are hidden, too.
        for (uint32_t level : {0, MapVis::kLevels - 1})
            if (!vis.IsVisible(MapVis::kVisible, level, cell)) color = Darken(color);
        std::memcpy(picture.levels[0] + 2 * i, &color, sizeof color);
    }
    const Owned texture(GrTextureCreate(std::move(picture), kGrTextureHasOneLevel));
    const GrMaterialStage stage = {texture, kGrBlendByAlpha};  // not opaque, or it would be drawn before the sky
    const Owned material(GrMaterialCreate({&stage, 1}, kGrMaterialOnScreen, kGrSortLate));
    if (m_overview) return GrModelSetPartMaterial(m_overview, 0, material);

    // A corner of the screen, which runs from -1 to 1. With identity matrices, the quad keeps these coordinates.
    m_overview.Reset(GrModelCreateQuad({0.3f, 0.1f, 0.95f, 0.95f}, GrMapping::kWhole, 0.5f, material));
    for (GrStack stack : {kGrStackProjection, kGrStackView, kGrStackWorld}) {
        GrTransPush(stack);
        GrTransLoadIdentity(stack);
    }
    GrModelSetTransform(m_overview, 0);
    GrModelBindView(m_overview);
    for (GrStack stack : {kGrStackProjection, kGrStackView, kGrStackWorld}) GrTransPop(stack);
}

void MapVisDebug::BuildBoxes(const MapVis& vis, const Vec4& mapRect) {
    constexpr int32_t kReach = 16;
    constexpr float kFar = 90000, kSize = MapVis::kCellSize;
    std::vector<Vertex> vertices;
    const MapVis::Point middle = vis.CameraCell(), origin = vis.CornerSample();
    for (int32_t row = middle.row - kReach; row < middle.row + kReach; ++row)
        for (int32_t column = middle.column - kReach; column < middle.column + kReach; ++column) {
            const MapVis::Cell& cell = vis.At({column, row});
            if (cell.top < -kFar) continue;  // outside the map
            const float x = mapRect.x + float(origin.column / 2 + column) * kSize;
            const float y = mapRect.w - float(origin.row / 2 + row) * kSize;
            AddEdges({x, y - kSize, cell.top}, {x + kSize, y, cell.bottom}, ColorOf(vis, {column, row}), vertices);
        }

    const auto count = uint32_t(vertices.size());
    if (!m_edges) m_edges.Reset(GrDynasetCreate(kGrFvfPosition | kGrFvfColor, 0));
    std::ranges::copy(vertices, static_cast<Vertex*>(GrDynasetLockVertices(m_edges, count)));
    GrDynasetUnlockVertices(m_edges, Vec3Splat(-kFar), Vec3Splat(kFar));
    uint16_t* indices = GrDynasetLockIndices(m_edges, count);
    std::iota(indices, indices + count, uint16_t(0));
    GrDynasetUnlockIndices(m_edges);

    if (!m_boxes) {
        const Owned white(GrTextureCreateSolid(0xFFFFFFFF));
        const GrMaterialStage stage = {white, 0, kGrStageModulates | kGrStageColorFromLight | kGrStageWireframe,
                                       kGrStageCoordsFromPosition};
        const Owned material(GrMaterialCreate({&stage, 1}, kGrMaterialTwoSided | kGrMaterialIgnoresHaze));
        const GrModelPartDesc part = {m_edges.Get(), material};
        m_boxes.Reset(GrModelCreate({&part, 1}));
    }
    GrTransPush(kGrStackWorld);
    GrTransLoadIdentity(kGrStackWorld);
    GrModelSetTransform(m_boxes, 0);
    GrTransPop(kGrStackWorld);
}

void MapVisDebug::AddBoxes(std::vector<HGrModel>& models) const {
    if (m_boxes) models.push_back(m_boxes);
}

void MapVisDebug::AddOverview(std::vector<HGrModel>& models) const {
    if (m_overview) models.push_back(m_overview);
}
