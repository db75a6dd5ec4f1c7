// The materials of models that look alike, one for each material of their file.
#pragma once

#include <array>

#include "Engine/Model/MdlEffects.h"
#include "Engine/Model/MdlRec.h"

enum MdlLookKey : uint32_t {  // or the ids of effects, a byte each, the largest in the lowest
    kMdlLookPlain = 0,
    kMdlLookTranslucent = 1,
    kMdlLookOnlyAlpha = 2,
    kMdlLookFlat = 0xFFFFFFFE,  // for developers
    kMdlLookMipLevels = 0xFFFFFFFF,
};
struct MdlLook {
    uint32_t key;
    uint32_t flags;  // GrMaterialFlags of all its materials
    // Of the slots. Materials that show one keep it, so another texture is never taken for it.
    std::array<const HandleObject*, kModelTextureSlots> textures;
    bool operator==(const MdlLook&) const = default;
};

struct MdlMaterialSet {
    struct Item {
        HGrMaterial material;
        std::vector<uint32_t> constants;  // places in the geometry's table
        std::vector<MdlEffectMaterial::Constant> fixedConstants;
    };

    explicit MdlMaterialSet(const MdlLook& itsLook) : look(itsLook) {}
    MdlMaterialSet(const MdlMaterialSet&) = delete;
    ~MdlMaterialSet() {
        for (const Item& item : items) HandleClose(item.material);
    }

    const MdlLook look;
    std::vector<Item> items;
    // What an effect asks of the model.
    bool isOpaqueAlways = false;
    bool projectsTexture = false;
};

void MdlMakeMaterials(const CIModel& model, MdlMaterialSet& set);

// What the stages show.
void MdlLoadTextures(CIModel& model);
HGrTexture MdlTextureOf(const CIModel& model, const MdlStage& stage);
enum class MdlSpare : uint32_t { kMissing, kClear, kWhite };
HGrTexture MdlSpareTexture(MdlSpare spare);
void MdlCloseSpareTextures();
HGrTexture MdlCreatePlaceholderTexture(uint32_t flags);  // white, for a picture that can't be read
HGrTexture MdlMipLevelTextureOf(const CIModel& model, const MdlStage& stage);  // each level in a colour of its own

// Materials of the program itself. The handle is the caller's.
enum class MdlBuiltIn : uint32_t { kMissing, kFlat, kWires, kWhite, kRed, kGreen, kClearRed, kClearGreen, kClearBlue };
HGrMaterial MdlMakeBuiltIn(MdlBuiltIn material);
