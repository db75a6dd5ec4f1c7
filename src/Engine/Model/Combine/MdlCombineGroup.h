// The first step of combining: sorts the parts of all pieces (meshes, cloth and particle clouds) into groups that look
// the same.
#pragma once

#include <optional>
#include <variant>

#include "Engine/Model/Combine/MdlCombine.h"

// Parts that have the same material and are switched by the same visibility track. Their meshes become one.
struct MdlCombineGroup {
    struct Look {
        // Refers to textures and material files by their indices in MdlGathering's lists.
        std::variant<MdlMaterial, MdlShaderMaterial> material;
        std::vector<MdlConstant> constants;
        uint32_t visibilityList;  // counted from 1; 0: none
        bool operator==(const Look&) const = default;
    } look;

    std::vector<const MdlMesh*> meshes = {};
    std::vector<const MdlCloth*> cloth = {};
    struct Cloud {
        const MdlCloud* cloud;
        std::vector<MdlEmitter> emitters;
    };
    std::vector<Cloud> clouds = {};
};

class MdlGathering {
public:
    // `filledSlots` says in which slots the model has a texture. Without it, all slots count as filled.
    MdlGathering(const ModelFileAnim& skeleton, std::optional<MdlFilledSlots> filledSlots)
        : m_skeleton(&skeleton), m_filledSlots(filledSlots.value_or(MdlFilledSlots().set())) {}

    bool Add(const ModelFileGeometry& piece);  // returns false, and adds nothing, if the piece doesn't fit

    std::vector<MdlCombineGroup> groups;
    std::vector<std::u16string> textureNames, materialNames;

private:
    bool AddParts(const ModelFileGeometry& piece);
    MdlCombineGroup* GroupIfTextured(const ModelFileGeometry& piece, MdlSwitchable part, uint32_t material);
    void RemapTextures(const ModelFileGeometry& piece, MdlMaterialBase& material);

    const ModelFileAnim* m_skeleton;
    MdlFilledSlots m_filledSlots;
    std::optional<uint32_t> m_slotTextures[kModelTextureSlots];
};
