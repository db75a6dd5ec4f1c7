// Graphics objects that all models of a file share.
#pragma once

#include <memory>
#include <vector>

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrTypes.h"
#include "Engine/Model/Model.h"

struct MdlMaterialSet;
struct ModelFiles;

struct MdlGraphics {
    MdlGraphics() = default;
    MdlGraphics(const MdlGraphics&) = delete;
    ~MdlGraphics() {
        for (const std::vector<HGrGeoset>& level : levels)
            for (HGrGeoset mesh : level) HandleClose(mesh);
        for (HGrTexture texture : textures) HandleCloseSafe(texture);
        for (const Slot& slot : textureSlots) {
            HandleCloseSafe(slot.texture);
            HandleCloseSafe(slot.mask);
        }
    }

    std::vector<HGrGeoset> levels[3];  // for each level of detail, a geoset for each mesh

    std::vector<HGrTexture> textures;  // in the order of textureNames; null for those that only slots use
    struct Slot {
        HGrTexture texture, mask;
    } textureSlots[kModelTextureSlots] = {};          // the file's textures, for models without their own
    std::vector<Owned<HGrTexture>> mipLevelTextures;  // in the order of textureNames, for ModelMaterialMode::kMipLevels
    std::vector<std::weak_ptr<const MdlMaterialSet>> materialSets;
};
// Creates the graphics objects for the first model of a file.
void MdlMakeGraphicsIfMissing(const ModelFiles& files);
