#include "sample/pack/ModelFile.h"

#include <algorithm>
#include <array>
#include <functional>
#include <stdexcept>

#include "Engine/Graphics/GrId.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrStage.h"
#include "sample/pack/ModelWrite.h"

namespace {

constexpr uint32_t kReserved = 0;  // for fields that the game doesn't use

// Finds the code below `end` that `read` turns into this value.
uint32_t FindWritten(uint32_t value, uint32_t end, const std::function<uint32_t(uint32_t)>& read) {
    for (uint32_t written = 0; written < end; ++written)
        if (read(written) == value) return written;
    throw std::runtime_error("a model file has no code for this: " + std::to_string(value));
}

void WriteBones(const ModelFileAnim& anim, ModelBytes& out) {
    for (const MdlBone& bone : anim.bones) out.Add(ModelMakeBoneRecord(anim, bone));
    for (const MdlBone& bone : anim.bones) {
        out.Add(MdlBoneKeys{uint16_t(bone.translation.times.size()), uint16_t(bone.rotation.times.size()),
                            uint16_t(bone.scale.times.size())});
        out.AddTimesAndValues(bone.translation);
        out.AddTimesAndValues(bone.rotation);
        out.AddTimesAndValues(bone.scale);
    }
}

void WriteSounds(const ModelFileAnim& anim, ModelBytes& out) {
    for (const MdlSoundKey& key : anim.soundKeys) out.Add(key.sequence);
    for (const MdlSoundKey& key : anim.soundKeys)
        out.Add(MdlSoundKeyRecord{
            key.time, key.sound, key.radius, {int16_t(key.offset.x), int16_t(key.offset.y), int16_t(key.offset.z)}});
    for (const MdlKeyedSound& keyed : anim.keyedSounds) out.Add(MdlKeyedSoundRecord{keyed.sound, kReserved, keyed.key});
}

std::string WriteAnim(const ModelFileAnim& anim) {
    ModelBytes out;
    out.Add(ModelMakeAnimHeader(anim));
    ModelWriteBounds(anim, out);
    ModelWriteLinkPoints(anim, out);
    WriteBones(anim, out);
    ModelWriteVisibility(anim, out);
    out.AddAll(ModelWriteCuesAndMakeSequences(anim, out));
    ModelWriteSequenceBoneSets(anim, out);
    WriteSounds(anim, out);
    for (const MdlTextureAnim& texture : anim.textureAnims)
        out.Add(MdlTextureAnimRecord{texture.pivot, texture.flags, texture.id});
    for (const MdlTextureAnim& texture : anim.textureAnims) {
        out.Add(MdlTextureAnimKeys{uint16_t(texture.translation.times.size()), uint16_t(texture.scale.times.size())});
        out.AddTimesAndValues(texture.translation);
        out.AddTimesAndValues(texture.scale);
    }
    ModelWriteTracks(anim.colorTracks, out);
    ModelWriteTracks(anim.sizeTracks, out);
    ModelWriteTracks(anim.floatTracks, out);
    ModelWriteTracks(anim.byteTracks, out);
    ModelWriteTracks(anim.vectorTracks, out);
    for (const MdlEvent& event : anim.events) out.Add(event.time);
    for (const MdlEvent& event : anim.events) out.Add(MdlEventRecord{event.kind, event.value});
    return out.All();
}

// Materials.
uint8_t WriteFlags(const MdlMaterialBase& material) {
    const struct {
        bool isSet;
        uint8_t flag;
    } flags[] = {{bool(material.createFlags & kGrMaterialTwoSided), kMdlFileTwoSided},
                 {bool(material.createFlags & kGrMaterialSortsByNearest), kMdlFileSorts},
                 {bool(material.createFlags & kGrMaterialSortsByFarthest), kMdlFileSortsByFarthest},
                 {bool(material.createFlags & kGrMaterialKeepsDepth), kMdlFileKeepsDepth},
                 {bool(material.marks & kMdlMaterialFollowsSequence), kMdlFileFollowsSequence},
                 {bool(material.marks & kMdlMaterialOnEffect), kMdlFileOnEffect}};
    uint8_t written = 0;
    for (const auto& [isSet, flag] : flags)
        if (isSet) written |= flag;
    return written;
}

template <class Material>
std::vector<MdlStage> StagesOf(const std::vector<Material>& materials) {
    std::vector<MdlStage> stages;
    for (const Material& material : materials)
        stages.insert(stages.end(), material.stages.begin(), material.stages.end());
    return stages;
}

enum class StageUse { kWithShaders, kWithoutShaders };
void WriteStages(const std::vector<MdlStage>& stages, StageUse use, ModelBytes& out) {
    for (const MdlStage& stage : stages) out.Add(uint16_t(ModelWriteStageFlags(stage.flags)));
    if (use == StageUse::kWithoutShaders) {
        for (const MdlStage& stage : stages) out.Add(int8_t(stage.coordSet));
        for (const MdlStage& stage : stages) out.Add(stage.textureAnim);
        for (const MdlStage& stage : stages) out.Add(uint8_t(ModelWriteStageOp(stage.op)));
    }
    for (const MdlStage& stage : stages) out.Add(uint8_t(stage.texture | (stage.isCube ? kMdlFileCubeTexture : 0)));
    for (const MdlStage& stage : stages) {
        const uint32_t slot = stage.slot < kModelTextureSlots ? stage.slot + 1 : 0;  // counted from 1; 0: none
        out.Add(uint8_t(slot | (stage.hasMask ? kMdlFileHasMask : 0)));
    }
}

void WriteMaterials(const ModelFileGeometry& geometry, MdlGeometryHeader& header, ModelBytes& out) {
    // The game's sort orders for materials, and their codes in files.
    static constexpr uint8_t kSortOrders[] = {0, 1, 2, 3, 4, 5, 11, 15};
    static constexpr uint8_t kWrittenOrders[] = {0, 1, 2, 3, 4, 5, 8, 10};
    const std::vector<MdlStage> stages = StagesOf(geometry.materials),
                                shaderStages = StagesOf(geometry.shaderMaterials);
    header.materials = uint8_t(geometry.materials.size());
    header.stages = uint8_t(stages.size());
    header.shaderMaterials = uint8_t(geometry.shaderMaterials.size());
    header.shaderStages = uint8_t(shaderStages.size());
    header.constants = uint16_t(geometry.constants.size());
    header.stagesHaveSlots = 1;  // the stages name their slots
    for (const MdlMaterial& material : geometry.materials) {
        const auto* order = std::ranges::find(kSortOrders, material.sortOrder);
        if (order == std::end(kSortOrders)) throw std::runtime_error("a model's material can't have this sort order");
        out.Add(MdlMaterialRecord{WriteFlags(material), kWrittenOrders[order - kSortOrders], material.colorTrackId,
                                  uint8_t(material.layering), uint8_t(material.stages.size())});
    }
    WriteStages(stages, StageUse::kWithoutShaders, out);

    std::vector<MdlMaterialTransform> transforms;
    for (const MdlShaderMaterial& material : geometry.shaderMaterials) {
        out.Add(MdlShaderMaterialRecord{
            WriteFlags(material), uint8_t(material.file), material.colorTrackId, uint8_t(material.stages.size()),
            uint8_t(material.endConstant - material.firstConstant), uint8_t(material.transforms.size())});
        transforms.insert(transforms.end(), material.transforms.begin(), material.transforms.end());
    }
    header.textureTransforms = uint16_t(transforms.size());
    WriteStages(shaderStages, StageUse::kWithShaders, out);
    for (const MdlConstant& constant : geometry.constants)
        out.Add(uint32_t(constant.kind) << 1 | uint32_t(constant.followsSequence));
    for (const MdlConstant& constant : geometry.constants) out.Add(constant.trackId);
    for (const MdlConstant& constant : geometry.constants) {
        out.AddAll(std::string(GrMaterialConstGetName(constant.constant)));
        out.Add('\0');
    }
    for (const MdlMaterialTransform& transform : transforms) out.Add(uint32_t(transform.takesGeneratedCoords));
    for (const MdlMaterialTransform& transform : transforms) out.Add(transform.textureAnim);
}

// Lights, meshes, cloth and particles.
void WriteLights(const ModelFileGeometry& geometry, ModelBytes& out) {
    for (const MdlLight& light : geometry.lights)
        out.Add(MdlLightRecord{light.kind == GrLightKind::kDirectional,
                               {light.color.blue, light.color.green, light.color.red},
                               light.intensity,
                               light.near,
                               light.far,
                               light.vector});
}

void WriteLightAnims(const ModelFileGeometry& geometry, ModelBytes& out) {
    for (const MdlLightAnim& anim : geometry.lightAnims) {
        out.Add(MdlLightAnimRecord{anim.light + 1,  // counted from 1
                                   kReserved,
                                   {CountOf(anim.color.times), CountOf(anim.intensity.times), CountOf(anim.near.times),
                                    CountOf(anim.far.times)}});
        auto write = [&](const auto& track) {
            // Half a tick is added because the game rounds down.
            for (int32_t time : track.times) out.Add((float(time) + 0.5f) / kMdlTicksPerSecond);
            out.AddAll(track.values);
        };
        write(anim.color);
        write(anim.intensity);
        write(anim.near);
        write(anim.far);
    }
}

void WriteCloth(const ModelFileGeometry& geometry, ModelBytes& out) {
    ModelBytes pieces;
    for (const MdlCloth& cloth : geometry.cloth) {
        uint32_t flags = 0;
        if (cloth.flags & kGrClothTwoSided) flags |= kMdlClothTwoSided;
        if (cloth.flags & kGrClothPerParticleBones) flags |= kMdlClothOwnBones;
        if (cloth.coarseCount == 0) flags |= kMdlClothOneLevel;
        pieces.Add(MdlClothRecord{.groups = CountOf(cloth.groups.slotCounts),
                                  .transformSlots = CountOf(cloth.groups.slots),
                                  .material = cloth.material,
                                  .flags = uint8_t(flags),
                                  .mass = cloth.mass,
                                  .iterations = uint8_t(cloth.iterations),
                                  .textureSets = uint8_t(cloth.textureSets),
                                  .vertices = uint16_t(cloth.particleCount),
                                  .indices = CountOf(cloth.indices),
                                  .pinned = cloth.pinnedCount,
                                  .colliders = CountOf(cloth.colliders),
                                  .boneWeights = uint16_t(cloth.boneWeights.size()),
                                  .constraints = uint16_t(cloth.constraints.lengths.size()),
                                  .coarseConstraints = uint16_t(cloth.coarseConstraints.lengths.size()),
                                  .coarseVertices = uint16_t(cloth.coarseCount),
                                  .coarseIndices = CountOf(cloth.coarseIndices)});
        ModelWriteClothShape(cloth, pieces);
        pieces.AddAll(cloth.boneWeights);
        for (const MdlClothConstraints* level : {&cloth.constraints, &cloth.coarseConstraints}) {
            pieces.AddAll(level->pairs);
            pieces.AddAll(level->lengths);
        }
        pieces.AddAll(cloth.coarseIndices);
        pieces.AddAll(cloth.followWeights);
        pieces.AddAll(cloth.followedParticles);
    }
    out.Add(uint32_t(pieces.Size()));
    out.Add(CountOf(geometry.cloth));
    out.AddAll(pieces.All());
}

void WriteLightning(const ModelFileGeometry& geometry, ModelBytes& out) {
    for (const MdlLightning& bolt : geometry.lightning)
        out.Add(MdlLightningRecord{bolt.material,
                                   (bolt.takesTargetHeight ? uint32_t(kMdlLightningTakesTargetHeight) : 0) |
                                       (bolt.isBetweenParams ? uint32_t(kMdlLightningBetweenParams) : 0) | bolt.flags,
                                   bolt.life, bolt.reshapeRate, bolt.points, bolt.scrollRate, bolt.textureLength,
                                   bolt.halfWidth, bolt.jitter, CountOf(bolt.sources), CountOf(bolt.targets)});
    for (const MdlLightning& bolt : geometry.lightning)
        for (const MdlLightningSource& source : bolt.sources)
            out.Add(MdlLightningSourceRecord{
                {uint32_t(source.shape), source.radius, source.linkPoint}, source.interval, source.targetMask});
    for (const MdlLightning& bolt : geometry.lightning)
        for (const MdlLightningTarget& target : bolt.targets)
            out.Add(MdlLightningTargetRecord{uint32_t(target.shape), target.radius, target.linkPoint});
}

// Does the opposite of MdlVertexFormat.
uint32_t WriteFormat(GrFvf format) {
    constexpr uint32_t kSameBits = kGrFvfPosition | kGrFvfBone | kGrFvfNormal | kGrFvfColor;
    return (format & kSameBits) | (format & kGrFvfTextures) >> 4 | (format & (kGrFvfTangent | kGrFvfBinormal)) << 8;
}

void WriteMeshes(const ModelFileGeometry& geometry, ModelBytes& out) {
    for (const MdlMesh& mesh : geometry.meshes) {
        out.Add(MdlMeshRecord{uint16_t(mesh.material),
                              mesh.isDetail,
                              {CountOf(mesh.levels[0]), CountOf(mesh.levels[1]), CountOf(mesh.levels[2])},
                              mesh.vertexCount,
                              WriteFormat(mesh.format),
                              CountOf(mesh.groups.slotCounts),
                              CountOf(mesh.groups.slots),
                              CountOf(mesh.seams)});
        for (int level = 0; level < 3; ++level)  // levels of the same size are identical, and stored once
            if (level == 0 || mesh.levels[level].size() != mesh.levels[level - 1].size())
                out.AddAll(mesh.levels[level]);
        out.AddAll(mesh.vertices);
        out.AddAll(mesh.groups.slotCounts);
        out.AddAll(mesh.groups.slots);
        out.AddAll(mesh.seams);
    }
}

void WriteCollisions(const ModelFileGeometry& geometry, ModelBytes& out) {
    for (const MdlCollision& collision : geometry.collisions) {
        out.Add(MdlCollisionRecord{CountOf(collision.indices), CountOf(collision.vertices)});
        out.AddAll(collision.indices);
        out.AddAll(collision.vertices);
    }
}

MdlPlaceRecord WritePlace(const MdlPlace& place) { return {place.position, place.bone, place.linkPoint}; }

void WriteStreaks(const ModelFileGeometry& geometry, MdlGeometryHeader& header, ModelBytes& out) {
    header.streaks = uint8_t(geometry.streaks.size());
    for (const MdlStreak& streak : geometry.streaks)
        out.Add(MdlStreakRecord{streak.material, CountOf(streak.ribbons), streak.transformSlot, kReserved});
    for (const MdlStreak& streak : geometry.streaks)
        for (const MdlRibbon& ribbon : streak.ribbons) {
            ++header.ribbons;
            out.Add(MdlRibbonRecord{
                .flags = ribbon.flags | (ribbon.colorFollowsSequence ? kMdlRibbonColorFollowsSequence : 0),
                .life = ribbon.life,
                .interval = ribbon.interval,
                .linkPoint = ribbon.linkPoints[0],
                .otherLinkPoint = ribbon.linkPoints[1],
                .textureScale = ribbon.textureRepeats,
                .colorTrack = ribbon.colorTrackId,
                .drift = {ribbon.drift[0], ribbon.drift[1]}});
        }
}

void WriteVisibilityLists(const ModelFileGeometry& geometry, ModelBytes& out) {
    for (const std::vector<MdlSwitchable>& list : geometry.visibilityLists) {
        out.Add(CountOf(list));
        out.AddAll(list);
    }
}

void WriteClouds(const ModelFileGeometry& geometry, MdlGeometryHeader& header, ModelBytes& out) {
    const size_t before = out.Size();
    std::vector<GrCloudPlane> planes;
    std::vector<MdlEmitter> emitters = geometry.emitters;
    std::ranges::stable_sort(emitters, {}, &MdlEmitter::cloud);
    for (uint32_t i = 0; i < geometry.clouds.size(); ++i) {
        const MdlCloud& cloud = geometry.clouds[i];
        planes.insert(planes.end(), cloud.planes.begin(), cloud.planes.end());
        out.Add(MdlCloudRecord{cloud.flags, cloud.transformSlot, cloud.material, cloud.size, cloud.force,
                               cloud.acceleration, cloud.drag, cloud.life, cloud.sizeTrackId, cloud.frames, kReserved,
                               uint32_t(std::ranges::count(emitters, i, &MdlEmitter::cloud)), CountOf(cloud.planes)});
    }
    for (const MdlEmitter& emitter : emitters) {
        static constexpr uint8_t kWrittenKinds[] = {0, 1, 2, 4, 3};  // by GrEmitterKind
        out.Add(MdlEmitterRecord{WritePlace(emitter.place), kWrittenKinds[uint32_t(emitter.kind)], emitter.interval,
                                 emitter.radius, emitter.velocity, emitter.inherited, emitter.radialSpeedPerUnit,
                                 emitter.scatterSpeed, emitter.mass});
    }
    for (const GrCloudPlane& plane : planes) out.Add(MdlPlaneRecord{plane.plane, plane.friction});
    for (const GrCloudPlane& plane : planes) out.Add(plane.response);
    header.clouds = CountOf(geometry.clouds);
    header.emitters = CountOf(emitters);
    header.planes = CountOf(planes);
    header.cloudBytes = uint32_t(out.Size() - before);
}

}  // namespace

