// Reads the lines of a model for living things: lofts, limbs, poses and motions.
#include <algorithm>

#include "Base/rtl/NameKey.h"
#include "Engine/Archive/File.h"
#include "sample/pack/ModelParser.h"

namespace {

constexpr float kFramesPerSecond = 40;  // fewer in long motions, which have kMostFrames
constexpr int kMostFrames = 60;
constexpr float kFootstepSoundRadius = 500;
constexpr float kEarliestFootstepSeconds = 0.02f;
// How far the body's place, and the parts of a bone's quaternion, may be from the exact motion.
constexpr float kShiftTolerance = 0.03f, kTurnTolerance = 0.002f;

// Returns the id of a kind of sequence, such as walking, in the stance with this letter.
uint32_t SequenceId(uint32_t family, char stance) {
    if (stance < 'a' || stance > 'z') Refuse("no such stance");
    return NameKeyWithPrefix(stance, family);
}

// Returns how far a value is from the straight line between two others.
float Stray(const Vec4& from, const Vec4& to, float share, const Vec4& value) {
    float most = 0;
    for (float Vec4::*part : {&Vec4::x, &Vec4::y, &Vec4::z, &Vec4::w})
        most = std::max(most, std::abs(std::lerp(from.*part, to.*part, share) - value.*part));
    return most;
}

// Returns the frames that have to become keys. The others stray at most `allowed` from the straight line between
// two keys.
std::vector<size_t> NeededFrames(const std::vector<Vec4>& values, float allowed) {
    std::vector<size_t> needed = {0};
    for (size_t end = 2; end < values.size(); ++end)
        for (size_t from = needed.back(), i = from + 1; i < end; ++i)
            if (Stray(values[from], values[end], float(i - from) / float(end - from), values[i]) > allowed) {
                needed.push_back(end - 1);
                break;
            }
    needed.push_back(values.size() - 1);
    return needed;
}

}  // namespace

// Lofts.

void ModelParser::ReadPicturePartForNextLofts() { m_loftPicturePart = {Read(), Read(), Read(), Read()}; }

void ModelParser::ReadRingScalingOfBone() {
    const uint32_t bone = ReadBone();
    m_bones[bone].ringScaling = ReadVec3();
}

void ModelParser::ReadLocalSwell() {
    m_swells.push_back({.bone = ReadBone(), .center = ReadVec3(), .radius = Read(), .push = ReadVec3()});
}

void ModelParser::CheckLoftHasRings() const {
    if (!m_lofts.empty() && m_lofts.back().second.rings.size() < 2) Refuse("the last loft needs two rings");
}

void ModelParser::ReadLoft() {
    CheckLoftHasRings();
    CurrentShape();  // refuses a loft before the first "use"
    ModelLoft loft = {.sides = Read<uint32_t>()};
    if (loft.sides < 3 || loft.sides > 64) Refuse("a loft has 3 to 64 sides");
    for (std::string word; m_words >> word;) {
        if (word == "forward")
            loft.axis = ModelLoft::Axis::kForward;
        else if (word == "bent")
            loft.axis = ModelLoft::Axis::kBent;
        else if (word == "pair")
            loft.isPair = true;
        else if (word == "sideways")
            loft.hasTurnedTexture = true;
        else if (word == "flat")
            loft.textureSpansWidth = true;
        else
            Refuse("no such word here: " + word);
    }
    const Vec4& region = m_regions[m_shapes[m_currentShape].material];
    auto x = [&](float percent) { return std::lerp(region.x, region.z, percent / 100); };
    auto y = [&](float percent) { return std::lerp(region.y, region.w, percent / 100); };
    loft.picturePart = {x(m_loftPicturePart.x), y(m_loftPicturePart.y), x(m_loftPicturePart.z), y(m_loftPicturePart.w)};
    m_lofts.push_back({m_currentShape, std::move(loft)});
}

