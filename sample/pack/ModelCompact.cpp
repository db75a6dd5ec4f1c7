// Writes the compact form of a model file: vectors and texture coordinates take two words each, and keys are stored as
// differences, in codes of variable length.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <limits>
#include <numbers>

#include "sample/pack/Lines.h"
#include "sample/pack/ModelWrite.h"

namespace {

template <class Narrow>
Narrow Narrowed(size_t value, const char* what) {
    if (value > std::numeric_limits<Narrow>::max()) Refuse(std::string("a model file can't have that many ") + what);
    return Narrow(value);
}
// Spreads 0 to 1 over the whole numbers from 0 to `highest`.
uint16_t ToInteger(float fraction, float highest = 65535) {
    return uint16_t(std::lround(std::clamp(fraction, 0.0f, 1.0f) * highest));
}

// Meshes.

template <class T>
std::vector<T> FieldOf(const MdlMesh& mesh, uint32_t field) {
    std::vector<T> values(mesh.format & field ? mesh.vertexCount : 0);
    const uint32_t earlierFields = mesh.format & (field - 1);  // fields are stored in the order of their bits
    const size_t size = GetFvfVertexSize(mesh.format), offset = GetFvfVertexSize(earlierFields);
    for (size_t i = 0; i < values.size(); ++i) std::memcpy(&values[i], &mesh.vertices[i * size + offset], sizeof(T));
    return values;
}

void WriteUnitVectors(const std::vector<Vec3>& vectors, ModelBytes& out) {
    for (const Vec3& v : vectors) {
        const uint16_t x = ToInteger((v.x + 1) / 2), y = ToInteger((v.y + 1) / 2, 32767),
                       signOfZ = v.z < 0 ? 0x8000 : 0;
        out.Add(MdlPackedVector{x, uint16_t(y | signOfZ)});
    }
}

// Stores the integer parts of texture coordinates, once for each run of vertices that share them. `Add` returns the
// rest, which may be as much as 1. So most meshes, with coordinates from 0 to 1, need only one run.
struct Runs {
    uint16_t Add(float value) {
        constexpr uint16_t kLongest = 0xFFFF;
        if (integers.empty() || value < integers.back() || value > float(integers.back() + 1) ||
            lengths.back() == kLongest) {
            integers.push_back(int16_t(std::floor(value)));
            lengths.push_back(0);
        }
        ++lengths.back();
        return ToInteger(value - integers.back());
    }
    std::vector<uint16_t> lengths;
    std::vector<int16_t> integers;
};

void WriteTextures(const MdlMesh& mesh, ModelBytes& out) {
    Runs u, v;
    std::vector<uint16_t> fractions;
    for (uint32_t set = 0; set < GetFvfTextureCount(mesh.format); ++set)
        for (Vec2 texture : FieldOf<Vec2>(mesh, kGrFvfTexture0 << set))
            fractions.insert(fractions.end(), {u.Add(texture.x), v.Add(texture.y)});
    for (const Runs* runs : {&u, &v}) out.Add(Narrowed<uint16_t>(runs->integers.size(), "repeats of textures"));
    for (const Runs* runs : {&u, &v}) out.AddAll(runs->lengths);
    for (const Runs* runs : {&u, &v}) out.AddAll(runs->integers);
    out.AddAll(fractions);
}

void WriteGroups(const MdlMesh& mesh, ModelBytes& out) {
    std::vector<size_t> sizes(mesh.groups.slotCounts.size());
    for (uint32_t group : FieldOf<uint32_t>(mesh, kGrFvfBone)) ++sizes[group];
    // A mesh with a single group doesn't need to store it in the vertices.
    if (sizes.size() == 1) sizes[0] = mesh.vertexCount;
    for (size_t size : sizes) out.Add(Narrowed<uint16_t>(size, "vertices"));
    for (uint32_t count : mesh.groups.slotCounts) out.Add(uint8_t(count));
    for (uint32_t slot : mesh.groups.slots) out.Add(Narrowed<uint8_t>(slot, "bones"));
}

// Keys.

// Writes a number, lowest bits first. The first byte has 6 bits of it and the sign, and each further byte has 7 bits.
// The top bit of a byte says that another one follows. A set sign means negative for angles, but positive for times.
void WriteCode(uint32_t value, bool isSignSet, ModelBytes& out) {
    auto byte = uint8_t((value & 0x3F) | (isSignSet ? 0x40 : 0));
    for (value >>= 6; value; value >>= 7) {
        out.Add(uint8_t(byte | 0x80));
        byte = uint8_t(value & 0x7F);
    }
    out.Add(byte);
}

void WriteTimes(std::span<const int32_t> times, ModelBytes& out) {
    int64_t last = 0, lastStep = 0;
    for (int32_t time : times) {
        const int64_t step = time - last, change = step - lastStep;
        last = time;
        lastStep = step;
        WriteCode(uint32_t(std::abs(change)), change >= 0, out);
    }
}

void WriteKeys(const MdlTrack<Vec3>& track, ModelBytes& out) {
    WriteTimes(track.times, out);
    out.AddAll(track.values);
}

// Returns the angles around x, then y, then z. After a quarter turn around y, x and z turn around the same axis, so the
// angle around x is 0 then.
std::array<double, 3> ToAngles(const Vec4& q) {
    const double x = q.x, y = q.y, z = q.z, w = q.w, sine = 2 * (w * y - z * x);
    if (std::abs(sine) > 0.999999)
        return {0, std::copysign(std::numbers::pi / 2, sine),
                std::remainder(2 * std::atan2(z, w), 2 * std::numbers::pi)};
    return {std::atan2(2 * (w * x + y * z), 1 - 2 * (x * x + y * y)), std::asin(sine),
            std::atan2(2 * (w * z + x * y), 1 - 2 * (y * y + z * z))};
}

void WriteKeys(const MdlTrack<Vec4>& track, ModelBytes& out) {
    WriteTimes(track.times, out);
    int32_t last[3] = {};
    for (const Vec4& rotation : track.values) {
        const std::array<double, 3> angles = ToAngles(rotation);
        for (size_t axis = 0; axis < angles.size(); ++axis) {
            const int32_t word = ToInteger(float(angles[axis] / (2 * std::numbers::pi) + 0.5));
            const int32_t step = word - last[axis];
            last[axis] = word;
            WriteCode(uint32_t(std::abs(step)), step < 0, out);
        }
    }
}

uint16_t KeyCountOf(const auto& track) { return Narrowed<uint16_t>(track.times.size(), "keys"); }

void WriteBones(const ModelFileAnim& anim, ModelBytes& out) {
    out.Add(anim.lastBoneDepth);
    for (const MdlBone& bone : anim.bones) {
        out.Add(ModelMakeBoneRecord(anim, bone));
        out.Add(MdlBoneKeys{KeyCountOf(bone.translation), KeyCountOf(bone.rotation), KeyCountOf(bone.scale)});
        WriteKeys(bone.translation, out);
        WriteKeys(bone.rotation, out);
        WriteKeys(bone.scale, out);
    }
}

void WriteTextureAnims(const ModelFileAnim& anim, ModelBytes& out) {
    out.Add(0u);  // reserved
    for (const MdlTextureAnim& texture : anim.textureAnims) {
        out.Add(MdlTextureAnimRecord{texture.pivot, texture.flags, texture.id});
        out.Add(MdlTextureAnimKeys{KeyCountOf(texture.translation), KeyCountOf(texture.scale)});
        WriteKeys(texture.translation, out);
        WriteKeys(texture.scale, out);
    }
}

void WriteSounds(const ModelRecords& model, ModelBytes& out) {
    const std::vector<MdlSequence>& sequences = model.anim.sequences;
    // Sequences can have the same id. `sequenceVariant` tells them apart: how many earlier ones have it.
    auto write = [&](const MdlSoundKey& key, uint32_t id, ptrdiff_t sequenceVariant) {
        out.Add(MdlSourceSoundKey<uint8_t>{key.time,
                                           id,
                                           uint8_t(sequenceVariant),
                                           Narrowed<uint8_t>(key.sound, "sounds"),
                                           key.radius,
                                           {int16_t(key.offset.x), int16_t(key.offset.y), int16_t(key.offset.z)}});
    };
    out.Add(CountOf(model.anim.keyedSounds));
    for (const MdlSoundKey& key : model.anim.soundKeys) {
        // Sounds of the whole model have an index beyond the sequences.
        const size_t sequence = std::min<size_t>(key.sequence, sequences.size());
        const uint32_t id = sequence < sequences.size() ? sequences[sequence].id : kMdlAmbientSequence;
        const auto earlier = std::span(sequences).first(sequence);
        write(key, id, std::ranges::count(earlier, id, &MdlSequence::id));
    }
    for (const MdlSoundKey& key : model.sequenceSounds) write(key, key.sequence, 0);
    for (const MdlKeyedSound& keyed : model.anim.keyedSounds) out.Add(MdlKeyedSoundRecord{keyed.sound, 0, keyed.key});
}

void WriteEvents(const ModelFileAnim& anim, ModelBytes& out) {
    for (const MdlEvent& event : anim.events) out.Add(event.time);
    for (const MdlEvent& event : anim.events) out.Add(uint8_t(event.kind));
    for (const MdlEvent& event : anim.events) out.Add(Narrowed<uint8_t>(event.value, "values of events"));
}

template <class T>
std::string BytesOf(const T& record) {
    ModelBytes out;
    out.Add(record);
    return out.All();
}

std::string WriteAnim(const ModelRecords& model) {
    const ModelFileAnim& anim = model.anim;
    MdlAnimHeader header = ModelMakeAnimHeader(anim);
    ModelBytes out;
    // Begins a section with its count. Returns false if the section is left out because it is empty.
    auto begin = [&](MdlAnimSection section, size_t count, bool isNeeded = false) {
        if (!count && !isNeeded) return false;
        header.flags |= section;
        out.Add(uint32_t(count));
        return true;
    };
    auto addTracks = [&](MdlAnimSection section, const auto& tracks) {
        if (begin(section, tracks.size())) ModelWriteTracks(tracks, out);
    };
    ModelWriteBounds(anim, out);
    if (begin(kMdlLinkPoints, header.linkPoints)) ModelWriteLinkPoints(anim, out);
    if (begin(kMdlBones, header.bones)) WriteBones(anim, out);
    begin(kMdlCues, Narrowed<uint8_t>(header.cues, "cues"));  // the sequences follow even if there are no cues
    for (const MdlSequenceRecord& sequence : ModelWriteCuesAndMakeSequences(anim, out))
        out.AddAll(BytesOf(sequence).substr(sizeof sequence.file));  // the compact form lacks the first field, `file`
    if (begin(kMdlBoneSets, header.boneSets)) ModelWriteSequenceBoneSets(anim, out);
    const size_t soundKeys = header.soundKeys + model.sequenceSounds.size();
    if (begin(kMdlSounds, soundKeys, header.keyedSounds > 0)) WriteSounds(model, out);
    addTracks(kMdlColorTracks, anim.colorTracks);
    if (begin(kMdlTextureAnims, header.textureAnims)) WriteTextureAnims(anim, out);
    addTracks(kMdlFloatTracks, anim.floatTracks);
    addTracks(kMdlByteTracks, anim.byteTracks);
    addTracks(kMdlVectorTracks, anim.vectorTracks);
    if (begin(kMdlEvents, header.events)) WriteEvents(anim, out);
    if (begin(kMdlVisibilityTracks, header.visibilityTracks)) ModelWriteVisibility(anim, out);
    addTracks(kMdlSizeTracks, anim.sizeTracks);
    return BytesOf(header).substr(0, kMdlSourceAnimHeaderSize) + out.All();
}

// The small chunks. A function that has nothing to write returns an empty string, and the file doesn't get the chunk.

std::string WriteNames(const std::vector<std::u16string>& names) {
    return names.empty() ? "" : BytesOf(kMdlListVersion) + ModelWriteNames(names);
}

std::string WriteOutline(const std::vector<ModelOutlinePoint>& points) {
    ModelBytes out;
    if (!points.empty()) out.AddAll(std::array{kMdlOutlineVersion, CountOf(points)});
    out.AddAll(points);
    return out.All();
}

std::string WriteSightHulls(const std::vector<ModelRecords::SightHull>& hulls) {
    ModelBytes out;
    if (!hulls.empty()) out.AddAll(std::array{kMdlListVersion, CountOf(hulls)});
    for (const ModelRecords::SightHull& hull : hulls) {
        out.Add(MdlObstacleRecord{hull.type, CountOf(hull.planes)});
        out.AddAll(hull.planes);
    }
    return out.All();
}

std::string WritePicture(const std::string& file) {
    if (file.empty()) return {};
    const MdlPictureRecord record = {
        .version = kMdlListVersion, .reserved = 0, .pictures = 1, .offset = sizeof(MdlPictureRecord)};
    return BytesOf(record) + file;
}

}  // namespace

