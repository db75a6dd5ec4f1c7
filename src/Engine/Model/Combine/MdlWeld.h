// Joins the meshes of each group. Vertices with the same seam key get the same position, normal and bones in all
// groups, so that no gap opens when the body moves. Within a group, such vertices become a single one if their texture
// coordinates match, too.
#pragma once

#include <array>
#include <map>
#include <unordered_map>

#include "Engine/Model/Combine/MdlCombineGroup.h"

class MdlWelder {
public:
    // `usedBones` must already mark the bones that cloth and effects need. The constructor also marks the bones that
    // the meshes need.
    MdlWelder(std::span<const MdlCombineGroup> groups, std::vector<bool>& usedBones);

    // Returns the joined mesh of a group, which must have meshes.
    MdlMesh Finish(size_t group, std::span<const uint32_t> slotOfBone, MdlMemory& memory) const;

private:
    using Bones = std::vector<uint32_t>;  // in ascending order
    struct CopyVertex {
        const uint8_t* source;
        const uint8_t* positionFrom;  // the vertex whose position and normal are used
        uint32_t boneGroup;
    };
    struct Part {
        uint32_t FindOrAdd(const Bones& bones);  // returns their index in `boneGroups`

        std::map<Bones, uint32_t> numbers;  // index in `boneGroups`
        std::vector<Bones> boneGroups;
        std::vector<CopyVertex> vertices;
        // For each mesh, the indices that its vertices have in `vertices`.
        std::vector<std::vector<uint32_t>> remaps;
    };
    struct SeamVertex {
        const uint8_t* first;  // gives its position and normal to all vertices with the same seam key
        Bones bones = {};      // the bones of all vertices with the same seam key, unsorted
        // Where the copies of the vertex are: the index of the part, and the index in the part's `vertices`.
        std::vector<std::pair<uint32_t, uint32_t>> copies = {};
    };

    void AddMesh(uint32_t partIndex, const MdlMesh& mesh);
    uint32_t AddSeamVertex(uint32_t partIndex, GrFvf format, const MdlSeam& fileSeam, CopyVertex vertex);
    void DropUnusedBones(const SeamVertex& seam);

    std::span<const MdlCombineGroup> m_groups;
    std::vector<bool>& m_usedBones;
    std::vector<Part> m_parts;  // in the order of the groups
    std::vector<SeamVertex> m_seams;
    std::unordered_map<uint64_t, size_t> m_seamsByKey;
};
