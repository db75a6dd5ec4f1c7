// Makes the materials of a set, with the effects that change them.
#include <algorithm>
#include <numeric>

#include "Base/rtl/Log.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Model/MdlBuild.h"
#include "Engine/Model/MdlEffects.h"
#include "Engine/Model/MdlMaterial.h"
#include "Engine/Model/MdlMaterialSet.h"
#include "Engine/Model/MdlStates.h"

namespace {

HGrMaterial MakeMissing() { return MdlMakeBuiltIn(MdlBuiltIn::kMissing); }

HGrMaterial MakePlain(MdlStages stages, uint32_t flags, uint32_t sortOrder) {
    const bool isBright = MdlGetMaterialVariant();
    if (isBright) {
        // Lit stages double all that they receive. The model's colour is halved to make up for it.
        flags |= kGrMaterialHalfColors;
        for (GrMaterialStage& stage : stages)
            if (MdlIsLit(stage)) stage.flags = (stage.flags & ~uint32_t(kGrStageSelector)) | kGrStageModulatesTwice;
    }
    return GrMaterialCreate(stages, flags, sortOrder);
}

class Maker {
public:
    Maker(const CIModel& model, MdlMaterialSet& set)
        : m_model(model),
          m_geometry(*model.geometry),
          m_set(set),
          m_effects(model.geometry->flags & kMdlIsLocal ? MdlGetLocalEffects() : MdlGetArchiveEffects()) {
        if (!HasEffect()) return;
        m_effect = m_effects.FindEffect(Key(), MdlGeneratedCoordsTransformSlot(model));
        if (!m_effect) return;
        for (GrMaterialStage& stage : m_effect->stages)
            if (!stage.texture) stage.texture = MdlFallbackTexture(MdlFallback::kWhite);
    }

    void MakeAll() {
        m_set.showsEffectColor = Key() == kMdlLookFlat;  // the colour comes from ModelSetMaterialMode
        for (const MdlMaterial& material : m_geometry.materials) m_set.items.push_back({.material = Make(material)});
        for (const MdlShaderMaterial& material : m_geometry.shaderMaterials) m_set.items.push_back(Make(material));
    }

private:
    uint32_t Key() const { return m_set.look.key; }
    // Whether the key holds the ids of effects, and is none of MdlLookKey.
    bool HasEffect() const { return Key() > kMdlLookOnlyAlpha && Key() < kMdlLookFlat; }
    uint32_t FlagsOf(const MdlMaterialBase& material) const { return material.createFlags | m_set.look.flags; }

    HGrTexture TextureOf(const MdlStage& stage) const {
        return Key() == kMdlLookMipLevels ? MdlMipLevelTextureOf(m_model, stage) : MdlTextureOf(m_model, stage);
    }
    MdlStages StagesOf(const MdlMaterial& material) const {
        MdlStages stages;
        const uint32_t moreFlags = Key() == kMdlLookMipLevels ? uint32_t(kGrStageOneLevel) : 0;
        for (const MdlStage& stage : material.stages)
            stages.push_back(
                {TextureOf(stage), stage.op, stage.flags | moreFlags, stage.coordSet, int32_t(stage.transform)});
        return stages;
    }

    HGrMaterial Make(const MdlMaterial& material) {
        if (Key() == kMdlLookFlat) return MdlMakeBuiltIn(MdlBuiltIn::kFlat);
        // Leaves out the flags of the look, so that the mip levels show without waiting for textures.
        if (Key() == kMdlLookMipLevels) return MakePlain(StagesOf(material), material.createFlags, material.sortOrder);
        if (Key() == kMdlLookTranslucent) return MakeTranslucent(material);
        if (Key() == kMdlLookOnlyAlpha) return MakeOnlyAlpha(material);
        return MakeSolid(material);
    }

    HGrMaterial MakeSolid(const MdlMaterial& material) {
        MdlStages stages = StagesOf(material);
        // Translucent and glowing materials keep their own look.
        const bool takesEffect = HasEffect() && material.sortOrder != kGrSortTranslucent && stages[0].op != kGrBlendAdd;
        if (takesEffect) {
            if (!m_effect) {
                LogPrintf(kLogNotice, "no effect found for 0x%x", Key());
                return MakeMissing();
            }
            for (const GrMaterialStage& stage : m_effect->stages)
                if (stages.size() < kMdlMostStages) stages.push_back(stage);
            m_set.projectsTexture |= m_effect->projectsOntoModel;
            m_set.showsEffectColor |= m_effect->colorsModel;
        }
        const uint32_t flags = FlagsOf(material);
        const bool takesModelColor = takesEffect && m_effect->colorsModel;
        if (material.layering)
            if (HGrMaterial layered = MdlMakeLayered(stages, flags, material.sortOrder, takesModelColor))
                return layered;
        return MakePlain(std::move(stages), flags, material.sortOrder);
    }

    HGrMaterial MakeTranslucent(const MdlMaterial& material) {
        const HGrMaterial made =
            MdlMakeTranslucent(StagesOf(material), FlagsOf(material), material.sortOrder, material.layering);
        return made ? made : MakeSolid(material);
    }