void ModelWriteCompactMeshes(const ModelFileGeometry& geometry, ModelBytes& out) {
    for (const MdlMesh& mesh : geometry.meshes) {
        if (!(mesh.format & kGrFvfNormal)) Refuse("meshes need their normals");
        out.Add(MdlSourceMesh{.flags = (mesh.format & kGrFvfTangent ? uint32_t(kMdlMeshHasTangents) : 0) |
                                       (mesh.format & kGrFvfBinormal ? uint32_t(kMdlMeshHasBinormals) : 0) |
                                       (mesh.isDetail ? uint32_t(kMdlMeshIsDetail) : 0),
                              .material = uint16_t(mesh.material),
                              .indices = CountOf(mesh.levels[0]),
                              .vertices = mesh.vertexCount,
                              .textureSets = GetFvfTextureCount(mesh.format),
                              .groups = CountOf(mesh.groups.slotCounts),
                              .transformSlots = CountOf(mesh.groups.slots),
                              .seams = CountOf(mesh.seams)});
        out.AddAll(mesh.levels[0]);
        out.AddAll(FieldOf<Vec3>(mesh, kGrFvfPosition));
        for (uint32_t field : {kGrFvfNormal, kGrFvfTangent, kGrFvfBinormal})
            WriteUnitVectors(FieldOf<Vec3>(mesh, field), out);
        WriteTextures(mesh, out);
        WriteGroups(mesh, out);
        out.AddAll(mesh.seams);
    }
}

