// A combined model is built anew whenever its pieces change. What it does and what hangs on it goes on.
#include <algorithm>
#include <map>

#include "Engine/Graphics/GrModel.h"
#include "Engine/Model/Combine/MdlCombine.h"
#include "Engine/Model/MdlAnim.h"
#include "Engine/Model/MdlBuild.h"

namespace {

// Bodies of the same pieces share what they are made of, as models of one file do. Only whole ones are kept, as long as
// somebody has them.
struct Shape {
    std::weak_ptr<ModelFileAnim> anim;
    std::weak_ptr<ModelFileGeometry> geometry;
    std::vector<uint32_t> fileFlags;
};
std::map<std::u16string, Shape> s_shapes;  // by all that makes a difference

std::vector<uint32_t> Combine(CIModel& model, std::span<const std::u16string> names) {
    MdlFilledSlots slots;
    for (size_t slot = 0; slot < slots.size(); ++slot) slots[slot] = model.textures[slot];
    const bool hasOnlyOwn = model.createFlags & kModelOnlyOwnTextures;
    std::u16string key = {char16_t(slots.to_ulong()), char16_t(hasOnlyOwn)};
    key += model.skeleton->name;
    for (const std::u16string& name : names) (key += u'\0') += name;
    const Shape known = s_shapes[key];
    model.anim = known.anim.lock();
    model.geometry = known.geometry.lock();
    if (model.anim && model.geometry) return known.fileFlags;

    model.anim = MdlCopySkeleton(*model.skeleton);
    model.geometry = std::make_shared<ModelFileGeometry>();
    if (hasOnlyOwn) model.geometry->flags = kMdlOnlyOwnTextures;
    std::vector<std::shared_ptr<ModelFileGeometry>> held;
    std::vector<const ModelFileGeometry*> pieces;
    for (const std::u16string& name : names)
        pieces.push_back(held.emplace_back(ModelFileLoad(name.c_str(), kModelGeometry).geometry).get());
    if (model.anim->sequences.empty() || !std::ranges::all_of(pieces, &ModelFileGeometry::HasParts))
        return std::vector<uint32_t>(names.size());
    const std::vector<uint32_t> fileFlags = MdlCombineGeometry(*model.geometry, pieces, *model.anim, slots);
    std::erase_if(s_shapes, [](const auto& shape) { return shape.second.geometry.expired(); });
    s_shapes[key] = {model.anim, model.geometry, fileFlags};
    return fileFlags;
}

// Each old link point goes to the first new one of its key that is still free.
void CarryLinks(CIModel& model, const ModelFileAnim& before) {
    const std::vector<MdlLinkPoint>& points = model.anim->linkPoints;
    std::vector<ModelLinkState> old = std::exchange(model.links, std::vector<ModelLinkState>(points.size()));
    std::vector<bool> isTaken(points.size());
    for (size_t from = 0; from < old.size(); ++from) {
        size_t to = 0;
        while (to < points.size() && (isTaken[to] || points[to].key != before.linkPoints[from].key)) ++to;
        if (to == points.size()) {
            while (!old[from].children.empty()) MdlUnlink(old[from], 0);
            continue;
        }
        isTaken[to] = true;
        model.links[to] = std::move(old[from]);
        model.links[to].isActive = true;
    }
}

void CarryPlayers(CIModel& model, const ModelFileAnim& before) {
    for (ModelPlayer* player : {&model.player, &model.blended})
        if (player->sequence)
            player->sequence = &model.anim->sequences[size_t(player->sequence - before.sequences.data())];
    for (const ModelBonePlayer& player : std::exchange(model.bonePlayers, {}))
        MdlPlayBones(model, player.sequence->id, player.weight, player.flags);
}

std::vector<uint32_t> IModelRebuild(CIModel& model, std::span<const std::u16string> names,
                                    std::span<const HGrTexture> ownTextures = {}) {
    EdCheck(model.skeleton && !names.empty() && ownTextures.size() <= kModelTextureSlots);
    MdlUnbuild(model);
    for (size_t slot = 0; slot < ownTextures.size(); ++slot)
        HandleCloseSafe(std::exchange(model.textures[slot], HandleDuplicate(ownTextures[slot])));
    const std::shared_ptr<const ModelFileAnim> before = model.anim;
    std::vector<uint32_t> fileFlags = Combine(model, names);
    CarryLinks(model, *before);
    CarryPlayers(model, *before);
    MdlBuild(model);
    model.missingFiles.clear();
    if (!model.isBuilt) {
        MdlNoteIfMissing(model, model.skeleton->name.c_str());
        for (const std::u16string& name : names) MdlNoteIfMissing(model, name.c_str());
    }
    GrModelSetLayer(model.model, 1);
    return fileFlags;
}

}  // namespace

HModel ModelCreateCombined(const char16_t* fileName, const Vec3& position, uint32_t flags,
                           std::span<const HGrTexture> ownTextures) {
    EdCheck(fileName);
    const std::shared_ptr<ModelFileAnim> skeleton = ModelFileLoad(fileName, kModelAnim).anim;
    HModel model = MdlCreate({MdlCopySkeleton(*skeleton), std::make_shared<ModelFileGeometry>()}, position,
                             flags | kModelNoImpostor, ownTextures);
    ModelGet(model).skeleton = skeleton;
    return model;
}

std::vector<uint32_t> ModelCombineFiles(HModel model, std::span<const std::u16string> fileNames) {
    return IModelRebuild(ModelGet(model), fileNames);
}

std::vector<uint32_t> ModelCombineFileIds(HModel model, std::span<const uint32_t> files,
                                          std::span<const HGrTexture> ownTextures) {
    std::vector<std::u16string> names;
    for (uint32_t file : files) names.emplace_back(FileIdToName(file));
    return IModelRebuild(ModelGet(model), names, ownTextures);
}
