// The basic functions of Model.h: they create, place and attach models, set their alpha, and answer queries.
#include <algorithm>

#include "Base/rtl/Log.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/MdlAnim.h"
#include "Engine/Model/MdlBuild.h"
#include "Engine/Model/MdlMaterial.h"
#include "Engine/Model/MdlPreload.h"
#include "Engine/Model/ModelArrival.h"

namespace {

constexpr uint32_t kKey = HandleKey("mdl ");

uint32_t s_count;  // number of living models
bool s_keepsFiles;

void ReleaseUnused() {
    MdlMaterialsShutdown();
    ModelFileFlush();
}

ModelLinkState* FindLink(CIModel& model, uint32_t key) {
    const auto point = std::ranges::find(model.anim->linkPoints, key, &MdlLinkPoint::key);
    return point == model.anim->linkPoints.end() ? nullptr
                                                 : &model.links[size_t(point - model.anim->linkPoints.begin())];
}

bool IsUnit(const Vec3& v) { return std::abs(Vec3LengthSquared(v) - 1) < 0.01f; }

template <class Action>
void ForEachChild(const CIModel& model, Action action) {
    for (const ModelLinkState& link : model.links)
        for (HModel child : link.children) action(ModelGet(child));
}

void RequestAlpha(CIModel& model, uint8_t alpha) {
    model.requestedAlpha = alpha;
    model.isColorDirty = model.isDirty = true;
    ForEachChild(model, [=](CIModel& child) {
        if (!(child.linkFlags & kModelLinkOwnAlpha)) RequestAlpha(child, alpha);
    });
}

}  // namespace

// Releases everything before it calls ReleaseUnused, which frees only what nobody uses any more.
CIModel::~CIModel() {
    for (ModelLinkState& link : links)
        while (!link.children.empty()) MdlUnlinkChild(link, link.children.size() - 1);
    impostor.reset();
    MdlUnbuild(*this);
    for (HGrTexture texture : textures) HandleCloseSafe(texture);
    geometry.reset();  // before the animation, to whose tables it refers
    anim.reset();
    skeleton.reset();
    if (--s_count == 0 && !s_keepsFiles) ReleaseUnused();
}

CIModel& ModelGet(HModel model) {
    auto* object = HandleGet<CIModel>(model, kKey);
    EdCheck(object);
    return *object;
}

HModel ModelCreate(const char16_t* fileName, const Vec3& position, uint32_t flags,
                   std::span<const HGrTexture> ownTextures) {
    EdCheck(fileName);
    return MdlCreate(ModelFileLoad(fileName), position, flags, ownTextures);
}

HModel MdlCreate(const ModelFiles& files, const Vec3& position, uint32_t flags, std::span<const HGrTexture> ownTextures,
                 const ModelDescent& descent) {
    EdCheck(ownTextures.size() <= kModelTextureSlots);
    ++s_count;
    auto* model = new CIModel;
    model->anim = files.anim;
    model->geometry = files.geometry;
    model->missingFiles = files.anim->missingFiles;
    model->descent = descent;
    if (flags & kModelShowsAtOnce) model->presence = ModelPresence::kThere;
    model->position = position;
    model->createFlags = flags;
    model->links.resize(model->anim->linkPoints.size());
    if (!model->anim->sequences.empty()) {
        const MdlSequence& first = model->anim->sequences[0];
        model->player = {0, first.start, &first};
    }
    for (size_t i = 0; i < ownTextures.size(); ++i) model->textures[i] = HandleDuplicate(ownTextures[i]);
    MdlBuild(*model);
    if (model->isBuilt && files.anim->flags & kMdlAnimHasImpostor && !(flags & kModelNoImpostor)) {
        model->impostor =
            ModelImpostorCreate(files, {position, kModelForward, kModelUp}, flags & kModelOnlyPointLights);
        model->squaredImpostorDistance = files.anim->impostorDistance * files.anim->impostorDistance;
    }
    return HandleCreate<HModel>(model, "HModel", kKey);
}

void ModelSetKeepFiles(bool isKept) { s_keepsFiles = isKept; }
void ModelShutdown() {
    MdlPreloadShutdown();
    ReleaseUnused();
    ModelEffectsStartup(0);  // only unloads the effects files
}

// Placement.

void MdlPlaceAt(CIModel& model, const Vec3& position, const Vec3& forward, const Vec3& up) {
    model.position = position;
    model.forward = forward;
    model.up = up;
    model.isTurned = true;
    model.isDirty = true;
    if (model.impostor) ModelImpostorPlace(*model.impostor, {position, forward, up});
}

