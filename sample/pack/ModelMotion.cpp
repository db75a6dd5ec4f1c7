#include "sample/pack/ModelMotion.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace {

constexpr Vec4 kNoTurn = {0, 0, 0, 1};

// Rotations.

Vec3 Xyz(const Vec4& v) { return {v.x, v.y, v.z}; }
Vec3 Unit(const Vec3& v) { return Vec3DivScalar(v, std::max(Vec3Length(v), 1e-9f)); }

Vec4 After(const Vec4& a, const Vec4& b) {  // first b, then a
    return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x,
            a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}
// The opposite rotation.
Vec4 Back(const Vec4& q) { return {-q.x, -q.y, -q.z, q.w}; }
Vec3 Turned(const Vec4& q, const Vec3& v) { return Xyz(After(After(q, {v.x, v.y, v.z, 0}), Back(q))); }
Vec4 Around(const Vec3& axis, float radians) {
    const Vec3 v = axis * std::sin(radians / 2);
    return {v.x, v.y, v.z, std::cos(radians / 2)};
}
Vec4 Between(const Vec3& from, const Vec3& to) {  // the shortest rotation
    const Vec3 axis = Vec3Cross(from, to);
    return Around(Unit(axis), std::atan2(Vec3Length(axis), Vec3Dot(from, to)));
}

// Interpolation between keys.

const ModelRig::Limb* FindLimb(const ModelRig& rig, const std::string& name) {
    const auto found = std::ranges::find(rig.limbs, name, &ModelRig::Limb::name);
    return found == rig.limbs.end() ? nullptr : &*found;
}

// Returns what a pose sets for a bone or limb. If it sets nothing, a hand stays where it is at rest, relative to the
// shoulder, and everything else is 0.
Vec4 ValueOf(const ModelRig& rig, const ModelPose& pose, const std::string& name) {
    if (const auto found = pose.find(name); found != pose.end()) return found->second;
    const ModelRig::Limb* limb = FindLimb(rig, name);
    if (!limb || limb->isLeg) return {};
    const ModelRig::Bone &hand = rig.bones[limb->end], &elbow = rig.bones[hand.parent];
    const Vec3 rest = hand.pivot - rig.bones[elbow.parent].pivot;
    return {rest.x, rest.y, rest.z, 0};
}

float Hermite(float from, float to, float fromSlope, float toSlope, float t) {
    return std::lerp(from, to, t * t * (3 - 2 * t)) + t * (1 - t) * ((1 - t) * fromSlope - t * toSlope);
}

// Interpolates between the middle two of four values, without overshooting: a value that is the same in two keys stays
// still.
float Glide(const float (&times)[4], const float (&values)[4], float time) {
    auto slopeAt = [&](int i) {
        const float in = (values[i] - values[i - 1]) / (times[i] - times[i - 1]);
        const float out = (values[i + 1] - values[i]) / (times[i + 1] - times[i]);
        return in * out > 0 ? 2 * in * out / (in + out) : 0;
    };
    const float span = times[2] - times[1];
    return Hermite(values[1], values[2], slopeAt(1) * span, slopeAt(2) * span, (time - times[1]) / span);
}

ModelPose PoseAt(const ModelRig& rig, const ModelMotion& motion, float time) {
    // The keys of a loop repeat. Other motions rest before the first key and after the last one; the added second keeps
    // the keys of different rounds apart.
    const float period = motion.isLoop ? motion.seconds : motion.seconds + 1;
    // These rounds hold two keys on either side of `time`, even if the motion has only one key.
    std::vector<std::pair<float, const ModelPose*>> keys;
    for (float round : {-2.0f, -1.0f, 0.0f, 1.0f, 2.0f, 3.0f})
        for (const auto& [at, pose] : motion.keys) {
            const ModelPose* shown = &pose;
            if (!motion.isLoop && round < 0) shown = &motion.keys.begin()->second;
            if (!motion.isLoop && round > 0) shown = &motion.keys.rbegin()->second;
            keys.emplace_back(at + round * period, shown);
        }
    size_t next = 2;
    while (keys[next].first <= time) ++next;
    const auto* around = &keys[next - 2];  // two keys up to `time`, and two after it

    ModelPose pose = motion.held;
    for (int key : {1, 2})  // the last one up to `time`, and the first one after it
        for (const auto& [name, value] : *around[key].second) {
            if (pose.contains(name)) continue;
            Vec4 v[4];
            for (int i = 0; i < 4; ++i) v[i] = ValueOf(rig, *around[i].second, name);
            for (float Vec4::*part : {&Vec4::x, &Vec4::y, &Vec4::z, &Vec4::w})
                pose[name].*part = Glide({around[0].first, around[1].first, around[2].first, around[3].first},
                                         {v[0].*part, v[1].*part, v[2].*part, v[3].*part}, time);
        }
    return pose;
}

