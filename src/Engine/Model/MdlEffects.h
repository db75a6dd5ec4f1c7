// The effects file: how models look under an effect, as when they are frozen or about to fade. An effect adds stages to
// the materials of a model, and puts other files in the place of its material files.
//
// The file stays as it is in memory, and what is asked for is looked up in it. What breaks its rules isn't found.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Engine/Graphics/GrMaterial.h"

constexpr size_t kMdlMostStages = 16;  // of a material, with those of effects
struct MdlEffect {
    bool blends;    // the model gets its colour from the effect's parameter
    bool projects;  // its stages lie on the model as seen from the camera
    std::vector<GrMaterialStage> stages;
};

// What stands in for a material file.
struct MdlEffectMaterial {
    std::u16string file;
    struct Texture {
        HGrTexture texture;  // null: that of the replaced material with this number
        uint32_t number;
    };
    std::vector<Texture> textures;
    struct Constant {
        uint32_t constant;
        Vec4 value;
    };
    std::vector<Constant> constants;
    std::vector<uint32_t> animated;  // constants of the model, counted from the replaced material's first
};

class MdlEffectWords;

class MdlEffects {
public:
    void ModelEffectsInitialize(const char16_t* fileName);
    void Clear();
    bool IsEmpty() const { return m_file.empty(); }

    std::optional<MdlEffect> FindEffect(uint32_t id, uint32_t transform) const;
    // The log tells why there is none.
    std::optional<MdlEffectMaterial> FindMaterial(uint32_t id, const std::u16string& replacedFile,
                                                  const std::u16string& modelFile = {}) const;

private:
    bool Read(const char16_t* fileName);
    std::optional<MdlEffectMaterial> ReadMaterial(MdlEffectWords& words, uint32_t effect, uint32_t file) const;
    bool HasNumbers() const;  // not paths, for its files
    std::u16string FileAt(MdlEffectWords& words, size_t place) const;

    std::vector<uint8_t> m_file;
    std::vector<HGrTexture> m_textures, m_colors;
};

// One for models of the archive, and one for those that are named by paths.
const MdlEffects& MdlGetEffects(bool isLocal);