GrMatrix ModelMakePlacementMatrix(const Vec3& position, const Vec3& forward, const Vec3& up, float scale) {
    const Vec3 &p = position, &f = forward, &u = up;
    const Vec3 c = Vec3Cross(f, u);  // the remaining row of the matrix
    GrMatrix matrix;
    // The signs are such that kModelForward and kModelUp turn nothing.
    GrMatrixSetRows(matrix, {{-c.x, c.y, -c.z, p.x}, {-f.x, f.y, -f.z, p.y}, {-u.x, u.y, -u.z, p.z}});
    // If the vectors aren't at a right angle, the graphics layer treats the matrix as stretched, not as sheared.
    if (matrix.flags & kGrMatrixShear) matrix.flags = kGrMatrixRotate | kGrMatrixScale | kGrMatrixNonUniform;
    if (scale == 1) return matrix;
    for (auto& row : matrix.m)
        for (int column = 0; column < 3; ++column) row[column] *= scale;
    matrix.flags |= kGrMatrixScale;
    return matrix;
}

ModelOrientation ModelMakeOrientation(const Vec3& lookDirection, const Vec3& headDirection) {
    const Vec3 c = Vec3Cross(lookDirection, headDirection);
    // Apart from signs, `c` and the two directions are the columns of the model's matrix. The result is its second and
    // third row.
    return {{c.y, lookDirection.y, headDirection.y}, {c.z, lookDirection.z, headDirection.z}};
}

GrMatrix MdlPlacementOf(const CIModel& model) {
    if (model.isTurned) return ModelMakePlacementMatrix(model.position, model.forward, model.up, model.scale);
    const auto [x, y, z] = model.position;
    const float s = model.scale;
    return {{{s, 0, 0, x}, {0, s, 0, y}, {0, 0, s, z}}, s == 1 ? 0 : uint32_t(kGrMatrixScale)};
}

void MdlSetTransform(HGrModel model, uint32_t slot, const GrMatrix& matrix) {
    GrTransLoadMatrix(kGrStackWorld, matrix);
    GrModelSetTransform(model, slot);
}

void ModelSetPosition(HModel model, const Vec3& position, const Vec3& forward, const Vec3& up) {
    if (IsUnit(forward) && IsUnit(up)) return MdlPlaceAt(ModelGet(model), position, forward, up);
    LogPrintf(kLogProblem, "ModelSetPosition: Invalid forward(%f,%f,%f) mag %f or up(%f,%f,%f) mag %f", forward.x,
              forward.y, forward.z, Vec3LengthSquared(forward), up.x, up.y, up.z, Vec3LengthSquared(up));
    MdlPlaceAt(ModelGet(model), position, kModelForward, kModelUp);
}

void ModelSetPositionForward(HModel model, const Vec3& position, const Vec3& forward) {
    if (!IsUnit(forward))
        LogPrintf(kLogProblem, "ModelSetPosition: Invalid forward(%f,%f,%f)", forward.x, forward.y, forward.z);
    MdlPlaceAt(ModelGet(model), position, forward, kModelUp);
}

void ModelSetPositionOnly(HModel model, const Vec3& position) {
    MdlPlaceAt(ModelGet(model), position, kModelForward, kModelUp);
    ModelGet(model).isTurned = false;  // these vectors turn nothing, so MdlPlacementOf can leave them out
}

void ModelSetScale(HModel model, float scale) {
    EdCheck(scale > 0 && scale < 10000);
    ModelGet(model).scale = scale;
    ModelGet(model).isDirty = true;
}
float ModelGetScale(HModel model) { return ModelGet(model).scale; }

// Links.

void MdlLink(CIModel& parent, uint32_t key, HModel handle, uint32_t flags) {
    CIModel& child = ModelGet(handle);
    auto nameOf = [](const CIModel& model) { return FileNameForLog(model.anim->name.c_str()); };
    if (child.isLinked) return LogPrintf(kLogProblem, "ModelLink(): Trying to link model that is already linked");
    ModelLinkState* link = FindLink(parent, key);
    if (!link)
        return LogPrintf(kLogNotice, "Model %s missing link location %#x for model %s", nameOf(parent).c_str(), key,
                         nameOf(child).c_str());
    if (flags & kModelLinkUntilDone && !child.isBuilt)
        return LogPrintf(kLogProblem, "Model %s: invalid model file cannot be linked", nameOf(child).c_str());

    link->children.push_back(HandleDuplicate(handle));
    child.isLinked = true;
    child.linkFlags = flags;
    child.createFlags |= parent.createFlags & kModelFullDetail;
    if (!(flags & kModelLinkOwnAlpha)) RequestAlpha(child, parent.requestedAlpha);
    if (!(flags & kModelLinkOwnSequence) && parent.player.sequence) {
        const uint32_t once = flags & kModelLinkUntilDone ? uint32_t(kModelPlayOnce) : 0;
        MdlPlay(child, parent.player.sequence->id, kModelPlayAtOnce | once);
    }
    MdlSetEmitterSurface(child, &parent);
    parent.isDirty = true;
}

void MdlUnlinkChild(ModelLinkState& link, size_t index) {
    HModel handle = link.children[index];
    CIModel& child = ModelGet(handle);
    MdlSetEmitterSurface(child, nullptr);
    link.children[index] = link.children.back();
    link.children.pop_back();
    child.isLinked = false;
    child.linkFlags = 0;
    child.isDirty = true;
    HandleClose(handle);
}