    // Shows only alpha, which is how much the material covers.
    HGrMaterial MakeOnlyAlpha(const MdlMaterial& material) {
        const uint32_t flags = FlagsOf(material) | kGrMaterialOnlyAlpha;
        MdlStages stages = StagesOf(material);
        stages.push_back({.texture = MdlFallbackTexture(MdlFallback::kClear),
                          .op = kMdlReplaceWhereAlphaHigh,
                          .coordSet = kGrStageCoordsFromPosition});
        if (material.layering)
            if (HGrMaterial layered = MdlMakeLayered(stages, flags, material.sortOrder)) return layered;
        if (stages[0].op == kGrBlendReplace) {  // covers everything, whatever the textures show
            stages.resize(1);
            stages[0].texture = MdlFallbackTexture(MdlFallback::kWhite);
        }
        return MakePlain(std::move(stages), flags, kGrSortByMaterial);
    }

    // Makes a material from its file, or from what an effect puts in the file's place.
    MdlMaterialSet::Item Make(const MdlShaderMaterial& material) {
        const std::u16string file = MdlPathFrom(m_geometry.name, m_geometry.materialNames[material.file]);
        if (Key() == kMdlLookFlat) return {.material = MdlMakeBuiltIn(MdlBuiltIn::kFlat)};
        if (Key() == kMdlLookPlain || Key() == kMdlLookMipLevels || m_effects.IsEmpty()) return MakeOwn(material, file);
        if (m_effect) m_set.showsEffectColor |= m_effect->colorsModel;
        const std::optional<MdlReplacementMaterial> replacement = m_effects.FindMaterial(Key(), file, m_geometry.name);
        return replacement ? MakeReplaced(material, *replacement) : MdlMaterialSet::Item{.material = MakeMissing()};
    }

    MdlMaterialSet::Item MakeOwn(const MdlShaderMaterial& material, const std::u16string& file) {
        std::vector<HGrTexture> textures;
        for (const MdlStage& stage : material.stages) textures.push_back(TextureOf(stage));
        std::vector<uint32_t> constants(material.endConstant - material.firstConstant);
        std::iota(constants.begin(), constants.end(), material.firstConstant);
        return {.material = MakeFromFile(material, file, textures), .animatedConstants = std::move(constants)};
    }

    MdlMaterialSet::Item MakeReplaced(const MdlShaderMaterial& material, const MdlReplacementMaterial& effect) {
        std::vector<HGrTexture> textures;
        for (const auto& [texture, number] : effect.textures) {
            if (!texture && number >= material.stages.size()) return {.material = MakeMissing()};
            textures.push_back(texture ? texture : MdlTextureOf(m_model, material.stages[number]));
        }
        std::vector<uint32_t> constants;
        for (uint32_t constant : effect.animatedConstants)
            if (constant < m_geometry.constants.size() - material.firstConstant)
                constants.push_back(material.firstConstant + constant);
        return {.material = MakeFromFile(material, effect.file, textures),
                .animatedConstants = std::move(constants),
                .fixedConstants = effect.fixedConstants};
    }

    HGrMaterial MakeFromFile(const MdlShaderMaterial& material, const std::u16string& file,
                             const std::vector<HGrTexture>& textures) {
        std::vector<uint32_t> transforms;
        for (const MdlMaterialTransform& transform : material.transforms) transforms.push_back(transform.transform);
        const bool isBright = MdlGetMaterialVariant();
        const uint32_t flags = FlagsOf(material) | (isBright ? 0 : uint32_t(kGrMaterialHalfLight));
        HGrMaterial made = GrMaterialCreateFromFile(file.c_str(), textures, transforms, flags);
        if (GrMaterialIsValid(made)) return made;
        LogPrintf(kLogProblem, "Model: '%s' can't use material '%s'", FileNameForLog(m_geometry.name.c_str()).c_str(),
                  FileNameForLog(file.c_str()).c_str());
        HandleClose(made);
        return MakeMissing();
    }

    const CIModel& m_model;
    const ModelFileGeometry& m_geometry;
    MdlMaterialSet& m_set;
    const MdlEffectsFile& m_effects;
    std::optional<MdlMaterialEffect> m_effect;
};

}  // namespace

HGrMaterial MdlMakeBuiltIn(MdlBuiltIn material) {
    constexpr GrArgb kWhite = 0xFFFFFFFF;
    static constexpr struct {
        GrArgb color;
        uint32_t op = kGrBlendReplace, stageFlags = 0, flags = kGrMaterialTwoSided;
    } kMaterials[] = {
        // In the order of MdlBuiltIn, which begins with kMissing, kFlat and kWires. kMissing replaces materials that
        // can't be made.
        {kWhite, kGrBlendReplace, kGrStageWireframe | kMdlStageIsLit | kGrStageAlphaFromLight},
        {kWhite, kGrBlendByAlpha, kGrStageModulates | kGrStageColorFromTint | kGrStageAlphaFromTint, 0},
        {kWhite, kGrBlendReplace, kGrStageWireframe},
        {kWhite},
        {0xFFFF0000},
        {0xFF00FF00},
        {0x60FF0000, kGrBlendByAlpha},
        {0x6000FF00, kGrBlendByAlpha},
        {0x600000FF, kGrBlendByAlpha},
    };
    const auto& [color, op, stageFlags, flags] = kMaterials[uint32_t(material)];
    const Owned texture(color == kWhite ? HandleDuplicate(MdlFallbackTexture(MdlFallback::kWhite))
                                        : GrTextureCreateSolid(color));
    return MakePlain({{texture, op, stageFlags}}, flags, kGrSortByMaterial);
}

void MdlMakeMaterials(const CIModel& model, MdlMaterialSet& set) { Maker(model, set).MakeAll(); }
