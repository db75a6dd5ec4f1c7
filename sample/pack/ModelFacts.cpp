// Reads the lines of a model for everything invisible: how it fits onto others, how it sounds, and where it blocks the
// way.
#include "Engine/Archive/File.h"
#include "Engine/Model/Format/MdlSource.h"
#include "sample/pack/ModelParser.h"

std::string ModelParser::ReadFile(const std::string& name) const {
    if (!m_readFile) Refuse("this model has no folder");
    return m_readFile(name);
}

void ModelParser::ReadInclude() {
    const std::string name = Read<std::string>() + ".txt";
    IncludeLines(name, ReadFile(name));
}

uint32_t ModelParser::ReadFileNameIndex(std::vector<std::u16string>& names) {
    const std::u16string name(FileIdToName(ReadFileId()));
    const auto index = uint32_t(std::ranges::find(names, name) - names.begin());
    if (index == names.size()) names.push_back(name);
    return index;
}

void ModelParser::ReadImpostorDistance() {
    m_model.anim.flags |= kMdlAnimHasImpostor;
    if (HasMoreWords()) m_model.anim.impostorDistance = Read();
}

void ModelParser::ReadIcon() {
    m_model.image = ReadFile(Read<std::string>() + ".picture");
    if (HasMoreWords()) m_model.mask = ReadFile(Read<std::string>() + ".picture");
}

// Models that are combined from pieces.

void ModelParser::SetStandalone() { m_model.anim.flags &= ~kMdlAnimCombines; }

void ModelParser::ReadSkeletonId() {
    m_model.anim.flags |= kMdlAnimCombines;
    m_model.anim.signature = m_model.geometry.signature = ReadInteger();
}

// The game joins vertices of different pieces that have the same key. So the key only depends on the vertex's place.
void ModelParser::SetPieceSeams(MdlMesh& mesh, const std::vector<Vec3>& vertexPositions) {
    auto inSixteenths = [](float length) { return uint32_t(std::lround(length * 16)); };
    std::vector<MdlSeam> seams;
    for (uint32_t vertex = 0; vertex < vertexPositions.size(); ++vertex) {
        const Vec3& p = vertexPositions[vertex];
        const uint32_t x = inSixteenths(p.x), y = inSixteenths(p.y), z = inSixteenths(p.z);
        const bool isOnSeam =
            std::ranges::any_of(m_seamHeights, [&](float height) { return inSixteenths(height) == z; });
        if (isOnSeam) seams.push_back({vertex, {x << 16 | (y & 0xFFFF), z}});
    }
    mesh.seams = m_model.geometry.memory.Copy(seams);
}

// Events and sounds of sequences.

void ModelParser::ReadCue() {
    const int32_t time = ReadTimelineTicks();
    MdlSequence& sequence = m_model.anim.sequences.back();
    AddCue(sequence, {ReadInteger(), MdlToSeconds(time - sequence.start)});
}

void ModelParser::AddCue(MdlSequence& sequence, const ModelCue& cue) {
    std::vector<ModelCue> cues(sequence.cues.begin(), sequence.cues.end());
    cues.push_back(cue);
    sequence.cues = m_model.anim.memory.Copy(cues);
}

void ModelParser::ReadAttachedModelAt(int32_t time) {
    constexpr uint32_t kAttachesModel = 0;
    m_model.anim.events.push_back({time, kAttachesModel, ReadFileNameIndex(m_model.anim.modelNames)});
}

void ModelParser::ReadSoundAt(uint32_t sequenceId, int32_t time) {
    const uint32_t sound = ReadFileNameIndex(m_model.anim.soundNames);
    const float radius = Read();
    const Vec3 offset = ToGameAxes(ReadVec3());
    m_model.sequenceSounds.push_back({sequenceId, time, sound, radius, offset});
}
void ModelParser::ReadSequenceSound() {
    const uint32_t sequenceId = ReadNameKey();
    ReadSoundAt(sequenceId, ToTicks(Read()));
}
void ModelParser::ReadAmbientSound() { ReadSoundAt(kMdlAmbientSequence, 0); }

// Collision.

ModelShape& ModelParser::ReadWalkPlane() {
    const uint32_t plane = ReadInteger();
    if (plane == 0 || plane > m_walkPlanes.size() + 1) Refuse("planes are numbered from 1, without gaps");
    if (plane > m_walkPlanes.size()) m_walkPlanes.emplace_back().SetBonesForNextShapes({kRootBone});
    return m_walkPlanes[plane - 1];
}

void ModelParser::ReadWalkFace() {
    ModelShape& plane = ReadWalkPlane();
    plane.AddFace(ReadCorners());
}

void ModelParser::ReadSolidBox() {
    ModelShape& plane = ReadWalkPlane();
    const Vec3 foot = ReadVec3();
    plane.AddBox(foot, ReadVec3());
}

void ModelParser::ReadBlockingOutline() {
    const auto plane = uint8_t(ReadInteger());
    std::vector<ModelOutlinePoint>& points = m_model.outline;
    const size_t first = points.size();
    while (HasMoreWords()) {
        ModelOutlinePoint point = {.plane = plane, .position = ToGameAxes(ReadVec3())};
        const bool hasWord = HasMoreWords() && !HasNumber();
        if (hasWord) {
            ReadExactly("link");
            point.link = uint8_t(ReadInteger());
            point.linkedPlane = uint8_t(ReadInteger());
            point.flags = kModelOutlineOpenBothWays;
        }
        points.push_back(point);
    }
    if (points.size() < first + 2) Refuse("an outline needs at least two points");
    points.back().flags = kModelOutlineEnds;
}

void ModelParser::ReadWalkSeedPoint() {
    const auto plane = uint8_t(ReadInteger());
    m_model.outline.push_back({.plane = plane, .flags = kModelOutlineAlone, .position = ToGameAxes(ReadVec3())});
}

void ModelParser::ReadSightHull() {
    const Vec3 foot = ReadVec3(), size = ReadVec3();
    const uint32_t type = HasMoreWords() ? ReadInteger() : 0;
    // The planes of the six sides face outwards. The game's z counts downwards.
    m_model.sightHulls.push_back({type,
                                  {{1, 0, 0, -foot.x - size.x / 2},
                                   {-1, 0, 0, foot.x - size.x / 2},
                                   {0, 1, 0, -foot.y - size.y / 2},
                                   {0, -1, 0, foot.y - size.y / 2},
                                   {0, 0, 1, foot.z},
                                   {0, 0, -1, -foot.z - size.z}}});
}

void ModelParser::MakeCollisions() {
    for (const ModelShape& plane : m_walkPlanes) {
        MdlMesh mesh;
        plane.FillMesh(m_model.geometry.memory, mesh);
        std::vector<Vec3> positions = plane.Positions();
        std::ranges::transform(positions, positions.begin(), ToGameAxes);
        m_model.geometry.collisions.push_back({m_model.geometry.memory.Copy(positions), mesh.levels[0]});
    }
}
