#include "Engine/Model/MdlBuild.h"

#include <algorithm>

#include "Base/rtl/Log.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrProgram.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/MdlAnim.h"
#include "Engine/Model/MdlGraphics.h"
#include "Engine/Model/MdlMaterial.h"

namespace {

// Finds a track by its id. Returns its index, counted from 1, or 0.
template <class Track>
uint32_t FindTrack(const std::vector<Track>& tracks, uint32_t id) {
    const auto track = id ? std::ranges::find(tracks, id, &Track::id) : tracks.end();
    return track == tracks.end() ? 0 : uint32_t(track - tracks.begin()) + 1;
}

uint32_t FindConstantTrack(const ModelFileAnim& anim, const MdlConstant& constant) {
    switch (constant.kind) {
        case MdlConstantKind::kVector: return FindTrack(anim.vectorTracks, constant.trackId);
        case MdlConstantKind::kFloat: return FindTrack(anim.floatTracks, constant.trackId);
        case MdlConstantKind::kColor: return FindTrack(anim.colorTracks, constant.trackId);
        case MdlConstantKind::kByte: return FindTrack(anim.byteTracks, constant.trackId);
    }
    return 0;
}

// The slots of the texture transforms that never change. They come after those of the animations.
uint32_t IdentitySlot(const ModelFileAnim& anim) { return uint32_t(anim.textureAnims.size()); }
uint32_t GeneratedCoordsTransformSlot(const ModelFileAnim& anim, const ModelFileGeometry& geometry) {
    return IdentitySlot(anim) + (geometry.flags & kMdlNeedsIdentity ? 1 : 0);
}

void ResolveStage(ModelFileAnim& anim, const ModelFileGeometry& geometry, MdlStage& stage) {
    const uint32_t found = FindTrack(anim.textureAnims, stage.textureAnim);
    stage.transform = found ? found - 1 : 0;
    // Negative sets stand for generated coordinates, which run from -1 to 1.
    if (stage.coordSet >= 0) return;
    if (found) {
        anim.textureAnims[stage.transform].flags |= kMdlTextureAnimGeneratedCoords;
    } else {
        stage.transform = GeneratedCoordsTransformSlot(anim, geometry);
        stage.flags |= kGrStageHasTransform;
    }
}

void Resolve(ModelFileAnim& anim, ModelFileGeometry& geometry) {
    for (MdlConstant& constant : geometry.constants) constant.track = FindConstantTrack(anim, constant);
    for (MdlMaterial& material : geometry.materials) {
        material.colorTrack = FindTrack(anim.colorTracks, material.colorTrackId);
        for (MdlStage& stage : material.stages) ResolveStage(anim, geometry, stage);
    }
    for (MdlShaderMaterial& material : geometry.shaderMaterials) {
        material.colorTrack = FindTrack(anim.colorTracks, material.colorTrackId);
        for (MdlMaterialTransform& transform : material.transforms) {
            const uint32_t found = FindTrack(anim.textureAnims, transform.textureAnim);
            transform.transform = found                            ? found - 1
                                  : transform.takesGeneratedCoords ? GeneratedCoordsTransformSlot(anim, geometry)
                                                                   : IdentitySlot(anim);
        }
    }
}

// Returns true if the link points at which effects are placed exist. The two sides of a file are read separately, so
// this can't be checked earlier.
bool FitTogether(const ModelFileAnim& anim, const ModelFileGeometry& geometry) {
    auto isPoint = [&](uint32_t linkPoint) { return linkPoint < anim.linkPoints.size(); };
    auto isAtPoint = [&](const auto& end) { return isPoint(end.linkPoint); };
    auto isWhole = [&](const MdlRibbon& ribbon) { return std::ranges::all_of(ribbon.linkPoints, isPoint); };
    return std::ranges::all_of(geometry.emitters, isAtPoint, &MdlEmitter::place) &&
           std::ranges::all_of(geometry.lightning,
                               [&](const MdlLightning& lightning) {
                                   return std::ranges::all_of(lightning.sources, isAtPoint) &&
                                          std::ranges::all_of(lightning.targets, isAtPoint);
                               }) &&
           std::ranges::all_of(geometry.streaks,
                               [&](const MdlStreak& streak) { return std::ranges::all_of(streak.ribbons, isWhole); });
}

std::shared_ptr<MdlGraphics> MakeGraphics(const ModelFileGeometry& geometry) {
    auto graphics = std::make_shared<MdlGraphics>();
    for (const MdlMesh& mesh : geometry.meshes) {
        HGrGeoset shown =
            GrGeosetCreate(mesh.format, mesh.vertexCount, mesh.vertices.data(), mesh.levels[0], mesh.groups);
        graphics->levels[0].push_back(shown);
        for (int level = 1; level < 3; ++level) {
            // Levels of the same size are equal.
            const bool isSame = mesh.levels[level].size() == mesh.levels[level - 1].size();
            shown = isSame ? HandleDuplicate(shown) : GrGeosetCreateShared(shown, mesh.levels[level]);
            graphics->levels[level].push_back(shown);
        }
    }
    return graphics;
}

template <class T>
std::vector<GrKey<T>> KeysOf(const MdlTrack<T>& track) {
    std::vector<GrKey<T>> keys;
    for (size_t i = 0; i < track.times.size(); ++i) keys.push_back({MdlToSeconds(track.times[i]), track.values[i]});
    return keys;
}

// Returns the colour track that particles or bolts run through in their lives, or null if their material has none.
const MdlNamedTrack<GrArgb>* ColorOf(const CIModel& model, uint32_t part) {
    const MdlMaterialBase& material = MdlMaterialBaseOf(*model.geometry, part);
    const bool hasKeys = material.marks & kMdlMaterialReadsColor && material.colorTrack;
    return hasKeys ? &model.anim->colorTracks[material.colorTrack - 1] : nullptr;
}

void MakeClouds(CIModel& model) {
    const ModelFileGeometry& geometry = *model.geometry;
    for (const MdlCloud& desc : geometry.clouds) {
        GrCloudDesc cloud = desc;
        cloud.transformSlot = MdlTransformSlot(geometry, desc.transformSlot);
        HGrCloud shown = GrCloudCreate(cloud);
        model.clouds.push_back({shown});
        if (uint32_t size = FindTrack(model.anim->sizeTracks, desc.sizeTrackId))
            GrCloudSetSizeKeys(shown, KeysOf(model.anim->sizeTracks[size - 1]));
        else if (desc.sizeTrackId)
            LogPrintf(kLogProblem, "%s: missing cloud scale anim", FileNameForLog(model.anim->name.c_str()).c_str());
        GrCloudSetPlanes(shown, desc.planes);
        if (desc.frames.columns) GrCloudSetTextureFrames(shown, desc.frames);
        const uint32_t part = MdlGetPartKindStarts(geometry).clouds + uint32_t(model.clouds.size()) - 1;
        if (const auto* color = ColorOf(model, part)) GrCloudSetColorKeys(shown, KeysOf(*color));
    }
    for (const MdlEmitter& emitter : geometry.emitters) GrCloudAddEmitter(model.clouds[emitter.cloud].cloud, emitter);
}

void MakeCloth(CIModel& model) {
    for (const MdlCloth& desc : model.geometry->cloth) {
        GrClothDesc piece = desc;
        if (!GrDeviceHasCaps(kGrCapsHardwareTransform)) piece.flags |= kGrClothUnitNormals;
        HGrCloth cloth = model.cloth.emplace_back(GrClothCreate(piece));
        GrClothSetConstraints(cloth, 0, desc.constraints.pairs, desc.constraints.lengths);
        if (!desc.boneWeights.empty()) GrClothSetWeights(cloth, desc.boneWeights);
        for (const GrClothCollider& collider : desc.colliders) GrClothAddCollider(cloth, collider);
        if (!desc.coarseCount) continue;
        GrClothSetLowDetail(cloth, desc.coarseCount, desc.coarseIndices, desc.followWeights, desc.followedParticles);
        GrClothSetConstraints(cloth, 1, desc.coarseConstraints.pairs, desc.coarseConstraints.lengths);
    }
}

void MakeLightning(CIModel& model) {
    for (const MdlLightning& desc : model.geometry->lightning) {
        GrLightningDesc lightning = desc;
        lightning.transformSlot = MdlTransformSlot(*model.geometry, kMdlNoBone);
        HGrLightning shown = model.lightning.emplace_back(GrLightningCreate(lightning));
        for (const MdlLightningSource& source : desc.sources) GrLightningAddSource(shown, source);
        for (const MdlLightningTarget& target : desc.targets) GrLightningAddTarget(shown, target);
        const uint32_t part = MdlGetPartKindStarts(*model.geometry).lightning + uint32_t(model.lightning.size()) - 1;
        if (const auto* color = ColorOf(model, part)) GrLightningSetColorKeys(shown, KeysOf(*color));
    }
}

void MakeStreaks(CIModel& model) {
    for (const MdlStreak& desc : model.geometry->streaks) {
        HGrStreak streak =
            model.streaks.emplace_back(GrStreakCreate(MdlTransformSlot(*model.geometry, desc.transformSlot)));
        for (const MdlRibbon& ribbon : desc.ribbons) {
            GrStreakAddRibbon(streak, ribbon);
            model.ribbons.push_back({.colorTrack = FindTrack(model.anim->colorTracks, ribbon.colorTrackId)});
        }
    }
}

void MakeLights(CIModel& model) {
    for (const MdlLight& desc : model.geometry->lights) {
        HGrLight light = model.lights.emplace_back(GrLightCreate(desc.kind, desc.color, desc.intensity));
        if (desc.far != 0 && desc.kind == GrLightKind::kPoint) GrLightSetRange(light, desc.near, desc.far);
    }
}

void MakeModel(CIModel& model) {
    const std::vector<HGrGeometry> geometries = MdlPartGeometries(model);
    std::vector<GrModelPartDesc> parts;
    for (uint32_t i = 0; i < geometries.size(); ++i)
        parts.push_back({geometries[i], MdlMaterialOf(model, i), MdlColorWithoutTrack(model)});
    model.model = GrModelCreate(parts);
    // The highest bits of a tag say what kind of model it is.
    constexpr uint32_t kFileTag = 0xF0000000, kCombinedTag = 0xE0000000;
    const bool isCombined = model.geometry->name.empty();  // comes from no single file
    GrModelSetTag(model.model, FileNameGetId(model.anim->name.c_str()) | (isCombined ? kCombinedTag : kFileTag));
}

// Sets the transforms that never change.
void SetFixedTransforms(CIModel& model) {
    const ModelFileGeometry& geometry = *model.geometry;
    if (geometry.flags & kMdlHasFreeEffects) {
        GrTransPush(kGrStackWorld);
        GrTransLoadIdentity(kGrStackWorld);
        GrModelSetTransform(model.model, 0);  // until the first update moves it
        GrModelSetTransform(model.model, MdlTransformSlot(geometry, kMdlNoBone));
        GrTransPop(kGrStackWorld);
    }
    GrTransPush(kGrStackTexture);
    GrTransLoadIdentity(kGrStackTexture);
    if (geometry.flags & kMdlNeedsIdentity) GrModelCaptureTransform(model.model, IdentitySlot(*model.anim));
    GrTransPop(kGrStackTexture);
    if (geometry.flags & kMdlNeedsGeneratedCoords) MdlSetGeneratedCoordsTransform(model);
}

template <class Handle>
void CloseAll(std::vector<Handle>& handles) {
    for (Handle handle : std::exchange(handles, {})) HandleClose(handle);
}

// `parent` is the model itself, or null while it has no meshes from which its children could emit particles.
void SetChildEmitterSurfaces(CIModel& model, const CIModel* parent) {
    for (const ModelLinkState& link : model.links)
        for (HModel child : link.children) MdlSetEmitterSurface(ModelGet(child), parent);
}

void BuildPillar(CIModel& model) {
    constexpr float kRadius = 36, kTop = -72;
    constexpr uint32_t kSides = 4;
    HGrMaterial white = GrMaterialCreateFromColor(0xFFFFFFFF);
    model.model = GrModelCreateCylinder({0, 0}, 0, kTop, kRadius, kSides, white);
    HandleClose(white);
}

}  // namespace

