#include <numeric>

#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Model/MdlMaterial.h"
#include "Engine/Model/MdlMaterialSet.h"

namespace {

class Maker {
public:
    Maker(const CIModel& model, MdlMaterialSet& set) : m_model(model), m_set(set) {}

    void MakeAll() {
        const ModelFileGeometry& geometry = *m_model.geometry;
        for (const MdlMaterial& material : geometry.materials)
            m_set.items.push_back({MakePlain(StagesOf(material), FlagsOf(material), material.sortOrder)});
        for (const MdlShaderMaterial& material : geometry.shaderMaterials) {
            std::vector<uint32_t> constants(material.endConstant - material.firstConstant);
            std::iota(constants.begin(), constants.end(), material.firstConstant);
            m_set.items.push_back({MakeFromFile(material), std::move(constants)});
        }
    }

private:
    uint32_t FlagsOf(const MdlMaterialBase& material) const { return material.createFlags | m_set.look.flags; }

    std::vector<GrMaterialStage> StagesOf(const MdlMaterial& material) const {
        std::vector<GrMaterialStage> stages;
        for (const MdlStage& stage : material.stages)
            stages.push_back(
                {MdlTextureOf(m_model, stage), stage.op, stage.flags, stage.coordSet, int32_t(stage.transform)});
        return stages;
    }

    static HGrMaterial MakePlain(std::vector<GrMaterialStage> stages, uint32_t flags, uint32_t sortOrder) {
        constexpr uint32_t kLit = 0x2 | kGrStageColorFromB, kTwice = 0x4;
        if (MdlGetMaterialVariant()) {
            flags |= kGrMaterialHalfColors;
            for (GrMaterialStage& stage : stages)
                if ((stage.flags & kLit) == kLit) stage.flags = (stage.flags & ~kGrStageSelector) | kTwice;
        }
        return GrMaterialCreate(stages, flags, sortOrder);
    }

    HGrMaterial MakeFromFile(const MdlShaderMaterial& material) const {
        constexpr uint32_t kHalfColors = 0x4000;
        const ModelFileGeometry& geometry = *m_model.geometry;
        std::vector<HGrTexture> textures;
        for (const MdlStage& stage : material.stages) textures.push_back(MdlTextureOf(m_model, stage));
        std::vector<uint32_t> transforms;
        for (const MdlFileTransform& transform : material.transforms) transforms.push_back(transform.transform);
        return GrMaterialCreateFromFile(MdlPathFrom(geometry.name, geometry.materialNames[material.file]).c_str(),
                                        textures, transforms,
                                        FlagsOf(material) | (MdlGetMaterialVariant() ? 0 : kHalfColors));
    }

    const CIModel& m_model;
    MdlMaterialSet& m_set;
};

}  // namespace

void MdlMakeMaterials(const CIModel& model, MdlMaterialSet& set) { Maker(model, set).MakeAll(); }