void ModelParser::ReadRing() {
    if (m_lofts.empty()) Refuse("a line with \"loft\" comes first");
    std::vector<ModelLoft::Ring>& rings = m_lofts.back().second.rings;
    ModelLoft::Ring ring = {.center = ReadVec3(), .width = Read()};
    ring.front = HasNumber() ? Read() : ring.width;
    ring.back = HasNumber() ? Read() : ring.front;
    while (HasMoreWords()) {
        const std::string word = Read<std::string>();
        if (word == "rise")
            ring.frontRise = Read();
        else if (word == "jag")
            ring.jag = Read();
        else
            ring.bones.push_back(FindBone(word));
    }
    if (ring.bones.empty()) ring.bones = rings.empty() ? std::vector{kRootBone} : rings.back().bones;
    if (ring.bones.size() > 4) Refuse("at most four bones can move the same vertices");

    Vec3 scaling = {};
    for (uint32_t bone : ring.bones) scaling += Vec3DivScalar(m_bones[bone].ringScaling, float(ring.bones.size()));
    ring.width *= scaling.x;
    ring.front *= scaling.y;
    ring.back *= scaling.y;
    if (m_lofts.back().second.isPair) ring.center.x += scaling.z;
    rings.push_back(std::move(ring));
}

void ModelParser::AddLoftsToShapes() {
    CheckLoftHasRings();
    std::vector<uint32_t> twinBones;
    for (uint32_t i = 0; i < m_bones.size(); ++i) {
        const auto twin = std::ranges::find(m_bones, ModelTwinName(m_bones[i].name), &Bone::name);
        twinBones.push_back(twin == m_bones.end() ? i : uint32_t(twin - m_bones.begin()));  // without a twin: itself
    }
    for (const auto& [shape, loft] : m_lofts) ModelAddLoft(m_shapes[shape].surface, loft, m_swells, twinBones);
}

void ModelParser::ReadWornPiece() {
    const std::string name = Read<std::string>() + ".piece";
    m_piecePicture = HasMoreWords() ? ReadFileId() : 0;
    IncludeLines(name, ReadFile(name));
    m_piecePicture.reset();
}

// Motions.

void ModelParser::ReadLimbBones(bool isLeg) {
    m_rig.limbs.push_back({.name = Read<std::string>(), .end = ReadBone(), .bend = ReadVec3(), .isLeg = isLeg});
    const Bone& end = m_bones[m_rig.limbs.back().end];
    const uint32_t first = m_bones[end.parent].parent;
    if (first == kRootBone) Refuse("a limb has three bones");  // the root doesn't count
}

// Reads the rest of a line: names of poses, and values for single bones or limbs. Later ones override earlier ones.
void ModelParser::ReadIntoPose(ModelPose& pose) {
    while (HasMoreWords()) {
        const std::string name = Read<std::string>();
        if (name == "mirrored") {
            pose = ModelMirrorPose(m_rig, pose);
        } else if (m_poses.contains(name)) {
            for (const auto& [part, value] : m_poses[name]) pose[part] = value;
        } else {
            const bool isLimb = std::ranges::count(m_rig.limbs, name, &ModelRig::Limb::name);
            if (name != kModelShift && !isLimb) FindBone(name);  // refuses an unknown bone
            pose[name] = {Read(), Read(), Read(), HasNumber() ? Read() : 0};
        }
    }
}

void ModelParser::ReadNamedPose() {
    const std::string name = Read<std::string>();
    // A new pose is stored only once it is complete, because it may have the name of a bone that it turns.
    ModelPose pose = m_poses.contains(name) ? m_poses[name] : ModelPose{};
    ReadIntoPose(pose);
    m_poses[name] = std::move(pose);
}

void ModelParser::ReadMotion() {
    if (m_bones.size() == 1) Refuse("a line with \"bone\" comes first");
    Motion motion;
    motion.name = Read<std::string>();
    motion.sequence = m_model.anim.sequences.size();  // AddSequence below adds it
    uint32_t id = ReadNameKey();
    const bool hasStance = !HasNumber();
    if (hasStance) id = SequenceId(id, Read<char>());
    motion.seconds = Read();
    if (motion.seconds <= 0) Refuse("a motion takes more than 0 seconds");
    motion.isLoop = HasMoreWords();
    if (motion.isLoop) ReadExactly("loop");
    AddSequence(id, motion.seconds);
    m_motions.push_back(std::move(motion));
}

ModelParser::Motion& ModelParser::CurrentMotion() {
    if (m_motions.empty()) Refuse("a line with \"motion\" comes first");
    return m_motions.back();
}