MdlPartKindStarts MdlGetPartKindStarts(const ModelFileGeometry& geometry) {
    const auto clouds = uint32_t(geometry.meshes.size());
    const uint32_t cloth = clouds + uint32_t(geometry.clouds.size());
    const uint32_t lightning = cloth + uint32_t(geometry.cloth.size());
    const uint32_t streaks = lightning + uint32_t(geometry.lightning.size());
    return {clouds, cloth, lightning, streaks, streaks + uint32_t(geometry.streaks.size())};
}

MdlPartKind MdlPartKindStarts::KindOf(uint32_t part) const {
    using enum MdlPartKind;
    if (part < clouds) return kMesh;
    if (part < cloth) return kCloud;
    if (part < lightning) return kCloth;
    return part < streaks ? kLightning : kStreak;
}

std::vector<HGrGeometry> MdlPartGeometries(const CIModel& model) {
    std::vector<HGrGeometry> geometries(model.geometry->graphics->levels[0].begin(),
                                        model.geometry->graphics->levels[0].end());
    for (const ModelCloud& cloud : model.clouds) geometries.push_back(cloud.cloud);
    geometries.insert(geometries.end(), model.cloth.begin(), model.cloth.end());
    geometries.insert(geometries.end(), model.lightning.begin(), model.lightning.end());
    geometries.insert(geometries.end(), model.streaks.begin(), model.streaks.end());
    return geometries;
}

