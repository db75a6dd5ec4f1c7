// Everything about a model that changes with time, except its bones: textures, colours, material constants, lights and
// visibility.
#include <algorithm>
#include <utility>

#include "Engine/Graphics/GrLight.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/MdlAnim.h"
#include "Engine/Model/MdlBuild.h"
#include "Engine/Model/MdlKeys.h"
#include "Engine/Model/MdlMaterial.h"

namespace {

template <class Track>
int32_t TimeOf(const CIModel& model, const Track& track, bool followsSequence) {
    return followsSequence ? model.player.time : MdlCurrentTimeInLoop(track.times);
}

struct TexturePose {
    Vec3 translation = {};
    Vec3 scale = {1, 1, 1};
};

TexturePose PoseAt(const MdlTextureAnim& anim, int32_t time) {
    TexturePose pose;
    if (!anim.translation.IsEmpty()) pose.translation = MdlEvaluate(anim.translation, time);
    if (!anim.scale.IsEmpty()) pose.scale = MdlEvaluate(anim.scale, time);
    return pose;
}

TexturePose PoseNow(const CIModel& model, const MdlTextureAnim& anim, float secondSequenceWeight) {
    if (anim.flags & kMdlTextureAnimLoops) {
        auto endOf = [](const MdlTrack<Vec3>& track) { return track.IsEmpty() ? 0 : track.times.back(); };
        const int32_t period = std::max(endOf(anim.translation), endOf(anim.scale));
        return PoseAt(anim, period > 0 ? int32_t(MdlClockTicks() % uint32_t(period)) : 0);
    }
    const TexturePose pose = PoseAt(anim, model.player.time);
    if (secondSequenceWeight == 0) return pose;
    const TexturePose other = PoseAt(anim, model.blended.time);
    return {MdlMix(pose.translation, other.translation, secondSequenceWeight),
            MdlMix(pose.scale, other.scale, secondSequenceWeight)};
}

void MoveTextures(CIModel& model, float secondSequenceWeight) {
    const std::vector<MdlTextureAnim>& anims = model.anim->textureAnims;
    for (uint32_t i = 0; i < anims.size(); ++i) {
        const TexturePose pose = PoseNow(model, anims[i], secondSequenceWeight);
        GrTransPush(kGrStackTexture);
        GrTransLoadIdentity(kGrStackTexture);
        GrTransTranslate(kGrStackTexture, anims[i].pivot + pose.translation);
        if (!anims[i].scale.IsEmpty()) GrTransScale(kGrStackTexture, pose.scale);
        GrTransTranslate(kGrStackTexture, {-0.5f, -0.5f, 0});  // so the texture's middle is at the pivot
        if (anims[i].flags & kMdlTextureAnimGeneratedCoords) MdlApplyGeneratedCoordsTransform();
        GrModelCaptureTransform(model.model, i);
        GrTransPop(kGrStackTexture);
    }
}

void ApplyColors(CIModel& model) {
    const bool isColorDirty = std::exchange(model.isColorDirty, false);
    if (model.showsEffectColor) return;
    const MdlPartKindStarts starts = MdlGetPartKindStarts(*model.geometry);
    const GrArgb plain = MdlColorWithoutTrack(model);
    for (uint32_t part = 0; part < starts.streaks; ++part) {  // MdlStepStreaks colours the streaks
        const MdlMaterialBase& material = MdlMaterialBaseOf(*model.geometry, part);
        const MdlPartKind kind = starts.KindOf(part);
        const bool hasVertexColors = kind == MdlPartKind::kCloud || kind == MdlPartKind::kLightning;
        const bool showsVertexColors = hasVertexColors && material.marks & kMdlMaterialReadsColor;
        if (material.colorTrack == 0) {
            if (isColorDirty) GrModelSetPartColor(model.model, part, plain);
        } else if (!showsVertexColors) {
            GrModelSetPartColor(
                model.model, part,
                MdlTrackColor(model, material.colorTrack, material.marks & kMdlMaterialFollowsSequence));
        }
    }
}

Vec4 ConstantValue(const CIModel& model, const MdlConstant& constant) {
    if (constant.track == 0) return {};
    const ModelFileAnim& anim = *model.anim;
    const uint32_t row = constant.track - 1;
    auto at = [&](const auto& track) { return MdlEvaluate(track, TimeOf(model, track, constant.followsSequence)); };
    auto splat = [](float value) { return Vec4{value, value, value, value}; };
    switch (constant.kind) {
        case MdlConstantKind::kVector: return at(anim.vectorTracks[row]);
        case MdlConstantKind::kFloat: return splat(at(anim.floatTracks[row]));
        case MdlConstantKind::kByte: return splat(float(at(anim.byteTracks[row])) / 255);
        case MdlConstantKind::kColor: {
            const GrArgb color = at(anim.colorTracks[row]);
            auto part = [=](int shift) { return float(color >> shift & 255) / 255; };
            return {part(16), part(8), part(0), part(24)};
        }
    }
    return {};
}

void ApplyShaderConstants(CIModel& model) {
    const std::vector<MdlConstant>& constants = model.geometry->constants;
    if (constants.empty()) return;
    const uint32_t parts = MdlGetPartKindStarts(*model.geometry).count;
    for (uint32_t part = 0; part < parts; ++part)
        for (uint32_t index : MdlAnimatedConstantsOf(model, part))
            GrModelSetPartConstant(model.model, part, constants[index].constant,
                                   ConstantValue(model, constants[index]));
}

void Switch(CIModel& model, const MdlSwitchable& switched, bool isOn) {
    switch (switched.kind) {
        case MdlSwitchableKind::kMesh:
            model.isMeshOff[switched.index] = !isOn;
            MdlShowOrHideMesh(model, switched.index);
            if (HGrModel debugModel = model.FindSkinnedDebugModel())
                GrModelSetPartVisible(debugModel, switched.index, isOn);
            break;
        case MdlSwitchableKind::kLight:
            if (isOn)
                GrLightEnable(model.lights[switched.index]);
            else
                GrLightDisable(model.lights[switched.index]);
            break;
        case MdlSwitchableKind::kCloud: model.clouds[switched.index].isSwitchedOn = isOn; break;
        case MdlSwitchableKind::kLinkPoint:
            if (switched.index < model.links.size()) model.links[switched.index].isSwitchedOn = isOn;
            break;
        case MdlSwitchableKind::kCloth:
            for (HGrModel shown : {model.model, model.FindSkinnedDebugModel()})
                if (shown)
                    GrModelSetPartVisible(shown, MdlGetPartKindStarts(*model.geometry).cloth + switched.index, isOn);
            break;
    }
}

// Each key switches the track on or off.
bool IsOn(const CIModel& model, const MdlVisibilityTrack& track) {
    const bool isRequiredOn = model.visibility >> track.requiredTrack & 1;
    if (!isRequiredOn || track.times.empty()) return false;
    const int32_t time = model.player.time;
    const uint32_t key =
        time >= track.times.back() ? uint32_t(track.times.size()) - 1 : MdlFindSpan(track.times, time).index;
    const bool isAsAtFirst = key % 2 == 0;
    return isAsAtFirst ? track.isOnAtFirst : !track.isOnAtFirst;
}

void ApplyVisibility(CIModel& model) {
    const std::vector<MdlVisibilityTrack>& tracks = MdlFileOf(*model.anim, *model.player.sequence).visibilityTracks;
    const std::vector<std::vector<MdlSwitchable>>& lists = model.geometry->visibilityLists;
    for (uint32_t i = 0; i < tracks.size() && i < lists.size(); ++i) {
        const bool isOn = IsOn(model, tracks[i]), wasOn = model.visibility >> i & 1;
        if (isOn == wasOn) continue;
        model.visibility ^= 1u << i;
        for (const MdlSwitchable& switched : lists[i]) Switch(model, switched, isOn);
    }
}

void AnimateLights(CIModel& model) {
    const int32_t time = model.player.time;
    for (const MdlLightAnim& anim : model.geometry->lightAnims) {
        const MdlLight& light = model.geometry->lights[anim.light];
        auto at = [=](const auto& track, auto constant) {
            return track.IsEmpty() ? constant : MdlEvaluate(track, time);
        };
        HGrLight shown = model.lights[anim.light];
        GrLightSetColor(shown, at(anim.color, light.color), at(anim.intensity, light.intensity));
        const float far = at(anim.far, light.far);
        if (far != 0 && light.kind == GrLightKind::kPoint) GrLightSetRange(shown, at(anim.near, light.near), far);
    }
}

}  // namespace

