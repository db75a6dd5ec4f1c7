// Rebuilds combined models whenever their pieces change. Sequences go on, and attached models stay.
#include <algorithm>
#include <map>
#include <optional>

#include "Engine/Graphics/GrModel.h"
#include "Engine/Model/Combine/MdlCombine.h"
#include "Engine/Model/MdlAnim.h"
#include "Engine/Model/MdlBuild.h"
#include "Engine/Model/MdlGraphics.h"
#include "Engine/Model/ModelAhead.h"

namespace {

// Bodies with the same pieces share their records, as models of the same file do. Bodies that lack a piece aren't
// shared. A body is forgotten when nothing uses it any more.
struct KnownShape {
    std::weak_ptr<ModelFileAnim> anim;
    std::weak_ptr<ModelFileGeometry> geometry;
    std::vector<uint32_t> fileFlags;
};
std::map<std::u16string, KnownShape> s_shapes;  // the keys come from KeyOf

struct Shape {
    ModelFiles files;
    std::vector<uint32_t> fileFlags;  // of each piece
};

MdlFilledSlots FilledSlots(const CIModel& model) {
    MdlFilledSlots slots;
    for (size_t slot = 0; slot < slots.size(); ++slot) slots[slot] = model.textures[slot];
    return slots;
}
bool IgnoresFileTextures(const CIModel& model) { return model.createFlags & kModelIgnoresFileTextures; }

std::u16string KeyOf(const CIModel& model, std::span<const std::u16string> names) {
    std::u16string key = {char16_t(FilledSlots(model).to_ulong()), char16_t(IgnoresFileTextures(model) ? 1 : 0)};
    key += model.skeleton->name;
    for (const std::u16string& name : names) {
        key += u'\0';
        key += name;
    }
    return key;
}

std::optional<Shape> FindShape(const std::u16string& key) {
    const auto known = s_shapes.find(key);
    if (known == s_shapes.end()) return {};
    const auto& [anim, geometry, fileFlags] = known->second;
    Shape shape = {{anim.lock(), geometry.lock()}, fileFlags};
    if (!shape.files.anim || !shape.files.geometry) return {};
    return shape;
}

Shape Combine(const CIModel& model, std::span<const std::u16string> names) {
    const std::u16string key = KeyOf(model, names);
    // A model that was created before its skeleton's file arrived has no sequences, so it can't be shown. It gets an
    // empty shape, even if the full one is known.
    const bool hasSequences = !model.skeleton->sequences.empty();
    if (std::optional<Shape> known = FindShape(key); known && hasSequences) return std::move(*known);

    Shape shape = {{MdlCopyAnim(*model.skeleton), std::make_shared<ModelFileGeometry>()}, {}};
    const auto& [anim, geometry] = shape.files;
    if (IgnoresFileTextures(model)) geometry->flags = kMdlIgnoresFileTextures;
    std::vector<std::shared_ptr<ModelFileGeometry>> held;
    std::vector<const ModelFileGeometry*> pieces;
    for (const std::u16string& name : names) {
        held.push_back(ModelFileLoad(name.c_str(), kModelGeometry).geometry);
        pieces.push_back(held.back().get());
    }
    if (anim->sequences.empty() || !std::ranges::all_of(pieces, &ModelFileGeometry::HasAnythingToDraw)) {
        shape.fileFlags.resize(names.size());
        return shape;
    }
    shape.fileFlags = MdlCombineGeometry(*geometry, pieces, *anim, FilledSlots(model));
    std::erase_if(s_shapes, [](const auto& other) { return other.second.geometry.expired(); });
    s_shapes[key] = {anim, geometry, shape.fileFlags};
    return shape;
}

// Moves attached models from each old link point to the first free new one with the same key.
void CarryLinks(CIModel& model, const ModelFileAnim& before) {
    const std::vector<MdlLinkPoint>& points = model.anim->linkPoints;
    std::vector<ModelLinkState> old = std::exchange(model.links, std::vector<ModelLinkState>(points.size()));
    std::vector<bool> isTaken(points.size());
    for (size_t from = 0; from < old.size(); ++from) {
        size_t to = 0;
        while (to < points.size() && (isTaken[to] || points[to].key != before.linkPoints[from].key)) ++to;
        if (to == points.size()) {
            while (!old[from].children.empty()) MdlUnlinkChild(old[from], 0);
            continue;
        }
        isTaken[to] = true;
        model.links[to] = std::move(old[from]);
        model.links[to].isSwitchedOn = true;  // a rebuilt model starts with all its visibility tracks on
    }
}

void CarryPlayers(CIModel& model, const ModelFileAnim& before) {
    // The old and the new record are copies of the same skeleton, so they have the same sequences.
    for (ModelPlayer* player : {&model.player, &model.blended})
        if (player->sequence) {
            const auto index = size_t(player->sequence - before.sequences.data());
            player->sequence = &model.anim->sequences[index];
        }
    // The bones of these players may have other numbers now.
    for (const ModelBonePlayer& player : std::exchange(model.bonePlayers, {}))
        MdlPlayOnSomeBones(model, player.sequence->id, player.weight, player.flags);
}

std::vector<uint32_t> IModelRebuild(CIModel& model, std::span<const std::u16string> names,
                                    std::span<const HGrTexture> ownTextures = {}) {
    constexpr uint32_t kBodyLayer = 1;  // only for statistics
    EdCheck(model.skeleton && !names.empty() && ownTextures.size() <= kModelTextureSlots);
    MdlUnbuild(model);
    for (size_t slot = 0; slot < ownTextures.size(); ++slot)
        HandleCloseSafe(std::exchange(model.textures[slot], HandleDuplicate(ownTextures[slot])));
    const std::shared_ptr<const ModelFileAnim> before = model.anim;
    Shape shape = Combine(model, names);
    model.anim = std::move(shape.files.anim);
    model.geometry = std::move(shape.files.geometry);
    CarryLinks(model, *before);
    CarryPlayers(model, *before);
    MdlBuild(model);
    model.missingFiles = model.skeleton->missingFiles;  // even if they have arrived since: the model lacks them
    if (!model.isBuilt)
        for (const std::u16string& name : names) MdlNoteIfMissing(name.c_str(), model.missingFiles);
    GrModelSetLayer(model.model, kBodyLayer);
    return std::move(shape.fileFlags);
}

std::vector<std::u16string> NamesOf(std::span<const uint32_t> files) {
    std::vector<std::u16string> names;
    for (uint32_t file : files) names.emplace_back(FileIdToName(file));
    return names;
}

}  // namespace

