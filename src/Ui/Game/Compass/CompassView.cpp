#include "Ui/Game/Compass/CompassView.h"

#include <numbers>

#include "Engine/Archive/File.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrDynaset.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTexture.h"
#include "Ui/Kit/UiPicture.h"

CompassMesh::CompassMesh(uint32_t file, GrBlend blend, uint32_t sortOrder)
    : CompassMesh(Owned(GrTextureLoad(FileIdToName(file), kGrTextureHasFullDetail | kGrTextureHasOneLevel)), blend,
                  sortOrder) {}

CompassMesh::CompassMesh(HGrTexture texture, GrBlend blend, uint32_t sortOrder, bool repeats)
    : m_blend(blend),
      m_sortOrder(sortOrder),
      m_repeats(repeats),
      m_geometry(GrDynasetCreate(kGrFvfPosition | kGrFvfColor | kGrFvfTexture0, 0)) {
    constexpr uint32_t kInterfaceLayer = 6;
    const Owned material = MakeMaterial(texture);
    const GrModelPartDesc part = {.geometry = m_geometry.Get(), .material = material, .isVisible = false};
    m_model.Reset(GrModelCreate({&part, 1}));
    GrModelSetLayer(m_model, kInterfaceLayer);
    // Unchanged, because the vertices are given in the frame's coordinates.
    UiTransformModel(m_model, {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}});
}

Owned<HGrMaterial> CompassMesh::MakeMaterial(HGrTexture texture) const {
    constexpr uint32_t kByVertexColor = kGrStageModulates | kGrStageColorFromLight | kGrStageAlphaFromLight;
    const GrMaterialStage stage = {texture, m_blend, kByVertexColor | (m_repeats ? 0 : kFrStageClamps)};
    return Owned(GrMaterialCreate({&stage, 1}, kFrMaterialFlags, m_sortOrder));
}

void CompassMesh::SetTexture(HGrTexture texture) { GrModelSetMaterial(m_model, MakeMaterial(texture)); }

void CompassMesh::JoinLastFour() {
    for (size_t corner : {0, 1, 2, 2, 1, 3}) m_indices.push_back(uint16_t(m_vertices.size() - 4 + corner));
}

void CompassMesh::Add(const Sprite& sprite) {
    if (!HasRoom(4)) return;
    const Vec2 right = Vec2{std::cos(sprite.angle), std::sin(sprite.angle)} * (sprite.size / 2);
    for (float x : {-1.0f, 1.0f})
        for (float y : {-1.0f, 1.0f})
            m_vertices.push_back(
                {{sprite.middle.x + x * right.x - y * right.y, sprite.middle.y + x * right.y + y * right.x, 0},
                 sprite.color,
                 {x < 0 ? sprite.part.x0 : sprite.part.x1, y < 0 ? sprite.part.y1 : sprite.part.y0}});
    JoinLastFour();
}

void CompassMesh::AddRibbonEdge(const Vertex& left, const Vertex& right, bool isFirst) {
    if (!HasRoom(2)) return;
    m_vertices.insert(m_vertices.end(), {left, right});
    if (!isFirst) JoinLastFour();
}

void CompassMesh::AddDisc(const CompassView& view, GrArgb color, const std::function<Vec2(Vec2)>& texture) {
    constexpr size_t kSegments = 16;
    const size_t first = m_vertices.size();
    for (size_t i = 0; i < kSegments; ++i) {
        const float angle = 2 * std::numbers::pi_v<float> * float(i) / kSegments;
        const Vec2 disc = Vec2{std::cos(angle), std::sin(angle)} * kCompassRadius, place = view.DiscToFrame(disc);
        m_vertices.push_back({{place.x, place.y, 0}, color, texture(disc)});
        if (i >= 2) m_indices.insert(m_indices.end(), {uint16_t(first), uint16_t(first + i), uint16_t(first + i - 1)});
    }
}

void CompassMesh::Flush() {
    GrModelSetVisible(m_model, !m_indices.empty());
    if (!m_indices.empty()) {
        std::ranges::copy(m_vertices,
                          static_cast<Vertex*>(GrDynasetLockVertices(m_geometry, uint32_t(m_vertices.size()))));
        GrDynasetUnlockVertices(m_geometry, {}, Vec3Splat(256));  // the same bounds for any size
        GrDynasetSetIndices(m_geometry, uint32_t(m_indices.size()), m_indices.data());
    }
    m_vertices.clear();
    m_indices.clear();
}

void CompassMesh::Paint(HFrame frame, const FrPaint& paint, uint32_t layer) const {
    const HGrModel model = m_model;
    if (paint.Wants(layer)) FrameContentAddModels(frame, {&model, 1}, layer);
}