std::string ModelWriteGeometry(const ModelRecords& model, ModelForm form) {
    const bool isCompact = form == ModelForm::kCompact;
    const ModelFileGeometry& geometry = model.geometry;
    ModelBytes out;
    MdlGeometryHeader header = {.version = kMdlVersion,
                                .signature = geometry.signature,
                                .visibilitySignature = geometry.visibilitySignature,
                                .fileFlags = geometry.fileFlags,
                                .reduction = {model.reduction[0], model.reduction[1]},
                                .lights = uint8_t(geometry.lights.size()),
                                .meshes = CountOf(geometry.meshes),
                                .visibilityLists = CountOf(geometry.visibilityLists),
                                .collisions = uint16_t(geometry.collisions.size()),
                                .lightAnims = uint16_t(geometry.lightAnims.size()),
                                .lightning = uint16_t(geometry.lightning.size())};
    // Begins a list, or returns false if it is empty. In the compact form, its length comes first, and then
    // `moreCounts`.
    auto begin = [&](MdlSection section, const auto& list, auto... moreCounts) {
        if (list.empty()) return false;
        header.sections |= section;
        if (isCompact) out.AddAll(std::array{CountOf(list), uint32_t(moreCounts)...});
        return true;
    };
    size_t sources = 0, targets = 0, ribbons = 0;
    for (const MdlLightning& bolt : geometry.lightning) {
        sources += bolt.sources.size();
        targets += bolt.targets.size();
    }
    for (const MdlStreak& streak : geometry.streaks) ribbons += streak.ribbons.size();

    if (begin(kMdlLights, geometry.lights)) WriteLights(geometry, out);
    if (begin(kMdlLightAnims, geometry.lightAnims)) WriteLightAnims(geometry, out);
    WriteMaterials(geometry, header, out);
    if (!geometry.cloth.empty()) {
        header.sections |= kMdlClothPieces;
        if (isCompact)
            ModelWriteCompactCloth(geometry, out);
        else
            WriteCloth(geometry, out);
    }
    if (begin(kMdlLightnings, geometry.lightning, sources, targets)) WriteLightning(geometry, out);
    if (begin(kMdlMeshes, geometry.meshes)) {
        if (isCompact)
            ModelWriteCompactMeshes(geometry, out);
        else
            WriteMeshes(geometry, out);
    }
    if (begin(kMdlCollisions, geometry.collisions)) WriteCollisions(geometry, out);
    if (begin(kMdlStreaks, geometry.streaks, ribbons)) WriteStreaks(geometry, header, out);
    if (begin(kMdlVisibilityLists, geometry.visibilityLists)) WriteVisibilityLists(geometry, out);
    if (!geometry.clouds.empty()) {
        ModelBytes clouds;  // written apart, because their size comes first
        WriteClouds(geometry, header, clouds);
        header.sections |= kMdlClouds;
        if (isCompact) out.AddAll(std::array{header.cloudBytes, header.clouds, header.emitters, header.planes});
        out.AddAll(clouds.All());
    }
    if (model.anim.flags & kMdlAnimCombines) header.sections |= kMdlAlwaysGroups;

    ModelBytes all;
    all.Add(header);
    return all.All().substr(0, isCompact ? kMdlSourceGeometryHeaderSize : sizeof header) + out.All();
}

constexpr uint32_t kOpCodeCount = 13, kFlagsCodeCount = 1 << 16;
uint32_t ModelWriteStageOp(uint32_t op) { return FindWritten(op, kOpCodeCount, MdlStageOp); }
uint32_t ModelWriteStageFlags(uint32_t flags) { return FindWritten(flags, kFlagsCodeCount, MdlStageFlags); }

std::string ModelWriteExpandedFile(const ModelRecords& model) {
    const ModelFileAnim& anim = model.anim;
    const ModelFileGeometry& geometry = model.geometry;
    return ModelWriteChunks(kRiffModel, {{kMdlGeometryChunk, ModelWriteGeometry(model, ModelForm::kExpanded)},
                                         {kMdlAnimChunk, WriteAnim(anim)},
                                         {kMdlTextureNamesChunk, ModelWriteNames(geometry.textureNames)},
                                         {kMdlMaterialNamesChunk, ModelWriteNames(geometry.materialNames)},
                                         {kMdlSoundNamesChunk, ModelWriteNames(anim.soundNames)},
                                         {kMdlModelNamesChunk, ModelWriteNames(anim.modelNames)}});
}