uint32_t MdlPartMaterial(const ModelFileGeometry& geometry, uint32_t part) {
    const MdlPartKindStarts starts = MdlGetPartKindStarts(geometry);
    if (part < starts.clouds) return geometry.meshes[part].material;
    if (part < starts.cloth) return geometry.clouds[part - starts.clouds].material;
    if (part < starts.lightning) return geometry.cloth[part - starts.cloth].material;
    if (part < starts.streaks) return geometry.lightning[part - starts.lightning].material;
    return geometry.streaks[part - starts.streaks].material;
}

const MdlMaterialBase& MdlMaterialBaseOf(const ModelFileGeometry& geometry, uint32_t part) {
    const uint32_t material = MdlPartMaterial(geometry, part);
    if (material < geometry.materials.size()) return geometry.materials[material];
    return geometry.shaderMaterials[material - geometry.materials.size()];
}

uint32_t MdlTransformSlot(const ModelFileGeometry& geometry, uint32_t fileSlot) {
    return fileSlot == kMdlNoBone ? geometry.slotCount : fileSlot;
}

void MdlMakeGraphicsIfMissing(const ModelFiles& files) {
    if (files.geometry->graphics) return;
    Resolve(*files.anim, *files.geometry);
    files.geometry->graphics = MakeGraphics(*files.geometry);
}

