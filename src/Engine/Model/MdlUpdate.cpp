// Updates models in each frame: chooses their level of detail, lets them appear, and moves all their parts in the right
// order.
#include <algorithm>
#include <cmath>
#include <cstring>

#include "Base/rtl/Assign.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/MdlAnim.h"
#include "Engine/Model/MdlBuild.h"
#include "Engine/Model/MdlMaterial.h"

namespace {

uint32_t s_fullDetailRequests;

// Level of detail.

uint32_t ChooseLod(const CIModel& model) {
    constexpr float kUsualSize = 72, kMiddle = 500, kFar = 1250;
    if (s_fullDetailRequests || model.createFlags & kModelFullDetail) return 0;
    const ModelBounds& bounds = model.anim->bounds[0];
    const float size = std::max(2 * bounds.radius, bounds.top - bounds.bottom);
    // The size scales the squared distance: a model of four times the usual size counts as half as far.
    const float squaredDistance = Vec3LengthSquared(model.position - MdlGetView().eye) * kUsualSize / size;
    if (squaredDistance < kMiddle * kMiddle) return 0;
    return squaredDistance < kFar * kFar ? 1 : 2;
}

void SelectDetail(CIModel& model, uint32_t flags) {
    if (!model.isBuilt) return;
    const bool hidesClouds = flags & kModelHideClouds,
               hidesMeshes = flags & kModelHideMeshes || model.keepsMeshesHidden;
    const uint32_t lod = flags & kModelKeepLod ? model.lod : ChooseLod(model);
    if (lod != model.lod) {
        model.isDirty = true;
        MdlShowLod(model, lod);
    }
    if (Assign(model.hidesMeshes, hidesMeshes)) MdlShowOrHideMeshes(model);
    if (Assign(model.hidesClouds, hidesClouds)) {
        const MdlPartKindStarts starts = MdlGetPartKindStarts(*model.geometry);
        for (uint32_t part = starts.clouds; part < starts.cloth; ++part)
            GrModelSetPartVisible(model.model, part, !hidesClouds);
    }
}

// Attached models that are updated with their parent.

bool IsCarried(const ModelLinkState& link, const CIModel& child) {
    return !(child.linkFlags & kModelLinkOwnUpdate) &&
           (link.isSwitchedOn || child.linkFlags & kModelLinkAlwaysUpdated ||
            child.anim->infoFlags & kModelInfoStaysOn);
}

template <class Action>
void ForEachCarried(const CIModel& model, Action action) {
    for (const ModelLinkState& link : model.links)
        for (HModel child : link.children)
            if (IsCarried(link, ModelGet(child))) action(ModelGet(child));
}

bool GoesWhenDone(const CIModel& model) { return model.linkFlags & kModelLinkUntilDone; }

// Whether the model may look different from when it was last drawn, or may have to be detached.
bool HasChanged(const CIModel& model) {
    return model.isDirty || model.isAnimated || model.hasLiveParticles || model.isColorDirty || GoesWhenDone(model);
}

// Parents update their children. So if a child has changed, all its parents have to be updated, too.
bool PassChangesUp(CIModel& model) {
    ForEachCarried(model, [&](CIModel& child) { model.isDirty |= PassChangesUp(child); });
    return HasChanged(model);
}

// What a parent passes on to its children when it updates them.
struct Step {
    int32_t ticks;
    std::vector<HGrModel>* drawn;
    uint32_t flags;
    uint8_t mostAlpha = 255;    // below 255 while the model and its impostor blend
    bool isParentLate = false;  // children don't appear before their parent