void ModelAttach(HModel parent, uint32_t key, HModel child, uint32_t flags) {
    MdlLink(ModelGet(parent), key, child, flags);
}

void ModelDetach(HModel parent, uint32_t key, HModel child) {
    ModelLinkState* link = FindLink(ModelGet(parent), key);
    if (!link) return;
    for (size_t i = 0; i < link->children.size(); ++i)
        if (&ModelGet(link->children[i]) == &ModelGet(child)) return MdlUnlinkChild(*link, i);
}

uint32_t ModelGetAttachKey(HModel model) { return ModelGet(model).anim->attachKey; }

std::vector<uint32_t> ModelGetLinkKeys(HModel model) {
    std::vector<uint32_t> keys;
    for (const MdlLinkPoint& point : ModelGet(model).anim->linkPoints) keys.push_back(point.key);
    return keys;
}

std::vector<ModelLinkPoint> ModelGetLinkPoints(HModel handle, uint32_t key) {
    const CIModel& model = ModelGet(handle);
    std::vector<ModelLinkPoint> points;
    if (!model.isBuilt) return points;
    for (size_t i = 0; i < model.links.size(); ++i)
        if (model.anim->linkPoints[i].key == key)
            points.push_back(model.hasPose ? model.links[i].place : ModelLinkPoint{model.position, model.forward});
    return points;
}

// Appearance.

void MdlSetAlphaNow(CIModel& model, uint8_t alpha) {
    const bool changesMaterials = (model.alpha == 255) != (alpha == 255);
    model.alpha = alpha;
    model.isColorDirty = model.isDirty = true;
    if (changesMaterials && model.isBuilt) MdlApplyMaterials(model);
    ForEachChild(model, [=](CIModel& child) {
        if (!(child.linkFlags & kModelLinkOwnAlpha)) MdlSetAlphaNow(child, alpha);
    });
}

void ModelSetAlpha(HModel handle, uint8_t alpha) {
    CIModel& model = ModelGet(handle);
    if (model.CanChangeLook() && model.requestedAlpha != alpha) RequestAlpha(model, alpha);
}

void ModelSetLayer(HModel handle, uint32_t layer) {
    const CIModel& model = ModelGet(handle);
    GrModelSetLayer(model.model, layer);
    if (model.debugModel) GrModelSetLayer(model.debugModel, layer);
}

void ModelSetImpostorDistance(HModel handle, float distance) {
    CIModel& model = ModelGet(handle);
    if (distance == 0) distance = model.anim->impostorDistance;
    model.squaredImpostorDistance = distance * std::abs(distance);  // if negative, the impostor shows at any distance
}

float MdlStopEmitters(CIModel& model, bool hidesMeshes) {
    float seconds = 0;
    model.keepsMeshesHidden |= hidesMeshes;
    // GrCloudGetLife also removes the emitters.
    for (const ModelCloud& cloud : model.clouds) seconds = std::max(seconds, GrCloudGetLife(cloud.cloud));
    ForEachChild(model, [&](CIModel& child) { seconds = std::max(seconds, MdlStopEmitters(child, hidesMeshes)); });
    return seconds;
}
float ModelStopEmitters(HModel model, bool hidesMeshes) { return MdlStopEmitters(ModelGet(model), hidesMeshes); }

// Queries.

bool ModelIsBuilt(HModel model) { return ModelGet(model).isBuilt; }
bool ModelMissingFilesArrived(HModel model) { return MdlHaveArrived(ModelGet(model).missingFiles); }
bool ModelHasPose(HModel model) { return ModelGet(model).hasPose; }
std::u16string ModelCopyFileName(HModel model) { return ModelGet(model).anim->name; }
uint32_t ModelGetFileFlags(HModel model) { return ModelGet(model).geometry->fileFlags; }
uint32_t ModelGetInfoFlags(HModel model) { return ModelGet(model).anim->infoFlags; }
float ModelGetFileScale(HModel model) {
    const float scale = ModelGet(model).anim->scale;
    return scale == 0 ? 1 : scale;
}
ModelBounds ModelGetBounds(HModel model, uint32_t kind) {
    EdCheck(kind < std::size(ModelGet(model).anim->bounds));
    return ModelGet(model).anim->bounds[kind];
}

std::optional<ModelKeyPoint> ModelGetKeyPoint(HModel model) {
    constexpr uint32_t kKeyPointLink = 0x64B0B3FA, kKeyPointBounds = 2;  // a key of link points, a kind of bounds
    const std::vector<ModelLinkPoint> points = ModelGetLinkPoints(model, kKeyPointLink);
    if (points.size() != 1) return {};
    return ModelKeyPoint{points[0].position, ModelGetBounds(model, kKeyPointBounds).radius};
}

std::vector<std::u16string> ModelGetKeyedNames(HModel model, uint32_t key) {
    const ModelFileAnim& anim = *ModelGet(model).anim;
    std::vector<std::u16string> names;
    for (const MdlKeyedSound& sound : anim.keyedSounds)
        if (sound.key == key) names.push_back(anim.soundNames[sound.sound]);
    return names;
}
