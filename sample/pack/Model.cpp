#include "sample/pack/Model.h"

#include <algorithm>
#include <numeric>

#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrStage.h"
#include "sample/pack/ModelParser.h"

namespace {

constexpr uint32_t kTakesLight = kGrStageModulates | kGrStageColorFromLight | kGrStageAlphaFromLight;
constexpr uint32_t kIdle = NameKey("sstdidl");  // the sequence of models that don't move

}  // namespace

const std::map<std::string, void (ModelParser::*)()> ModelParser::kLines = {
    {"material", &ModelParser::ReadMaterialLine},
    {"colors", &ModelParser::ReadMaterialColorTrack},
    {"bone", &ModelParser::ReadBoneLine},
    {"link", &ModelParser::ReadLinkPoint},
    {"light", &ModelParser::ReadLight},
    {"use", &ModelParser::ReadMaterialForNextShapes},
    {"box", &ModelParser::ReadBox},
    {"lathe", &ModelParser::ReadLathe},
    {"ball", &ModelParser::ReadBall},
    {"face", &ModelParser::ReadFace},
    {"swatch", &ModelParser::ReadNamedPicturePart},
    {"paint", &ModelParser::ReadPicturePartForNextShapes},
    {"tile", &ModelParser::ReadTileLength},
    {"at", &ModelParser::ReadPlacement},
    {"put", &ModelParser::ReadPlacedInclude},
    {"rod", &ModelParser::ReadRod},
    {"lump", &ModelParser::ReadLump},
    {"gable", &ModelParser::ReadGable},
    {"roof", &ModelParser::ReadRoof},
    {"hip", &ModelParser::ReadHip},
    {"cloth", &ModelParser::ReadCloth},
    {"particles", &ModelParser::ReadParticles},
    {"emitter", &ModelParser::ReadEmitter},
    {"sequence", &ModelParser::ReadSequence},
    {"turn", &ModelParser::ReadTurnKey},
    {"move", &ModelParser::ReadMoveKey},
    {"patch", &ModelParser::ReadPicturePartForNextLofts},
    {"fit", &ModelParser::ReadRingScalingOfBone},
    {"swell", &ModelParser::ReadLocalSwell},
    {"loft", &ModelParser::ReadLoft},
    {"ring", &ModelParser::ReadRing},
    {"arm", &ModelParser::ReadArmBones},
    {"leg", &ModelParser::ReadLegBones},
    {"pose", &ModelParser::ReadNamedPose},
    {"motion", &ModelParser::ReadMotion},
    {"like", &ModelParser::ReadMotionCopy},
    {"key", &ModelParser::ReadKey},
    {"hold", &ModelParser::ReadPoseForWholeMotion},
    {"mirror", &ModelParser::RepeatMotionMirrored},
    {"gait", &ModelParser::ReadGait},
    {"step", &ModelParser::ReadFootstepTime},
    {"footfall", &ModelParser::ReadFootstepSound},
    {"wear", &ModelParser::ReadWornPiece},
    {"include", &ModelParser::ReadInclude},
    {"bounds", &ModelParser::ReadBounds},
    {"trunk", &ModelParser::ReadTreeTrunkBounds},
    {"reduce", &ModelParser::ReadReduce},
    {"impostor", &ModelParser::ReadImpostorDistance},
    {"flags", &ModelParser::ReadFileFlags},
    {"info", &ModelParser::ReadInfoFlags},
    {"attach", &ModelParser::ReadLinkToParent},
    {"scale", &ModelParser::ReadModelScale},
    {"icon", &ModelParser::ReadIcon},
    {"skeleton", &ModelParser::ReadSkeletonId},
    {"whole", &ModelParser::SetStandalone},
    {"seam", &ModelParser::ReadSeamHeight},
    {"merge", &ModelParser::ReadSequenceFile},
    {"cue", &ModelParser::ReadCue},
    {"event", &ModelParser::ReadTimeAndAttachedModel},
    {"always", &ModelParser::ReadAlwaysAttachedModel},
    {"sound", &ModelParser::ReadSequenceSound},
    {"ambient", &ModelParser::ReadAmbientSound},
    {"keyed", &ModelParser::ReadNamedSound},
    {"walk", &ModelParser::ReadWalkFace},
    {"solid", &ModelParser::ReadSolidBox},
    {"outline", &ModelParser::ReadBlockingOutline},
    {"inside", &ModelParser::ReadWalkSeedPoint},
    {"obstacle", &ModelParser::ReadSightHull},
};