HModel ModelCreateCombined(const char16_t* fileName, const Vec3& position, uint32_t flags,
                           std::span<const HGrTexture> ownTextures) {
    EdCheck(fileName);
    const std::shared_ptr<ModelFileAnim> skeleton = ModelFileLoad(fileName, kModelAnim).anim;
    HModel model = MdlCreate({MdlCopyAnim(*skeleton), std::make_shared<ModelFileGeometry>()}, position,
                             flags | kModelNoImpostor, ownTextures);
    ModelGet(model).skeleton = skeleton;
    return model;
}

std::vector<uint32_t> ModelCombineFiles(HModel model, std::span<const std::u16string> fileNames) {
    return IModelRebuild(ModelGet(model), fileNames);
}

std::vector<uint32_t> ModelCombineFileIds(HModel model, std::span<const uint32_t> files,
                                          std::span<const HGrTexture> ownTextures) {
    return IModelRebuild(ModelGet(model), NamesOf(files), ownTextures);
}

bool ModelAhead::LoadNextPiece(std::span<const std::u16string> names) {
    for (size_t i = 0; i < names.size(); ++i) {
        if (i < m_pieces.size() && m_pieces[i]->name == names[i]) continue;
        const bool isNew = !ModelFileIsCached(kModelGeometry, names[i].c_str());
        m_pieces.resize(i);
        m_pieces.push_back(ModelFileLoad(names[i].c_str(), kModelGeometry).geometry);
        if (isNew) return true;
    }
    return false;
}

bool ModelAhead::DoNextStep(HModel handle, std::span<const uint32_t> files) {
    const CIModel& model = ModelGet(handle);
    if (files.empty()) return false;
    const std::vector<std::u16string> names = NamesOf(files);
    const std::optional<Shape> known = FindShape(KeyOf(model, names));
    if (!known && LoadNextPiece(names)) return true;
    const ModelFiles body = known ? known->files : Combine(model, names).files;
    m_anim = body.anim;
    m_geometry = body.geometry;
    if (!known) return body.geometry->HasAnythingToDraw();  // true: the next call makes the graphics
    const bool wasMissing = !body.geometry->graphics;
    MdlMakeGraphicsIfMissing(body);
    return wasMissing;
}
