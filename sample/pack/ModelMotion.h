// Motions made of a few poses. A pose gives the places of hands and feet, and the joints between follow (inverse
// kinematics). So a foot on the ground doesn't slide, and the same poses fit bodies with other proportions. Heights
// count upwards.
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
        uint32_t parent;  // an earlier one of `bones`; the first bone is the root
    };
    static constexpr uint32_t kBody = 1;  // the second bone carries the body
    struct Limb {                         // three bones, such as those of a leg: `end` and the two above it
        std::string name;
        uint32_t end;
        Vec3 bend;  // the direction in which the limb's middle joint points
        // A pose places a foot relative to its place at rest, but a hand relative to the shoulder, and turned with the
        // body.
        bool isLeg;
    };
    std::vector<Bone> bones;
    std::vector<Limb> limbs;
};

// What a pose sets, by name: the angles of a bone, the place and twist of a limb, or the shift of the body.
using ModelPose = std::map<std::string, Vec4>;
constexpr const char* kModelShift = "shift";
std::string ModelTwinName(const std::string& name);  // swaps "left-" and "right-"
ModelPose ModelMirrorPose(const ModelRig& rig, const ModelPose& pose);

struct ModelMotion {
    struct Gait {
        Vec2 velocity;   // of the body over the ground
        float onGround;  // the part of each step for which a foot is on the ground, from 0 to 1
        float lift;      // how high a foot is raised
        float footRoll;  // by how many degrees the heel rises before the foot leaves the ground
    };

    float seconds = 1;
    bool isLoop = false;
    std::map<float, ModelPose> keys;
    ModelPose held;  // applies all the time, and overrides the keys
    std::optional<Gait> gait;
    std::map<std::string, float> footsteps;  // when each leg comes down, as a fraction of `seconds`
};

struct ModelFrame {
    Vec3 shift;
    std::vector<Vec4> turns;  // of each bone relative to its parent, as quaternions
};
ModelFrame ModelSolve(const ModelRig& rig, const ModelMotion& motion, float seconds);
Vec4 ModelTurnByAngles(const Vec3& degrees);  // around x first, then y, then z
