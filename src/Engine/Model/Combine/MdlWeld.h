// The meshes of each group as one. Vertices with the same seam key get one place, one normal and the same bones, in all
// groups, so that no crack opens when they move; within a group they are one vertex where their textures meet, too.
#pragma once

#include <array>
#include <map>
#include <unordered_map>

#include "Engine/Model/Combine/MdlCombineGroup.h"

class MdlWelder {
public:
    // `isSkinning` has the bones that are needed for other reasons, and gets those that the meshes need.
    MdlWelder(std::span<const MdlCombineGroup> groups, std::vector<bool>& isSkinning);

    // Of a group that has meshes. `slots` tells the transform slot of each of those bones.
    MdlMesh Finish(size_t group, std::span<const uint32_t> slots, MdlMemory& memory) const;

private:
    using Bones = std::vector<uint32_t>;  // in their order
    struct CopyVertex {
        const uint8_t* source;
        const uint8_t* place;  // the vertex whose position and normal it takes
        uint32_t boneGroup;
    };
    struct Part {
        uint32_t NumberOf(const Bones& bones);

        std::map<Bones, uint32_t> numbers;
        std::vector<Bones> boneGroups;
        std::vector<CopyVertex> vertices;
        std::vector<std::vector<uint32_t>> remaps;  // for each mesh, where each of its vertices is among them
    };
    struct SeamVertex {
        const uint8_t* first;
        Bones bones = {};                                        // of all that have its key, as they were met
        std::vector<std::pair<uint32_t, uint32_t>> copies = {};  // their parts, and their places there
    };

    void AddMesh(uint32_t part, const MdlMesh& mesh);
    uint32_t AddSeamVertex(uint32_t part, GrFvf format, const MdlSeam& seam, CopyVertex vertex);
    void ChooseBones(const SeamVertex& seam);

    std::span<const MdlCombineGroup> m_groups;
    std::vector<bool>& m_isSkinning;
    std::vector<Part> m_parts;  // as the groups
    std::vector<SeamVertex> m_seams;
    std::unordered_map<uint64_t, size_t> m_seamsByKey;
};