void ModelWriteCompactCloth(const ModelFileGeometry& geometry, ModelBytes& out) {
    ModelBytes pieces;
    for (const MdlCloth& cloth : geometry.cloth) {
        pieces.Add(MdlSourceCloth{.groups = CountOf(cloth.groups.slotCounts),
                                  .transformSlots = CountOf(cloth.groups.slots),
                                  .material = cloth.material,
                                  .flags = uint8_t((cloth.flags & kGrClothTwoSided ? kMdlClothTwoSided : 0) |
                                                   (cloth.flags & kGrClothPerParticleBones ? kMdlClothOwnBones : 0)),
                                  .mass = cloth.mass,
                                  .iterations = uint8_t(cloth.iterations),
                                  .resistsBending = true,
                                  .textureSets = uint8_t(cloth.textureSets),
                                  .vertices = uint16_t(cloth.particleCount),
                                  .indices = CountOf(cloth.indices),
                                  .pinned = uint16_t(cloth.pinnedCount),
                                  .colliders = uint8_t(cloth.colliders.size()),
                                  .boneWeights = uint16_t(cloth.boneWeights.size())});
        ModelWriteClothShape(cloth, pieces);
        for (size_t i = 0; i < cloth.boneWeights.size(); ++i)
            pieces.Add(
                MdlSourceClothWeight{uint16_t(cloth.pinnedCount + i), uint8_t(ToInteger(cloth.boneWeights[i], 255))});
    }
    out.AddAll(std::array{uint32_t(pieces.Size()), CountOf(geometry.cloth)});
    out.AddAll(pieces.All());
}

std::string ModelWriteCompactFile(const ModelRecords& model) {
    // The image is the impostor: the interface can show it instead of the model.
    return ModelWriteChunks(model.image.empty() ? kRiffModel : kRiffModelWithImpostor,
                            {{kMdlSourceGeometryChunk, ModelWriteGeometry(model, ModelForm::kCompact)},
                             {kMdlSourceAnimChunk, WriteAnim(model)},
                             {kMdlSourceOutlineChunk, WriteOutline(model.outline)},
                             {kMdlSourceTextureNamesChunk, WriteNames(model.geometry.textureNames)},
                             {kMdlSourceSoundNamesChunk, WriteNames(model.anim.soundNames)},
                             {kMdlSourceMergedChunk, WriteNames(model.mergedNames)},
                             {kMdlSourceObstaclesChunk, WriteSightHulls(model.sightHulls)},
                             {kMdlSourceMaterialNamesChunk, WriteNames(model.geometry.materialNames)},
                             {kMdlSourceModelNamesChunk, WriteNames(model.anim.modelNames)},
                             {kMdlUiImageChunk, WritePicture(model.image)},
                             {kMdlUiMaskChunk, WritePicture(model.mask)}});
}
