// The materials of models that look alike, one for each material of their file.
#pragma once

#include <array>

#include "Engine/Model/MdlEffects.h"
#include "Engine/Model/MdlRec.h"

// What a set of materials shows: one of these, or the ids of up to four effects, one per byte. The lowest byte has the
// largest id. So the effect ids 1 and 2 stand for kMdlLookTranslucent and kMdlLookOnlyAlpha.
enum MdlLookKey : uint32_t {
    kMdlLookPlain = 0,
    kMdlLookTranslucent = 1,
    kMdlLookOnlyAlpha = 2,
    kMdlLookFlat = 0xFFFFFFFE,       // ModelMaterialMode::kPartCount
    kMdlLookMipLevels = 0xFFFFFFFF,  // ModelMaterialMode::kMipLevels
};
struct MdlLook {
    uint32_t key;
    uint32_t flags;  // GrMaterialFlags of all its materials
    // The textures in the model's slots, to be compared by address. The materials keep those that they show, so no
    // other texture can get the same address.
    std::array<const HandleObject*, kModelTextureSlots> textures;
    bool operator==(const MdlLook&) const = default;
};

struct MdlMaterialSet {
    struct Item {
        HGrMaterial material;
        std::vector<uint32_t> animatedConstants;  // indices in ModelFileGeometry::constants
        std::vector<MdlReplacementMaterial::Constant> fixedConstants;
    };

    explicit MdlMaterialSet(const MdlLook& itsLook) : look(itsLook) {}
    MdlMaterialSet(const MdlMaterialSet&) = delete;
    ~MdlMaterialSet() {
        for (const Item& item : items) HandleClose(item.material);
    }

    const MdlLook look;
    std::vector<Item> items;
    // What the effects require of the model.
    bool showsEffectColor = false;
    bool projectsTexture = false;
};

void MdlMakeMaterials(const CIModel& model, MdlMaterialSet& set);

// Textures for the stages of materials.
void MdlLoadTextures(CIModel& model);
HGrTexture MdlTextureOf(const CIModel& model, const MdlStage& stage);
// Textures of a single colour, for stages that have no other.
enum class MdlFallback : uint32_t { kMissing, kClear, kWhite };
HGrTexture MdlFallbackTexture(MdlFallback fallback);
void MdlCloseFallbackTextures();
HGrTexture MdlCreatePlaceholderTexture(uint32_t flags);  // white, for a picture that can't be read
HGrTexture MdlMipLevelTextureOf(const CIModel& model, const MdlStage& stage);  // each level in its own colour

// Materials that come from no file. The caller closes the handle.
enum class MdlBuiltIn : uint32_t { kMissing, kFlat, kWires, kWhite, kRed, kGreen, kClearRed, kClearGreen, kClearBlue };
HGrMaterial MdlMakeBuiltIn(MdlBuiltIn material);
