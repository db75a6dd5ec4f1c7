#include "Engine/Model/Combine/MdlCombine.h"

#include <algorithm>
#include <numeric>

#include "Base/rtl/Log.h"
#include "Engine/Archive/File.h"
#include "Engine/Model/Combine/MdlWeld.h"

namespace {

constexpr uint32_t kMostLinksOnBone = 30;  // below 31, the highest number that a bone's record can hold
constexpr uint32_t kMostBoneGroups = 256;

bool IsFit(const ModelFileAnim& skeleton) {
    return skeleton.flags & kMdlAnimCombines &&
           std::ranges::all_of(skeleton.linkPoints, [&](const MdlLinkPoint& point) {
               return point.bone < skeleton.bones.size() && point.visibilityList <= skeleton.visibilityTracks.size();
           });
}

class Combiner {
public:
    Combiner(ModelFileGeometry& combined, ModelFileAnim& skeleton, std::span<const MdlCombineGroup> groups)
        : m_combined(combined), m_skeleton(skeleton), m_groups(groups), m_usedBones(skeleton.bones.size()) {}

    // Returns false, without any changes, if a bone has too many link points.
    bool Combine() {
        if (!GatherLinks()) return false;
        MarkBonesOfEffects();
        const MdlWelder welder(m_groups, m_usedBones);
        NumberBones();
        m_combined.visibilityLists.resize(m_skeleton.visibilityTracks.size());
        const std::vector<uint32_t> materials = AddMaterials();
        for (size_t i = 0; i < m_groups.size(); ++i) {
            const MdlCombineGroup& group = m_groups[i];
            if (!group.meshes.empty()) AddMesh(group, materials[i], welder.Finish(i, m_slotOfBone, m_combined.memory));
            for (const MdlCloth* cloth : group.cloth) AddCloth(group, materials[i], *cloth);
            for (const MdlCombineGroup::Cloud& cloud : group.clouds) AddCloud(group, materials[i], cloud);
        }
        PlaceLinks();
        Prune(m_skeleton);
        for (const std::shared_ptr<ModelFileAnim>& merged : m_skeleton.mergedFiles) Prune(*merged);
        std::erase_if(m_skeleton.textureAnims, [&](const MdlTextureAnim& anim) { return !UsesTextureAnim(anim.id); });
        return true;
    }

private:
    bool GatherLinks();
    void MarkBonesOfEffects();
    void NumberBones();
    std::vector<uint32_t> AddMaterials();
    void AddMesh(const MdlCombineGroup& group, uint32_t material, MdlMesh mesh);
    void AddCloth(const MdlCombineGroup& group, uint32_t material, MdlCloth cloth);
    void AddCloud(const MdlCombineGroup& group, uint32_t material, const MdlCombineGroup::Cloud& from);
    void PlaceLinks();
    void Prune(ModelFileAnim& anim) const;
    bool UsesTextureAnim(uint32_t id) const;

    void AddToList(uint32_t list, MdlSwitchableKind kind, size_t index) {
        if (list) m_combined.visibilityLists[list - 1].push_back({kind, uint32_t(index)});
    }

    ModelFileGeometry& m_combined;
    ModelFileAnim& m_skeleton;
    const std::span<const MdlCombineGroup> m_groups;
    std::vector<MdlLinkPoint> m_links;  // link points of the skeleton, then one for each emitter