// Adds a leg's step to the pose. A foot on the ground moves backwards as fast as the body moves forwards, and rolls off
// over its toes. Then it swings forwards. Numbers without a name were chosen by eye.
void AddStep(const ModelRig& rig, const ModelMotion& motion, const ModelRig::Limb& leg, float phase, ModelPose& pose) {
    const ModelMotion::Gait& gait = *motion.gait;
    const float heelStrike = gait.footRoll / 4;
    float along, height = 0;
    // Both in degrees. A foot with a positive pitch stands on its heel.
    float pitch, toesBent;
    if (phase < gait.onGround) {  // on the ground
        const float t = phase / gait.onGround;
        const float landing = std::max(0.0f, 1 - t * 5);  // falls from 1 to 0 at the beginning
        const float leaving = std::max(0.0f, t * 2 - 1);  // rises from 0 to 1 in the second half
        along = gait.onGround / 2 - phase;
        toesBent = gait.footRoll * leaving * leaving;
        pitch = heelStrike * landing * landing - toesBent;
    } else {
        const float t = (phase - gait.onGround) / (1 - gait.onGround);
        // At both ends, the foot still moves backwards. In a run, which has long flights, the limit keeps it from
        // swinging too far.
        const float slope = -std::min(1 - gait.onGround, gait.onGround);
        along = Hermite(-gait.onGround / 2, gait.onGround / 2, slope * 1.5f, slope * 1.5f, t);
        height = gait.lift * Hermite(0, 0, 5.5f, -1.5f, t) * (1 - t * t * 0.5f);
        pitch = Hermite(-gait.footRoll, heelStrike, -gait.lift * 16, 0, t);
        toesBent = gait.footRoll * std::max(0.0f, 1 - t * 4);
    }
    Vec3 way = {gait.velocity.x * motion.seconds * along, gait.velocity.y * motion.seconds * along, height};
    // While the foot stands on its toes, the ankle is raised.
    const auto toes = std::ranges::find(rig.bones, leg.end, &ModelRig::Bone::parent);
    if (toes != rig.bones.end()) {
        const Vec3 toAnkle = rig.bones[leg.end].pivot - toes->pivot;
        const float onToes = std::clamp(-pitch, 0.0f, gait.footRoll);
        way += Turned(Around({1, 0, 0}, -onToes * kMathDegree), toAnkle) - toAnkle;
        pose[toes->name].x += toesBent;
    }
    Vec4AddAssign(pose[leg.name], {way.x, way.y, way.z, 0});
    pose[rig.bones[leg.end].name].x += pitch;
}

// Returns the rotations of a limb's two upper bones that bring its end to `target`. The rotations are relative to the
// bone that carries the limb, and `target` is relative to the first joint.
std::pair<Vec4, Vec4> Reach(const Vec3& upper, const Vec3& lower, const Vec3& bend, const Vec3& target, float twist) {
    const float a = Vec3Length(upper), b = Vec3Length(lower);
    // The limb is never quite folded or straight.
    const float reach = std::clamp(Vec3Length(target), std::abs(a - b) + 0.1f, (a + b) * 0.9995f);
    const Vec3 rest = Unit(upper + lower), hinge = Unit(Vec3Cross(rest, bend));
    // Returns the angle between the bone with the length `near` and the straight line to the target.
    auto opening = [&](float near, float far) {
        return std::acos(std::clamp((near * near + reach * reach - far * far) / (2 * near * reach), -1.0f, 1.0f));
    };
    // Both bones are first laid along the straight limb at rest, then spread to form the bend, and then aimed together.
    const Vec4 aim = After(Around(Unit(target), twist * kMathDegree), Between(rest, Unit(target)));
    return {After(aim, After(Around(hinge, opening(a, b)), Between(Unit(upper), rest))),
            After(aim, After(Around(hinge, -opening(b, a)), Between(Unit(lower), rest)))};
}

}  // namespace