// Materials.
void ModelParser::ReadMaterialLine() {
    const std::string name = Read<std::string>();
    uint32_t picture = ReadFileId();
    if (m_piecePicture && *m_piecePicture != 0)
        picture = std::exchange(*m_piecePicture, 0);  // only the first material's
    if (std::ranges::count(m_materialNames, name)) Refuse("this material already exists");
    m_materialNames.push_back(name);
    m_regions.push_back({0, 0, 1, 1});
    MdlMaterial& material = m_model.geometry.materials.emplace_back();
    MdlStage& stage = material.stages.emplace_back();
    stage.texture = uint32_t(m_model.geometry.textureNames.size());
    stage.flags = kTakesLight;
    m_model.geometry.textureNames.emplace_back(FileIdToName(picture));
    std::optional<uint32_t> shader;
    bool isMirror = false;
    for (std::string word; m_words >> word;) {
        if (word == "two-sided")
            material.createFlags |= kGrMaterialTwoSided;
        else if (word == "glowing") {
            stage.op = kGrBlendAdd;
            material.createFlags |= kGrMaterialKeepsDepth;
        } else if (word == "clear")
            stage.op = kGrBlendByAlpha;
        else if (word == "unlit")
            stage.flags = 0;
        else if (word == "slot")
            stage.slot = std::min(ReadInteger(), kModelTextureSlots);  // the number of slots stands for none
        else if (word == "region")
            m_regions.back() = {Read(), Read(), Read(), Read()};
        else if (word == "mask") {
            stage.hasMask = true;  // the mask is the texture after the stage's own
            m_model.geometry.textureNames.emplace_back(FileIdToName(ReadFileId()));
        } else if (word == "shader")
            shader = ReadFileId();
        else if (word == "mirrors")
            isMirror = true;
        else
            Refuse("no such word here: " + word);
    }
    if (m_piecePicture) {                 // the slots and regions of pieces are for combined models
        stage.slot = kModelTextureSlots;  // none
        m_regions.back() = {0, 0, 1, 1};
    }
    ModelFileGeometry& geometry = m_model.geometry;
    if (isMirror) {
        constexpr uint32_t kCubeSlot = 4;
        if (!shader) Refuse("only a shader can mirror");
        material.stages.push_back({.texture = stage.texture, .isCube = true, .slot = kCubeSlot});
    }
    if (shader) {
        const auto file = uint32_t(geometry.materialNames.size());
        geometry.materialNames.emplace_back(FileIdToName(*shader));
        geometry.shaderMaterials.push_back({MdlMaterialBase(material), file});
        geometry.materials.pop_back();
    } else if (!geometry.shaderMaterials.empty()) {
        Refuse("materials with a shader come after all others");
    }
}

void ModelParser::ReadMaterialColorTrack() {
    const uint32_t material = ReadMaterial();
    if (material >= m_model.geometry.materials.size()) Refuse("a material with a shader can't change its colours");
    std::vector<int32_t> times;
    std::vector<GrArgb> colors;
    while (HasMoreWords()) {
        times.push_back(ToTicks(Read()));
        colors.push_back(ReadColor());
    }
    if (times.empty() || !std::ranges::is_sorted(times)) Refuse("it needs colours in the order of their times");
    MdlNamedTrack<GrArgb>& track = m_model.anim.colorTracks.emplace_back();
    track.times = m_model.anim.memory.Copy(times);
    track.values = m_model.anim.memory.Copy(colors);
    const auto id = uint32_t(m_model.anim.colorTracks.size());  // counted from 1
    track.id = m_model.geometry.materials[material].colorTrackId = id;
}

// The skeleton.
void ModelParser::ReadBoneLine() {
    Bone bone = {.name = Read<std::string>(), .pivot = ReadVec3()};
    if (HasMoreWords()) bone.parent = ReadBone();
    if (std::ranges::count(m_bones, bone.name, &Bone::name)) Refuse("this bone already exists");
    m_bones.push_back(std::move(bone));
}

void ModelParser::ReadLinkPoint() {
    const uint32_t key = ReadInteger(), bone = ReadBone();
    AddLinkPoint(key, bone, ReadVec3());
}

void ModelParser::ReadLight() {
    Bone& bone = m_bones[ReadBone()];
    const GrArgb color = ReadColor();
    const float intensity = Read(), range = Read();
    bone.light = MdlLight{.kind = GrLightKind::kPoint,
                          .color = {uint8_t(color), uint8_t(color >> 8), uint8_t(color >> 16)},
                          .intensity = intensity,
                          .near = range / 4,  // where it begins to fade
                          .far = range};
}