void MdlBuild(CIModel& model) {
    EdCheck(!model.model);
    const ModelFileGeometry& geometry = *model.geometry;
    const ModelFileAnim& anim = *model.anim;
    const bool hasAll = geometry.HasAnythingToDraw() && !anim.sequences.empty();
    model.isBuilt = hasAll && FitTogether(anim, geometry);
    model.isDirty = true;
    if (hasAll && !model.isBuilt)
        LogPrintf(kLogProblem, "Model: effects of '%s' sit at link points that it lacks",
                  FileNameForLog(anim.name.c_str()).c_str());
    if (!model.isBuilt) return BuildPillar(model);
    MdlMakeGraphicsIfMissing({model.anim, model.geometry});
    model.isAnimated = anim.flags & kMdlAnimIsAnimated || geometry.flags & kMdlHasEffects || !geometry.lights.empty() ||
                       !geometry.streaks.empty() || !anim.textureAnims.empty() || !anim.colorTracks.empty() ||
                       !geometry.constants.empty();
    model.isMeshOff.resize(geometry.meshes.size());
    MakeClouds(model);
    MakeCloth(model);
    MakeLightning(model);
    MakeStreaks(model);
    MakeLights(model);
    MdlMaterialsBuild(model);
    MakeModel(model);
    SetFixedTransforms(model);
    MdlSetEffectConstants(model);
    MdlStartAmbientSounds(model);
    MdlMakeDebugModel(model);
    SetChildEmitterSurfaces(model, &model);
    // Events are sorted by time, so an event at kMdlAlways is the last one.
    if (!anim.events.empty() && anim.events.back().time == kMdlAlways)
        MdlAttachEventModel(model, anim, anim.events.back());
}

