// Where the bones are, and all that hangs on them.
#include <algorithm>

#include "Engine/Graphics/GrLight.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/MdlAnim.h"
#include "Engine/Model/MdlBuild.h"
#include "Engine/Model/MdlKeys.h"

namespace {

struct BonePose {
    Vec3 translation;  // besides the pivot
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

// Of all sequences that move the bone.
BonePose PoseNow(const CIModel& model, uint32_t bone, float blendWeight) {
    auto in = [&](const ModelPlayer& player) {
        return PoseAt(MdlFileOf(*model.anim, *player.sequence).bones[bone], player.time);
    };
    BonePose pose = in(model.player);
    if (blendWeight != 0) pose = Blend(pose, in(model.blended), blendWeight);
    for (const ModelBonePlayer& player : model.bonePlayers)
        if (std::ranges::count(player.bones, bone)) pose = Blend(pose, in(player), player.weight);
    return pose;
}

void Apply(const BonePose& pose, const MdlBone& bone) {
    constexpr float kLeastScale = 0.0001f;
    const Vec3 place = Vec3Add(bone.pivot, pose.translation);
    if (pose.isTurned) {
        GrMatrixRows rows;
        QuatToMatrix(rows, pose.rotation, place);
        GrTransMultiplyMatrix(kGrStackWorld, rows);
    } else {
        GrTransTranslate(kGrStackWorld, place);
    }
    if (bone.flags & (kMdlBoneTurnsToView | kMdlBoneFacesView)) {
        GrTransStrip(kGrStackWorld, kGrPartRotation);
        const MdlView& view = MdlGetView();
        GrTransMultiplyMatrix(kGrStackWorld, bone.flags & kMdlBoneTurnsToView ? view.upright : view.facing);
    }
    if (!pose.isScaled) return;
    GrTransScale(kGrStackWorld, {std::max(pose.scale.x, kLeastScale), std::max(pose.scale.y, kLeastScale),
                                 std::max(pose.scale.z, kLeastScale)});
}

// Moves what hangs on the bones. It stands in tables, in the order of the bones.
class Hanging {
public:
    explicit Hanging(CIModel& model)
        : m_model(model), m_slots(std::min(GrModelGetSlotCount(model.model), model.geometry->boneCount)) {
        model.emitterPlaces.clear();
    }

    // With the bone's own matrix on the stack.
    void OnBone(const MdlBone& bone) {
        if (bone.flags & kMdlBoneHasLight) MoveLight();
        for (uint32_t i = 0; i < bone.linkPoints; ++i) MoveLinkPoint();
        GrTransTranslate(kGrStackWorld, Vec3Scale(bone.pivot, -1));
        if (bone.flags & kMdlBoneHasNoSlot) return;
        // Skeletons can have more bones than the model uses.
        if (m_slot < m_slots) GrModelSetTransform(m_model.model, m_slot);
        ++m_slot;
    }

    // Particles live in the space of a bone. Emitters are told where they are there, once it has moved.
    void PlaceEmitters() {
        const ModelFileGeometry& geometry = *m_model.geometry;
        for (size_t i = 0; i < m_model.emitterPlaces.size(); ++i) {
            const MdlEmitter& emitter = geometry.emitters[i];
            GrTransPush(kGrStackWorld);
            GrTransLoadMatrix(kGrStackWorld, m_model.emitterPlaces[i]);
            GrTransPush(kGrStackWorld);
            GrModelLoadTransform(m_model.model,
                                 MdlTransformSlot(geometry, geometry.clouds[emitter.cloud].transformSlot));
            GrTransPopInverse(kGrStackWorld);
            GrCloudSetInstanceTransform(m_model.clouds[emitter.cloud].cloud, emitter.number);
            GrTransPop(kGrStackWorld);
        }
    }

private:
    void MoveLight() {
        const uint32_t light = m_light++;
        if (light >= m_model.lights.size()) return;
        const MdlLight& desc = m_model.geometry->lights[light];
        if (desc.kind == GrLightKind::kDirectional)
            GrLightSetDirection(m_model.lights[light], desc.vector, true);
        else
            GrLightSetPosition(m_model.lights[light], desc.vector, true);
    }

    void MoveLinkPoint() {
        const uint32_t index = m_linkPoint++;
        const MdlLinkPoint& point = m_model.anim->linkPoints[index];
        ModelLinkState& link = m_model.links[index];
        const GrMatrix matrix = GrTransGetCurrent(kGrStackWorld);
        auto turned = [&](const Vec3& v) { return MathVec3Normalize(GrMatrixTransformVector(matrix, v)); };
        link.place = {GrTransForwardPoint(matrix, point.position), turned(kModelForward)};

        GrTransPush(kGrStackWorld);
        GrTransTranslate(kGrStackWorld, point.position);
        for (HModel handle : link.children) {
            CIModel& child = ModelGet(handle);
            if (child.linkFlags & kModelLinkOwnUpdate) {
                const auto [forward, up] = ModelTurnTowards(link.place.direction, turned(kModelUp));
                MdlPlaceAt(child, link.place.position, forward, up);
            } else {
                GrModelSetTransform(child.model, 0);
            }
        }
        const std::vector<MdlEmitter>& emitters = m_model.geometry->emitters;
        std::vector<GrMatrix>& places = m_model.emitterPlaces;
        while (places.size() < emitters.size() && emitters[places.size()].place.linkPoint == index)
            places.push_back(GrTransGetCurrent(kGrStackWorld));
        GrTransPop(kGrStackWorld);
        MoveRibbons(index, matrix);
    }

    void MoveRibbons(uint32_t linkPoint, const GrMatrix& matrix) {
        auto moved = m_model.ribbons.begin();
        for (const MdlStreak& streak : m_model.geometry->streaks)
            for (const MdlRibbon& ribbon : streak.ribbons) {
                if (ribbon.linkPoints[0] == linkPoint)
                    for (int end : {0, 1}) moved->drift[end] = GrMatrixTransformVector(matrix, ribbon.drift[end]);
                ++moved;
            }
    }

    CIModel& m_model;
    const uint32_t m_slots;  // that bones move
    uint32_t m_slot = 0, m_light = 0, m_linkPoint = 0;
};

}  // namespace

void MdlComputePose(CIModel& model, float blendWeight) {
    const std::vector<MdlBone>& bones = model.anim->bones;
    Hanging hanging(model);
    for (uint32_t i = 0; i < bones.size(); ++i) {
        GrTransRestore(kGrStackWorld, bones[i].restore);
        Apply(PoseNow(model, i, blendWeight), bones[i]);
        hanging.OnBone(bones[i]);
    }
    hanging.PlaceEmitters();
    GrTransPop(kGrStackWorld, model.anim->openLevels);
    model.hasPose = true;
}
