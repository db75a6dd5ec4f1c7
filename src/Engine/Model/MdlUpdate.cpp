// Models from frame to frame: how finely they are drawn, how they appear, and in which order all that moves does so.
#include <algorithm>
#include <utility>

#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/MdlAnim.h"
#include "Engine/Model/MdlBuild.h"
#include "Engine/Model/MdlMaterial.h"

namespace {

uint32_t s_lodBias;

// What a file says of how its models hang on others.
enum InfoFlags : uint32_t {
    kInfoAlwaysUpdated = 0x4,
    kInfoOnlyPosition = 0x40,  // where the parent stands, upright,
    kInfoParentPlace = 0x80,   // or turned as it is
    kInfoEffect = 0xF2,        // any of these: it is hidden with the parent's clouds
};

// Level of detail.

uint32_t ChooseLod(const CIModel& model) {
    constexpr float kUsualSize = 72, kMiddle = 500, kFar = 1250;
    if (s_lodBias || model.createFlags & kModelFullDetail) return 0;
    const ModelBounds& bounds = model.anim->bounds[0];
    const float size = std::max(2 * bounds.radius, bounds.top - bounds.bottom);
    const float distance = Vec3LengthSquared(Vec3Sub(model.position, MdlGetView().eye)) * kUsualSize / size;
    return distance < kMiddle * kMiddle ? 0 : distance < kFar * kFar ? 1 : 2;
}

void SelectDetail(CIModel& model, uint32_t flags) {
    if (!model.isBuilt) return;
    const bool hidesClouds = flags & kModelHideClouds, hidesMeshes = flags & kModelHideMeshes || model.emittersStopped;
    const uint32_t lod = flags & kModelKeepLod ? model.lod : ChooseLod(model);
    if (lod != model.lod) model.isDirty = true;
    if (std::exchange(model.hidesMeshes, hidesMeshes) != hidesMeshes || lod != model.lod) MdlShowLod(model, lod);
    if (std::exchange(model.hidesClouds, hidesClouds) != hidesClouds) {
        const MdlParts parts = MdlGetParts(*model.geometry);
        for (uint32_t part = parts.clouds; part < parts.cloth; ++part)
            GrModelSetPartVisible(model.model, part, !hidesClouds);
    }
}

// What hangs on a model and goes with it.

bool IsCarried(const ModelLinkState& link, const CIModel& child) {
    return !(child.linkFlags & kModelLinkOwnUpdate) &&
           (link.isActive || child.linkFlags & kModelLinkAlwaysUpdated || child.anim->infoFlags & kInfoAlwaysUpdated);
}

template <class Action>
void ForEachCarried(const CIModel& model, Action action) {
    for (const ModelLinkState& link : model.links)
        for (HModel child : link.children)
            if (IsCarried(link, ModelGet(child))) action(ModelGet(child));
}

uint32_t FlagsFor(const CIModel& child, uint32_t flags) {
    const bool isHidden = flags & kModelHideClouds && child.anim->infoFlags & kInfoEffect;
    return isHidden ? flags | kModelHide : flags;
}

// It looks different from when it was last drawn.
bool HasChanged(const CIModel& model) {
    return model.isDirty || model.isAnimated || model.hasParticles || model.needsColors;
}

// They are updated from above, so what changes below must be known there.
bool FindChanges(CIModel& model) {
    ForEachCarried(model, [&](CIModel& child) { model.isDirty |= FindChanges(child); });
    return HasChanged(model);
}

void Add(std::vector<HGrModel>& drawn, const CIModel& model, uint32_t flags) {
    if (model.alpha != 0 && !(flags & kModelHide)) drawn.push_back(model.model);
}

void AddUnchanged(std::vector<HGrModel>& drawn, const CIModel& model, uint32_t flags) {
    Add(drawn, model, flags);
    if (model.isBuilt)
        ForEachCarried(model, [&](CIModel& child) { AddUnchanged(drawn, child, FlagsFor(child, flags)); });
}

// A model whose textures come late appears softly, and what it holds with it.
void FadeIn(CIModel& model, bool isHidden) {
    constexpr uint32_t kFadeIn = 2 * kMdlTicksPerSecond / 5;
    if (!model.isReady) {
        model.isReady = !isHidden && MdlMaterialsReady(model);
        model.isFadingIn |= !model.isReady;
        model.readyTime = MdlClock();
    }
    const uint32_t elapsed = MdlClock() - model.readyTime;
    if (elapsed >= kFadeIn) model.isFadingIn = false;
    model.isDirty |= model.isFadingIn;
    const bool isPartlyThere = model.isReady && model.isFadingIn;
    const auto alpha = uint8_t(isPartlyThere ? model.requestedAlpha * elapsed / kFadeIn : model.requestedAlpha);
    if (alpha != model.alpha) MdlSetAlphaNow(model, alpha);
}

bool Update(CIModel& model, int32_t ticks, std::vector<HGrModel>* drawn, uint32_t flags);

// Its parent's pose has put it at its link point.
bool UpdateChild(const CIModel& parent, CIModel& child, int32_t ticks, std::vector<HGrModel>& drawn, uint32_t flags) {
    const uint32_t info = child.anim->infoFlags;
    GrTransPush(kGrStackWorld);
    GrModelLoadTransform(child.model, 0);
    if (info & kInfoParentPlace) {
        MdlLoadPlacement(parent);
    } else if (info & kInfoOnlyPosition) {
        GrTransLoadIdentity(kGrStackWorld);
        GrTransTranslate(kGrStackWorld, parent.position);
    }
    if (child.scale != 1) GrTransScaleUniform(kGrStackWorld, child.scale);
    child.position = parent.position;
    SelectDetail(child, flags);
    const bool hasChanged = Update(child, ticks, &drawn, flags);
    GrTransPop(kGrStackWorld);
    return hasChanged;
}

bool UpdateChildren(CIModel& model, int32_t ticks, std::vector<HGrModel>& drawn, uint32_t flags) {
    bool hasChanged = false;
    for (ModelLinkState& link : model.links)
        for (size_t i = 0; i < link.children.size();) {
            CIModel& child = ModelGet(link.children[i]);
            const bool isCarried = IsCarried(link, child);
            const bool childChanged = isCarried && UpdateChild(model, child, ticks, drawn, FlagsFor(child, flags));
            if (isCarried && child.linkFlags & kModelLinkUntilDone && !child.isDirty) {
                MdlUnlink(link, i);  // another one takes its place
                continue;
            }
            hasChanged |= childChanged;
            ++i;
        }
    return hasChanged;
}

// On top of the current world matrix. True: it will look different next time.
bool Update(CIModel& model, int32_t ticks, std::vector<HGrModel>* drawn, uint32_t flags) {
    if (drawn) GrModelSetTransform(model.model, 0);
    if (!model.isBuilt || (!model.isDirty && !model.isAnimated)) {
        if (drawn) Add(*drawn, model, flags);
        return HasChanged(model);
    }
    if (drawn) model.isDirty = false;
    const float blendWeight = MdlAdvance(model, ticks);
    if (model.linkFlags & kModelLinkUntilDone && !model.isDirty) {
        if (MdlStopEmitters(model, true) <= 0) return false;
        model.isDirty = true;
    }
    if (!drawn) return HasChanged(model);

    FadeIn(model, flags & kModelHide);
    if (model.isReady) Add(*drawn, model, flags);
    GrTransPush(kGrStackWorld);
    MdlComputePose(model, blendWeight);
    GrTransPop(kGrStackWorld);
    MdlApplyTracks(model, blendWeight);
    model.hasParticles = MdlStepClouds(model, ticks);
    MdlStepCloth(model, ticks, flags & kModelKeepLod);
    MdlStepLightning(model, ticks);
    MdlStepStreaks(model, ticks);
    model.isDirty |= UpdateChildren(model, ticks, *drawn, model.isReady ? flags : flags | kModelHide);
    return HasChanged(model);
}

}  // namespace

uint32_t ModelSetLodBias(bool isOn) { return isOn ? ++s_lodBias : --s_lodBias; }

void ModelUpdate(HModel handle, std::vector<HGrModel>* drawn, float seconds, uint32_t flags) {
    CIModel& model = ModelGet(handle);
    SelectDetail(model, flags);
    if (FindChanges(model)) {
        GrTransPush(kGrStackWorld);
        MdlLoadPlacement(model);
        Update(model, MdlToTicks(seconds), drawn, flags);
        GrTransPop(kGrStackWorld);
    } else if (drawn) {
        AddUnchanged(*drawn, model, flags);
    }
}