GrArgb MdlColorWithoutTrack(const CIModel& model) {
    const ModelParam param = model.showsEffectColor ? ModelParam::kEffectColor : ModelParam::kColor;
    const Vec4& color = model.params[uint32_t(param)];
    const uint8_t alpha = model.showsEffectColor ? 255 : model.alpha;
    auto part = [](float value) { return GrArgb(std::clamp(value, 0.0f, 1.0f) * 255); };
    return GrArgb(alpha) << 24 | part(color.x) << 16 | part(color.y) << 8 | part(color.z);
}

// The model's own file gives the number of the track. The track itself comes from the file of the current sequence,
// which may have other colours.
GrArgb MdlTrackColor(const CIModel& model, uint32_t colorTrack, bool followsSequence) {
    const std::vector<MdlNamedTrack<GrArgb>>& tracks = MdlFileOf(*model.anim, *model.player.sequence).colorTracks;
    GrArgb color = 0xFFFFFFFF;
    if (colorTrack <= tracks.size() && !tracks[colorTrack - 1].IsEmpty()) {
        const MdlNamedTrack<GrArgb>& track = tracks[colorTrack - 1];
        color = MdlEvaluate(track, TimeOf(model, track, followsSequence));
    }
    const GrArgb alpha = (color >> 24) * model.alpha / 255;
    return (color & 0xFFFFFF) | alpha << 24;
}

void MdlAnimateAppearance(CIModel& model, float secondSequenceWeight) {
    MoveTextures(model, secondSequenceWeight);
    if (model.isColorDirty || !model.anim->colorTracks.empty()) ApplyColors(model);
    ApplyShaderConstants(model);
    ApplyVisibility(model);
    AnimateLights(model);
}