void ModelParser::ReadSequence() {
    const uint32_t id = ReadNameKey();
    AddSequence(id, Read());
}

void ModelParser::AddSequence(uint32_t id, float seconds) {
    // Leaves time between the last key of a sequence and the first key of the next.
    constexpr int32_t kGap = kMdlTicksPerSecond;
    const int32_t start = m_model.anim.sequences.empty() ? 0 : m_model.anim.sequences.back().end + kGap;
    const int32_t duration = ToTicks(seconds);
    if (duration > INT32_MAX - kGap - start) Refuse("all sequences together are longer than 21,000 seconds");
    m_model.anim.sequences.push_back({.id = id, .start = start, .end = start + duration});
}

int32_t ModelParser::ReadTimelineTicks() {
    if (m_model.anim.sequences.empty()) Refuse("a line with \"sequence\" comes first");
    const MdlSequence& sequence = m_model.anim.sequences.back();
    const int32_t time = sequence.start + ToTicks(Read());
    if (time < sequence.start || time > sequence.end) Refuse("the sequence is shorter");
    return time;
}

void ModelParser::ReadTurnKey() {
    Bone& bone = m_bones[ReadBone()];
    const int32_t time = ReadTimelineTicks();
    bone.turns[time] = ToGameRotation(ModelTurnByAngles(ReadVec3()));
}

void ModelParser::ReadMoveKey() {
    Bone& bone = m_bones[ReadBone()];
    const int32_t time = ReadTimelineTicks();
    bone.moves[time] = ToGameAxes(ReadVec3());
}

// Shapes.
void ModelParser::ReadMaterialForNextShapes() { ReadBonesForNextShapes(ReadMaterial()); }

void ModelParser::ReadBonesForNextShapes(uint32_t material) {
    std::vector<uint32_t> bones;
    while (HasMoreWords()) bones.push_back(ReadBone());
    if (bones.size() > 4) Refuse("at most four bones can move the same vertices");
    if (bones.empty()) bones.push_back(kRootBone);
    const auto known = std::ranges::find(m_shapes, material, &Shape::material);
    m_currentShape = size_t(known - m_shapes.begin());
    if (known == m_shapes.end()) m_shapes.push_back({material, {}});
    CurrentShape().SetBonesForNextShapes(bones);
}

void ModelParser::ReadLathe() {
    const Vec3 foot = ReadVec3();
    const uint32_t sides = Read<uint32_t>();
    std::vector<ModelShape::Ring> rings;
    while (HasMoreWords()) {
        const float radius = Read();
        rings.push_back({radius, Read()});
    }
    CurrentShape().AddLathe(foot, sides, rings);
}

void ModelParser::ReadBall() {
    constexpr uint32_t kSides = 12, kRings = 8;
    const Vec3 foot = ReadVec3();
    const float radius = Read();
    std::vector<ModelShape::Ring> rings;
    for (uint32_t i = 0; i <= kRings; ++i) {
        const float angle = float(i) / kRings * 180 * kMathDegree;
        const bool isPole = i == 0 || i == kRings;  // has a radius of exactly 0, which the sine misses
        rings.push_back({isPole ? 0 : radius * std::sin(angle), radius * (1 - std::cos(angle))});
    }
    CurrentShape().AddLathe(foot, kSides, rings);
}

std::vector<Vec3> ModelParser::ReadCorners() {
    std::vector<Vec3> corners;
    while (HasMoreWords()) corners.push_back(ReadVec3());
    return corners;
}

void ModelParser::ReadFace() { CurrentShape().AddFace(ReadCorners()); }

void ModelParser::ReadCloth() {
    const uint32_t material = ReadMaterial(), bone = ReadBone();
    const Vec3 edge = ReadVec3();
    const float width = Read(), height = Read();
    const auto columns = Read<uint32_t>(), rows = Read<uint32_t>();
    MdlMemory& memory = m_model.geometry.memory;
    MdlCloth& cloth = m_model.geometry.cloth.emplace_back(ModelMakeCloth(memory, edge, width, height, columns, rows));
    cloth.material = material;
    cloth.groups = {memory.Copy(std::vector{1u}), memory.Copy(std::vector{bone})};  // one group, of one bone
}

// Particles.

