// Updates the effects of a model: clouds, cloth, lightning and streaks.
#include <algorithm>
#include <memory>

#include "Base/rtl/Assign.h"
#include "Engine/Graphics/GrCloth.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/MdlAnim.h"
#include "Engine/Model/MdlBuild.h"

namespace {

Vec3 ParamPoint(const CIModel& model, ModelParam param) {
    const Vec4& value = model.params[int(param)];
    return {value.x, value.y, value.z};
}

}  // namespace

bool MdlStepClouds(CIModel& model, int32_t ticks) {
    constexpr int32_t kShortestStep = kMdlTicksPerSecond / 200;
    if (model.clouds.empty()) return false;
    model.cloudTime += ticks;
    if (model.cloudTime < kShortestStep) return true;  // true, so that the next frame asks again
    const std::vector<MdlEmitter>& emitters = model.geometry->emitters;
    const auto isOn = std::make_unique<bool[]>(emitters.size());
    bool isAlive = false;
    for (uint32_t i = 0; i < model.clouds.size(); ++i) {
        size_t count = 0;
        for (const MdlEmitter& emitter : emitters)
            if (emitter.cloud == i)
                isOn[count++] = model.clouds[i].isSwitchedOn && model.links[emitter.place.linkPoint].isSwitchedOn;
        isAlive |= GrCloudUpdate(model.clouds[i].cloud, MdlToSeconds(model.cloudTime), {isOn.get(), count});
    }
    model.cloudTime = 0;
    return isAlive;
}

void MdlStepCloth(CIModel& model, int32_t ticks, bool keepsLod) {
    constexpr float kGravity = 980;
    const uint32_t detail = keepsLod ? model.clothDetail : std::min(model.lod, 1u);  // cloth has only two levels
    const bool isChange = Assign(model.clothDetail, detail);
    for (uint32_t i = 0; i < model.cloth.size(); ++i) {
        const MdlCloth& desc = model.geometry->cloth[i];
        if (isChange && desc.coarseCount) GrClothSetDetail(model.cloth[i], detail);
        // Heavier cloth falls faster, and the wind moves it less.
        const Vec3 wind = Vec3DivScalar(MdlGetWind(), desc.mass);
        GrClothUpdate(model.cloth[i], {.model = model.model,
                                       .part = MdlGetPartKindStarts(*model.geometry).cloth + i,
                                       .seconds = MdlToSeconds(ticks),
                                       .iterations = desc.iterations,
                                       .acceleration = {wind.x, wind.y, wind.z + kGravity * desc.mass},
                                       .mass = desc.mass});
    }
}

void MdlStepLightning(CIModel& model, int32_t ticks) {
    for (uint32_t i = 0; i < model.lightning.size(); ++i) {
        const MdlLightning& desc = model.geometry->lightning[i];
        uint32_t activeSources = 0, activeTargets = 0;  // a bit for each
        for (uint32_t k = 0; k < desc.sources.size(); ++k) {
            GrLightningSource source = desc.sources[k];
            const ModelLinkState& link = model.links[desc.sources[k].linkPoint];
            source.position = desc.isBetweenParams ? ParamPoint(model, ModelParam::kFrom) : link.place.position;
            GrLightningSetSource(model.lightning[i], k, source);
            if (link.isSwitchedOn) activeSources |= 1u << k;
        }
        for (uint32_t k = 0; k < desc.targets.size(); ++k) {
            GrLightningTarget target = desc.targets[k];
            const ModelLinkState& link = model.links[desc.targets[k].linkPoint];
            target.position = desc.isBetweenParams ? ParamPoint(model, ModelParam::kTo) : link.place.position;
            if (desc.takesTargetHeight) target.position.z = ParamPoint(model, ModelParam::kTo).z;
            GrLightningSetTarget(model.lightning[i], k, target);
            if (link.isSwitchedOn) activeTargets |= 1u << k;
        }
        GrLightningStep(model.lightning[i], activeSources, MdlToSeconds(ticks), activeTargets);
    }
}

void MdlStepStreaks(CIModel& model, int32_t ticks) {
    size_t ribbon = 0;
    for (uint32_t i = 0; i < model.streaks.size(); ++i) {
        const MdlStreak& desc = model.geometry->streaks[i];
        GrTransPush(kGrStackWorld);
        GrModelLoadTransform(model.model, MdlTransformSlot(*model.geometry, desc.transformSlot));
        GrMatrix toBone = GrTransGetCurrent(kGrStackWorld);  // inverted below
        GrTransPop(kGrStackWorld);
        GrMatrixInvert(toBone);  // a full inversion, as the bone may be scaled unevenly
        for (uint32_t k = 0; k < desc.ribbons.size(); ++k, ++ribbon) {
            const MdlRibbon& edge = desc.ribbons[k];
            GrStreakPoint ends[2];
            for (int end : {0, 1})
                ends[end] = {GrTransForwardPoint(toBone, model.links[edge.linkPoints[end]].place.position),
                             GrMatrixTransformVector(toBone, model.ribbons[ribbon].drift[end])};
            GrStreakUpdate(model.streaks[i], k, MdlToSeconds(ticks), ends[0], ends[1]);
            if (uint32_t track = model.ribbons[ribbon].colorTrack)
                GrStreakSetColor(model.streaks[i], k, MdlTrackColor(model, track, edge.colorFollowsSequence));
        }
        GrStreakEndFrame(model.streaks[i]);
    }
}
