// Moves the bones of a model, and everything that is attached to them.
#include <algorithm>
#include <cmath>

#include "Engine/Graphics/GrLight.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/MdlAnim.h"
#include "Engine/Model/MdlBuild.h"
#include "Engine/Model/MdlKeys.h"

namespace {

struct BonePose {
    Vec3 translation;  // from the pivot
    Vec4 rotation = {0, 0, 0, 1};
    Vec3 scale = {1, 1, 1};
    bool isTurned = false;
    bool isScaled = false;
};

BonePose PoseAt(const MdlBone& bone, int32_t time) {
    BonePose pose{.translation = {}, .isTurned = !bone.rotation.IsEmpty(), .isScaled = !bone.scale.IsEmpty()};
    if (!bone.translation.IsEmpty()) pose.translation = MdlEvaluate(bone.translation, time);
    if (pose.isTurned) pose.rotation = MdlEvaluateRotation(bone.rotation, time);
    if (pose.isScaled) pose.scale = MdlEvaluate(bone.scale, time);
    return pose;
}

BonePose Blend(const BonePose& a, const BonePose& b, float weight) {
    return {.translation = MdlMix(a.translation, b.translation, weight),
            .rotation = QuatNlerp(a.rotation, b.rotation, weight),
            .scale = MdlMix(a.scale, b.scale, weight),
            .isTurned = a.isTurned || b.isTurned,
            .isScaled = a.isScaled || b.isScaled};
}

// Blends all sequences that move the bone.
BonePose PoseNow(const CIModel& model, uint32_t bone, float secondSequenceWeight) {
    auto in = [&](const ModelPlayer& player) {
        return PoseAt(MdlFileOf(*model.anim, *player.sequence).bones[bone], player.time);
    };
    BonePose pose = in(model.player);
    if (secondSequenceWeight != 0) pose = Blend(pose, in(model.blended), secondSequenceWeight);
    for (const ModelBonePlayer& player : model.bonePlayers)
        if (std::ranges::count(player.bones, bone)) pose = Blend(pose, in(player), player.weight);
    return pose;
}

// Applies the bone's own transform after its parent's. The result has the pivot at its origin.
GrMatrix Apply(const GrMatrix& parent, const BonePose& pose, const MdlBone& bone) {
    GrMatrix matrix;
    const Vec3 place = bone.pivot + pose.translation;
    if (pose.isTurned) {
        GrMatrixRows rows;
        QuatToMatrix(rows, pose.rotation, place);
        GrMatrixMultiplyRows(matrix, parent, rows, kGrMatrixRotate);
    } else {
        GrMatrixTranslateLocal(matrix, parent, place);
    }
    if (bone.flags & (kMdlBoneTurnsToView | kMdlBoneFacesView)) {
        GrMatrix unturned = matrix;
        GrMatrixStrip(unturned, kGrPartRotation);
        const MdlView& view = MdlGetView();
        GrMatrixMultiplyRows(matrix, unturned, bone.flags & kMdlBoneTurnsToView ? view.upright : view.facing,
                             kGrMatrixRotate);
    }
    if (pose.isScaled) MdlScale(matrix, pose.scale);
    return matrix;
}

// Moves everything that is attached to the bones. Lights and link points are stored in the order of their bones, so
// counters are enough to find them.
class BoneFollowers {
public:
    explicit BoneFollowers(CIModel& model)
        : m_model(model),
          m_debugModel(model.FindSkinnedDebugModel()),
          m_slotCount(std::min(GrModelGetTransformSlotCount(model.model), model.geometry->slotCount)) {}

    // Returns the matrix for the bone's vertices and for its child bones.
    GrMatrix MoveWith(const MdlBone& bone, const GrMatrix& atPivot) {
        if (bone.flags & kMdlBoneHasLight) MoveLight(atPivot);
        for (uint32_t i = 0; i < bone.linkPoints; ++i) MoveLinkPoint(atPivot);
        GrMatrix matrix;
        GrMatrixTranslateLocal(matrix, atPivot, -bone.pivot);
        // Skips bones without a slot: a skeleton can have more bones than the model uses.
        if (!(bone.flags & kMdlBoneHasNoTransformSlot) && m_nextSlot < m_slotCount) {
            if (m_debugModel) MdlSetTransform(m_debugModel, m_nextSlot, matrix);
            MdlSetTransform(m_model.model, m_nextSlot, matrix);
            ++m_nextSlot;
        }
        return matrix;
    }

