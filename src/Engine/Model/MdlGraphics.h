// What all models of a file share on the side of the graphics layer.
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
        for (const Slot& slot : slots) {
            HandleCloseSafe(slot.texture);
            HandleCloseSafe(slot.mask);
        }
    }

    std::vector<HGrGeoset> levels[3];  // a geoset for each mesh

    std::vector<HGrTexture> textures;  // by name. Null: it is only used in slots
    struct Slot {
        HGrTexture texture, mask;
    } slots[kModelTextureSlots] = {};                 // what models show that have no texture of their own there
    std::vector<Owned<HGrTexture>> mipLevelTextures;  // by name, for developers
    std::vector<std::weak_ptr<const MdlMaterialSet>> materialSets;
};
bool MdlMakeGraphics(const ModelFiles& files);  // with the first model. False: they are there
