// Movements told as a few poses. Hands and feet are given their places, and the joints between follow, so that a foot
// that stands doesn't slide and the same poses fit bodies of another build. Heights count upwards.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "Base/rtl/RtlMath.h"

struct ModelRig {
    struct Bone {
        std::string name;
        Vec3 pivot;
        uint32_t parent;  // comes before it; the first is the root, and the second carries the body
    };
    struct Limb {  // a bone and the two above it
        std::string name;
        uint32_t end;
        Vec3 bend;   // where its middle joint points
        bool isLeg;  // its place counts from where it rests on the ground; an arm's from its shoulder, turned with that
    };
    std::vector<Bone> bones;
    std::vector<Limb> limbs;
};

// By name: the angles of a bone, the place and twist of a limb, or how far the body is moved.
using ModelPose = std::map<std::string, Vec4>;
constexpr const char* kModelShift = "shift";
std::string ModelTwinName(const std::string& name);  // "left-" for "right-", and the other way round
ModelPose ModelMirrorPose(const ModelRig& rig, const ModelPose& pose);

struct ModelMotion {
    struct Gait {
        Vec2 velocity;  // of the body over the ground
        float stance;   // the share of the time that a foot stands
        float lift;
        float roll;  // the degrees by which a heel rises before the foot does
    };

    float seconds = 1;
    bool isLoop = false;
    std::map<float, ModelPose> keys;
    ModelPose held;  // all the time, whatever the keys say
    std::optional<Gait> gait;
    std::map<std::string, float> steps;  // when each leg comes down, as a share of the time
};

struct ModelFrame {
    Vec3 shift;
    std::vector<Vec4> turns;  // of each bone against its parent, as quaternions
};
ModelFrame ModelSolve(const ModelRig& rig, const ModelMotion& motion, float seconds);
Vec4 ModelTurnByAngles(const Vec3& degrees);  // around x first, then y, then z