void ModelParser::ReadMotionCopy() {
    Motion& motion = CurrentMotion();
    const auto other = std::ranges::find(m_motions, Read<std::string>(), &Motion::name);
    if (other == m_motions.end() || &*other == &motion) Refuse("no such motion");
    const float slower = motion.seconds / other->seconds;
    for (const auto& [time, pose] : other->keys) motion.keys[time * slower] = pose;
    motion.held = other->held;
    motion.gait = other->gait;
    motion.footsteps = other->footsteps;
    const std::span<const ModelCue> otherCues = m_model.anim.sequences[other->sequence].cues;
    // The motion's sequence is the last one, because a motion's lines come before the next sequence.
    for (const ModelCue& cue : otherCues) AddCue(m_model.anim.sequences.back(), {cue.value, cue.seconds * slower});
}

void ModelParser::ReadKey() {
    Motion& motion = CurrentMotion();
    const float time = Read();
    if (time < 0 || time > motion.seconds || (motion.isLoop && time == motion.seconds)) Refuse("the motion is shorter");
    const auto after = motion.keys.upper_bound(time);
    ModelPose pose = after == motion.keys.begin() ? ModelPose{} : std::prev(after)->second;
    ReadIntoPose(pose);
    motion.keys[time] = std::move(pose);
}

void ModelParser::RepeatMotionMirrored() {
    Motion& motion = CurrentMotion();
    for (const auto& [time, pose] : std::map(motion.keys))  // a copy, because this adds keys
        motion.keys[time + motion.seconds / 2] = ModelMirrorPose(m_rig, pose);
}

void ModelParser::ReadGait() {
    CurrentMotion().gait = {.velocity = {Read(), Read()}, .onGround = Read(), .lift = Read(), .footRoll = Read()};
}

void ModelParser::ReadFootstepTime() {
    const std::string leg = Read<std::string>();
    if (!CurrentMotion().gait || !std::ranges::count(m_rig.limbs, leg, &ModelRig::Limb::name))
        Refuse("a step needs a gait and a leg");
    const float start = Read();
    if (start < 0 || start > 1) Refuse("a step starts between 0 and 1, the motion's end");
    CurrentMotion().footsteps[leg] = start;
}

void ModelParser::AddFootstepCuesAndSounds(const Motion& motion) {
    MdlSequence& sequence = m_model.anim.sequences[motion.sequence];
    constexpr struct {
        const char* side;
        uint32_t cue;  // given when the foot comes down
    } kFeet[] = {{"left-", 2}, {"right-", 6}};
    for (const auto& [side, cue] : kFeet) {
        // Finds the first leg on this side, because the names of legs begin with their side.
        const auto step = motion.footsteps.lower_bound(side);
        if (step == motion.footsteps.end() || !step->first.starts_with(side)) continue;
        const float time = std::max(step->second * motion.seconds, kEarliestFootstepSeconds);
        AddCue(sequence, {cue, time});
        if (m_footstepSound)
            m_model.sequenceSounds.push_back({sequence.id, ToTicks(time), *m_footstepSound, kFootstepSoundRadius, {}});
    }
}

void ModelParser::BakeMotions() {
    for (const Bone& bone : m_bones) m_rig.bones.push_back({bone.name, bone.pivot, bone.parent});
    for (const Motion& motion : m_motions) {
        if (motion.keys.empty()) Refuse("this motion has no key: " + motion.name);
        const int count = std::clamp(int(motion.seconds * kFramesPerSecond), 2, kMostFrames);
        std::vector<Vec4> shifts;
        std::vector<std::vector<Vec4>> turns(m_bones.size());
        for (int i = 0; i <= count; ++i) {
            const ModelFrame frame = ModelSolve(m_rig, motion, motion.seconds * float(i) / float(count));
            shifts.push_back({frame.shift.x, frame.shift.y, frame.shift.z, 0});
            for (size_t bone = 0; bone < turns.size(); ++bone) turns[bone].push_back(frame.turns[bone]);
        }
        const MdlSequence& sequence = m_model.anim.sequences[motion.sequence];
        const int64_t length = sequence.end - sequence.start;  // 64 bits, because timeOf multiplies it
        auto timeOf = [&](size_t frame) { return sequence.start + int32_t(length * int64_t(frame) / count); };
        for (size_t i : NeededFrames(shifts, kShiftTolerance))
            m_bones[ModelRig::kBody].moves[timeOf(i)] = ToGameAxes({shifts[i].x, shifts[i].y, shifts[i].z});
        for (size_t bone = 0; bone < turns.size(); ++bone)
            for (size_t i : NeededFrames(turns[bone], kTurnTolerance))
                m_bones[bone].turns[timeOf(i)] = ToGameRotation(turns[bone][i]);
        AddFootstepCuesAndSounds(motion);
    }
}
