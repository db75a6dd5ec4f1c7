#include "Engine/Model/MdlAnim.h"

#include <algorithm>

#include "Base/rtl/Log.h"
#include "Engine/Graphics/GrLight.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/MdlBuild.h"
#include "Engine/Model/MdlMaterial.h"
#include "Engine/Model/MdlTrack.h"

namespace {

constexpr float kLeastScale = 0.0001f;

// Sequences.

void FireEvents(CIModel& model, int32_t from, int32_t to) {
    const ModelFileAnim& anim = MdlFileOf(*model.anim, *model.player.sequence);
    for (auto event = std::ranges::lower_bound(anim.events, from, {}, &MdlEvent::time);
         event != anim.events.end() && event->time < to; ++event)
        MdlFireEvent(model, anim, *event);
}

// False: it stands still.
bool AdvancePlayer(CIModel& model, ModelPlayer& player, int32_t ticks) {
    const auto [start, end] = std::pair(player.sequence->start, player.sequence->end);
    if (start == end) return false;
    if (player.flags & kModelPlayFrozen) return true;
    const int32_t before = player.time, now = before + ticks;
    player.time = now;
    if (now >= start && now < end) {
        FireEvents(model, before, now);
        return true;
    }
    if (player.flags & kModelPlayOnce) {
        player.time = end;
        if (before >= end) return false;
        FireEvents(model, before, end);
        return true;
    }
    const int32_t loop = start + player.sequence->loopOffset;
    if (now > end) player.time = loop + (now - loop) % (end - loop);
    if (now < loop) player.time = end - (end - now) % (end - loop);
    FireEvents(model, before, end);
    FireEvents(model, loop, player.time);
    return true;
}

// Near the seam of a loop, the other end shines through, so that it doesn't jump.
float BlendSeam(CIModel& model) {
    constexpr int32_t kSeam = kMdlTicksPerSecond / 10;
    const ModelPlayer& player = model.player;
    const MdlSequence& sequence = *player.sequence;
    if (player.flags & (kModelPlayAtOnce | kModelPlayOnce) || sequence.loopOffset ||
        sequence.end - sequence.start <= 2 * kSeam)
        return 0;
    const int32_t sinceStart = player.time - sequence.start, untilEnd = sequence.end - player.time;
    const int32_t distance = std::min(sinceStart, untilEnd);
    if (distance >= kSeam) return 0;
    model.blended = {player.flags, sinceStart < untilEnd ? sequence.end : sequence.start, &sequence};
    return 0.5f - 0.5f * float(distance) / float(kSeam);
}

// Bones.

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

void Apply(const BonePose& pose, const MdlBone& bone) {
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

// What hangs on the bones, in the order of the tables.
class Hanging {
public:
    explicit Hanging(CIModel& model) : m_model(model), m_slots(GrModelGetSlotCount(model.model)) {}

    void OnBone(const MdlBone& bone) {
        if (bone.flags & kMdlBoneHasLight) MoveLight();
        for (uint32_t i = 0; i < bone.linkPoints; ++i) MoveLinkPoint();
        GrTransTranslate(kGrStackWorld, Vec3Scale(bone.pivot, -1));
        if (bone.flags & kMdlBoneHasNoSlot) return;
        // Skeletons can have more bones than the model uses.
        if (m_slot < m_slots) GrModelSetTransform(m_model.model, m_slot);
        ++m_slot;
    }

private:
    void MoveLight() {
        const uint32_t light = m_light++;
        if (light >= m_model.lights.size()) return;
        const MdlLight& desc = m_model.geometry->lights[light];
        if (desc.kind == GrLightKind::kDirectional)
            GrLightSetDirection(m_model.lights[light], desc.direction, true);
        else
            GrLightSetPosition(m_model.lights[light], {}, true);
    }

    void MoveLinkPoint() {
        const uint32_t index = m_linkPoint++;
        const MdlLinkPoint& point = m_model.anim->linkPoints[index];
        ModelLinkState& link = m_model.links[index];
        const GrMatrix matrix = GrTransGetCurrent(kGrStackWorld);
        link.place = {GrTransForwardPoint(matrix, point.position), GrMatrixTransformVector(matrix, kModelForward)};

        GrTransPush(kGrStackWorld);
        GrTransTranslate(kGrStackWorld, point.position);
        for (HModel handle : link.children) {
            CIModel& child = ModelGet(handle);
            if (child.linkFlags & kModelLinkOwnUpdate)
                MdlPlaceAt(child, link.place.position, MathVec3Normalize(link.place.direction),
                           MathVec3Normalize(GrMatrixTransformVector(matrix, kModelUp)));
            else
                GrModelSetTransform(child.model, 0);
        }
        const std::vector<MdlEmitter>& emitters = m_model.geometry->emitters;
        for (; m_emitter < emitters.size() && emitters[m_emitter].place.linkPoint == index; ++m_emitter)
            MoveEmitter(emitters[m_emitter]);
        GrTransPop(kGrStackWorld);
        MoveRibbons(index, matrix);
    }

    void MoveRibbons(uint32_t linkPoint, const GrMatrix& matrix) {
        auto moved = m_model.ribbons.begin();
        for (const MdlStreak& streak : m_model.geometry->streaks)
            for (const MdlRibbon& ribbon : streak.ribbons) {
                for (int end = 0; end < 2; ++end)
                    if (ribbon.ends[end].place.linkPoint == linkPoint)
                        moved->drift[end] = GrMatrixTransformVector(matrix, ribbon.ends[end].drift);
                ++moved;
            }
    }

    // Clouds have a place of their own in the model, from which the emitter is seen.
    void MoveEmitter(const MdlEmitter& emitter) {
        const MdlCloud& cloud = m_model.geometry->clouds[emitter.cloud];
        const uint32_t slot =
            cloud.transformSlot == kMdlNoBone ? MdlTransformSlot(*m_model.geometry, cloud.transformSlot) : 0;
        GrTransPush(kGrStackWorld);
        GrTransPush(kGrStackWorld);
        GrModelLoadTransform(m_model.model, slot);
        GrTransPopInverse(kGrStackWorld);
        GrCloudSetInstanceTransform(m_model.clouds[emitter.cloud].cloud, emitter.number);
        GrTransPop(kGrStackWorld);
    }

    CIModel& m_model;
    const uint32_t m_slots;
    uint32_t m_slot = 0, m_light = 0, m_linkPoint = 0, m_emitter = 0;
};

// Textures.

void MoveTextures(CIModel& model, float blendWeight) {
    const std::vector<MdlTextureAnim>& anims = model.anim->textureAnims;
    for (uint32_t i = 0; i < anims.size(); ++i) {
        const MdlTextureAnim& anim = anims[i];
        auto at = [&](int32_t time) {
            BonePose pose{.translation = {}};
            if (!anim.translation.IsEmpty()) pose.translation = MdlEvaluate(anim.translation, time);
            if (!anim.scale.IsEmpty()) pose.scale = MdlEvaluate(anim.scale, time);
            return pose;
        };
        BonePose pose;
        if (anim.flags & kMdlTextureAnimLoops) {
            const bool isLonger = anim.translation.IsEmpty() ||
                                  (!anim.scale.IsEmpty() && anim.scale.times.back() > anim.translation.times.back());
            pose = at(MdlLoopTime(isLonger ? anim.scale.times : anim.translation.times));
        } else {
            pose = at(model.player.time);
            if (blendWeight != 0) pose = Blend(pose, at(model.blended.time), blendWeight);
        }
        GrTransPush(kGrStackTexture);
        GrTransLoadIdentity(kGrStackTexture);
        GrTransTranslate(kGrStackTexture, Vec3Add(anim.pivot, pose.translation));
        if (!anim.scale.IsEmpty())
            GrTransScale(kGrStackTexture, {std::max(pose.scale.x, kLeastScale), std::max(pose.scale.y, kLeastScale),
                                           std::max(pose.scale.z, kLeastScale)});
        GrTransTranslate(kGrStackTexture, {-0.5f, -0.5f, 0});
        if (anim.flags & kMdlTextureAnimCenters) {
            GrTransTranslate(kGrStackTexture, {0.5f, 0.5f, 0});
            GrTransScale(kGrStackTexture, {0.5f, -0.5f, 1});
        }
        GrModelCaptureTransform(model.model, i);
        GrTransPop(kGrStackTexture);
    }
}

// The parent keeps what an event of its file attaches.
void AttachFile(CIModel& model, const ModelFileAnim& anim, uint32_t modelName, uint32_t linkFlags) {
    HModel child = ModelCreate(MdlPathFrom(anim.name, anim.modelNames[modelName]).c_str(), {});
    if (uint32_t key = ModelGetAttachKey(child); key && ModelIsBuilt(child)) MdlLink(model, key, child, linkFlags);
    HandleClose(child);
}

}  // namespace

const ModelFileAnim& MdlFileOf(const ModelFileAnim& anim, const MdlSequence& sequence) {
    return sequence.file ? *anim.mergedFiles[sequence.file - 1] : anim;
}

float MdlAdvance(CIModel& model, int32_t ticks) {
    model.isDirty |= AdvancePlayer(model, model.player, ticks);
    float weight = 0;
    if (model.fade.duration) {
        model.fade.elapsed += ticks;
        if (model.fade.elapsed < model.fade.duration) {
            weight = model.fade.Weight();
            model.isDirty |= AdvancePlayer(model, model.blended, ticks);
        }
    }
    if (model.fade.elapsed >= model.fade.duration) model.fade = {};
    if (!model.fade.duration) weight = BlendSeam(model);

    std::erase_if(model.overrides, [&](ModelBoneOverride& bone) {
        const bool isMoving = AdvancePlayer(model, bone, ticks);
        model.isDirty |= isMoving;
        return !isMoving;
    });
    return weight;
}

void MdlComputePose(CIModel& model, float blendWeight) {
    const std::vector<MdlBone>& bones = MdlFileOf(*model.anim, *model.player.sequence).bones;
    Hanging hanging(model);
    auto override = model.overrides.begin();
    for (uint32_t i = 0; i < bones.size(); ++i) {
        const MdlBone& bone = model.anim->bones[i];
        GrTransRestore(kGrStackWorld, bone.restore);
        BonePose pose = PoseAt(bones[i], model.player.time);
        if (override != model.overrides.end() && override->bone == i) {
            for (; override != model.overrides.end() && override->bone == i; ++override)
                pose = Blend(pose, PoseAt(MdlFileOf(*model.anim, *override->sequence).bones[i], override->time),
                             override->weight);
        } else if (blendWeight != 0) {
            const MdlBone& other = MdlFileOf(*model.anim, *model.blended.sequence).bones[i];
            pose = Blend(pose, PoseAt(other, model.blended.time), blendWeight);
        }
        Apply(pose, bone);
        hanging.OnBone(bone);
    }
    GrTransPop(kGrStackWorld, model.anim->openLevels);
    MoveTextures(model, blendWeight);
    model.hasPose = true;
}

void MdlFireEvent(CIModel& model, const ModelFileAnim& anim, const MdlEvent& event) {
    // A model that attaches itself would never come to an end.
    constexpr uint32_t kDeepest = 8;
    static uint32_t s_depth;
    if (event.kind != 0) return;
    if (s_depth == kDeepest)
        return LogPrintf(2, "Model: '%s' attaches too many models to one another",
                         FileNameForLog(anim.name.c_str()).c_str());
    ++s_depth;
    AttachFile(model, anim, event.value, event.time == kMdlAlways ? 0u : kModelLinkUntilDone);
    --s_depth;
}