    // These four vectors have an element for each bone of the whole skeleton.
    std::vector<bool> m_usedBones;  // vertices or effects follow the bone
    std::vector<uint32_t> m_linkCounts;
    std::vector<uint32_t> m_newNumbers;  // new index, counted from 1; 0: the bone is removed
    std::vector<uint32_t> m_slotOfBone;
};

bool Combiner::GatherLinks() {
    // A model that shows only its own textures is a single item, to which nothing is attached.
    if (!(m_combined.flags & kMdlIgnoresFileTextures)) m_links = m_skeleton.linkPoints;
    for (const MdlCombineGroup& group : m_groups)
        for (const MdlCombineGroup::Cloud& cloud : group.clouds)
            for (const MdlEmitter& emitter : cloud.emitters)
                m_links.push_back({.position = emitter.place.position, .bone = emitter.place.bone});
    m_linkCounts.resize(m_skeleton.bones.size());
    for (const MdlLinkPoint& link : m_links)
        if (++m_linkCounts[link.bone] > kMostLinksOnBone) return false;
    return true;
}

// In the files of pieces, transform slots are bones of the skeleton.
void Combiner::MarkBonesOfEffects() {
    for (const MdlCombineGroup& group : m_groups) {
        for (const MdlCloth* cloth : group.cloth) {
            for (uint32_t bone : cloth->groups.slots) m_usedBones[bone] = true;
            for (const GrClothCollider& collider : cloth->colliders) m_usedBones[collider.bone] = true;
        }
        for (const MdlCombineGroup::Cloud& cloud : group.clouds)
            if (cloud.cloud->transformSlot != kMdlNoBone) m_usedBones[cloud.cloud->transformSlot] = true;
    }
}

// A bone stays if vertices or effects follow it, if something is attached to it, or if one of its child bones stays.
// Only bones that vertices or effects follow get a transform slot.
void Combiner::NumberBones() {
    const std::vector<MdlBone>& bones = m_skeleton.bones;
    std::vector<bool> stays = m_usedBones;
    for (size_t bone = bones.size(); bone--;) {  // backwards, so that children come before their parents
        if (m_linkCounts[bone]) stays[bone] = true;
        if (stays[bone] && bones[bone].parent) stays[bones[bone].parent - 1] = true;
    }
    uint32_t count = 0;
    for (size_t bone = 0; bone < bones.size(); ++bone) {
        m_newNumbers.push_back(stays[bone] ? ++count : 0);
        m_slotOfBone.push_back(m_usedBones[bone] ? m_combined.slotCount++ : kMdlNoBone);
    }
}

// Returns the number of each group's material.
std::vector<uint32_t> Combiner::AddMaterials() {
    auto isPlain = [](const MdlCombineGroup& group) {
        return std::holds_alternative<MdlMaterial>(group.look.material);
    };
    const auto plainCount = size_t(std::ranges::count_if(m_groups, isPlain));
    std::vector<MdlConstant>& constants = m_combined.constants;
    std::vector<uint32_t> numbers;
    for (const MdlCombineGroup& group : m_groups) {
        if (isPlain(group)) {
            numbers.push_back(uint32_t(m_combined.materials.size()));
            m_combined.materials.push_back(std::get<MdlMaterial>(group.look.material));
            continue;
        }
        numbers.push_back(uint32_t(plainCount + m_combined.shaderMaterials.size()));
        auto& material = m_combined.shaderMaterials.emplace_back(std::get<MdlShaderMaterial>(group.look.material));
        material.firstConstant = uint32_t(constants.size());
        constants.insert(constants.end(), group.look.constants.begin(), group.look.constants.end());
        material.endConstant = uint32_t(constants.size());
    }
    return numbers;
}

void Combiner::AddMesh(const MdlCombineGroup& group, uint32_t material, MdlMesh mesh) {
    if (mesh.groups.slotCounts.size() > kMostBoneGroups)  // the mesh is added nevertheless
        LogPrintf(kLogProblem, "Too many groups for '%s'", FileNameForLog(m_skeleton.name.c_str()).c_str());
    mesh.material = material;
    AddToList(group.look.visibilityList, MdlSwitchableKind::kMesh, m_combined.meshes.size());
    m_combined.meshes.push_back(mesh);
}

void Combiner::AddCloth(const MdlCombineGroup& group, uint32_t material, MdlCloth cloth) {
    std::vector<uint32_t> slots;
    for (uint32_t bone : cloth.groups.slots) slots.push_back(m_slotOfBone[bone]);
    std::vector<GrClothCollider> colliders(cloth.colliders.begin(), cloth.colliders.end());
    for (GrClothCollider& collider : colliders) collider.bone = m_slotOfBone[collider.bone];
    cloth.groups.slots = m_combined.memory.Copy(slots);
    cloth.colliders = m_combined.memory.Copy(colliders);
    cloth.material = material;
    AddToList(group.look.visibilityList, MdlSwitchableKind::kCloth, m_combined.cloth.size());
    m_combined.cloth.push_back(cloth);
}

void Combiner::AddCloud(const MdlCombineGroup& group, uint32_t material, const MdlCombineGroup::Cloud& from) {
    const auto number = uint32_t(m_combined.clouds.size());
    MdlCloud& cloud = m_combined.clouds.emplace_back(*from.cloud);
    cloud.material = material;
    if (cloud.transformSlot == kMdlNoBone)
        m_combined.flags |= kMdlHasFreeEffects;
    else
        cloud.transformSlot = m_slotOfBone[cloud.transformSlot];
    for (const MdlEmitter& emitter : from.emitters) m_combined.emitters.emplace_back(emitter).cloud = number;
    AddToList(group.look.visibilityList, MdlSwitchableKind::kCloud, number);
}

// Sorts the link points by bone, which is the order in which the pose visits them.
void Combiner::PlaceLinks() {
    std::vector<MdlEmitter>& emitters = m_combined.emitters;
    const size_t firstOfEmitters = m_links.size() - emitters.size();  // GatherLinks and AddCloud use the same order
    std::vector<uint32_t> order(m_links.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](uint32_t link) { return m_links[link].bone; });
    m_skeleton.linkPoints.clear();
    for (uint32_t link : order) {
        const auto index = uint32_t(m_skeleton.linkPoints.size());
        MdlLinkPoint& point = m_skeleton.linkPoints.emplace_back(m_links[link]);
        point.bone = m_newNumbers[point.bone] - 1;
        AddToList(point.visibilityList, MdlSwitchableKind::kLinkPoint, index);
        if (link >= firstOfEmitters) emitters[link - firstOfEmitters].place = {index, point.bone, point.position};
    }
    m_combined.SortEmittersByLinkPoint();
}

