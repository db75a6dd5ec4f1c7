// The first step of combining: the elements of all pieces, sorted by what they look like.
#pragma once

#include <optional>
#include <variant>

#include "Engine/Model/Combine/MdlCombine.h"

// What has the same material and is switched by the same visibility track. Its meshes become one.
struct MdlCombineGroup {
    struct Look {
        std::variant<MdlMaterial, MdlShaderMaterial> material;  // it names its files by their combined places
        std::vector<MdlConstant> constants;
        uint32_t elementList;  // counted from 1; 0: none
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
    // Without `slots`, all of them count as filled.
    MdlGathering(const ModelFileAnim& skeleton, std::optional<MdlFilledSlots> slots)
        : m_skeleton(&skeleton), m_slots(slots.value_or(MdlFilledSlots().set())) {}

    bool Add(const ModelFileGeometry& piece);  // all of it, or nothing

    std::vector<MdlCombineGroup> groups;
    std::vector<std::u16string> textureNames, materialNames;

private:
    bool Take(const ModelFileGeometry& piece);
    MdlCombineGroup* FindGroup(const ModelFileGeometry& piece, MdlElement element, uint32_t material);
    void NameTextures(const ModelFileGeometry& piece, MdlMaterialBase& material);

    const ModelFileAnim* m_skeleton;
    MdlFilledSlots m_slots;
    std::optional<uint32_t> m_slotTextures[kModelTextureSlots];
};
