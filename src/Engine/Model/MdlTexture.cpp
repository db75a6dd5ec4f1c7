#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Model/MdlGraphics.h"
#include "Engine/Model/MdlMaterialSet.h"

namespace {

constexpr GrArgb kSpareColors[] = {0xFF300000, 0, 0xFFFFFFFF};
HGrTexture s_spares[std::size(kSpareColors)];

HGrTexture Load(const ModelFileGeometry& geometry, uint32_t texture, bool isCube, uint32_t flags) {
    const std::u16string path = MdlPathFrom(geometry.name, geometry.textureNames[texture]);
    return isCube ? GrTextureCubeLoad(path.c_str(), flags) : GrTextureLoad(path.c_str(), flags);
}

void LoadStage(CIModel& model, const MdlStage& stage, uint32_t flags) {
    const ModelFileGeometry& geometry = *model.geometry;
    MdlGraphics& graphics = *geometry.graphics;
    if (stage.texture >= geometry.textureNames.size()) return;
    if (stage.slot >= kModelTextureSlots) {
        HGrTexture& texture = graphics.textures[stage.texture];
        if (!texture) texture = Load(geometry, stage.texture, stage.isCube, flags);
        return;
    }
    if (model.textures[stage.slot]) return;
    MdlGraphics::Slot& slot = graphics.slots[stage.slot];
    if (stage.hasMask && !slot.mask && stage.texture + 1 < geometry.textureNames.size())
        slot.mask = Load(geometry, stage.texture + 1, stage.isCube, 0);
    if (model.createFlags & kModelOnlyOwnTextures) return;
    if (!slot.texture) {
        if (!stage.isCube) flags |= kGrTextureIsWritable;
        if (model.createFlags & kModelIgnoresHaze) flags |= kGrTextureAvoidsDxt1;
        slot.texture = Load(geometry, stage.texture, stage.isCube, flags);
    }
    model.textures[stage.slot] = GrTextureDuplicate(slot.texture);
}

}  // namespace

void MdlLoadTextures(CIModel& model) {
    const ModelFileGeometry& geometry = *model.geometry;
    geometry.graphics->textures.resize(geometry.textureNames.size());
    for (const MdlMaterial& material : geometry.materials)
        for (const MdlStage& stage : material.stages)
            LoadStage(model, stage, material.marks & kMdlMaterialOnEffect ? uint32_t(kGrTextureHasOneLevel) : 0);
    for (const MdlShaderMaterial& material : geometry.shaderMaterials)
        for (const MdlStage& stage : material.stages) LoadStage(model, stage, 0);
}

HGrTexture MdlTextureOf(const CIModel& model, const MdlStage& stage) {
    const std::vector<HGrTexture>& textures = model.geometry->graphics->textures;
    if (stage.texture >= textures.size()) return MdlSpareTexture(MdlSpare::kMissing);
    if (stage.slot < kModelTextureSlots && model.textures[stage.slot]) return model.textures[stage.slot];
    return textures[stage.texture] ? textures[stage.texture] : MdlSpareTexture(MdlSpare::kClear);
}

HGrTexture MdlSpareTexture(MdlSpare spare) {
    HGrTexture& texture = s_spares[uint32_t(spare)];
    if (!texture) texture = GrTextureCreateSolid(kSpareColors[uint32_t(spare)]);
    return texture;
}

void MdlCloseSpareTextures() {
    for (HGrTexture& texture : s_spares) HandleCloseSafe(std::exchange(texture, nullptr));
}