    Step For(const CIModel& parent, const CIModel& child) const {
        const bool isHidden = flags & kModelHideClouds && child.anim->infoFlags & kModelInfoEffect;
        return {ticks, drawn, isHidden ? flags | kModelHide : flags,
                child.linkFlags & kModelLinkOwnAlpha ? uint8_t(255) : mostAlpha,
                isParentLate || parent.presence == ModelPresence::kWaiting};
    }
};

void AddToDrawn(const CIModel& model, const Step& step) {
    const bool isLate = step.isParentLate || (model.isBuilt && model.presence == ModelPresence::kWaiting);
    if (step.flags & kModelHide || isLate) return;
    if (model.alpha != 0) step.drawn->push_back(model.model);
    if (model.debugModel) step.drawn->push_back(model.debugModel);
}

void AddUnchanged(const CIModel& model, const Step& step) {
    AddToDrawn(model, step);
    if (model.isBuilt) ForEachCarried(model, [&](CIModel& child) { AddUnchanged(child, step.For(model, child)); });
}

// Appearing.

bool IsReady(const CIModel& model) { return model.HasBegunToShow() || MdlMaterialsReady(model); }

void StepPresence(CIModel& model, const Step& step) {
    using enum ModelPresence;
    constexpr uint32_t kFadeIn = 2 * kMdlTicksPerSecond / 5;
    if (!model.HasBegunToShow()) {
        const bool isReady = !step.isParentLate && IsReady(model), hasWaited = model.presence == kWaiting;
        if (isReady)
            model.presence = hasWaited ? kFadingIn : kThere;
        else
            model.presence = kWaiting;
        model.readyTime = MdlClockTicks();
    }
    const uint32_t elapsed = MdlClockTicks() - model.readyTime;
    if (model.presence == kFadingIn && elapsed >= kFadeIn) model.presence = kThere;
    const uint8_t whole = std::min(model.requestedAlpha, step.mostAlpha);
    const auto alpha = uint8_t(model.presence == kFadingIn ? whole * elapsed / kFadeIn : whole);
    if (alpha != model.alpha) MdlSetAlphaNow(model, alpha);
    model.isDirty |= model.presence != kThere;
}

// Returns true if only the impostor is visible, so that the model needs no update. The picture is taken only once, so
// this waits until the textures are loaded.
bool ShowImpostor(CIModel& model, Step& step) {
    if (!model.impostor || model.squaredImpostorDistance == INFINITY || !MdlImpostorsAreShown() || !IsReady(model))
        return false;
    const MdlView& view = MdlGetView();
    if (!ModelImpostorSelect(*model.impostor, view.eye, model.squaredImpostorDistance, step.flags)) return false;
    if (!step.drawn) return true;  // the hidden model's sequences stand still
    if (!(step.flags & kModelHide)) step.drawn->push_back(model.impostor->quad);
    ModelImpostorSetTransform(*model.impostor, view.eye, view.upright, model.scale);
    if (step.flags & kModelNoImpostorFade) return true;
    const std::optional<uint8_t> rest = ModelImpostorUpdateFade(*model.impostor, model.requestedAlpha);
    step.mostAlpha = rest.value_or(0);
    return !rest;
}

// Moving.

void SetBase(CIModel& model, const GrMatrix& base) {
    model.isDirty |= std::memcmp(model.base.m, base.m, sizeof base.m) != 0;
    model.base = base;
}

GrMatrix BaseOfChild(const CIModel& parent, const ModelLinkState& link, const CIModel& child) {
    const uint32_t info = child.anim->infoFlags;
    GrMatrix base = info & kModelInfoAsParent  ? MdlPlacementOf(parent)
                    : info & kModelInfoUpright ? ModelMakePlacementMatrix(parent.position, kModelForward, kModelUp, 1)
                                               : link.matrix;
    if (child.scale != 1) MdlScale(base, Vec3Splat(child.scale));
    return base;
}

// kDone: the sequence and the particles have ended, so a model with kModelLinkUntilDone can be detached.
enum class Activity { kStill, kChanging, kDone };
Activity Update(CIModel& model, const Step& step);

// Updates the attached models, after the pose has moved their link points. Returns true if one of them is changing.
bool UpdateChildren(CIModel& model, const Step& step) {
    bool hasChanged = false;
    for (ModelLinkState& link : model.links)
        for (size_t i = 0; i < link.children.size(); ++i) {
            CIModel& child = ModelGet(link.children[i]);
            if (!IsCarried(link, child)) continue;
            child.position = model.position;  // for its level of detail, its sounds and its own children
            SetBase(child, BaseOfChild(model, link, child));
            SelectDetail(child, step.flags);
            const Activity activity = Update(child, step.For(model, child));
            hasChanged |= activity == Activity::kChanging;
            if (activity == Activity::kDone) {
                MdlUnlinkChild(link, i);
                --i;  // the last child has moved to this index
            }
        }
    return hasChanged;
}

// Updates the attached models that disappear when they are done, while their parent isn't drawn. Without this, effects
// would gather on a character behind the camera, and all of them would begin when the player sees the character again.
void UpdateUnseenEffects(CIModel& model, const Step& step) {
    for (ModelLinkState& link : model.links)
        for (size_t i = link.children.size(); i--;) {
            CIModel& child = ModelGet(link.children[i]);
            if (!GoesWhenDone(child) || !IsCarried(link, child)) continue;
            child.position = model.position;  // for its sounds
            if (Update(child, step) == Activity::kDone) MdlUnlinkChild(link, i);
        }
}

// Moves what follows no bones, such as the white pillar. For other models, the pose replaces this transform.
void PlaceWhole(CIModel& model) {
    MdlSetTransform(model.model, 0, model.base);
    if (model.debugModel) MdlSetTransform(model.debugModel, 0, model.base);
}

Activity ActivityOf(const CIModel& model) { return HasChanged(model) ? Activity::kChanging : Activity::kStill; }

Activity Update(CIModel& model, const Step& step) {
    MdlMoveSounds(model);
    if (!model.isBuilt || !HasChanged(model)) {
        if (step.drawn && !model.isBuilt) PlaceWhole(model);
        if (step.drawn) AddUnchanged(model, step);
        return ActivityOf(model);
    }
    if (step.drawn) model.isDirty = false;  // otherwise, the pose still has to be computed
    const MdlAdvanceResult advanced = MdlAdvanceSequences(model, step.ticks);
    model.isDirty |= advanced.isPlaying;
    if (GoesWhenDone(model) && !advanced.isPlaying) {
        const float secondsLeft = MdlStopEmitters(model);
        if (secondsLeft <= 0) return Activity::kDone;
        if (!step.drawn) MdlStepClouds(model, step.ticks);  // the last particles fade even if nobody sees them
    }
    if (!step.drawn) {
        UpdateUnseenEffects(model, step);
        return ActivityOf(model);
    }

    StepPresence(model, step);
    AddToDrawn(model, step);
    PlaceWhole(model);
    MdlComputePose(model, advanced.secondSequenceWeight);
    MdlAnimateAppearance(model, advanced.secondSequenceWeight);
    model.hasLiveParticles = MdlStepClouds(model, step.ticks);
    MdlStepCloth(model, step.ticks, step.flags & kModelKeepLod);
    MdlStepLightning(model, step.ticks);
    MdlStepStreaks(model, step.ticks);
    model.isDirty |= UpdateChildren(model, step);
    return ActivityOf(model);
}

}  // namespace

uint32_t ModelSetLodBias(bool isOn) { return isOn ? ++s_fullDetailRequests : --s_fullDetailRequests; }

void ModelUpdate(HModel handle, std::vector<HGrModel>* drawn, float seconds, uint32_t flags) {
    CIModel& model = ModelGet(handle);
    Step step = {MdlToTicks(seconds), drawn, flags};
    if (ShowImpostor(model, step)) return;
    SelectDetail(model, flags);
    model.isDirty |= model.alpha != std::min(model.requestedAlpha, step.mostAlpha);
    const bool hasChanged = PassChangesUp(model);
    if (hasChanged) model.base = MdlPlacementOf(model);
    GrTransPush(kGrStackWorld);
    Update(model, step);
    GrTransPop(kGrStackWorld);
}
