#include "sample/pack/ModelFile.h"

#include <algorithm>
#include <functional>
#include <stdexcept>

#include "Base/rtl/Riff.h"
#include "Engine/Graphics/GrId.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Model/Format/MdlFormat.h"

namespace {

class Bytes {
public:
    template <class T>
    void Add(const T& record) {
        static_assert(std::is_trivially_copyable_v<T>);
        m_bytes.append(reinterpret_cast<const char*>(&record), sizeof record);
    }
    template <class Range>
    void AddAll(const Range& range) {
        for (const auto& value : range) Add(value);
    }
    template <class T>
    void AddTrack(const MdlTrack<T>& track) {
        AddAll(track.times);
        AddAll(track.values);
    }
    size_t Count() const { return m_bytes.size(); }
    const std::string& All() const { return m_bytes; }

private:
    std::string m_bytes;
};

template <class Range>
uint32_t CountOf(const Range& range) {
    return uint32_t(std::size(range));
}

// How the file writes what the game calls `value`.
uint32_t FindWritten(uint32_t value, uint32_t end, const std::function<uint32_t(uint32_t)>& read) {
    for (uint32_t written = 0; written < end; ++written)
        if (read(written) == value) return written;
    throw std::runtime_error("a model file can't say this: " + std::to_string(value));
}

std::string WriteNames(const std::vector<std::u16string>& names) {
    Bytes out;
    if (names.empty()) return {};
    out.Add(CountOf(names));
    for (const std::u16string& name : names) {
        out.AddAll(name);
        out.Add(u'\0');
    }
    return out.All();
}

void WriteBones(const ModelFileAnim& anim, Bytes& out) {
    for (const MdlBone& bone : anim.bones) {
        const uint32_t place = anim.flags & kMdlAnimCombines ? bone.parent : bone.restore;
        out.Add(MdlBoneRecord{bone.pivot, bone.flags | place | bone.linkPoints << 8});
    }
    for (const MdlBone& bone : anim.bones) {
        out.Add(MdlBoneKeys{uint16_t(bone.translation.times.size()), uint16_t(bone.rotation.times.size()),
                            uint16_t(bone.scale.times.size())});
        out.AddTrack(bone.translation);
        out.AddTrack(bone.rotation);
        out.AddTrack(bone.scale);
    }
}

// Returns how many cues there are.
uint32_t WriteSequences(const ModelFileAnim& anim, Bytes& out) {
    std::vector<ModelCue> cues;
    std::vector<MdlSequenceRecord> records;
    for (const MdlSequence& sequence : anim.sequences) {
        const auto first = uint8_t(cues.size());
        cues.insert(cues.end(), sequence.cues.begin(), sequence.cues.end());
        records.push_back({uint8_t(sequence.file), sequence.id, sequence.start, sequence.end, first,
                           uint8_t(cues.size()), sequence.loopOffset, sequence.tag});
    }
    for (const ModelCue& cue : cues) out.Add(int32_t(cue.seconds * kMdlTicksPerSecond + 0.5f));
    for (const ModelCue& cue : cues) out.Add(uint8_t(cue.value));
    out.AddAll(records);
    return CountOf(cues);
}

void WriteSounds(const ModelFileAnim& anim, Bytes& out) {
    for (const MdlSoundKey& key : anim.soundKeys) out.Add(key.sequence);
    for (const MdlSoundKey& key : anim.soundKeys)
        out.Add(MdlSoundKeyRecord{
            key.time, key.sound, key.radius, {int16_t(key.offset.x), int16_t(key.offset.y), int16_t(key.offset.z)}});
    for (const MdlKeyedSound& keyed : anim.keyedSounds) out.Add(MdlKeyedSoundRecord{keyed.sound, 0, keyed.key});
}

template <class T>
void WriteTracks(const std::vector<MdlNamedTrack<T>>& tracks, Bytes& out) {
    for (const MdlNamedTrack<T>& track : tracks) {
        out.Add(MdlNamedTrackRecord{track.id, CountOf(track.times)});
        out.AddTrack(track);
    }
}

std::string WriteAnim(const ModelFileAnim& anim) {
    Bytes out;
    MdlAnimHeader header = {.version = kMdlVersion,
                            .flags = (anim.flags & kMdlAnimCombines ? uint32_t(kMdlHeaderCombines) : 0) |
                                     (anim.flags & kMdlAnimHasImpostor ? uint32_t(kMdlHeaderImpostor) : 0),
                            .signature = anim.signature,
                            .visibilitySignature = anim.visibilitySignature,
                            .bounds = CountOf(anim.bounds),
                            .sequences = CountOf(anim.sequences),
                            .infoFlags = anim.infoFlags,
                            .impostorDistance = anim.impostorDistance,
                            .attachKey = anim.attachKey,
                            .scale = anim.scale,
                            .bones = CountOf(anim.bones),
                            .boneStack = int32_t(anim.openLevels),
                            .linkPoints = CountOf(anim.linkPoints),
                            .visibilityTracks = CountOf(anim.visibilityTracks),
                            .events = uint16_t(anim.events.size()),
                            .soundKeys = CountOf(anim.soundKeys),
                            .keyedSounds = CountOf(anim.keyedSounds),
                            .textureAnims = CountOf(anim.textureAnims),
                            .colorTracks = uint16_t(anim.colorTracks.size()),
                            .boneSets = uint16_t(anim.boneSets.size()),
                            .sizeTracks = uint8_t(anim.sizeTracks.size()),
                            .floatTracks = uint8_t(anim.floatTracks.size()),
                            .byteTracks = uint8_t(anim.byteTracks.size()),
                            .vectorTracks = uint8_t(anim.vectorTracks.size())};
    uint32_t kind = 0;
    for (const ModelBounds& bounds : anim.bounds)
        out.Add(MdlBoundsRecord{kind++, {bounds.radius, bounds.top, bounds.bottom}});
    for (const MdlLinkPoint& link : anim.linkPoints)
        out.Add(MdlLinkRecord{link.key, link.position, link.bone, link.elementList});
    WriteBones(anim, out);
    for (const MdlVisibilityTrack& track : anim.visibilityTracks) {
        out.Add(MdlVisibilityRecord{track.gate, CountOf(track.times), track.isOnAtFirst});
        out.AddAll(track.times);
    }
    header.cues = uint16_t(WriteSequences(anim, out));
    for (const MdlBoneSet& set : anim.boneSets) {
        out.Add(MdlBoneSetRecord{0, set.sequence, set.set, CountOf(set.bones)});
        for (uint32_t bone : set.bones) out.Add(bone + 1);
    }
    WriteSounds(anim, out);
    for (const MdlTextureAnim& texture : anim.textureAnims)
        out.Add(MdlTextureAnimRecord{texture.pivot, texture.flags, texture.id});
    for (const MdlTextureAnim& texture : anim.textureAnims) {
        out.Add(MdlTextureAnimKeys{uint16_t(texture.translation.times.size()), uint16_t(texture.scale.times.size())});
        out.AddTrack(texture.translation);
        out.AddTrack(texture.scale);
    }
    WriteTracks(anim.colorTracks, out);
    WriteTracks(anim.sizeTracks, out);
    WriteTracks(anim.floatTracks, out);
    WriteTracks(anim.byteTracks, out);
    WriteTracks(anim.vectorTracks, out);
    for (const MdlEvent& event : anim.events) out.Add(event.time);
    for (const MdlEvent& event : anim.events) out.Add(MdlEventRecord{event.kind, event.value});

    Bytes all;
    all.Add(header);
    return all.All() + out.All();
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

void WriteStages(const std::vector<MdlStage>& stages, bool isFull, Bytes& out) {
    for (const MdlStage& stage : stages) out.Add(uint16_t(ModelWriteStageFlags(stage.flags)));
    if (isFull) {
        for (const MdlStage& stage : stages) out.Add(int8_t(stage.coordSet));
        for (const MdlStage& stage : stages) out.Add(stage.textureAnim);
        for (const MdlStage& stage : stages) out.Add(uint8_t(ModelWriteStageOp(stage.op)));
    }
    for (const MdlStage& stage : stages) out.Add(uint8_t(stage.texture | (stage.isCube ? kMdlFileCubeTexture : 0)));
    for (const MdlStage& stage : stages)
        out.Add(uint8_t((stage.slot + 1) % (kModelTextureSlots + 1) | (stage.hasMask ? kMdlFileHasMask : 0)));
}

void WriteMaterials(const ModelFileGeometry& geometry, MdlGeometryHeader& header, Bytes& out) {
    static constexpr uint8_t kSortOrders[] = {0, 1, 2, 3, 4, 5, 11, 15};  // and how they are written:
    static constexpr uint8_t kWrittenOrders[] = {0, 1, 2, 3, 4, 5, 8, 10};
    const std::vector<MdlStage> stages = StagesOf(geometry.materials), shared = StagesOf(geometry.shaderMaterials);
    header.materials = uint8_t(geometry.materials.size());
    header.stages = uint8_t(stages.size());
    header.shaderMaterials = uint8_t(geometry.shaderMaterials.size());
    header.shaderStages = uint8_t(shared.size());
    header.constants = uint16_t(geometry.constants.size());
    header.slots = 1;
    for (const MdlMaterial& material : geometry.materials) {
        const auto* order = std::ranges::find(kSortOrders, material.sortOrder);
        if (order == std::end(kSortOrders)) throw std::runtime_error("a model's material can't have this sort order");
        out.Add(MdlMaterialRecord{WriteFlags(material), kWrittenOrders[order - kSortOrders], material.colorTrackId,
                                  uint8_t(material.special), uint8_t(material.stages.size())});
    }
    WriteStages(stages, true, out);

    std::vector<MdlFileTransform> transforms;
    for (const MdlShaderMaterial& material : geometry.shaderMaterials) {
        out.Add(MdlShaderMaterialRecord{
            WriteFlags(material), uint8_t(material.file), material.colorTrackId, uint8_t(material.stages.size()),
            uint8_t(material.endConstant - material.firstConstant), uint8_t(material.transforms.size())});
        transforms.insert(transforms.end(), material.transforms.begin(), material.transforms.end());
    }
    header.transforms = uint16_t(transforms.size());
    WriteStages(shared, false, out);
    for (const MdlConstant& constant : geometry.constants)
        out.Add(uint32_t(constant.kind) << 1 | uint32_t(constant.followsSequence));
    for (const MdlConstant& constant : geometry.constants) out.Add(constant.trackId);
    for (const MdlConstant& constant : geometry.constants) {
        out.AddAll(std::string(GrMaterialConstGetName(constant.constant)));
        out.Add('\0');
    }
    for (const MdlFileTransform& transform : transforms) out.Add(uint32_t(transform.isCentered));
    for (const MdlFileTransform& transform : transforms) out.Add(transform.textureAnim);
}

// Parts.
void WriteLights(const ModelFileGeometry& geometry, Bytes& out) {
    for (const MdlLight& light : geometry.lights)
        out.Add(MdlLightRecord{light.kind == GrLightKind::kDirectional,
                               {light.color.blue, light.color.green, light.color.red},
                               light.intensity,
                               light.near,
                               light.far,
                               light.vector});
    for (const MdlLightAnim& anim : geometry.lightAnims) {
        out.Add(MdlLightAnimRecord{anim.light + 1,
                                   0,
                                   {CountOf(anim.color.times), CountOf(anim.intensity.times), CountOf(anim.near.times),
                                    CountOf(anim.far.times)}});
        auto write = [&](const auto& track) {
            for (int32_t time : track.times) out.Add((float(time) + 0.5f) / kMdlTicksPerSecond);
            out.AddAll(track.values);
        };
        write(anim.color);
        write(anim.intensity);
        write(anim.near);
        write(anim.far);
    }
}

void WriteCloth(const ModelFileGeometry& geometry, Bytes& out) {
    Bytes pieces;
    for (const MdlCloth& cloth : geometry.cloth) {
        const bool hasOwnBones = cloth.flags & kGrClothPerParticleBones;
        pieces.Add(MdlClothRecord{
            .groups = CountOf(cloth.bones.slotCounts),
            .slots = CountOf(cloth.bones.slots),
            .material = cloth.material,
            .flags = uint8_t((cloth.flags & kGrClothTwoSided ? kMdlClothTwoSided : 0) |
                             (hasOwnBones ? kMdlClothOwnBones : 0) | (cloth.coarseCount ? 0 : kMdlClothOneLevel)),
            .mass = cloth.mass,
            .iterations = uint8_t(cloth.iterations),
            .textureSets = uint8_t(cloth.textureSets),
            .vertices = uint16_t(cloth.particleCount),
            .indices = CountOf(cloth.indices),
            .pinned = cloth.pinnedCount,
            .colliders = CountOf(cloth.colliders),
            .weights = uint16_t(cloth.weights.size()),
            .constraints = uint16_t(cloth.constraints.lengths.size()),
            .coarseConstraints = uint16_t(cloth.coarseConstraints.lengths.size()),
            .coarseVertices = uint16_t(cloth.coarseCount),
            .coarseIndices = CountOf(cloth.coarseIndices)});
        pieces.AddAll(cloth.bones.slotCounts);
        pieces.AddAll(cloth.bones.slots);
        pieces.AddAll(cloth.groups);
        const size_t vertexSize = sizeof(Vec3) + cloth.textureSets * sizeof(Vec2);
        pieces.AddAll(std::span(static_cast<const uint8_t*>(cloth.particles), cloth.particleCount * vertexSize));
        pieces.AddAll(cloth.indices);
        pieces.AddAll(cloth.colliders);
        pieces.AddAll(cloth.weights);
        for (const MdlClothLevel* level : {&cloth.constraints, &cloth.coarseConstraints}) {
            pieces.AddAll(level->pairs);
            pieces.AddAll(level->lengths);
        }
        pieces.AddAll(cloth.coarseIndices);
        pieces.AddAll(cloth.blendWeights);
        pieces.AddAll(cloth.blendTriangles);
    }
    out.Add(uint32_t(pieces.Count()));
    out.Add(CountOf(geometry.cloth));
    out.AddAll(pieces.All());
}

void WriteLightning(const ModelFileGeometry& geometry, Bytes& out) {
    for (const MdlLightning& bolt : geometry.lightning)
        out.Add(MdlLightningRecord{bolt.material,
                                   (bolt.takesTargetHeight ? uint32_t(kMdlLightningTakesHeight) : 0) |
                                       (bolt.goesByParams ? uint32_t(kMdlLightningGoesByParams) : 0) | bolt.flags,
                                   bolt.life, bolt.reshapeRate, bolt.points, bolt.scrollRate, bolt.textureLength,
                                   bolt.halfWidth, bolt.jitter, CountOf(bolt.sources), CountOf(bolt.targets)});
    for (const MdlLightning& bolt : geometry.lightning)
        for (const MdlLightningSource& end : bolt.sources)
            out.Add(MdlLightningSourceRecord{
                {uint32_t(end.shape), end.radius, end.linkPoint}, end.interval, end.targetMask});
    for (const MdlLightning& bolt : geometry.lightning)
        for (const MdlLightningTarget& end : bolt.targets)
            out.Add(MdlLightningTargetRecord{uint32_t(end.shape), end.radius, end.linkPoint});
}

uint32_t WriteFormat(GrFvf format) { return (format & 0xF) | (format & 0xFF00) >> 4 | (format & 0x30) << 8; }

void WriteMeshes(const ModelFileGeometry& geometry, Bytes& out) {
    for (const MdlMesh& mesh : geometry.meshes) {
        out.Add(MdlMeshRecord{uint16_t(mesh.material),
                              mesh.isDetail,
                              {CountOf(mesh.levels[0]), CountOf(mesh.levels[1]), CountOf(mesh.levels[2])},
                              mesh.vertexCount,
                              WriteFormat(mesh.format),
                              CountOf(mesh.groups.slotCounts),
                              CountOf(mesh.groups.slots),
                              CountOf(mesh.seams)});
        for (int level = 0; level < 3; ++level)
            if (level == 0 || mesh.levels[level].size() != mesh.levels[level - 1].size())
                out.AddAll(mesh.levels[level]);
        out.AddAll(mesh.vertices);
        out.AddAll(mesh.groups.slotCounts);
        out.AddAll(mesh.groups.slots);
        out.AddAll(mesh.seams);
    }
}

void WriteCollisions(const ModelFileGeometry& geometry, Bytes& out) {
    for (const MdlCollision& collision : geometry.collisions) {
        out.Add(MdlCollisionRecord{CountOf(collision.indices), CountOf(collision.vertices)});
        out.AddAll(collision.indices);
        out.AddAll(collision.vertices);
    }
}

MdlPlaceRecord WritePlace(const MdlPlace& place) { return {place.position, place.bone, place.linkPoint}; }

void WriteStreaks(const ModelFileGeometry& geometry, MdlGeometryHeader& header, Bytes& out) {
    header.streaks = uint8_t(geometry.streaks.size());
    for (const MdlStreak& streak : geometry.streaks)
        out.Add(MdlStreakRecord{streak.material, CountOf(streak.ribbons), streak.transformSlot, 0});
    for (const MdlStreak& streak : geometry.streaks)
        for (const MdlRibbon& ribbon : streak.ribbons) {
            ++header.ribbons;
            out.Add(MdlRibbonRecord{.flags = ribbon.flags | (ribbon.followsSequence ? kMdlRibbonFollowsSequence : 0),
                                    .life = ribbon.life,
                                    .interval = ribbon.interval,
                                    .linkPoint = ribbon.linkPoints[0],
                                    .otherLinkPoint = ribbon.linkPoints[1],
                                    .textureScale = ribbon.textureScale,
                                    .colorTrack = ribbon.colorTrackId,
                                    .drift = {ribbon.drift[0], ribbon.drift[1]}});
        }
}

void WriteElementLists(const ModelFileGeometry& geometry, Bytes& out) {
    for (const std::vector<MdlElement>& list : geometry.elementLists) {
        out.Add(CountOf(list));
        out.AddAll(list);
    }
}

void WriteClouds(const ModelFileGeometry& geometry, MdlGeometryHeader& header, Bytes& out) {
    const size_t before = out.Count();
    std::vector<GrCloudPlane> planes;
    std::vector<MdlEmitter> emitters = geometry.emitters;
    std::ranges::stable_sort(emitters, {}, &MdlEmitter::cloud);
    for (uint32_t i = 0; i < geometry.clouds.size(); ++i) {
        const MdlCloud& cloud = geometry.clouds[i];
        planes.insert(planes.end(), cloud.planes.begin(), cloud.planes.end());
        out.Add(MdlCloudRecord{cloud.flags, cloud.transformSlot, cloud.material, cloud.size, cloud.force,
                               cloud.acceleration, cloud.drag, cloud.life, cloud.sizeTrackId, cloud.frames, 0,
                               uint32_t(std::ranges::count(emitters, i, &MdlEmitter::cloud)), CountOf(cloud.planes)});
    }
    for (const MdlEmitter& emitter : emitters) {
        static constexpr uint8_t kWrittenKinds[] = {0, 1, 2, 4, 3};
        out.Add(MdlEmitterRecord{WritePlace(emitter.place), kWrittenKinds[uint32_t(emitter.kind)], emitter.interval,
                                 emitter.radius, emitter.velocity, emitter.inherited, emitter.radial, emitter.random,
                                 emitter.mass});
    }
    for (const GrCloudPlane& plane : planes) out.Add(MdlPlaneRecord{plane.plane, plane.friction});
    for (const GrCloudPlane& plane : planes) out.Add(plane.response);
    header.clouds = CountOf(geometry.clouds);
    header.emitters = CountOf(emitters);
    header.planes = CountOf(planes);
    header.cloudBytes = uint32_t(out.Count() - before);
}

std::string WriteGeometry(const ModelFileGeometry& geometry) {
    Bytes out;
    MdlGeometryHeader header = {.version = kMdlVersion,
                                .signature = geometry.signature,
                                .visibilitySignature = geometry.visibilitySignature,
                                .fileFlags = geometry.fileFlags,
                                .lights = uint8_t(geometry.lights.size()),
                                .meshes = CountOf(geometry.meshes),
                                .elementLists = CountOf(geometry.elementLists),
                                .collisions = uint16_t(geometry.collisions.size()),
                                .lightAnims = uint16_t(geometry.lightAnims.size()),
                                .lightning = uint16_t(geometry.lightning.size())};
    auto has = [&](MdlSection section, const auto& list) {
        if (!list.empty()) header.sections |= section;
        return !list.empty();
    };
    has(kMdlLights, geometry.lights);
    has(kMdlLightAnims, geometry.lightAnims);
    WriteLights(geometry, out);
    WriteMaterials(geometry, header, out);
    if (has(kMdlClothPieces, geometry.cloth)) WriteCloth(geometry, out);
    if (has(kMdlLightnings, geometry.lightning)) WriteLightning(geometry, out);
    if (has(kMdlMeshes, geometry.meshes)) WriteMeshes(geometry, out);
    if (has(kMdlCollisions, geometry.collisions)) WriteCollisions(geometry, out);
    if (has(kMdlStreaks, geometry.streaks)) WriteStreaks(geometry, header, out);
    if (has(kMdlElementLists, geometry.elementLists)) WriteElementLists(geometry, out);
    if (has(kMdlClouds, geometry.clouds)) WriteClouds(geometry, header, out);

    Bytes all;
    all.Add(header);
    return all.All() + out.All();
}

}  // namespace

uint32_t ModelWriteStageOp(uint32_t op) { return FindWritten(op, 13, MdlStageOp); }
uint32_t ModelWriteStageFlags(uint32_t flags) { return FindWritten(flags, 65536, MdlStageFlags); }

std::string ModelFileWrite(const ModelRecords& model) {
    const auto& [anim, geometry] = model;
    const std::pair<MdlChunk, std::string> chunks[] = {
        {kMdlGeometryChunk, WriteGeometry(geometry)},
        {kMdlAnimChunk, WriteAnim(anim)},
        {kMdlTextureNamesChunk, WriteNames(geometry.textureNames)},
        {kMdlMaterialNamesChunk, WriteNames(geometry.materialNames)},
        {kMdlSoundNamesChunk, WriteNames(anim.soundNames)},
        {kMdlModelNamesChunk, WriteNames(anim.modelNames)},
    };
    HRiff riff = RiffCreate(kMdlFileModel);
    for (const auto& [id, bytes] : chunks) {
        if (bytes.empty()) continue;
        RiffBeginChunk(riff, id).Append(reinterpret_cast<const uint8_t*>(bytes.data()), uint32_t(bytes.size()));
        RiffEndChunk(riff, id);
    }
    Array<uint8_t> file;
    RiffWrite(riff, file);
    HandleClose(riff);
    return {reinterpret_cast<const char*>(file.Data()), file.Count()};
}
