#include "Engine/Model/Combine/MdlWeld.h"

#include <algorithm>
#include <cstring>
#include <numeric>

#include "Base/rtl/Log.h"
#include "Engine/Model/Format/MdlVertex.h"

namespace {

struct VertexHead {  // the fields at the start of each vertex
    Vec3 position;
    uint32_t group;
    Vec3 normal;
};
VertexHead HeadOf(const uint8_t* vertex) {
    VertexHead head;
    std::memcpy(&head, vertex, sizeof head);
    return head;
}

}  // namespace

uint32_t MdlWelder::Part::FindOrAdd(const Bones& bones) {
    const auto [known, isNew] = numbers.try_emplace(bones, uint32_t(boneGroups.size()));
    if (isNew) boneGroups.push_back(bones);
    return known->second;
}

MdlWelder::MdlWelder(std::span<const MdlCombineGroup> groups, std::vector<bool>& usedBones)
    : m_groups(groups), m_usedBones(usedBones), m_parts(groups.size()) {
    for (uint32_t part = 0; part < groups.size(); ++part) {
        size_t most = 0;
        for (const MdlMesh* mesh : groups[part].meshes) most += mesh->vertexCount;
        m_parts[part].vertices.reserve(most);
        for (const MdlMesh* mesh : groups[part].meshes) AddMesh(part, *mesh);
    }
    for (const SeamVertex& seam : m_seams) DropUnusedBones(seam);
}

void MdlWelder::AddMesh(uint32_t partIndex, const MdlMesh& mesh) {
    Part& part = m_parts[partIndex];
    std::vector<uint32_t> boneGroups;
    for (auto slot = mesh.groups.slots.begin(); uint32_t count : mesh.groups.slotCounts) {
        Bones bones(slot, slot + count);
        slot += count;
        std::ranges::sort(bones);
        boneGroups.push_back(part.FindOrAdd(bones));
    }
    std::vector<uint32_t>& remap = part.remaps.emplace_back();
    remap.reserve(mesh.vertexCount);
    const size_t size = GetFvfVertexSize(mesh.format);
    auto seam = mesh.seams.begin();
    for (uint32_t i = 0; i < mesh.vertexCount; ++i) {
        const uint8_t* source = &mesh.vertices[i * size];
        const CopyVertex vertex = {source, source, boneGroups[HeadOf(source).group]};
        if (seam != mesh.seams.end() && seam->vertex == i) {
            remap.push_back(AddSeamVertex(partIndex, mesh.format, *seam, vertex));
            ++seam;
            continue;
        }
        for (uint32_t bone : part.boneGroups[vertex.boneGroup]) m_usedBones[bone] = true;
        remap.push_back(uint32_t(part.vertices.size()));
        part.vertices.push_back(vertex);
    }
}

uint32_t MdlWelder::AddSeamVertex(uint32_t partIndex, GrFvf format, const MdlSeam& fileSeam, CopyVertex vertex) {
    Part& part = m_parts[partIndex];
    const uint64_t key = uint64_t(fileSeam.key[0]) << 32 | fileSeam.key[1];
    const auto [known, isNew] = m_seamsByKey.try_emplace(key, m_seams.size());
    if (isNew) m_seams.push_back({vertex.source});
    SeamVertex& seam = m_seams[known->second];
    for (uint32_t bone : part.boneGroups[vertex.boneGroup])
        if (!std::ranges::count(seam.bones, bone)) seam.bones.push_back(bone);
    for (const auto& [itsPart, index] : seam.copies)
        if (itsPart == partIndex && MdlVertexHasSameTexture(format, part.vertices[index].source, vertex.source))
            return index;
    vertex.positionFrom = seam.first;
    seam.copies.emplace_back(partIndex, uint32_t(part.vertices.size()));
    part.vertices.push_back(vertex);
    return seam.copies.back().second;
}

// A seam vertex keeps only those of its bones that something else needs, too. If there are none, each copy of the
// vertex keeps its own bones.
void MdlWelder::DropUnusedBones(const SeamVertex& seam) {
    constexpr size_t kMost = 4;  // bones that a vertex can follow
    Bones bones = seam.bones;
    std::erase_if(bones, [&](uint32_t bone) { return !m_usedBones[bone]; });
    if (bones.empty()) {
        for (uint32_t bone : seam.bones) m_usedBones[bone] = true;
        return;
    }
    if (bones.size() > kMost) {
        LogPrintf(kLogProblem, "too many seam groups for combine");
        bones.resize(kMost);
    }
    std::ranges::sort(bones);
    for (const auto& [part, index] : seam.copies)
        m_parts[part].vertices[index].boneGroup = m_parts[part].FindOrAdd(bones);
}

MdlMesh MdlWelder::Finish(size_t group, std::span<const uint32_t> slotOfBone, MdlMemory& memory) const {
    const Part& part = m_parts[group];
    const std::vector<const MdlMesh*>& sources = m_groups[group].meshes;
    MdlMesh mesh = {.format = sources[0]->format, .vertexCount = uint32_t(part.vertices.size())};
    const size_t size = GetFvfVertexSize(mesh.format);

    // The graphics layer needs the vertices sorted by bone group.
    std::vector<uint32_t> order(mesh.vertexCount), newIndices(mesh.vertexCount), slotCounts, slots;
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](uint32_t vertex) { return part.vertices[vertex].boneGroup; });
    const std::span<uint8_t> vertices = memory.Make<uint8_t>(order.size() * size);
    for (uint32_t newIndex = 0; newIndex < order.size(); ++newIndex) {
        const CopyVertex& vertex = part.vertices[order[newIndex]];
        const bool isNewGroup = newIndex == 0 || vertex.boneGroup != part.vertices[order[newIndex - 1]].boneGroup;
        if (isNewGroup) {
            slotCounts.push_back(uint32_t(part.boneGroups[vertex.boneGroup].size()));
            for (uint32_t bone : part.boneGroups[vertex.boneGroup]) slots.push_back(slotOfBone[bone]);
        }
        VertexHead head = HeadOf(vertex.positionFrom);
        head.group = uint32_t(slotCounts.size() - 1);
        std::memcpy(&vertices[newIndex * size], vertex.source, size);
        std::memcpy(&vertices[newIndex * size], &head, sizeof head);
        newIndices[order[newIndex]] = newIndex;
    }
    mesh.vertices = vertices;
    mesh.groups = {memory.Copy(slotCounts), memory.Copy(slots)};

    for (size_t level = 0; level < std::size(mesh.levels); ++level) {
        size_t count = 0;
        for (const MdlMesh* source : sources) count += source->levels[level].size();
        const std::span<uint16_t> indices = memory.Make<uint16_t>(count);
        auto next = indices.begin();
        for (size_t i = 0; i < sources.size(); ++i)
            for (uint16_t index : sources[i]->levels[level]) *next++ = uint16_t(newIndices[part.remaps[i][index]]);
        mesh.levels[level] = indices;
    }
    return mesh;
}