    // Places the emitters in the space of the bone that carries their particles, after all bones have moved.
    void PlaceEmitters() {
        const ModelFileGeometry& geometry = *m_model.geometry;
        for (const MdlEmitter& emitter : geometry.emitters) {
            GrTransLoadMatrix(kGrStackWorld, m_model.links[emitter.place.linkPoint].matrix);
            GrTransPush(kGrStackWorld);
            GrModelLoadTransform(m_model.model,
                                 MdlTransformSlot(geometry, geometry.clouds[emitter.cloud].transformSlot));
            GrTransPopInverse(kGrStackWorld);
            GrCloudSetInstanceTransform(m_model.clouds[emitter.cloud].cloud, emitter.number);
        }
    }

private:
    void MoveLight(const GrMatrix& matrix) {
        const uint32_t light = m_nextLight++;
        if (light >= m_model.lights.size()) return;
        const MdlLight& desc = m_model.geometry->lights[light];
        GrTransLoadMatrix(kGrStackWorld, matrix);
        if (desc.kind == GrLightKind::kDirectional)
            GrLightSetDirection(m_model.lights[light], desc.vector, true);
        else
            GrLightSetPosition(m_model.lights[light], desc.vector, true);
    }

    void MoveLinkPoint(const GrMatrix& matrix) {
        const uint32_t index = m_nextLinkPoint++;
        const MdlLinkPoint& point = m_model.anim->linkPoints[index];
        ModelLinkState& link = m_model.links[index];
        auto turned = [&](const Vec3& v) { return MathVec3Normalize(GrMatrixTransformVector(matrix, v)); };
        link.place = {GrTransForwardPoint(matrix, point.position), turned(kModelForward)};
        GrMatrixTranslateLocal(link.matrix, matrix, point.position);
        for (HModel handle : link.children)
            if (CIModel& child = ModelGet(handle); child.linkFlags & kModelLinkOwnUpdate) {
                const auto [forward, up] = ModelMakeOrientation(link.place.direction, turned(kModelUp));
                MdlPlaceAt(child, link.place.position, forward, up);
            }
        MoveRibbons(index, matrix);
    }

    void MoveRibbons(uint32_t linkPoint, const GrMatrix& matrix) {
        auto state = m_model.ribbons.begin();  // in the same order as the ribbons of the file
        for (const MdlStreak& streak : m_model.geometry->streaks)
            for (const MdlRibbon& ribbon : streak.ribbons) {
                if (ribbon.linkPoints[0] == linkPoint)
                    for (int end : {0, 1}) state->drift[end] = GrMatrixTransformVector(matrix, ribbon.drift[end]);
                ++state;
            }
    }

    CIModel& m_model;
    const HGrModel m_debugModel;
    const uint32_t m_slotCount;  // how many of the graphics model's transforms follow bones
    uint32_t m_nextSlot = 0, m_nextLight = 0, m_nextLinkPoint = 0;  // what the next bone moves
};

}  // namespace

void MdlScale(GrMatrix& matrix, const Vec3& scale) {
    constexpr float kLeast = 0.0001f;  // replaces smaller scales, and NaN
    const float s[] = {std::fmax(scale.x, kLeast), std::fmax(scale.y, kLeast), std::fmax(scale.z, kLeast)};
    for (auto& row : matrix.m)
        for (int axis = 0; axis < 3; ++axis) row[axis] *= s[axis];
    constexpr float kNegligible = 0.0001f;  // the sum of two squared differences
    const bool isEven = (s[0] - s[1]) * (s[0] - s[1]) + (s[1] - s[2]) * (s[1] - s[2]) < kNegligible;
    matrix.flags |= kGrMatrixScale | (isEven ? 0 : uint32_t(kGrMatrixNonUniform));
}

void MdlComputePose(CIModel& model, float secondSequenceWeight) {
    static auto& s_matrices = *new std::vector<GrMatrix>;  // the model's own, then one for each bone
    const std::vector<MdlBone>& bones = model.anim->bones;
    if (s_matrices.size() <= bones.size()) s_matrices.resize(bones.size() + 1);
    s_matrices[0] = model.base;
    BoneFollowers followers(model);
    for (uint32_t i = 0; i < bones.size(); ++i) {
        const GrMatrix& parent = s_matrices[bones[i].parent];
        const GrMatrix atPivot = Apply(parent, PoseNow(model, i, secondSequenceWeight), bones[i]);
        s_matrices[i + 1] = followers.MoveWith(bones[i], atPivot);
    }
    followers.PlaceEmitters();
    model.hasPose = true;
}
