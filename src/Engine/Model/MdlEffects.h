// The effects file says how models look under an effect, for example when they are frozen or about to fade. An effect
// adds stages to the materials of a model, and replaces its material files with others.
//
// The file stays in memory as it is, and each request is looked up in it. Invalid entries count as missing.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Engine/Graphics/GrMaterial.h"

constexpr size_t kMdlMostStages = 16;  // per material, including those of effects
struct MdlMaterialEffect {
    bool colorsModel;        // the model takes its colour from ModelParam::kEffectColor
    bool projectsOntoModel;  // its textures are projected onto the model from the camera
    std::vector<GrMaterialStage> stages;
};

// What an effect uses in place of a material file.
struct MdlReplacementMaterial {
    std::u16string file;
    struct Texture {
        HGrTexture texture;  // null: texture `number` of the replaced material
        uint32_t number;
    };
    std::vector<Texture> textures;
    struct Constant {
        uint32_t constant;
        Vec4 value;
    };
    std::vector<Constant> fixedConstants;
    std::vector<uint32_t> animatedConstants;  // counted from the first constant of the replaced material
};

class MdlEffectWords;

class MdlEffectsFile {
public:
    void ModelEffectsInitialize(const char16_t* fileName);
    void Clear();
    bool IsEmpty() const { return m_file.empty(); }

    // `projectionTransformSlot` is the slot of the texture transform for effects that project their textures.
    std::optional<MdlMaterialEffect> FindEffect(uint32_t id, uint32_t projectionTransformSlot) const;
    // Returns nothing, and logs why, if the effect has no material for this file.
    std::optional<MdlReplacementMaterial> FindMaterial(uint32_t effectId, const std::u16string& replacedFile,
                                                       const std::u16string& modelFile = {}) const;

private:
    bool Read(const char16_t* fileName);
    std::optional<MdlReplacementMaterial> ReadMaterial(MdlEffectWords& words, uint32_t effect, uint32_t file) const;
    bool UsesFileIds() const;  // its files are named by numbers, not by paths
    std::u16string FileAt(MdlEffectWords& words, size_t offset) const;

    std::vector<uint8_t> m_file;
    std::vector<HGrTexture> m_textures, m_colors;
};

// There are two effects files: one for models in the archive, and one for models that are named by paths.
const MdlEffectsFile& MdlGetArchiveEffects();
const MdlEffectsFile& MdlGetLocalEffects();