void Combiner::Prune(ModelFileAnim& anim) const {
    std::vector<MdlBone> kept;
    for (size_t i = 0; i < anim.bones.size(); ++i) {
        if (!m_newNumbers[i]) continue;
        MdlBone& bone = kept.emplace_back(anim.bones[i]);
        bone.flags &= kMdlBoneFacesView | kMdlBoneTurnsToView;  // the others don't apply to the new body
        if (!m_usedBones[i]) bone.flags |= kMdlBoneHasNoTransformSlot;
        if (bone.parent) bone.parent = m_newNumbers[bone.parent - 1];
        bone.linkPoints = m_linkCounts[i];
    }
    anim.bones = std::move(kept);
    for (MdlBoneSet& set : anim.boneSets) {
        std::erase_if(set.bones, [&](uint32_t bone) { return !m_newNumbers[bone]; });
        for (uint32_t& bone : set.bones) bone = m_newNumbers[bone] - 1;
    }
}

bool Combiner::UsesTextureAnim(uint32_t id) const {
    auto inStage = [&](const MdlMaterial& material) {
        return std::ranges::count(material.stages, id, &MdlStage::textureAnim);
    };
    auto inFile = [&](const MdlShaderMaterial& material) {
        return std::ranges::count(material.transforms, id, &MdlMaterialTransform::textureAnim);
    };
    return std::ranges::any_of(m_combined.materials, inStage) ||
           std::ranges::any_of(m_combined.shaderMaterials, inFile);
}

}  // namespace

std::shared_ptr<ModelFileAnim> MdlCopyAnim(const ModelFileAnim& anim) {
    auto copy = std::make_shared<ModelFileAnim>(anim);
    for (std::shared_ptr<ModelFileAnim>& merged : copy->mergedFiles) merged = std::make_shared<ModelFileAnim>(*merged);
    return copy;
}

std::vector<uint32_t> MdlCombineGeometry(ModelFileGeometry& combined, std::span<const ModelFileGeometry* const> pieces,
                                         ModelFileAnim& skeleton, MdlFilledSlots filledSlots) {
    EdCheck(!combined.HasAnythingToDraw());
    auto refuse = [&] {
        LogPrintf(kLogProblem, "Model: nothing can be combined on '%s'", FileNameForLog(skeleton.name.c_str()).c_str());
        return std::vector<uint32_t>(pieces.size());
    };
    if (!IsFit(skeleton)) return refuse();
    std::optional<MdlFilledSlots> slotsToCheck;
    if (combined.flags & kMdlIgnoresFileTextures) slotsToCheck = filledSlots;
    MdlGathering gathering(skeleton, slotsToCheck);
    std::vector<const ModelFileGeometry*> taken;
    std::vector<uint32_t> fileFlags;
    for (const ModelFileGeometry* piece : pieces) {
        const bool isTaken = gathering.Add(*piece);
        if (isTaken) taken.push_back(piece);
        fileFlags.push_back(isTaken ? piece->fileFlags : 0);
    }
    if (!Combiner(combined, skeleton, gathering.groups).Combine()) return refuse();

    combined.signature = skeleton.signature;
    combined.visibilitySignature = skeleton.visibilitySignature;
    combined.textureNames = std::move(gathering.textureNames);
    combined.materialNames = std::move(gathering.materialNames);
    for (const ModelFileGeometry* piece : taken) {
        combined.flags |= piece->flags & ~uint32_t(kMdlHasFreeEffects);  // AddCloud sets that one
        combined.fileFlags |= piece->fileFlags;
        // Cloth and clouds still point into the memory of their piece. Meshes have been copied.
        if (!piece->cloth.empty() || !piece->clouds.empty()) combined.memory.Keep(piece->memory);
    }
    return fileFlags;
}