void ModelParser::CheckParticlesHaveEmitter() const {
    const ModelFileGeometry& geometry = m_model.geometry;
    if (geometry.clouds.empty()) return;
    const size_t last = geometry.clouds.size() - 1;
    if (!std::ranges::count(geometry.emitters, last, &MdlEmitter::cloud)) Refuse("the last particles have no emitter");
}

void ModelParser::ReadParticles() {
    CheckParticlesHaveEmitter();
    MdlCloud& cloud = m_model.geometry.clouds.emplace_back();
    cloud.material = ReadMaterial();
    cloud.transformSlot = kMdlNoBone;  // only the emitters move with bones
    cloud.flags = kGrCloudQuads;
    for (std::string word; m_words >> word;) {
        if (word == "size")
            cloud.size = Read();
        else if (word == "life")
            cloud.life = ReadRange();
        else if (word == "rise")
            cloud.acceleration.z = -Read();
        else if (word == "drag")
            cloud.drag = Read();
        else
            Refuse("no such word here: " + word);
    }
    if (cloud.size <= 0 || cloud.life.min <= 0) Refuse("particles need a size and a life above 0");
}

void ModelParser::ReadEmitter() {
    static const std::map<std::string, GrEmitterKind> kKinds = {{"ring", GrEmitterKind::kRing},
                                                                {"line", GrEmitterKind::kAxis},
                                                                {"rectangle", GrEmitterKind::kRectangle},
                                                                {"sphere", GrEmitterKind::kSphere}};
    if (m_model.geometry.clouds.empty()) Refuse("a line with \"particles\" comes first");
    const auto kind = kKinds.find(Read<std::string>());
    if (kind == kKinds.end()) Refuse("emitters are a ring, a line, a rectangle or a sphere");
    const uint32_t bone = ReadBone();
    const Vec3 position = ReadVec3();
    MdlEmitter& emitter = m_model.geometry.emitters.emplace_back();
    emitter.kind = kind->second;
    emitter.cloud = uint32_t(m_model.geometry.clouds.size() - 1);
    // Each emitter has a link point of its own. ConvertLinkPoints replaces these two indices.
    constexpr uint32_t kNoKey = 0;
    emitter.place = {.linkPoint = AddLinkPoint(kNoKey, bone, position), .bone = bone, .position = ToGameAxes(position)};
    for (std::string word; m_words >> word;) {
        if (word == "every")
            emitter.interval = Read();
        else if (word == "radius")
            emitter.radius = ReadRange();
        else if (word == "speed")
            emitter.velocity = ToGameAxes(ReadVec3());
        else if (word == "random")
            emitter.scatterSpeed = ReadRange();
        else
            Refuse("no such word here: " + word);
    }
    if (emitter.interval <= 0) Refuse("an emitter needs a time above 0 between two particles");
}

// Putting everything together.
void ModelParser::FinishModel() {
    CheckParticlesHaveEmitter();
    if (m_model.anim.sequences.empty()) m_model.anim.sequences.push_back({.id = kIdle, .end = kMdlTicksPerSecond});
    AddLoftsToShapes();
    BakeMotions();
    ConvertBones();
    ConvertLinkPoints();
    MakeMeshesAndBounds();
    MakeCollisions();
    SortRecords();
}

// Puts the records into the order that the game needs.
void ModelParser::SortRecords() {
    std::ranges::stable_sort(m_model.anim.sequences, {}, &MdlSequence::id);
    std::ranges::stable_sort(m_model.anim.events, {}, &MdlEvent::time);
    std::ranges::stable_sort(m_model.anim.keyedSounds, {}, &MdlKeyedSound::key);
    std::ranges::stable_sort(m_model.outline, {}, &ModelOutlinePoint::plane);
}

// Makes a track of the keys. In sequences without any keys, the value stays at `rest`.
template <class T>
MdlTrack<T> ModelParser::MakeTrack(Keys<T> keys, const T& rest) {
    if (keys.empty()) return {};
    for (const MdlSequence& sequence : m_model.anim.sequences) {
        const auto first = keys.lower_bound(sequence.start), end = keys.upper_bound(sequence.end);
        const bool hasKeys = first != end;
        const T from = hasKeys ? first->second : rest, to = hasKeys ? std::prev(end)->second : rest;
        keys.emplace(sequence.start, from);  // changes nothing if there already is such a key
        keys.emplace(sequence.end, to);
    }
    std::vector<int32_t> times;
    std::vector<T> values;
    for (const auto& [time, value] : keys) {
        times.push_back(time);
        values.push_back(value);
    }
    return {m_model.anim.memory.Copy(times), m_model.anim.memory.Copy(values)};
}