void MdlUnbuild(CIModel& model) {
    SetChildEmitterSurfaces(model, nullptr);
    MdlMaterialsRelease(model);
    model.debugModel.Reset();
    HandleCloseSafe(std::exchange(model.model, nullptr));
    for (const ModelCloud& cloud : std::exchange(model.clouds, {})) HandleClose(cloud.cloud);
    CloseAll(model.cloth);
    CloseAll(model.lightning);
    CloseAll(model.streaks);
    CloseAll(model.lights);
    model.ribbons.clear();
    model.isMeshOff.clear();
    model.lod = model.clothDetail = 0;
    model.visibility = ~0u;
    model.isBuilt = model.isAnimated = model.hasLiveParticles = model.hidesClouds = model.hidesMeshes = false;
    // A model that is already there stays. Otherwise, it fades in again when its next materials are ready.
    if (model.presence == ModelPresence::kFadingIn) model.presence = ModelPresence::kWaiting;
}

uint32_t MdlGeneratedCoordsTransformSlot(const CIModel& model) {
    return GeneratedCoordsTransformSlot(*model.anim, *model.geometry);
}

void MdlApplyGeneratedCoordsTransform() {
    GrTransTranslate(kGrStackTexture, {0.5f, 0.5f, 0});
    GrTransScale(kGrStackTexture, {0.5f, -0.5f, 1});
}

void MdlSetGeneratedCoordsTransform(CIModel& model) {
    GrTransPush(kGrStackTexture);
    GrTransLoadIdentity(kGrStackTexture);
    MdlApplyGeneratedCoordsTransform();
    GrModelCaptureTransform(model.model, MdlGeneratedCoordsTransformSlot(model));
    GrTransPop(kGrStackTexture);
}

std::span<const Owned<HGrGeoset>> MdlWalkableGeosets(ModelFileGeometry& geometry) {
    if (!geometry.walkableGeosets) {
        geometry.walkableGeosets = std::make_shared<std::vector<Owned<HGrGeoset>>>();
        for (const MdlCollision& mesh : geometry.collisions)
            geometry.walkableGeosets->emplace_back(
                GrGeosetCreate(kGrFvfPosition, uint32_t(mesh.vertices.size()), mesh.vertices.data(), mesh.indices));
    }
    return *geometry.walkableGeosets;
}

void MdlShowLod(CIModel& model, uint32_t lod) {
    model.lod = lod;
    const std::vector<HGrGeoset>& meshes = model.geometry->graphics->levels[lod];
    if (!meshes.empty()) GrModelSetGeosets(model.model, std::vector<HGrGeometry>(meshes.begin(), meshes.end()));
    MdlShowOrHideMeshes(model);
}

void MdlShowOrHideMeshes(CIModel& model) {
    for (uint32_t mesh = 0; mesh < model.geometry->meshes.size(); ++mesh) MdlShowOrHideMesh(model, mesh);
}

void MdlShowOrHideMesh(CIModel& model, uint32_t mesh) {
    const bool isTooFar = model.geometry->meshes[mesh].isDetail && model.lod == 2;
    GrModelSetPartVisible(model.model, mesh, !model.hidesMeshes && !model.isMeshOff[mesh] && !isTooFar);
}

void MdlSetEmitterSurface(CIModel& model, const CIModel* parent) {
    if (!model.isBuilt) return;
    std::vector<uint32_t> allMeshes;
    if (parent && parent->isBuilt)
        for (uint32_t i = 0; i < parent->geometry->meshes.size(); ++i) allMeshes.push_back(i);
    for (const MdlEmitter& emitter : model.geometry->emitters)
        if (emitter.kind == GrEmitterKind::kModelSurface)
            GrCloudBindMesh(model.clouds[emitter.cloud].cloud, emitter.number, parent ? parent->model : nullptr,
                            allMeshes);
}
