#include "Engine/Model/Combine/MdlCombineGroup.h"

#include <algorithm>

#include "Base/rtl/Log.h"
#include "Engine/Archive/File.h"
#include "Engine/Model/Format/MdlPath.h"

namespace {

constexpr uint32_t kMostVertices = 65536;

uint32_t FindOrAddName(std::vector<std::u16string>& names, const std::u16string& name) {
    auto isSame = [&](const std::u16string& known) { return StrCmpIW(known.c_str(), name.c_str()) == 0; };
    const auto index = uint32_t(std::ranges::find_if(names, isSame) - names.begin());
    if (index == names.size()) names.push_back(name);
    return index;
}

// Returns which visibility list has this part, counted from 1. Returns 0 if no list has it, and the last list if
// several have it.
uint32_t VisibilityListOf(const ModelFileGeometry& piece, MdlSwitchable part) {
    auto list = uint32_t(piece.visibilityLists.size());
    while (list && !std::ranges::count(piece.visibilityLists[list - 1], part)) --list;
    return list;
}

// Whether the mesh has all fields that MdlWeld needs, and no colours.
bool IsWeldable(const MdlMesh& mesh) {
    constexpr GrFvf kNeeded = kGrFvfPosition | kGrFvfBone | kGrFvfNormal;
    return (mesh.format & (kNeeded | kGrFvfColor)) == kNeeded && (mesh.seams.empty() || mesh.format & kGrFvfTextures);
}

bool HasRoom(const MdlCombineGroup& group, const MdlMesh& mesh) {
    uint64_t vertices = mesh.vertexCount;
    for (const MdlMesh* other : group.meshes) vertices += other->vertexCount;
    return vertices <= kMostVertices && (group.meshes.empty() || group.meshes[0]->format == mesh.format);
}

bool CanCombine(const ModelFileGeometry& piece, const ModelFileAnim& skeleton) {
    for (size_t list = 0; list < piece.visibilityLists.size(); ++list)
        for (const MdlSwitchable& part : piece.visibilityLists[list]) {
            // Pieces with lights are refused below. Link points come from the skeleton, so those of pieces don't
            // matter.
            if (part.kind == MdlSwitchableKind::kLight) LogPrintf(kLogProblem, "unsupported visobject");
            if (part.kind != MdlSwitchableKind::kLinkPoint && list >= skeleton.visibilityTracks.size()) return false;
        }
    auto hasBone = [&](const MdlEmitter& emitter) { return emitter.place.bone < skeleton.bones.size(); };
    return piece.lights.empty() && piece.lightning.empty() && piece.streaks.empty() &&
           piece.slotCount <= skeleton.bones.size() && std::ranges::all_of(piece.emitters, hasBone) &&
           std::ranges::all_of(piece.meshes, IsWeldable);
}

}  // namespace

bool MdlGathering::Add(const ModelFileGeometry& piece) {
    if (piece.signature != m_skeleton->signature || piece.visibilitySignature != m_skeleton->visibilitySignature)
        return false;
    MdlGathering extended = *this;  // takes the place of this object if the whole piece fits
    if (!CanCombine(piece, *m_skeleton) || !extended.AddParts(piece)) {
        LogPrintf(kLogProblem, "Model: '%s' can't be combined on '%s'", FileNameForLog(piece.name.c_str()).c_str(),
                  FileNameForLog(m_skeleton->name.c_str()).c_str());
        return false;
    }
    *this = std::move(extended);
    return true;
}

bool MdlGathering::AddParts(const ModelFileGeometry& piece) {
    for (uint32_t i = 0; i < piece.clouds.size(); ++i)
        if (MdlCombineGroup* group = GroupIfTextured(piece, {MdlSwitchableKind::kCloud, i}, piece.clouds[i].material)) {
            group->clouds.push_back({&piece.clouds[i], {}});
            for (const MdlEmitter& emitter : piece.emitters)
                if (emitter.cloud == i) group->clouds.back().emitters.push_back(emitter);
        }
    for (uint32_t i = 0; i < piece.cloth.size(); ++i)
        if (MdlCombineGroup* group = GroupIfTextured(piece, {MdlSwitchableKind::kCloth, i}, piece.cloth[i].material))
            group->cloth.push_back(&piece.cloth[i]);
    for (uint32_t i = 0; i < piece.meshes.size(); ++i)
        if (MdlCombineGroup* group = GroupIfTextured(piece, {MdlSwitchableKind::kMesh, i}, piece.meshes[i].material)) {
            if (!HasRoom(*group, piece.meshes[i])) return false;
            group->meshes.push_back(&piece.meshes[i]);
        }
    return true;
}

// Finds or makes the group for a part. Returns null if the part's material needs a texture slot that is empty.
MdlCombineGroup* MdlGathering::GroupIfTextured(const ModelFileGeometry& piece, MdlSwitchable part, uint32_t material) {
    MdlCombineGroup::Look look = {.visibilityList = VisibilityListOf(piece, part)};
    if (material < piece.materials.size())
        look.material = piece.materials[material];
    else
        look.material = piece.shaderMaterials[material - piece.materials.size()];
    MdlMaterialBase& base = std::visit([](MdlMaterialBase& any) -> MdlMaterialBase& { return any; }, look.material);
    auto isEmptySlot = [&](const MdlStage& stage) {
        return stage.slot < kModelTextureSlots && !m_filledSlots[stage.slot];
    };
    if (std::ranges::any_of(base.stages, isEmptySlot)) return nullptr;

    // Clears indices that are only valid in a model of this piece alone.
    base.colorTrack = 0;
    RemapTextures(piece, base);
    if (auto* shader = std::get_if<MdlShaderMaterial>(&look.material)) {
        shader->file = FindOrAddName(materialNames, MdlPathFrom(piece.name, piece.materialNames[shader->file]));
        look.constants.assign(piece.constants.begin() + shader->firstConstant,
                              piece.constants.begin() + shader->endConstant);
        shader->firstConstant = shader->endConstant = 0;
        for (MdlConstant& constant : look.constants) constant.track = 0;
        for (MdlMaterialTransform& transform : shader->transforms) transform.transform = 0;
    }
    const auto known = std::ranges::find(groups, look, &MdlCombineGroup::look);
    return known != groups.end() ? &*known : &groups.emplace_back(MdlCombineGroup{std::move(look)});
}

// A slot shows only one texture, which is that of the first piece that uses the slot.
void MdlGathering::RemapTextures(const ModelFileGeometry& piece, MdlMaterialBase& material) {
    constexpr uint32_t kNoTexture = 0xFFFFFFFF;
    for (MdlStage& stage : material.stages) {
        std::optional<uint32_t> withoutSlot;
        std::optional<uint32_t>& texture = stage.slot < kModelTextureSlots ? m_slotTextures[stage.slot] : withoutSlot;
        if (!texture && stage.texture < piece.textureNames.size())
            texture = FindOrAddName(textureNames, MdlPathFrom(piece.name, piece.textureNames[stage.texture]));
        stage.texture = texture.value_or(kNoTexture);
        stage.hasMask = false;  // in the combined list, the next texture isn't the mask
        stage.transform = 0;
    }
}