void ModelParser::ConvertBones() {
    m_boneIndexInFile.resize(m_bones.size());
    uint32_t depth = 0;  // the level below the bone that was added last
    auto add = [&](auto& self, uint32_t index, uint32_t level) -> void {
        const Bone& bone = m_bones[index];
        m_boneIndexInFile[index] = uint32_t(m_model.anim.bones.size());
        m_model.anim.bones.push_back({.pivot = ToGameAxes(bone.pivot),
                                      .flags = bone.light ? uint32_t(kMdlBoneHasLight) : 0,
                                      .parent = level ? m_boneIndexInFile[bone.parent] + 1 : 0,  // counted from 1
                                      .levelsUp = depth - level,
                                      .translation = MakeTrack(bone.moves, Vec3{}),
                                      .rotation = MakeTrack(bone.turns, Vec4{0, 0, 0, 1})});
        if (bone.light) m_model.geometry.lights.push_back(*bone.light);
        depth = level + 1;
        for (uint32_t child = 1; child < m_bones.size(); ++child)  // without the root, which is its own parent
            if (m_bones[child].parent == index) self(self, child, level + 1);
    };
    add(add, kRootBone, 0);
    m_model.anim.lastBoneDepth = depth;
}

void ModelParser::ConvertLinkPoints() {
    constexpr uint32_t kMostLinks = 31;
    std::vector<uint32_t> order(m_linkPoints.size()), indexInFile(m_linkPoints.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](uint32_t link) { return m_boneIndexInFile[m_linkPoints[link].bone]; });
    for (uint32_t link : order) {
        const uint32_t bone = m_boneIndexInFile[m_linkPoints[link].bone];
        indexInFile[link] = uint32_t(m_model.anim.linkPoints.size());
        const Vec3 position = ToGameAxes(m_linkPoints[link].position) - m_model.anim.bones[bone].pivot;
        m_model.anim.linkPoints.push_back({m_linkPoints[link].key, position, bone, 0});
        if (++m_model.anim.bones[bone].linkPoints > kMostLinks) Refuse("too many links and emitters hang on one bone");
    }
    for (MdlEmitter& emitter : m_model.geometry.emitters) {  // until now, these are indices in m_linkPoints and m_bones
        emitter.place.linkPoint = indexInFile[emitter.place.linkPoint];
        emitter.place.bone = m_boneIndexInFile[emitter.place.bone];
        emitter.place.position = m_model.anim.linkPoints[emitter.place.linkPoint].position;
    }
}

void ModelParser::MakeMeshesAndBounds() {
    ModelBounds bounds = {0, 0, 0};
    auto renumber = [&](GrGeosetGroups& groups) {
        std::vector<uint32_t> slots;
        for (uint32_t bone : groups.slots) slots.push_back(m_boneIndexInFile[bone]);
        groups.slots = m_model.geometry.memory.Copy(slots);
    };
    for (const Shape& shape : m_shapes) {
        const std::vector<Vec3> positions = shape.surface.Positions();
        if (positions.empty()) continue;
        for (const Vec3& position : positions) {
            bounds.radius = std::max(bounds.radius, std::hypot(position.x, position.y));
            bounds.top = std::max(bounds.top, position.z);
            bounds.bottom = std::min(bounds.bottom, position.z);
        }
        MdlMesh& mesh = m_model.geometry.meshes.emplace_back();
        mesh.material = shape.material;
        shape.surface.FillMesh(m_model.geometry.memory, mesh, m_model.anim.flags & kMdlAnimCombines);
        if (mesh.levels[0].empty()) Refuse("no shape of this material has a face: " + m_materialNames[shape.material]);
        SetPieceSeams(mesh, positions);
        renumber(mesh.groups);
    }
    for (MdlCloth& cloth : m_model.geometry.cloth) renumber(cloth.groups);
    if (m_bounds || bounds.radius > 0) std::ranges::fill(m_model.anim.bounds, m_bounds.value_or(bounds));
    constexpr size_t kBody = 1;  // see ModelGetBounds
    if (m_treeTrunkBounds) m_model.anim.bounds[kBody] = *m_treeTrunkBounds;
}

ModelRecords ModelParse(const std::string& source, const ModelReadFile& readFile) {
    return ModelParser(readFile).Parse(source);
}

std::string ModelCompile(const std::string& source, const ModelReadFile& readFile) {
    return ModelWriteCompactFile(ModelParse(source, readFile));
}
