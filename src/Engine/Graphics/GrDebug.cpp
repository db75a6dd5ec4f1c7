#include "Engine/Graphics/GrDebug.h"

#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrMaterial.h"

namespace {

constexpr uint32_t kLit = kGrStageModulates | kGrStageColorFromLight;

struct Look {
    uint32_t view;
    std::vector<GrArgb> colors;  // one for each stage of the material
    uint32_t op;
    uint32_t firstFlags;  // GrStageFlags of the first stage
};
// The materials of each view, in pairs: one for one-sided parts, and one for two-sided parts. A second colour is for
// the edges of the triangles.
const Look kLooks[] = {
    {2, {0xFF202020}, kGrBlendAdd, 0},  // overdraw: the more surfaces, the brighter
    {2, {0xFF202020}, kGrBlendAdd, 0},
    {3, {0xFF202020, 0xFF202020}, kGrBlendAdd, 0},  // overdraw, with edges
    {3, {0xFF202020, 0xFF202020}, kGrBlendAdd, 0},
    {4, {0xFFE0E0FF, 0xFF303040}, kGrBlendReplace, kLit},  // triangles
    {4, {0xFFE0E0FF, 0xFF303040}, kGrBlendReplace, kLit},
    {5, {0xFFE0E0E0}, kGrBlendReplace, kLit},  // kinds of materials: opaque
    {5, {0xFF00A0FF}, kGrBlendReplace, kLit},
    {5, {0xFFFF0000}, kGrBlendReplace, kLit},  // translucent
    {5, {0xFFFF0000}, kGrBlendReplace, kLit},
    {5, {0xFFE000E0}, kGrBlendReplace, kLit},  // with sorted triangles
    {5, {0xFFE000E0}, kGrBlendReplace, kLit},
};

GrRef<CIGrMaterial> MakeMaterial(const Look& look, uint32_t flags) {
    std::vector<GrMaterialStage> stages;
    for (GrArgb color : look.colors)
        stages.push_back({.texture = GrTextureCreateSolid(color),
                          .op = look.op,
                          .flags = stages.empty() ? look.firstFlags : uint32_t(kGrStageWireframe),
                          .coordSet = kGrStageCoordsFromPosition});
    GrRef<CIGrMaterial> material = IGrMaterialCreate(stages, flags);
    for (const GrMaterialStage& stage : stages) HandleClose(stage.texture);
    return material;
}

}  // namespace

GrDebugView::GrDebugView(uint32_t view) : m_view(view) {
    for (const Look& look : kLooks) {
        if (look.view != view) continue;
        uint32_t flags = kGrMaterialIgnoresHaze;
        const bool isTwoSided = m_materials.size() % 2 == 1;
        if (isTwoSided) flags |= kGrMaterialTwoSided;
        m_materials.push_back(MakeMaterial(look, flags));
    }
}

std::unique_ptr<GrDebugView> GrDebugViewCreate(uint32_t view) {
    return view >= 2 && view <= 5 ? std::make_unique<GrDebugView>(view) : nullptr;
}

void GrDebugView::ReplaceMaterial(GrMaterialInfo& info) const {
    size_t index = 0;  // in the order of kLooks, where each kind of material has two entries
    const bool showsKinds = m_materials.size() > 2;
    if (showsKinds && info.materialFlags & kGrMaterialSorts)
        index = 4;
    else if (showsKinds && info.descFlags & kGrDescTranslucent)
        index = 2;
    if (info.materialFlags & kGrMaterialTwoSided) ++index;
    const uint32_t order = info.sortOrder;
    info = GrMaterialGetInfo(*m_materials[index]);
    info.sortOrder = order;
}