Vec4 ModelTurnByAngles(const Vec3& degrees) {
    return After(Around({0, 0, 1}, degrees.z * kMathDegree),
                 After(Around({0, 1, 0}, degrees.y * kMathDegree), Around({1, 0, 0}, degrees.x * kMathDegree)));
}

std::string ModelTwinName(const std::string& name) {
    if (name.starts_with("right-")) return "left" + name.substr(5);  // from the hyphen on
    if (name.starts_with("left-")) return "right" + name.substr(4);
    return name;
}

ModelPose ModelMirrorPose(const ModelRig& rig, const ModelPose& pose) {
    ModelPose mirrored;
    for (const auto& [name, v] : pose) {
        const bool isPlace = name == kModelShift || FindLimb(rig, name);  // otherwise, `v` holds angles
        mirrored[ModelTwinName(name)] = isPlace ? Vec4{-v.x, v.y, v.z, -v.w} : Vec4{v.x, -v.y, -v.z, 0};
    }
    return mirrored;
}

ModelFrame ModelSolve(const ModelRig& rig, const ModelMotion& motion, float seconds) {
    ModelPose pose = PoseAt(rig, motion, seconds);
    for (const auto& [leg, start] : motion.footsteps) {
        const float phase = std::fmod(seconds / motion.seconds + 1 - start, 1.0f);  // 0: the foot comes down
        AddStep(rig, motion, *FindLimb(rig, leg), phase, pose);
    }

    ModelFrame frame = {Xyz(pose[kModelShift]), std::vector(rig.bones.size(), kNoTurn)};
    std::vector<Vec4> modelTurns = frame.turns;  // relative to the model, as `places` are
    std::vector<Vec3> places(rig.bones.size());
    auto offsetOf = [&](uint32_t bone) { return rig.bones[bone].pivot - rig.bones[rig.bones[bone].parent].pivot; };
    for (uint32_t i = 1; i < rig.bones.size(); ++i) {
        const uint32_t parent = rig.bones[i].parent;
        frame.turns[i] = ModelTurnByAngles(Xyz(pose[rig.bones[i].name]));
        modelTurns[i] = After(modelTurns[parent], frame.turns[i]);
        places[i] =
            places[parent] + Turned(modelTurns[parent], offsetOf(i)) + (i == ModelRig::kBody ? frame.shift : Vec3{});
    }
    for (const ModelRig::Limb& limb : rig.limbs) {
        const uint32_t middle = rig.bones[limb.end].parent, first = rig.bones[middle].parent;
        const Vec4 toBody = Back(modelTurns[rig.bones[first].parent]);
        const Vec4 wanted = ValueOf(rig, pose, limb.name);  // place and twist
        Vec3 target = Xyz(wanted);
        Vec4 end = frame.turns[limb.end];
        if (limb.isLeg) {  // feet are placed and turned relative to the model, not to the body
            target = Turned(toBody, rig.bones[limb.end].pivot + target - places[first]);
            end = After(toBody, end);
        }
        const auto [upper, lower] = Reach(offsetOf(middle), offsetOf(limb.end), limb.bend, target, wanted.w);
        frame.turns[first] = upper;
        frame.turns[middle] = After(Back(upper), lower);
        frame.turns[limb.end] = After(Back(lower), end);
    }
    // The root turns the whole figure, together with the places of its feet. So nothing above depends on this turn.
    frame.turns[0] = ModelTurnByAngles(Xyz(pose[rig.bones[0].name]));
    return frame;
}
